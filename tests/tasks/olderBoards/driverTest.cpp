/*
 * Starts, disturbs, releases and tears down simulated boards and checks what the driver answers to
 * its control codes on the way. Most tests build a tOlderRig, bring it into some state, compare
 * the returned codes and finally let a short acquisition prove that the board still works. An
 * expected failure comes back as a code or goes into a status of its own, whereas rig.status
 * collects what the helpers report. A proxy between the initializer and the driver lets a test act
 * at a chosen point of the start.
 */
#include <cstdlib>
#include <ctime>

#include "acquisition/tImageFolder.h"
#include "kvhostp/deviceRecord.h"
#include "kvroute2p/routing.h"
#include "kvvarop/ai/tBaseAIDeviceFIFO.h"
#include "kvvarop/qrt/tFPGADownloader.h"
#include "kvvaror/access/driverControls.h"
#include "kvvaror/configurationStore.h"
#include "kvvaror/routables/qrtRoutables.h"
#include "support/handMade/digitalTasks.h"
#include "support/refusals.h"
#include "support/tTestDevice.h"
#include "support/tWorker.h"
#include "tOlderRig.h"

namespace nAcquisition {
namespace {

using nKvRt100::tFixedSizeControlParameterBlock;
using enum nSylR100::tDriverControl;

// Opens the store anew at each call, so that a test which restarts the board reads what the latest
// start has put there.
IkelmObjectEZPtr openDevice(tOlderRig& rig) {
    return nSylR100::openStore(u"", 0, rig.status).openObject(rig.device.getGUID(), rig.status);
}

// Resetting the acquisition at the end matters, because a control such as kDriverTearDown is
// refused while a task holds the board. A failed ASSERT leaves this helper but not the test that
// called it.
void expectItAcquires(tOlderRig& rig) {
    ASSERT_EQ(rig.start(rig.makeRequest()), 0);
    EXPECT_EQ(rig.readScans(1000), 1000u);
    EXPECT_EQ(rig.stop(), 0);
    rig.acquisition.reset();
}

// `length` is what the block claims and `bytes` the room it really has after the two numbers of 4
// bytes each. They are separate so that a test can claim 100 bytes in a block with room for 99.
// The image's bytes are not written, as the tests look at its size alone.
i32 download(tOlderRig& rig, i32 kind, u32 length, u32 bytes,
             nKvRt100::iControlParameterBlock* out = nullptr) {
    tFixedSizeControlParameterBlock in(8 + bytes, rig.status);
    in.writeI32(kind, &rig.status.code);
    in.writeU32(length, &rig.status.code);
    return rig.control(kDriverDownload, &in, out);
}

TEST(Start, LoadsTheImagesOfEachModelInTheirOrder) {
    const struct {
        const char* board;
        std::vector<std::string_view> files;
    } cases[] = {
        {"PCI-R753", {"kvR763/pxiR763.cfg", "kvpelm/kvpelm03.cfg", "kvpelm/kvpelm04.cfg"}},
        {"PCI-R745",
         {"kvpelm/kvpelm03.cfg", "kvpelm/kvpelm04.cfg", "kvpelm/kvpelm03.cfg", "kvpelm/kvpelm05.cfg"}},
        {"PCI-R740", {}},
    };
    for (const auto& row : cases) {
        tOlderRig rig(row.board);
        u32 number = 0;
        // Images are counted in the order of loading, not by FPGA: on the PCI-R745 the same file
        // is expected as number 0 and again as number 2.
        for (const std::string_view file : row.files)
            EXPECT_EQ(rig.board.getImage(number++), tImageFolder::makeStandIn(file))
                << row.board << ' ' << file;
        // The number after the last file must be empty, which rules out a surplus image. For the
        // PCI-R740 that is number 0, so it loads none.
        EXPECT_TRUE(rig.board.getImage(number).empty()) << row.board;
    }
}

TEST(Start, MeasuresTheMemoryAndTellsTheStore) {
    tOlderRig rig("PCI-R753");
    // The second, much smaller size shows that a restart measures anew and doesn't keep the value
    // in the store. The size must then agree in the store, in the FIFO's object and in the
    // reported memory.
    for (const u32 bytes : {67'108'864u, 65'536u}) {
        rig.restart([&] { rig.board.setMemory(bytes); });
        EXPECT_EQ(openDevice(rig).getU32Property(nKelm100::kAIMemoryBytes, rig.status), bytes);
        EXPECT_EQ(rig.find<nSylP100::tBaseAIDeviceFIFO>("AIDeviceFIFO")->getSize(), bytes);
        EXPECT_EQ(nSylP100::awaitReportedMemory(rig.device.getID(), rig.status),
                  bytes);  // without an image for it
    }
}

TEST(Start, PutsTheTriggerCoefficientsIntoTheStore) {
    tOlderRig rig("PCI-R753");
    // One more than the 128 expected. If no calibration section is found, the size stays 129 and
    // the assertion below fails. A section that is too long is noticed too, since there is room to
    // read a 129th value.
    std::vector<f32> coefficients(129, -1);
    for (const IkelmObjectEZPtr& section : openDevice(rig).getObjectList(nKelm100::kSections, rig.status)) {
        if (section.isOfClass(nKelm100::kCalibrationSectionClass, rig.status) != 0)
            coefficients.resize(section.getObjectProperty(nKelm100::kCalibrationData, rig.status)
                                    .readBytes(129 * sizeof(f32), coefficients.data(), rig.status) /
                                sizeof(f32));
    }
    ASSERT_EQ(coefficients.size(), 128u);
    EXPECT_EQ(std::ranges::count(coefficients, 1.0f), 64);
    EXPECT_EQ(std::ranges::count(coefficients, 0.0f), 64);
}

TEST(Start, UpgradesAnOldEEPROMOnce) {
    // Makes conversions of local time independent of the machine's time zone. It holds for the
    // whole process, hence also for the tests that run after this one.
    setenv("TZ", "UTC", 1);
    tzset();
    tOlderRig rig("PCI-R740");
    // The old contents are put in within the restart, so that they are there before the start
    // reads them. The year goes low byte first: 2005 becomes 213 at 508 and 7 at 509.
    rig.restart([&] {
        for (const auto& [address, value] :
             {std::pair(503, 10), {506, 15}, {507, 6}, {508, 2005 % 256}, {509, 2005 / 256}})
            rig.board.setEEPROM(address, static_cast<u8>(value));
    });
    const auto getBytes = [&](u32 first, u32 count) {
        std::vector<u8> bytes;
        while (count-- > 0)
            bytes.push_back(rig.board.getEEPROM(first++));
        return bytes;
    };
    EXPECT_EQ(getBytes(282, 6), (std::vector<u8>{0x00, 0x20, 0xD5, 0xBE, 0x00, 0x00}));
    EXPECT_EQ(rig.board.getEEPROM(503), 11);

    // All 512 bytes are kept for comparison, so that a second upgrade would show wherever it
    // wrote.
    const std::vector<u8> upgraded = getBytes(0, 512);
    rig.restart([&] { rig.board.breakEEPROM(0); });  // a write would fail the start
    EXPECT_EQ(getBytes(0, 512), upgraded);
    expectItAcquires(rig);
}

TEST(Start, SwitchesThePLLOnWhereThereIsOne) {
    constexpr std::string_view kWithPLL[]{"PXI-R745", "PXI-R750"};
    for (const nSylRLP100::tBoardDescriptor& descriptor : nSylRLP100::getBoardDescriptors()) {
        if (descriptor.qrtRecord == nullptr)
            continue;
        SCOPED_TRACE(descriptor.name);
        tOlderRig rig(descriptor.name);
        // Logging is switched on within the restart, so that the log covers this start and not the
        // one that built the rig.
        rig.restart([&] { rig.board.setLogging(true); });
        std::vector<tRegisterAccess> stores = rig.takeStores(0x40);
        // Stores of 0 are no sign of a PLL being switched on, so they don't count for either kind
        // of board.
        std::erase_if(stores, [](const tRegisterAccess& store) { return store.value == 0; });
        if (std::ranges::count(kWithPLL, descriptor.name) == 0) {
            EXPECT_TRUE(stores.empty()) << "name this board in kWithPLL, if it has a PLL";
            continue;
        }
        ASSERT_EQ(stores.size(), 2u);
        // The second value, 3, keeps the bit of the first and adds another one, about 101 ms
        // later. The wait between them is part of what is checked.
        EXPECT_EQ(stores[0].value, 1u);
        EXPECT_EQ(stores[1].value, 3u);
        EXPECT_NEAR(stores[1].time - stores[0].time, 101 * kMillisecond, kMillisecond);
    }
}

// Lets somebody else do something behind one control of the start.
class tCrowdedProxy final : public nKvRt120::tDriverProxy {
  public:
    // Names a control by its code and by how often it has come: {kDriverGetProductID, 2} is the
    // second one with that code.
    struct tPlace {
        u32 code, time;  // the first is 1
    };
    tCrowdedProxy(tOlderRig& rig, tPlace place, std::function<void()> turn)
        : tDriverProxy(rig.device.getGUID(), rig.status), place_(place), turn_(std::move(turn)) {}
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 tStatus2& status) override {
        // The driver answers first and the turn comes after, before the initializer gets to see
        // the answer. It thus falls exactly between two steps of the start.
        tDriverProxy::control(code, in, out, status);
        // The count goes down for matching codes alone. From 2 it reaches 0 at the second match
        // and runs the turn; a further match wraps it round to a huge number, so the turn isn't
        // repeated.
        if (code == place_.code && --place_.time == 0)
            turn_();
    }

  private:
    tPlace place_;
    const std::function<void()> turn_;
};

TEST(Start, OfABoardThatRunsStartsItAnewUnlessItIsInUse) {
    for (const char* name : {"PCI-R741", "PCI-R745", "PXI-R753"}) {
        tOlderRig rig(name);
        EXPECT_EQ(rig.runInitializer(), 0);
        ASSERT_EQ(rig.start(rig.makeRequest()), 0);
        // The refused start must not touch the running acquisition, which is why the scans are
        // read after it.
        EXPECT_EQ(rig.runInitializer(), kStatusHeldByOther);
        EXPECT_EQ(rig.readScans(1000), 1000u);
        EXPECT_EQ(rig.stop(), 0);
        rig.acquisition.reset();
        // A released board is refused with the same code as one in use, until it has been
        // reclaimed.
        EXPECT_EQ(rig.control(kDriverRelease), 0);
        EXPECT_EQ(rig.runInitializer(), kStatusHeldByOther);
        EXPECT_EQ(rig.control(kDriverReclaim), 0);
        expectItAcquires(rig);
    }
}

TEST(Start, ThatMeetsSomebodyElseLeavesAWorkingBoard) {
    // `control` is what the other one does, `answer` what it gets and `code` how the start ends.
    // In each row exactly one of the two is 0: either the other one is refused and the start
    // succeeds, or it gets its way and the start fails.
    const struct {
        const char* name;
        tCrowdedProxy::tPlace place;
        u32 control;
        i32 answer, code;
    } cases[] = {
        {"PCI-R741",
         {kDriverGetProductID, 2},
         kDriverRelease,
         0,
         kStatusResourceGone},  // about to take the EEPROM
        {"PCI-R741",
         {kDriverGetProductID, 1},
         kDriverRelease,
         0,
         kStatusHeldByOther},  // about to take the board
        {"PCI-R745",
         {kDriverDownload, 1},
         kDriverRebuild,
         kStatusNotInThisMode,
         0},  // the FPGA only measures its memory
        {"PCI-R745", {kDriverDownload, 2}, kDriverRebuild, 0, kStatusNotInThisMode},
        {"PCI-R745", {kDriverDownload, 3}, kDriverCreateResources, kStatusNotInThisMode, 0},
    };
    for (const auto& [name, place, control, answer, code] : cases) {
        SCOPED_TRACE(testing::Message() << place.code << ' ' << place.time);
        tOlderRig rig(name);
        tCrowdedProxy proxy(rig, place, [&] { EXPECT_EQ(rig.control(control), answer); });
        EXPECT_EQ(rig.runInitializer(proxy), code);
        // Undoes the release in the first two rows. In the others nothing was released, and the
        // control answers 0 all the same.
        EXPECT_EQ(rig.control(kDriverReclaim), 0);
        expectItAcquires(rig);
    }
}

TEST(Start, WaitsForTheEEPROMAndNotForEver) {
    // A holder that leaves after 100 ms is waited for, one that stays for 60 seconds is not.
    for (const u32 milliseconds : {100, 60'000}) {
        tOlderRig rig("PXI-R753");
        const nKvRt100::tGeneralIdentifier eeprom(rig.device.getGUID(), "tEEPROM", 0);
        nKvRt100::tResourcePool* const root = nKvRt100::tResourcePool::instance(rig.status);
        tStatus2 own;
        std::optional<tWorker> reader;
        // The EEPROM is reserved in the middle of the start, on its own thread, and released by
        // another one, so that the start can wait meanwhile.
        tCrowdedProxy proxy(rig, {8, 1}, [&] {
            root->reserveResource(eeprom, nullptr, own);
            reader.emplace([&] {
                tThreadUtility::sleep(milliseconds);
                root->releaseResource(eeprom, nullptr, own);
            });
        });
        EXPECT_EQ(rig.runInitializer(proxy), milliseconds == 100 ? 0 : kStatusHeldByOther);
        // The worker must have ended before `own` is read, as it writes its status there, and
        // before the acquisition, as it may still hold the EEPROM.
        reader.reset();
        EXPECT_EQ(own.code, 0);
        expectItAcquires(rig);
    }
}

TEST(FailedStart, IsToldToEverybodyUntilItsCauseIsGone) {
    for (const char* name : {"PCI-R753", "PCI-R745"}) {
        tOlderRig rig(name);
        // First the failure's code must come from the pools, the controls and a task alike. Then
        // the cause is mended, the driver torn down and the initializer run again. The cause has
        // to go first, since the initializer would meet it again.
        const auto expectRecovery = [&](i32 code, const std::function<void()>& mend) {
            for (const char* pool : {"AIADC", "tEEPROM", "QRTCounter0"})
                EXPECT_EQ(rig.tryToReserve(pool), code) << name;
            EXPECT_EQ(rig.control(kDriverRebuild), code);
            EXPECT_EQ(rig.control(kDriverRelease), code);
            EXPECT_EQ(rig.start(rig.makeRequest()), code);
            mend();
            EXPECT_EQ(rig.control(kDriverTearDown), 0);
            EXPECT_EQ(rig.runInitializer(), 0);
            expectItAcquires(rig);
        };
        for (const std::string_view file : tImageFolder::listImages(rig.descriptor)) {
            // The file is removed within the restart, so that just this one is absent when the
            // start looks for it. Afterwards `provide` puts it back, and the next round removes
            // another one.
            rig.restart([&] { std::filesystem::remove(tImageFolder::getPath(file)); });
            expectRecovery(kStatusFileNotOpened, [&] { tImageFolder::provide(rig.descriptor); });
        }
        rig.restart([&] { rig.board.hold(0x05, true); });
        expectRecovery(kStatusHardwareNotReady, [&] { rig.board.hold(0x05, false); });
        rig.restart([&] { rig.board.hold(0x05, true); });  // and it goes as it is
    }
}

// DMA has told of the last sample before the FIFO runs.
void startWhenAllHasMoved(nTest::tCorrelatedTask output) {
    using enum nTest::tDigitalTask::tID;
    ASSERT_EQ(output.commit() | output.write(nTest::makePattern(output.plan.total)).code, 0);
    ASSERT_EQ(output.control(kTap, nKvRt100::kControlArm) | output.control(kFIFO, nKvRt100::kControlArm), 0);
    // These three move the data into the FIFO. The tap stays armed and is started after the sleep,
    // so that nothing has left the FIFO by then.
    for (const auto id : {kStream, kCoordinator, kChannel})
        ASSERT_EQ(output.control(id, nKvRt100::kControlStart), 0);
    tThreadUtility::sleep(1);
    EXPECT_EQ(output.control(kTap, nKvRt100::kControlStart), 0);
    EXPECT_EQ(output.stop(), kWarningStoppedEarly);
}

TEST(Start, ASimulatedDeviceNeedsNoFileAndRunsATaskWithoutSamples) {
    const nKvHostSim::tVirtualTime time;
    constexpr u32 kID = 0x5100;
    const nKvBroker100::tGUID guid(std::array<u32, 4>{kID, 1, 2, 3});
    for (const nSylRLP100::tBoardDescriptor& descriptor : nSylRLP100::getBoardDescriptors()) {
        if (descriptor.qrtRecord == nullptr)
            continue;
        SCOPED_TRACE(descriptor.name);
        tStatus2 status;
        // The order is that of a real arrival: the store knows the device, then the host has it
        // and starts it, then the driver starts. It is undone backwards below, as the next
        // descriptor uses the same ID and GUID.
        nKelm100::addDevice(
            {.hostName = {}, .guid = guid, .name = u"Sim", .productID = descriptor.productID, .simulated = 1},
            status);
        nKvHostSim::addDevice({.id = kID, .productID = descriptor.productID, .kindTag = kTagSimulated},
                              &status.code);
        nKvHostSim::startDevice(kID, &status.code);
        nKvRt120::tDriverBroker::startDevice(
            {guid, kID, "", "nSylR100::tDriver", "nSylR100::tDriverInitializer", ""}, status);
        for (const u32 scans : {0, 1000}) {
            const tRequest request{.range = getLimits(descriptor).usualRange, .rate = 20'000, .scans = scans};
            tAcquisition acquisition(descriptor, guid, request, status);
            acquisition.commit(status);
            acquisition.start(status);
            // The stop may end with a warning, which is kept out of `status`, as that must be 0 at
            // the end of the round.
            tStatus2 end;
            acquisition.stop(end);
            EXPECT_GE(end.code, 0);
            std::vector<i16> scan(request.channels);
            EXPECT_EQ(acquisition.read(scan.data(), 1, 0, end), 0u);
        }
        for (const auto way : {nSylR100::tAOTask::kByDMA, nSylR100::tAOTask::kByInterrupt}) {
            if (descriptor.aoRecord == nullptr)
                break;
            nSylR100::tAOTask output(guid, {.way = way,
                                            .bufferSize = 10,
                                            .isRegenerating = true,
                                            .fifoSize = 2048,
                                            .granularity = 2,
                                            .hasRing = descriptor.aoRecord->outputWindow != nullptr});
            EXPECT_EQ(output.bringUp(), 0);
            EXPECT_EQ(output.commit(), 0);
            EXPECT_EQ(output.writeRamp(10), 0);
            EXPECT_EQ(output.start(), 0);
            EXPECT_EQ(output.stop(), 0);
        }
        if (descriptor.cdioRecord != nullptr)
            startWhenAllHasMoved({guid, {.isOutput = true, .total = 100}});
        nKvRt120::tDriverBroker::stopDevice(guid, status);
        nKelm100::removeDevice(guid, status);
        EXPECT_EQ(status.code, 0) << status.getFile() << ':' << status.getLine();
        EXPECT_EQ(nKvHostSim::removeDevice(kID), 0u);
    }
}

TEST(Start, SurvivesEachRefusedAllocation) {
    for (const char* name : {"PCI-R740", "PXI-R745", "PCI-R763"}) {
        tOlderRig rig(name);
        // Made before the loop, so that its own allocations are not among the refused ones.
        nKvRt120::tDriverProxy proxy(rig.device.getGUID(), rig.status);
        for (u32 granted = 0;; ++granted) {
            // The rig has already brought the board up, so even the first round must tear down.
            // Later it also shows that a creation which broke off can be cleared away. The last
            // round is not refused and leaves the resources in place for the acquisition.
            ASSERT_EQ(rig.control(kDriverTearDown), 0);
            const auto told = nTest::refuse(granted, [&](tStatus2& own) {
                proxy.control(kDriverCreateResources, nullptr, nullptr, own);
            });
            if (!told)
                break;
            ASSERT_TRUE(nTest::isLackOfMemory(*told)) << name << ' ' << granted;
        }
        expectItAcquires(rig);
    }
}

TEST(Control, AnswersQuestionsAndRefusesWhatItDoesNotKnow) {
    tOlderRig rig("PCI-R740");
    EXPECT_EQ(rig.ask(11), rig.descriptor.productID);
    EXPECT_EQ(rig.ask(15), 1);
    EXPECT_EQ(rig.ask(19), 0);
    EXPECT_EQ(nSylRLP100::findBoardDescriptorForDevice(static_cast<u32>(rig.ask(7)), rig.status),
              &rig.descriptor);
    for (const u32 code : {0, 4, 9, 12, 13, 14, 16, 20, 35, 36})
        EXPECT_EQ(rig.control(code), kStatusNotSupported) << code;
    // One byte less than a number of 32 bits needs. A block that is absent and one that is too
    // short are told apart by their codes.
    tFixedSizeControlParameterBlock tooShort(3, rig.status);
    for (const u32 code : {kDriverReserveRouting, kDriverReleaseRouting, kDriverGetDeviceID, kDriverDownload,
                           kDriverGetProductID, kDriverGetKind, kDriverStartFailed, kDriverIsSimulated}) {
        EXPECT_EQ(rig.control(code), kStatusObjectMissing) << code;
        EXPECT_EQ(rig.control(code, &tooShort, &tooShort), kStatusInconsistent) << code;
    }
    expectItAcquires(rig);
}

TEST(Control, LoadsNoImageUnderThePrimitives) {
    tOlderRig rig("PCI-R750");
    EXPECT_EQ(download(rig, 2, 100, 99), kStatusInconsistent);
    // Kinds outside 1 to 5 are answered with 0 and load nothing, while the known kinds are refused
    // as long as the driver's primitives exist.
    for (const i32 kind : {-1, 0, 6, 7})
        EXPECT_EQ(download(rig, kind, 100, 100), 0);
    for (const i32 kind : {1, 2, 3, 4, 5})
        EXPECT_EQ(download(rig, kind, 100, 100), kStatusNotInThisMode);
    // The start has used the numbers 0 to 3, so an image that got through in spite of the refusal
    // would be number 4. After the release, kinds 2 and 5 become numbers 4 and 5.
    EXPECT_TRUE(rig.board.getImage(4).empty());

    EXPECT_EQ(rig.control(kDriverRelease), 0);
    EXPECT_EQ(download(rig, 1, 100, 100), kStatusObjectMissing);  // this model has no first FPGA to load
    for (const i32 kind : {2, 5}) {
        // Room for one number: the download answers with the size of the memory, here 64 << 20 =
        // 67,108,864 bytes.
        tFixedSizeControlParameterBlock size(4, rig.status);
        EXPECT_EQ(download(rig, kind, 100, 100, &size), 0);
        EXPECT_EQ(size.readU32(&rig.status.code), 64u << 20);
    }
    EXPECT_EQ(rig.board.getImage(5).size(), 100u);
    EXPECT_EQ(rig.control(kDriverReclaim), 0);
    expectItAcquires(rig);
}

TEST(Control, OfADriverWithoutADeviceHasNothingToTearDown) {
    tStatus2 status;
    // Created by its class name and given no device, so there is nothing that either control could
    // work on.
    const auto driver = nKvBroker100::createByName<nKvRt100::iDriver>("nSylR100::tDriver", &status.code);
    for (const u32 code : {kDriverRebuild, kDriverTearDown}) {
        tStatus2 own;
        driver->control(code, nullptr, nullptr, own);
        EXPECT_EQ(own.code, kStatusUnavailable) << code;
    }
}

TEST(Control, TakesNothingAwayFromATaskButByARebuild) {
    tOlderRig rig("PCI-R773");
    ASSERT_EQ(rig.start(rig.makeRequest()), 0);
    for (const u32 code : {kDriverRelease, kDriverCreateResources, kDriverTearDown})
        EXPECT_EQ(rig.control(code), kStatusHeldByOther) << code;
    EXPECT_EQ(rig.readScans(1000), 1000u);
    // The rebuild goes through although the task has not been stopped. kDriverCreateResources,
    // refused above, then answers 0 even when the resources exist already.
    for (const u32 code : {kDriverRebuild, kDriverCreateResources, kDriverCreateResources}) {
        EXPECT_EQ(rig.control(code), 0) << code;
        expectItAcquires(rig);
    }
    EXPECT_EQ(rig.control(kDriverTearDown), 0);
    EXPECT_EQ(rig.tryToReserve("AIADC"), kStatusResourceGone);
    EXPECT_EQ(rig.ask(5), kStatusNotInThisMode);
    // The code handed over here is what a reservation fails with from now on, in place of
    // kStatusResourceGone. Creating the resources ends that.
    EXPECT_EQ(rig.tell(18, kStatusFPGANotDone), 0);
    EXPECT_EQ(rig.tryToReserve("AIADC"), kStatusFPGANotDone);
    EXPECT_EQ(rig.control(kDriverCreateResources), 0);
    expectItAcquires(rig);
}

TEST(Control, TakesNothingAwayFromWhoHoldsTheEEPROM) {
    tOlderRig rig("PCI-R740");
    const nKvRt100::tGeneralIdentifier eeprom(rig.device.getGUID(), "tEEPROM", 0);
    nKvRt100::tResourcePool* const root = nKvRt100::tResourcePool::instance(rig.status);
    // Reserved directly in the root pool, without a task, which is enough to keep the driver from
    // being torn down.
    root->reserveResource(eeprom, nullptr, rig.status);
    EXPECT_EQ(rig.control(kDriverTearDown), kStatusHeldByOther);
    root->releaseResource(eeprom, nullptr, rig.status);
    EXPECT_EQ(rig.control(kDriverTearDown), 0);
}

TEST(Control, AReleasedDeviceIsSomebodyElses) {
    tOlderRig rig("PXI-R753");
    EXPECT_EQ(rig.control(kDriverReclaim), 0);
    // Releases are not counted: the second one answers 0 too, and a single reclaim below undoes
    // both.
    for (u32 times = 0; times < 2; ++times)
        EXPECT_EQ(rig.control(kDriverRelease), 0);
    EXPECT_EQ(rig.tryToReserve("AIADC"), kStatusResourceGone);
    for (const u32 code : {kDriverRebuild, kDriverReserveRouting, kDriverReleaseRouting,
                           kDriverCreateResources, kDriverStartFailed})
        EXPECT_EQ(rig.control(code), kStatusNotInThisMode) << code;
    EXPECT_EQ(rig.control(kDriverTearDown), kStatusHeldByOther);
    EXPECT_EQ(rig.control(kDriverReclaim), 0);
    expectItAcquires(rig);
}

TEST(Control, SuspendedRoutingKeepsTheMasterTimebaseOffTheTriggerBus) {
    constexpr u32 kTriggerBus = 0x3A;
    tOlderRig rig("PCI-R745");
    rig.board.setLogging(true);
    // Control 5 suspends the routing and answers with the state that it found, and control 6 ends
    // this and sets the state it is given. A second 5 is therefore refused until a 6 has come, and
    // after a 6 with 1 the next 5 answers 1.
    EXPECT_EQ(rig.ask(5), 0);
    EXPECT_EQ(rig.ask(5), kStatusHeldByOther);
    EXPECT_EQ(rig.takeChipStores(kTriggerBus), std::vector<u32>{});
    EXPECT_EQ(rig.tell(6, 1), 0);
    EXPECT_EQ(rig.ask(5), 1);
    // Somebody else's attempt to reserve the routing fails while it is suspended. takeCode also
    // clears that failure from rig.status, which the rig uses further on.
    nKvRoute210::tPoolOfRoutingPools::reserveAll(rig.device.getGUID(), rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusHeldByOther);
    EXPECT_EQ(rig.tell(6, 1), 0);
    // The first tell writes 2, the suspension after it 0 and the second tell 2 again. The first
    // round wrote nothing, as the state was 0.
    EXPECT_EQ(rig.takeChipStores(kTriggerBus), (std::vector<u32>{2, 0, 2}));
}

TEST(Routables, TheDriverOfPFI7IsOnWheneverTheChipDrivesIt) {
    const auto board = nSimulation::tBoard::create(nSimulation::tModel::kR740, 0);
    const tTestDevice device(board.get());
    tStatus2 status;
    nKvQrt200::tMemMappedQRT chip(device.getBus(), device.getWindow(), &status);
    nSylRLP100::tQRT_Sylvar registers(device.getBus(), device.getWindow(), &status);
    nSylR100::tRoutableQRTWrapperForSyLegacy routable(registers, chip);
    using tStores = std::vector<std::pair<u32, u32>>;
    // Takes the log, so that each comparison sees just the stores since the last one. Accesses at
    // offset 0 are left out.
    const auto takeStores = [&] {
        tStores stores;
        for (const tRegisterAccess& access : board->takeLog()) {
            if (access.offset != 0)
                stores.emplace_back(access.offset, access.value);
        }
        return stores;
    };
    constexpr u32 kPFI0 = 0x08000036, kPFI7 = 0x40000036;
    board->setLogging(true);
    routable.setRoutingAttributes({{kPFI0, 1}, {kPFI7, 1}, {kPFI7, 0}, {kPFI0, 0}}, status);
    // Register 2 has bit 0x01 for PFI0 and 0x80 for PFI7, and the 2 in register 0xF is the driver.
    // It goes on before 0x81 lets the chip drive PFI7 and off after the store of 1 has ended that.
    // PFI0 alone doesn't touch it.
    EXPECT_EQ(takeStores(), (tStores{{2, 1}, {0xF, 2}, {2, 0x81}, {2, 1}, {0xF, 0}, {2, 0}}));
    for (const u32 value : {1, 0})
        routable.setRoutingAttribute(kPFI7, value, status);
    EXPECT_EQ(takeStores(), (tStores{{0xF, 2}, {2, 0x80}, {2, 0}, {0xF, 0}}));
    // The field is one bit wide, so 2 is refused before anything is stored, the driver's register
    // included.
    routable.setRoutingAttributes({{kPFI7, 2}}, status);
    EXPECT_EQ(status.code, kStatusFieldValueTooWide);
    EXPECT_EQ(takeStores(), tStores{});
}

}  // namespace
}  // namespace nAcquisition
