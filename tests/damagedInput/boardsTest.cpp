// Damaged EEPROM images and stored calibration, and damaged controls for a driver.
#include <memory>
#include <string>
#include <vector>

#include "damagedInput/tDamage.h"
#include "kvdevcfgp/configuration.h"
#include "kvrtp/drivers.h"
#include "kvtaskp/calibration.h"
#include "kvvaror/access/driverControls.h"
#include "kvvaror/configurationStore.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {
namespace {

// Each test spoils one source that the driver relies on, uses the board regardless of the answers,
// then restores the source or restarts the driver and expects an ordinary measurement to succeed.
// What the damaged rounds answer is not compared with anything; they have to return.
class DamagedBoard : public testing::TestWithParam<const char*>, public tTaskRig {
  protected:
    // The rig's own task goes at once, because `measure` makes local tasks.
    DamagedBoard() : tTaskRig(GetParam()) { task.reset(); }

    // Everything that leans on calibration; answers the first error.
    i32 measure(f64& volts) {
        // Three statuses keep the parts apart. `triggered` is never reported, since a model
        // without an analog trigger refuses that part even when its calibration is intact.
        tStatus2 in, triggered, out;
        board.setInput(0, 1.5);
        {
            const auto input = makeTask();
            input->createChannel({}, u"Dev1/ai0", in);
            input->read(&volts, 1, kPatience, in);
            input->setAttribute(kSampleTimingType, kSampleClock, triggered);
            input->setAttribute(kStartTriggerType, kAnalogEdge, triggered);
            input->setAttribute(kStartTriggerAnalogSource, u"Dev1/ai0", triggered);
            input->setAttribute(kStartTriggerLevel, 1.0, triggered);
            input->commit(triggered);
        }
        // Without analog outputs `out` stays 0, and the input alone decides the answer.
        if (device.getDescriptor().aoRecord != nullptr) {
            const auto output = makeTask();
            const f64 level = 1;
            output->createChannel({}, u"Dev1/ao0", out);
            output->setAttribute(kAOMaximum, 10, out);
            output->write(&level, 1, kPatience, out);
        }
        return in.code != 0 ? in.code : out.code;
    }
    void expectToMeasure() {
        f64 volts = 0;
        EXPECT_EQ(measure(volts), 0);
        // `measure` applies 1.5 V, so a reading from 1.48 to 1.52 V passes; wrongly scaled
        // constants would fall outside.
        EXPECT_NEAR(volts, 1.5, 0.02);
    }

    // Calls the calibration manager's queries and changes on whatever the damaged start has left,
    // and drops the answers. A driver client or manager that cannot be had ends it early, which is
    // a valid outcome for a damaged image.
    void askTheBooks() {
        tStatus2 own;
        const auto client = nKvBroker100::takeAs<nKvRt120::iDriverClient>(
            nKvRt120::tDriverBroker::createDriverClient(device.getGUID(), own), &own.code);
        if (client == nullptr)
            return;
        using tBroker = nKvCalMgr100::iCalibrationManagerBroker;
        auto* const broker = nKvBroker100::castTo<tBroker>(
            client->queryInterface(nKvBroker100::staticGetClass<tBroker>(), own));
        nKvCalMgr100::iCalibrationManager* const manager =
            broker != nullptr ? broker->getCalibrationManager(own) : nullptr;
        if (manager == nullptr)
            return;
        // From here each call gets a cleared status, so that the error of one does not keep the
        // next from doing its work.
        client->verifyDevice(own = {});
        for (const u32 area : {0, 1}) {
            tHostTimeAbsolute when;
            manager->getCalibrationTime(when, area, own = {});
            manager->getCalibrationTemperature(area, own = {});
        }
        std::u16string text;
        manager->getUserInformation(text, own = {});
        manager->changePassword(u"test", u"other", own = {});
        manager->restoreExternalCalibration(own = {});
    }

    // The order matters: the driver leaves first, the bytes change while nobody uses them, and the
    // insertion then starts a driver that reads the new image. `own` takes the outcome of that
    // start, which may well be an error.
    void restartWith(const std::vector<u8>& image, tStatus2& own) {
        EXPECT_EQ(device.remove(), 0u) << "left behind";
        for (u32 address = 0; address < image.size(); ++address)
            board.setEEPROM(address, image[address]);
        device.insert(own);
    }

