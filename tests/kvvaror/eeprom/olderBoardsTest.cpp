/*
 * Starts simulated older boards with chosen EEPROM contents and checks what the driver makes of
 * them. Stored trims must shift the samples of analog scans, and a start must copy trigger
 * coefficients into the configuration store, upgrade an old layout and repair damaged bytes
 * without harm from a misread or a power cut. The last tests verify and re-enable a board through
 * a driver client. Most changes to the chip go in between a remove and an insert, because the
 * driver evaluates the bytes when it starts.
 */
#include <bit>
#include <cstdlib>

#include "acquisition/tSimulatedDevice.h"
#include "kvdevcfgp/configuration.h"
#include "kvrtkit/driverParameters.h"
#include "kvrtkit/reservers.h"
#include "kvvarop/calibration/qrt/tRefVoltageController.h"
#include "kvvaror/configurationStore.h"
#include "kvvaror/eeprom/eepromExports.h"
#include "kvvarorlp/boards/productIDs.h"
#include "kvvarorlp/tModuleWide.h"
#include "support/handMade/tAcquisition.h"
#include "support/loadedModule.h"
#include "support/probes.h"
#include "support/tEEPROMRig.h"
#include "support/tStatusHolder.h"

using namespace nTest;
using namespace nSylRLP100::nProductID;

namespace {

// An older board as the framework starts it.
struct tOlderDevice : tStatusHolder {
    // The status sits in the base class and so exists before the device that reports into it. The
    // product ID must be one with a descriptor, since the result is dereferenced at once.
    explicit tOlderDevice(u32 productID)
        : device(*nSylRLP100::findBoardDescriptor(productID, status), status) {}
    // An error left in the status fails the test here, so a test that expects one has to fetch it
    // with takeCode first.
    ~tOlderDevice() {
        EXPECT_EQ(device.remove(), 0u);
        EXPECT_EQ(status.code, 0);
    }

