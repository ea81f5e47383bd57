/*
 * Tests the calibration managers through their public interface: the one that works on the board,
 * the one that passes calls to another host, and the one for simulated devices. The rig makes the
 * manager that fits its options, and the tests compare codes, returned values and the chip's
 * contents. The remoting tests also go below the interface, sending raw control calls and putting
 * a false supervisor in place of the real one. The last two tests drive the runtimes underneath,
 * for bursts of input and for the temperature sensor.
 */
#include "kvtaskp/attributeNames.h"
#include "kvvaror/access/tPrivateRuntime.h"
#include "kvvaror/calibration/managers/remoting.h"
#include "kvvaror/calibration/managers/tSimulatedCalibrationManager.h"
#include "kvvaror/calibration/runtimes/smallRuntimeManagers.h"
#include "kvvaror/calibration/runtimes/tAIRuntimeManager.h"
#include "support/loadedModule.h"
#include "support/tDriftedBoard.h"

using namespace nTest;

namespace {

using tManager = nKvCalMgr100::iCalibrationManager;
using nKvRt100::tFixedSizeControlParameterBlock;

constexpr i64 kFactoryTime = 0xDA319180;

TEST(Books, KeepPasswordAndUserTextThroughARestart) {
    tDriftedBoard rig;
    // Four characters are the most a password can have here. The old password is right, so the
    // length alone is the reason; in the next call it is the capital letter, as case counts.
    EXPECT_EQ(rig.call(&tManager::changePassword, u"test", u"fives"), kStatusPasswordTooLong);
    EXPECT_EQ(rig.call(&tManager::changePassword, u"Test", u"four"), kStatusWrongPassword);
    EXPECT_EQ(rig.getChip(), rig.chip);
    EXPECT_EQ(rig.call(&tManager::changePassword, u"test", u"four"), 0);
    // A text that is too long is cut to five characters and stored, with a warning and not an
    // error.
    EXPECT_EQ(rig.call(&tManager::setUserInformation, u"bench 7"), kWarningUserInformationCut);
    // The restart makes the driver read the texts again, so what follows proves that they were
    // kept.
    rig.restart();
    EXPECT_EQ(rig.getUserText(), u"bench");
    // The former password, one character too few, one too many, and none at all.
    for (const char16_t* const wrong : {u"test", u"fou", u"four4", u""})
        EXPECT_EQ(rig.open(wrong), kStatusWrongPassword);
    for (const char16_t* const right : {u"four", u"Sim-2"}) {
        EXPECT_EQ(rig.open(right), 0);
        EXPECT_EQ(rig.close(1), 0);
    }
    rig.expectUntouched();
}

TEST(Books, AnswerTheSameOnEitherHost) {
    for (const char* const host : {"", "target"}) {
        SCOPED_TRACE(host);
        tDriftedBoard rig({tModel::kR754, host});
        EXPECT_EQ(rig.getTime(0), kFactoryTime);
        EXPECT_EQ(rig.getTime(2), kStatusNoSuchItem);
        EXPECT_EQ(rig.getTemperature(1), 25);
        EXPECT_EQ(rig.manager->getUserInformationMaximumLength(rig.status), 5u);
        EXPECT_EQ(rig.manager->isSelfCalibrationSupported(rig.status), 1u);
        EXPECT_EQ(rig.manager->getCalibrationInterval(rig.status), 12u);
        EXPECT_EQ(rig.call(&tManager::setUserInformation, u"abcdef"), kWarningUserInformationCut);
        EXPECT_EQ(rig.getUserText(), u"abcde");
        for (const f64 degrees : {-10.25, 41.25}) {
            rig.board->setTemperature(degrees);
            EXPECT_EQ(rig.query<nKvCalMgr100::iCalibrationTemperature>()->readTemperature(rig.status),
                      degrees);
        }

        // Clears the first twelve bytes of both areas. The time is in the first eight, and without
        // the other four the temperature is missing too.
        rig.setChip(rig.kOwnArea, tBytes(12));
        rig.setChip(rig.kExternalArea, tBytes(12));
        // The areas were changed behind the driver's back, so it must start anew to see it.
        rig.restart();
        EXPECT_EQ(rig.getTime(0), kStatusNoSelfCalibrationTime);
        EXPECT_EQ(rig.getTime(1), kStatusNoExternalCalibrationTime);
        for (const u32 area : {0, 1}) {
            // On failure the value depends on the path, -1 from a remote host and 0 from a local
            // one. The code is the same for both and is what a caller should go by.
            EXPECT_EQ(rig.getTemperature(area), *host != 0 ? -1 : 0);
            EXPECT_EQ(rig.last.code, area == 0 ? kStatusNoSelfCalibrationTemperature
                                               : kStatusNoExternalCalibrationTemperature);
        }
    }
}

TEST(ExternalCalibration, WithoutAnAdjustmentStoresOnlyItsTime) {
    tDriftedBoard rig;
    ASSERT_EQ(rig.open(), 0);
    EXPECT_EQ(rig.getTime(0), kFactoryTime);
    ASSERT_EQ(rig.close(), 0);
    // The eight bytes of the time. The coefficients and the own area stay as they were, as nothing
    // was adjusted and so nothing is copied.
    EXPECT_TRUE(rig.hasChangedOnly(rig.kExternalArea, 8));
    EXPECT_EQ(rig.getStoredCalibration(), rig.store);
    // Taken before the restart, which would otherwise count against the tolerance of a second.
    const i64 now = tHostSysInfo::getTime().toCount(kTimeSeconds, nullptr);
    rig.restart();
    EXPECT_NEAR(rig.getTime(1), now, 1);
}

// The EEPROM's window would take the place of registers that the task uses.
TEST(ExternalCalibration, OpensNoWindowBesideATaskThatRefusesIt) {
    tDriftedBoard rig;
    nSylR100::tAITask task(nSylR100::tAITask::kByDMA, 4, 0);
    ASSERT_EQ(task.bringUp(), 0);
    ASSERT_EQ(task.commit(), 0);
    ASSERT_EQ(task.start(), 0);
    // Opening works beside the running task; it is the close, which has to write, that is refused.
    ASSERT_EQ(rig.open(), 0);
    // From here on, so that the log holds the accesses of the close and not those that set up the
    // session.
    rig.board->setLogging(true);
    EXPECT_EQ(rig.close(), kStatusHeldByOther);
    constexpr u32 kWindowMap = 0xC0;
    // The refusal must come before the window is mapped. Mapping it and taking it back would
    // already disturb the task.
    for (const nKvHostSim::tRegisterAccess& access : rig.board->takeLog())
        EXPECT_FALSE(access.space == nKvHostSim::busSpace(1, 2) && access.offset == kWindowMap);
}

TEST(ExternalCalibration, NeedsItsHandleAndItsContext) {
    tDriftedBoard rig;
    EXPECT_EQ(rig.adjust(), kStatusInvalidCalibrationHandle);
    EXPECT_EQ(rig.close(), kStatusInvalidCalibrationHandle);
    {
        // Held by another, the device cannot be opened, and the handle stays 0. The hold ends with
        // the block, so the open after it succeeds.
        const auto other = rig.hold();
        EXPECT_EQ(rig.open(), kStatusHeldByOther);
        EXPECT_EQ(rig.handle, 0u);
    }
    ASSERT_EQ(rig.open(), 0);
    std::uintptr_t wrong = rig.handle + 1;
    EXPECT_EQ(rig.call(&tManager::closeExternalCalibration, 0, wrong), kStatusInvalidCalibrationHandle);

    // The context is filled step by step: the device kind alone is inconsistent, a wrong context
    // kind is not for this calibration, and with both kinds right but nothing else set it is
    // inconsistent again.
    nKvCalMgr110::tCalibrationContext context;
    context.setU32(nKvAttributes::kCalibrationDeviceKind, nKvAttributes::kCalibrationDeviceKind15856);
    EXPECT_EQ(rig.tell(context), kStatusInconsistent);
    context.setU32(nKvAttributes::kCalibrationContextKind, nKvAttributes::kCalibrationContextKind14830 + 1);
    EXPECT_EQ(rig.tell(context), kStatusNoExternalCalibration);
    context.setU32(nKvAttributes::kCalibrationContextKind, nKvAttributes::kCalibrationContextKind14830);
    EXPECT_EQ(rig.tell(context), kStatusInconsistent);
    EXPECT_EQ(rig.close(1), 0);
    rig.expectUntouched();
}

TEST(ExternalCalibration, CollectsNoDataPoints) {
    using tCollector = nKvCalMgr110::iCalibrationDataCollector;
    tDriftedBoard rig;
    ASSERT_EQ(rig.open(), 0);
    tCollector& collector = *dynamic_cast<tCollector*>(rig.manager);
    nKvCalMgr110::tCalibrationContext context;
    // A status for each call, so that every one of them has to fail by itself and none can pass on
    // an earlier error.
    nKvDiag100::tStatus2 statuses[6];
    collector.beginCollection(statuses[0]);
    collector.addDataPoint(1, 1, statuses[1]);
    collector.clearDataPoints(statuses[2]);
    collector.getCalibrationContext(context, statuses[3]);
    collector.endCollection(statuses[4]);
    EXPECT_EQ(collector.getDataPointCount(statuses[5]), 0u);
    for (const nKvDiag100::tStatus2& status : statuses)
        EXPECT_EQ(status.code, kStatusInconsistent);
    EXPECT_EQ(rig.close(1), 0);
    rig.expectUntouched();
}

TEST(SimulatedDevice, GetsAManagerThatTouchesNothing) {
    tDriftedBoard rig({tModel::kR784, "target", true});
    ASSERT_NE(dynamic_cast<nSylR100::tSimulatedCalibrationManager*>(rig.manager), nullptr);
    // A second request gives the same manager and not a new one.
    EXPECT_EQ(rig.query<nKvCalMgr100::iCalibrationManagerBroker>()->getCalibrationManager(rig.status),
              rig.manager);
    EXPECT_EQ(rig.selfCalibrate(), 0);
    // Nothing is open yet, so even the simulated manager refuses the handle.
    EXPECT_EQ(rig.close(), kStatusInvalidCalibrationHandle);
    // Any password opens it, but the order of calls is still checked: a second open is refused.
    EXPECT_EQ(rig.open(u"any"), 0);
    EXPECT_EQ(rig.open(), kStatusCalibrationAlreadyOpen);
    EXPECT_EQ(rig.adjust(), 0);
    EXPECT_EQ(rig.close(), 0);
    EXPECT_EQ(rig.restore(), 0);
    // Five characters pass here, one more than on a real board, and the old password is not
    // compared.
    EXPECT_EQ(rig.call(&tManager::changePassword, u"", u"fives"), 0);
    EXPECT_EQ(rig.call(&tManager::changePassword, u"", u"sixsix"), kStatusPasswordTooLong);
    // Accepted but not kept: the text read back on the next line is empty.
    EXPECT_EQ(rig.call(&tManager::setUserInformation, u"lab"), 0);
    EXPECT_EQ(rig.getUserText(), u"");
    EXPECT_EQ(rig.getTime(0), 0);
    EXPECT_EQ(rig.manager->getCalibrationInterval(rig.status), 12u);
    EXPECT_EQ(rig.query<nKvCalMgr100::iCalibrationTemperature>()->readTemperature(rig.status), 0);
    EXPECT_EQ(rig.getStoredCalibration(), rig.store);
}

TEST(Remoting, OffersNoExternalCalibration) {
    tDriftedBoard rig({tModel::kR784, "target"});
    EXPECT_EQ(rig.open(), kStatusNotSupported);
    EXPECT_EQ(rig.close(), kStatusNotSupported);
    EXPECT_EQ(rig.restore(), kStatusNotSupported);
    EXPECT_EQ(rig.call(&tManager::changePassword, u"test", u"new"), kStatusNotSupported);

    // Never attached to a device, so it has no host to ask. It answers with all ones and sets the
    // status.
    nSylR100::tRemotingCalibrationManager unattached;
    EXPECT_EQ(unattached.getCalibrationInterval(rig.status), 0xFFFFFFFF);
    EXPECT_EQ(rig.takeCode(), kStatusInconsistent);
}

TEST(Remoting, TrustsNothingThatIsSentToTheBoardsHost) {
    tDriftedBoard rig({tModel::kR784, "target"});
    constexpr i32 kNone = -1;
    const char* const kManager = "nSylR100::tTarselCalibrationManager";
    // Calls as a faulty client could send them. kNone passes no block at all, which differs from a
    // block of size 0. The first case is a proper call and shows that the others fail by their
    // contents and not by the way they are sent.
    const struct {
        const char* className;
        u32 code;
        i32 inSize, outSize, expected;
    } kCases[] = {
        {kManager, 510, kNone, kNone, 0},
        {kManager, 511, 4, 4, kStatusNotSupported},
        {kManager, 502, kNone, 16, kStatusObjectMissing},
        {kManager, 503, 3, 8, kStatusInconsistent},
        {kManager, 506, kNone, kNone, kStatusObjectMissing},
        {kManager, 506, kNone, 3, kStatusInconsistent},
        {kManager, 513, 8, kNone, kStatusInconsistent},
        {"nSylR100::tNetworkVersion", 506, kNone, 4, kStatusWrongClass},
    };
    for (const auto& [className, code, inSize, outSize, expected] : kCases) {
        nSylR100::tRemotingCalibrationManagerSettings settings;
        settings.deviceGUID = rig.kGUID;
        settings.managerClassName = className;
        // The constructor needs a size even where no block will be passed, hence the 0 in place of
        // kNone.
        tFixedSizeControlParameterBlock in(std::max(inSize, 0), rig.status),
            out(std::max(outSize, 0), rig.status);
        // Makes the first word of the input as large as it can be, for those cases that have room
        // for it.
        in.writeU32(0xFFFFFFFF, nullptr);
        nSylR100::callOnHost("target", settings, "nSylR100::tRemotingCalibrationManagerSupervisor", code,
                             inSize != kNone ? &in : nullptr, outSize != kNone ? &out : nullptr, rig.status);
        EXPECT_EQ(rig.takeCode(), expected) << code;
    }
    // Whatever the calls returned, none of them may have written to the chip.
    EXPECT_EQ(rig.getChip(), rig.chip);
}

// Whatever it is asked, it answers with the largest word.
class tLyingSupervisor final
    : public nSylR100::tServiceSupervisor<int, nSylR100::tRemotingCalibrationManagerSettings> {
  public:
    // Static because the broker makes the object itself, and the test has no other way to see
    // which calls arrived.
    static inline std::vector<u32> codes;

    tLyingSupervisor() : tServiceSupervisor({}, {}) {}

  private:
    // The base class wants a service to hand to serve(); the int is never looked at.
    std::unique_ptr<int> makeService(nKvRt120::tDriverProxy&, tStatus2&) override {
        return std::make_unique<int>();
    }
    // Writes to the output block without a check, so it can stand in only for calls that pass one.
    void serve(int&, u32 code, iControlParameterBlock*, iControlParameterBlock* out, tStatus2&) override {
        codes.push_back(code);
        out->writeU32(0xFFFFFFFF, nullptr);
    }
};

TEST(Remoting, TrustsNoLengthThatComesBack) {
    tDriftedBoard rig({tModel::kR784, "target"});
    // Takes the name of the real supervisor for as long as this object lives, so it must outlast
    // the call below.
    const nKvBroker100::tClassImplementation liar(
        "nSylR100::tRemotingCalibrationManagerSupervisor", nKvBroker100::createBrokerObject<tLyingSupervisor>,
        nKvBroker100::destroyBrokerObject, nKvBroker100::getClassToken<tLyingSupervisor>());
    std::u16string text;
    EXPECT_EQ(rig.call(&tManager::getUserInformation, text), kStatusInconsistent);
    // Just the question for the length arrived. The manager refused the answer and never went on
    // to ask for a text of that size. The exchange also empties the list for a later run.
    EXPECT_EQ(std::exchange(tLyingSupervisor::codes, {}), std::vector<u32>{506});
}

TEST(AIRuntimeManager, AveragesBurstsOfAnyLengthByDMAOrByInterrupts) {
    tDriftedBoard rig({tModel::kR754});
    rig.board->setRamp(true);
    // The descriptors that the library returns are constant, so the test copies the descriptor and
    // its input record and points the one at the other. Changing hasDMA in the copy then chooses
    // the way of transfer.
    nSylRLP100::tBoardDescriptor descriptor = *nSylRLP100::findBoardDescriptor(rig.productID, rig.status);
    nSylRLP100::tAIRecord record = *descriptor.aiRecord;
    descriptor.aiRecord = &record;
    for (const bool hasDMA : {true, false}) {
        record.hasDMA = hasDMA;
        nSylR100::tAIRuntimeManager inputs({"", rig.kGUID, &descriptor});
        // Reading needs a configuration first.
        inputs.read(rig.status);
        EXPECT_EQ(rig.takeCode(), kStatusWrongState);
        const u32 channels[] = {0, 1, 3};
        const u8* buffer = nullptr;
        // A short burst, a long one and a short one again: the buffer must be large enough from
        // the start, and a short burst must not include what the long one left behind.
        for (const u32 samples : {2, 1001, 10}) {
            inputs.configure({.divisor = 83, .samples = samples}, channels, rig.status);
            const nSylR100::tInterleavedSamples burst = inputs.read(rig.status);
            ASSERT_EQ(rig.takeCode(), 0);
            // The ramp rises by one with each conversion, and a scan has three, so the third
            // channel reads 2, 5, 8 and so on. For 2 samples the mean is 3.5, for 1001 it is 1502.
            EXPECT_EQ(burst.getMean(2), 2 + 1.5 * (samples - 1));
            // Remembers where the first burst lay; the later ones must lie there too, whatever
            // their length.
            buffer = buffer != nullptr ? buffer : burst.bytes.data();
            EXPECT_EQ(burst.bytes.data(), buffer);
        }
    }
}

TEST(TemperatureSensorSupervisor, AnswersOneReadingAtMost) {
    tDriftedBoard rig({tModel::kR754});
    nSylR100::tPrivateRuntime runtime;
    nSylR100::tTemperatureSensorSettings settings;
    settings.primitiveId = {rig.kGUID, "TemperatureSensor", 0};
    // The id is taken before the settings are added, and the control calls below find the sensor
    // by it.
    const u32 id = runtime.takePrimitiveID(settings, rig.status);
    runtime.add(settings, "nSylR100::tTemperatureSensorSupervisor", rig.status);
    runtime.reserve(rig.status);
    // Gives the code of a failed call or else the first word of the answer, which is the number of
    // readings. An i64 holds both the signed code and the unsigned word.
    const auto ask = [&](u32 code, u32 wanted, u32 outSize) -> i64 {
        tFixedSizeControlParameterBlock in(4, rig.status), out(outSize, rig.status);
        in.writeU32(wanted, nullptr);
        runtime.control(id, code, &in, &out, rig.status);
        return rig.status.code != 0 ? i64{rig.takeCode()} : out.readU32(nullptr);
    };
    EXPECT_EQ(ask(nSylR100::kControlReadSensor, 0, 4), 0);
    // However many are wanted, one is given. The answer takes four bytes for the count and four
    // for the reading, so the 7 bytes of the next call are too few.
    EXPECT_EQ(ask(nSylR100::kControlReadSensor, 0xFFFFFFFF, 8), 1);
    EXPECT_EQ(ask(nSylR100::kControlReadSensor, 1, 7), kStatusInconsistent);
    EXPECT_EQ(ask(nKvRt100::kControlCommit, 1, 8), kStatusNotSupported);
}

}  // namespace