    tDamage damage;
};

INSTANTIATE_TEST_SUITE_P(, DamagedBoard,
                         testing::Values("R754", "R784", "R740", "R745", "R750", "R752", "R763", "R773"),
                         [](const auto& info) { return std::string(info.param); });

TEST_P(DamagedBoard, EEPROMImages) {
    constexpr u32 kChipSize = 1024, kHeaderSize = 64;
    std::vector<u8> whole(kChipSize);
    for (u32 address = 0; address < kChipSize; ++address)
        whole[address] = board.getEEPROM(address);
    for (u32 round = 0; round < 6 && !HasFailure(); ++round) {
        // Each round damages a fresh copy, so damage does not pile up from round to round.
        std::vector<u8> image = whole;
        // Even rounds keep to the first 64 bytes with up to 32 hits, odd ones spread up to 512
        // hits over all 1024 bytes.
        const u32 reach = round % 2 == 0 ? kHeaderSize : kChipSize;
        for (u32 hits = damage.spreadCount(1, reach / 2); hits > 0; --hits)
            damage.hit(std::span(image).first(reach));
        tStatus2 own;
        restartWith(image, own);
        f64 volts = 0;
        measure(volts);
        askTheBooks();
    }
    // The intact image goes back through `status`, which has stayed out of the damaged starts.
    restartWith(whole, status);
    expectToMeasure();
}

TEST_P(DamagedBoard, StoredCalibration) {
    const IkelmObjectEZPtr stored =
        nSylR100::openStore(nullptr, 0, status).openObject(device.getGUID(), status);
    const IkelmObjectEZPtr data = nKvDevCfg100::tDevCfgConfiguration::getCapabilityByCLSID(
                                      stored, nKelm100::kCalibrationSectionClass, status)
                                      .getObjectProperty(nKelm100::kCalibrationData, status);
    // The first call passes no buffer and answers the size; the second one fills the vector.
    std::vector<u8> whole(data.readBytes(0, nullptr, status));
    data.readBytes(static_cast<u32>(whole.size()), whole.data(), status);
    const auto store = [&](const std::vector<u8>& bytes, u32 memory) {
        data.writeBytes(static_cast<u32>(bytes.size()), bytes.data(), status);
        stored.setU32Property(nKelm100::kAIMemoryBytes, memory, status);
        stored.commitChanges(0, status);
    };
    // The property may be missing, and that error must not stay in `status`, which the following
    // calls share.
    tStatus2 absent;
    const u32 memory = stored.getU32Property(nKelm100::kAIMemoryBytes, absent);
    for (u32 round = 0; round < 20 && !HasFailure(); ++round) {
        constexpr std::size_t kLayoutSize = 20;
        std::vector<u8> bytes = damage.spoil(whole);
        // `spoil` may have cut the record below 20 bytes, hence the minimum: `first` must not
        // reach past the end of the span.
        if (round % 2 == 0)
            damage.hit(std::span(bytes).first(std::min(bytes.size(), kLayoutSize)));
        // In about one round of four the memory size is damaged too, so that it can disagree with
        // the record.
        store(bytes, damage.oneIn(4) ? damage.pickWord() : memory);
        f64 volts = 0;
        measure(volts);
    }
    store(whole, memory);
    expectToMeasure();
}

TEST_P(DamagedBoard, DriverControls) {
    u32 refused = 0;
    nKvRt120::tDriverProxy proxy(device.getGUID(), status);
    for (u32 round = 0; round < 200; ++round) {
        // `below` stops one short of its argument, so the codes run from 0 to one past
        // kDriverGetChildDevices.
        const u32 code = static_cast<u32>(damage.below(nSylR100::kDriverGetChildDevices + 2));
        if (code == nSylR100::kDriverRebuild)
            continue;  // takes no block, and long
        nKvRt100::tFixedSizeControlParameterBlock in(damage.spreadCount(1, 64) - 1, status),
            out(damage.spreadCount(1, 64) - 1, status);
        // Writes words until the block refuses one. A block of 0 to 3 bytes has no room for a
        // single word and stays empty.
        for (i32 full = 0; full == 0;)
            in.writeU32(damage.oneIn(2) ? damage.pickWord() : damage.spreadCount(1, 8), &full);
        tStatus2 own;
        proxy.control(code, damage.oneIn(6) ? nullptr : &in, damage.oneIn(6) ? nullptr : &out, own);
        refused += own.code < 0;
    }
    // If nothing had been refused, the damaged blocks would have tested nothing.
    EXPECT_GT(refused, 0u);
    // The accepted controls may have left the driver in any state, so it starts anew before it has
    // to measure.
    restartDevice();
    expectToMeasure();
}

}  // namespace
}  // namespace nTest