    // The bytes are changed while the device is removed, so the following start is the first to
    // see them. An empty list gives a plain restart.
    void restartWith(std::initializer_list<std::pair<u32, u8>> bytes) {
        device.remove();
        for (const auto& [address, value] : bytes)
            board.setEEPROM(address, value);
        device.insert(status);
    }
    tBytes getChip(u32 address, u32 count) { return nTest::getEEPROMBytes(board, address, count); }
    // Puts the same voltage on each channel, acquires 16 scans and returns the first. Samples are
    // interleaved by channel, so cutting the buffer to the channel count leaves one sample per
    // channel.
    std::vector<i16> readScan(u32 channels, const nSylRLP100::tScaledRange& range, f64 volts) {
        for (u32 channel = 0; channel < channels; ++channel)
            board.setInput(channel, volts);
        nAcquisition::tAcquisition task(device.getDescriptor(), device.getGUID(),
                                        {.channels = channels, .range = range, .rate = 50'000, .scans = 16},
                                        status);
        task.commit(status);
        task.start(status);
        std::vector<i16> samples(16 * channels);
        task.read(samples.data(), 16, 1000, status);
        task.stop(status);
        task.uncommit(status);
        samples.resize(channels);
        return samples;
    }
    std::unique_ptr<nKvRt120::iDriverClient> makeClient() {
        return nKvBroker100::takeAs<nKvRt120::iDriverClient>(
            nKvRt120::tDriverBroker::createDriverClient(device.getGUID(), status), &status.code);
    }

    // Declared ahead of the device so that it is destroyed after it.
    const nKvHostSim::tVirtualTime time;
    nAcquisition::tSimulatedDevice device;
    nSimulation::tBoard& board = device.getBoard();
};

using tScan = std::vector<i16>;

TEST(StoredTrims, ActOnAnR745) {
    tOlderDevice rig(kPCI_R745);
    // Half of the range gives half of the positive codes: 5 / 10 * 2048 = 1024. The 16-bit boards
    // below give 5 / 10 * 32768 = 16384.
    EXPECT_EQ(rig.readScan(1, nSylRLP100::k10V, 5), tScan{1024});
    EXPECT_EQ(writeEEPROM("Dev1", 235, 192), 0);
    rig.restartWith({});
    // The changed trim lowers channel 0 by 5 codes and leaves channel 1 as it was.
    EXPECT_EQ(rig.readScan(2, nSylRLP100::k10V, 5), (tScan{1019, 1024}));
}

TEST(StoredTrims, ActOnOneChannelAndRangeOfAnR753) {
    tOlderDevice rig(kPCI_R753);
    rig.restartWith({{164, 192}});
    // Each scan below applies half of its range, so an untouched channel reads 16384 in all of
    // them.
    tScan expected(8, 16384);
    EXPECT_EQ(rig.readScan(8, nSylRLP100::k10V, 5), expected);
    EXPECT_EQ(rig.readScan(8, nSylRLP100::k2500mV, 1.25), expected);
    EXPECT_EQ(rig.readScan(8, nSylRLP100::k1250mV, 0.625), expected);
    // The one changed byte belongs to channel 5 in the 5 V range: only this sample moves, by 82
    // codes, and the other ranges stay exact.
    expected[5] = 16302;
    EXPECT_EQ(rig.readScan(8, nSylRLP100::k5V, 2.5), expected);
}

TEST(StoredTrims, ComeBackForTheSameChannelsAfterSettingByHand) {
    tOlderDevice rig(kPCI_R750);
    tStatus2& status = rig.status;
    const nKvRt100::tGeneralIdentifier identifier(rig.device.getGUID(), "AIRefVoltageController", 0);
    auto& inputs = *nKvRtkit100::reserveTyped<nSylP100::tRefVoltageController>(identifier, nullptr, status);
    EXPECT_EQ(rig.readScan(1, nSylRLP100::k10V, 5), tScan{16384});
    // In this state the scan must not load the stored trims over the value written by hand, which
    // shows as 10 codes more.
    inputs.setLoadingState(1, status);
    inputs.writeCaldac(6, 0, 178, status);
    EXPECT_EQ(rig.readScan(1, nSylRLP100::k10V, 5), tScan{16394});
    inputs.setLoadingState(0, status);
    // The channel is the same as in the scan before, so the trims must be loaded again even though
    // the channel list has not changed.
    EXPECT_EQ(rig.readScan(1, nSylRLP100::k10V, 5), tScan{16384});
    nKvRt100::tResourcePool::instance(status)->releaseResource(identifier, nullptr, status);
}

TEST(OlderStart, PutsTheTriggerCoefficientsIntoTheStore) {
    for (const auto& [productID, channels] : {std::pair(kPCI_R753, 8u), {kPXI_R762, 4}}) {
        tOlderDevice rig(productID);
        std::vector<u32> expected;
        for (u32 index = 0; index < 128; ++index) {
            // Numbers the words from 512 on through their last byte, the lowest in value, so a
            // swapped or missing word is noticed. The index stays below 128 and fits the byte.
            rig.board.setEEPROM(512 + 4 * index + 3, static_cast<u8>(index));
            // Each channel has four words and each block eight channels: index 37 gives 37 / 4 % 8
            // = 1. The R762 has four channels, so half of the 128 words are left out.
            if (index / 4 % 8 < channels)
                expected.push_back((index % 2 == 0 ? std::bit_cast<u32>(1.0f) : 0) + index);
        }
        rig.restartWith({});
        tStatus2& status = rig.status;
        const IkelmObjectEZPtr data =
            nKvDevCfg100::tDevCfgConfiguration::getCapabilityByCLSID(
                nSylR100::openStore(nullptr, 0, status).openObject(rig.device.getGUID(), status),
                nKelm100::kCalibrationSectionClass, status)
                .getObjectProperty(nKelm100::kCalibrationData, status);
        // Larger than the 128 words possible, so surplus data would show in the size after the
        // read.
        std::vector<u32> stored(200);
        stored.resize(data.readBytes(800, stored.data(), status) / 4);
        EXPECT_EQ(stored, expected);
        EXPECT_EQ(stored.size(), rig.device.getDescriptor().calRecord->triggerCoefficientCount);
    }
}

TEST(OlderStart, UpgradesAnOldLayoutOnce) {
    // Stands in for the driver's settings: no numeric value is found, and just one text key has
    // content, which the upgrade stores on the chip.
    struct : nKvRtkit100::iGlobalDriverParametersDataProvider {
        bool getValue(std::string_view, std::u16string_view, u32&, tStatus2&) override { return false; }
        std::string getText(std::string_view, std::string_view key, tStatus2&) override {
            return key == "UpgradeSecondPassword" ? "own" : "";
        }
    } settings;
    const nSylRLP100::tModuleWide<nKvRtkit100::tGlobalDriverParametersImpl> parameters(settings);
    // The upgraded bytes are compared exactly, so they must not depend on the time zone of the
    // machine.
    setenv("TZ", "UTC", 1);

    tOlderDevice rig(kPCI_R740);
    rig.restartWith({{503, 10}, {506, 15}, {507, 6}, {508, 0xD5}, {509, 0x07}, {379, 130}, {497, 0}});
    EXPECT_EQ(rig.getChip(278, 10), (tBytes{4, 1, 0, 0, 0x00, 0x20, 0xD5, 0xBE, 0, 0}));
    // The text "own" is stored last character first, two bytes each with the zero in front: n at
    // 293, w at 295, o at 297.
    EXPECT_EQ(rig.getChip(288, 20),
              (tBytes{0, 0, 0, 0, 0, 'n', 0, 'w', 0, 'o', 0, 0, 0, 0, 0, 0, 0, 'V', 0, 'K'}));
    EXPECT_EQ(rig.board.getEEPROM(503), 11);

    const tBytes upgraded = rig.getChip(0, 512);
    rig.board.breakEEPROM(0);  // any write would show
    rig.restartWith({});
    EXPECT_EQ(rig.getChip(0, 512), upgraded);
    EXPECT_EQ(upgraded[497], 0);
}

TEST(OlderStart, AMisreadBitSpoilsNothingThatIsStored) {
    using tChanges = std::initializer_list<std::pair<u32, u8>>;
    const tChanges asItIs{}, oldLayout{{503, 10}, {506, 15}, {507, 6}, {508, 0xD5}, {509, 7}, {379, 130}};
    const struct {
        u32 productID;
        // Refers to the lists named above, which own their elements for the whole test.
        const tChanges& chip;
        std::vector<u32> misread;
    } kCases[]{{kPCI_R740, asItIs, {503}},
               {kPXI_R745, asItIs, {503, 497}},
               {kPCI_R750, oldLayout, {503, 506, 509, 379}}};
    for (const auto& [productID, chip, misread] : kCases) {
        tOlderDevice rig(productID);
        rig.restartWith(chip);
        // The result of an undisturbed start is the reference for all misreads of this board.
        const tBytes expected = rig.getChip(0, 512);
        for (const u32 address : misread) {
            rig.board.misreadEEPROM(address, 8);
            // Puts the old bytes back first, so that an upgrade has to run again while the bit is
            // misread. The plain restart after it must then end with the reference bytes.
            rig.restartWith(chip);
            rig.restartWith({});
            EXPECT_EQ(rig.getChip(0, 512), expected) << rig.device.getDescriptor().name << " " << address;
        }
    }
}

TEST(OlderStart, RepairsAnR745AlsoAfterAPowerCut) {
    tOlderDevice rig(kPXI_R745);
    rig.board.breakEEPROM(2);
    // The repair stops after two bytes. The start reports no error for it, as the rig's destructor
    // would find one in the status.
    rig.restartWith({{497, 16}});
    u8 byte = 0;
    EXPECT_EQ(readEEPROM("Dev1", 497, &byte), kStatusHardwareTimeout);
    rig.board.mendEEPROM();
    rig.restartWith({});
    // The second start must finish the job from a half-repaired chip.
    for (const auto& [address, value] : {std::pair(497, 12), {494, 12}, {489, 8}, {486, 88}, {482, 9}})
        EXPECT_EQ(rig.board.getEEPROM(address), value) << address;
    EXPECT_EQ(readEEPROM("Dev1", 511, &byte), 0);
    EXPECT_EQ(readEEPROM("Dev1", 512, &byte), kStatusAddressOutsideChip);
}

TEST(OlderClient, VerifiesTheChip) {
    // Boards differ in which byte identifies them, so each is paired with an address where a
    // change must be noticed.
    for (const auto& [productID, address] :
         {std::pair(kPCI_R741, 497u), {kPXI_R750, 497}, {kPXI_R763, 0}, {kPCI_R773, 1}}) {
        tOlderDevice rig(productID);
        const auto client = rig.makeClient();
        client->verifyDevice(rig.status);
        EXPECT_EQ(rig.takeCode(), 0);
        rig.board.setEEPROM(address, 14);
        client->verifyDevice(rig.status);
        EXPECT_EQ(rig.takeCode(), kStatusWrongIdentification);
    }
}

TEST(OlderClient, LoadsTheFPGAOfADisabledR745Again) {
    tOlderDevice rig(kPCI_R745);
    const auto client = rig.makeClient();
    auto& adapter = dynamic_cast<nKvRt100::iDriverClientCompatibilityAdapter&>(*client);
    adapter.enable(rig.status);
    EXPECT_EQ(rig.takeCode(), 0);
    // Enabling a device that already runs must not load anything further.
    EXPECT_TRUE(rig.board.getImage(4).empty());

    adapter.disable(rig.status);
    adapter.enable(rig.status);
    // After a disable the FPGA has to be loaded anew, with the same images as at the start: 4
    // repeats 1 and 5 repeats 3.
    EXPECT_EQ(rig.board.getImage(4), rig.board.getImage(1));
    EXPECT_EQ(rig.board.getImage(5), rig.board.getImage(3));
    EXPECT_EQ(rig.readScan(1, nSylRLP100::k10V, 5), tScan{1024});
}

}  // namespace
