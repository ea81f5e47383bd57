/*
 * Checks how calibration bytes travel from the EEPROM to the trim outputs of the older models, on
 * boards simulated by tOlderHardware. The first tests read the bits on the serial line, where a
 * letter after a word tells which chip loads it. Later ones call applyCalibration and compare the
 * board's trims with the stored bytes, and pin down when a load is skipped, repeated or refused.
 * The take functions hand over what has gathered since the last call, so their place between two
 * steps matters.
 */
#include <set>

#include "kvvarop/calibration/qrt/tCaldac.h"
#include "kvvarop/eeprom/tOlderHardware.h"
#include "support/tWorker.h"

using namespace nSylP100;
using namespace nSylRLP100;

namespace {

// Twelve bits of 0xAB 0xCD are 1010 1011 1100, highest bit first. The reversed write turns round
// the whole run of twelve, not each byte by itself.
TEST(SerialLine, ShiftsPartsOfBytesBothWays) {
    tOlderHardware rig(tModel::kR773);
    tBaseSerialCommand& line = *rig.parts->serialLine;
    const u8 bytes[] = {0xAB, 0xCD};
    line.writeBytes(bytes, 12, 15, rig.status);
    EXPECT_EQ(rig.takeTraffic(), "101010111100");
    line.writeBytesReversed(bytes, 12, 15, rig.status);
    EXPECT_EQ(rig.takeTraffic(), "001111010101");

    const u8 readProductID[] = {3, 0, 0};
    line.selectEEPROM(rig.status);
    line.writeBytes(readProductID, 24, 15, rig.status);
    EXPECT_EQ(line.readBits(16, rig.status), 0x5773);
    line.deselectEEPROM(rig.status);
}

TEST(Caldac, EachChipGetsItsOwnWord) {
    // Traffic is address bits, value bits, then the loading letter, d for 3 and b for 1. Surplus
    // bits fall away: 13 on the AD8800 gives 101 (13 - 8 = 5), and 0x181 gives 0x81. The DAC8043
    // gets no address. The MB88341 takes the address lowest bit first, so 2 is 0100, and its
    // output 7 needs two words.
    const struct {
        tCaldacOutput output;
        u32 value;
        const char* traffic;
    } kCases[] = {
        {{0, 3, kAD8522}, 0x1234, "1010001000110100d"},
        {{1, 3, kAD8522}, 0x1234, "1100001000110100d"},
        {{13, 3, kAD8800}, 0x181, "10110000001d"},
        {{5, 1, kAD8804}, 0x80, "010110000000b"},
        {{9, 3, kDAC8043}, 0x1234, "001000110100d"},
        {{2, 3, kMB88341}, 0xC1, "010011000001d"},
        {{7, 3, kMB88341}, 0xC1, "111011000001d101111000001d"},
    };
    tOlderHardware rig(tModel::kR773);
    for (const auto& [output, value, traffic] : kCases) {
        tCaldac(*rig.parts->serialLine, output).write(value, rig.status);
        EXPECT_EQ(rig.takeTraffic(), traffic);
    }
}

TEST(OlderSources, SendOnlyWhatIsNew) {
    tOlderHardware rig(tModel::kR753);
    for (const u32 value : {0x40, 0x40, 0x41})
        rig.parts->triggerDACs[tCalSubsystem::kLowerFine]->setValue(value, rig.status);
    EXPECT_EQ(rig.takeTraffic(), "101101000000e101101000001e");

    // The lower half of the value goes to 0x20 and the upper to 0x22. The second value differs
    // only in the upper half, so the 5 is not stored again.
    rig.parts->reference->setValue(0x30005, rig.status);
    rig.parts->reference->setValue(0x70005, rig.status);
    std::vector<std::pair<u32, u32>> stores;
    for (const auto& access : rig.board->takeLog())
        stores.emplace_back(access.offset, access.value);
    EXPECT_EQ(stores, (decltype(stores){{0x20, 5}, {0x22, 3}, {0x22, 7}}));
}

TEST(OlderSources, TheThermometerGivesNineBits) {
    tOlderHardware rig(tModel::kR740);
    u32 raw = 0;
    // One step is half a degree in nine-bit two's complement: 41.0 gives 82, and -0.5 gives -1,
    // which is 0x1FF.
    for (const auto& [celsius, bits] : {std::pair(0.5, 1u), {41.0, 82}, {-0.5, 0x1FF}}) {
        rig.board->setTemperature(celsius);
        EXPECT_TRUE(rig.parts->temperatureSensor->readRaw(raw, rig.status));
        EXPECT_EQ(raw, bits);
    }
    rig.takeTraffic();
    const tSerialLineGuard held(*rig.parts->serialLine, rig.status);
    rig.status.code = kStatusInconsistent;
    EXPECT_FALSE(rig.parts->temperatureSensor->readRaw(raw, rig.status));
    EXPECT_EQ(rig.takeTraffic(), "");
    EXPECT_EQ(rig.takeCode(), kStatusInconsistent);
}

// The first channel's AD8804 output, counted on through the lines 0, 1 and 4, and the step to the next's.
struct tWire {
    u32 section, kind, first, step;
};

TEST(Trims, EveryStoredByteReachesItsOutput) {
    const std::vector<tWire> leg = {{1, 0, 1, 2}, {1, 6, 2, 2}, {2, 0, 13, 2}, {2, 6, 14, 2}},
                             r745 = {{1, 0, 0, 2},  {1, 6, 1, 2}, {2, 0, 8, 2},
                                     {2, 1, 20, 2}, {2, 6, 9, 2}, {2, 7, 21, 2}},
                             pell = {{1, 0, 16, 1}, {1, 1, 24, 1}, {1, 6, 0, 1}, {1, 7, 8, 1}},
                             r773 = {{1, 0, 12, 1}, {1, 6, 0, 1}};
    std::vector<tWire> r750 = r745;
    r750.insert(r750.end(), {{1, 1, 12, 2}, {1, 7, 13, 2}});
    using enum tModel;
    const std::pair<tModel, std::vector<tWire>> wirings[] = {{kR740, leg},  {kR741, leg},  {kR745, r745},
                                                             {kR750, r750}, {kR752, pell}, {kR753, pell},
                                                             {kR762, pell}, {kR763, pell}, {kR773, r773}};
    constexpr u32 kLines[] = {0, 1, 4};

    for (const auto& [model, wiring] : wirings) {
        tOlderHardware rig(model);
        rig.board->setLogging(false);
        // As 7 is odd, address * 7 cut to a byte differs for all 166 addresses filled here, so a
        // byte from the wrong place shows up. Address 78 holds 546 - 512 = 34.
        for (u32 address = 78; address < 244; ++address)
            rig.board->setEEPROM(address, static_cast<u8>(address * 7));
        for (const auto& [section, kind, first, step] : wiring) {
            tRefVoltageController& controller =
                section == 1 ? *rig.parts->aiController : *rig.parts->aoController;
            const u32 channels = section == 1 ? rig.descriptor.aiRecord->channelCount : 2;
            const tScaledRange* const outputRange[] = {&k10V};
            for (const tScaledRange* range :
                 section == 1 ? rig.descriptor.aiRecord->converter->frontEnd->ranges->supportedRanges
                              : outputRange) {
                for (u32 channel = 0; channel < channels; ++channel) {
                    controller.applyCalibration(kSelfCalibrationArea, channel, range, 0, 0, rig.status);
                    const tEEPROMPlace place = rig.parts->contentMap->getCalibrationItem(
                        {kind, section, channel, *range}, rig.status);
                    const u32 output = first + channel * step;
                    ASSERT_EQ(rig.board->getTrim(kLines[output / 12], output % 12),
                              rig.board->getEEPROM(place.address))
                        << rig.descriptor.name << " section " << section << " kind " << kind << " channel "
                        << channel;
                }
            }
        }
    }
}

class R745Trims : public testing::Test {
  protected:
    // How many caldacs were loaded, or the error.
    i64 apply(u32 channel, const tScaledRange* range, u32 mode = 0) {
        inputs.applyCalibration(kSelfCalibrationArea, channel, range, 0, mode, rig.status);
        // Traffic is drained before the status is looked at, so a failed load leaves none behind
        // for the next check.
        const i64 loads = std::ranges::count(rig.takeTraffic(), 'a');
        return rig.status.code < 0 ? rig.takeCode() : loads;
    }

    tOlderHardware rig{tModel::kR745};
    tRefVoltageController& inputs = *rig.parts->aiController;
};

TEST_F(R745Trims, AreLoadedOnceForEachRangeAndMode) {
    // This is +-5 V again, written as 5000 * 10^-3 in an object of its own. The log stays empty,
    // so a range is matched by its value and not by its address.
    constexpr tScaledRange kMillivolts{{-5000, -3}, {5000, -3}};
    EXPECT_EQ(apply(0, &k5V), 2);
    inputs.applyCalibration(kSelfCalibrationArea, 0, &kMillivolts, 0, 0, rig.status);
    EXPECT_TRUE(rig.board->takeLog().empty());
    EXPECT_EQ(apply(0, &k5V, 1), 2);
    EXPECT_EQ(apply(1, &k5V), 2);

    const u32 epoch = inputs.getLoadingEpoch();
    // State 1 stops the loading, so the 0x33 written by hand outlives a change of range. Going
    // back to 0 forgets what was loaded: +-5 V was this channel's last load, yet it is made again
    // and brings back 0x80.
    inputs.setLoadingState(1, rig.status);
    inputs.writeCaldac(6, 1, 0x33, rig.status);
    rig.takeTraffic();
    EXPECT_EQ(apply(1, &k10V), 0);
    EXPECT_EQ(rig.board->getTrim(0, 3), 0x33);
    const u32 disabled = inputs.getLoadingEpoch();
    inputs.setLoadingState(0, rig.status);
    EXPECT_EQ(std::set({epoch, disabled, inputs.getLoadingEpoch()}).size(), 3u);
    EXPECT_EQ(apply(1, &k5V), 2);
    EXPECT_EQ(rig.board->getTrim(0, 3), 0x80);
}

TEST_F(R745Trims, AFilterShiftsTheOffset) {
    rig.board->setEEPROM(232, 0xF0);  // the offset at +-5 V
    rig.board->setEEPROM(234, 0x7E);  // at +-10 V
    rig.board->setEEPROM(161, 0x81);  // behind filter 1
    rig.board->setEEPROM(160, 0x9E);  // behind filter 2
    rig.parts->eeprom->selectArea(kExternalCalibrationArea);
    // The filter's byte counts from the offset at +-10 V: 0xF0 + (0x81 - 0x7E) = 0xF3. For filter
    // 2 the sum is 0xF0 + 0x20 = 0x110, which wraps to 0x10.
    apply(0, &k5V, 1);
    EXPECT_EQ(rig.board->getTrim(0, 1), 0xF3);
    apply(0, &k5V, 2);
    EXPECT_EQ(rig.board->getTrim(0, 1), 0x10);
    EXPECT_EQ(apply(0, &k2500mV), kStatusNoSuchItem);
    EXPECT_EQ(rig.parts->eeprom->getSelectedArea(), kExternalCalibrationArea);
}

TEST_F(R745Trims, RefuseWhatTheBoardLacks) {
    EXPECT_EQ(apply(0, nullptr), kStatusObjectMissing);
    EXPECT_EQ(apply(4, &k5V), kStatusNoSuchItem);
    rig.parts->aoController->applyCalibration(kSelfCalibrationArea, 0, &k10V, 0, 1, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusNotSupported);
    // An unknown kind, a kind that the R745 has only for its outputs, and a channel one past the
    // last.
    for (const auto& [kind, channel] : {std::pair(9u, 0u), {1, 0}, {0, 4}}) {
        inputs.writeCaldac(kind, channel, 1, rig.status);
        EXPECT_EQ(rig.takeCode(), kStatusNoSuchItem);
    }
    // apply() has drained its own traffic, so this covers the output controller's call and the
    // three caldac writes.
    EXPECT_EQ(rig.takeTraffic(), "");
}

// The R750 has no trim for a second filter: that load fails when two of four caldacs have been written.
TEST(Trims, ALoadThatFailedIsMadeAgain) {
    tOlderHardware rig(tModel::kR750);
    rig.board->setEEPROM(225, 1);  // the gain at +-5 V
    const auto apply = [&](const tScaledRange& range, u32 mode) {
        rig.parts->aiController->applyCalibration(kSelfCalibrationArea, 0, &range, 0, mode, rig.status);
        return rig.takeCode();
    };
    EXPECT_EQ(apply(k10V, 0), 0);
    EXPECT_EQ(apply(k5V, 2), kStatusNoSuchItem);
    EXPECT_EQ(apply(k5V, 2), kStatusNoSuchItem);
    // The failed load has already put the +-5 V gain on the board. The last good load, +-10 V,
    // therefore no longer counts as present and must be made again.
    EXPECT_EQ(rig.board->getTrim(0, 0), 1);
    EXPECT_EQ(apply(k10V, 0), 0);
    EXPECT_EQ(rig.board->getTrim(0, 0), 0x80);
}

TEST_F(R745Trims, AndAClientEachGetTheirOwnArea) {
    constexpr u32 kRounds = 60;
    rig.board->setLogging(false);
    rig.board->setEEPROM(235, 10);
    rig.board->setEEPROM(233, 5);
    rig.board->setEEPROM(235 + 226, 99);
    tWorker client([&] {
        // The client has a status of its own, as the main thread uses rig.status at the same time.
        tStatus2 status;
        tEEPROM& eeprom = *rig.parts->eeprom;
        eeprom.selectArea(kExternalCalibrationArea);
        for (u32 round = 0; round < kRounds; ++round) {
            u8 gain = 0;
            u32 raw = 0;
            eeprom.invalidateCache(status);
            eeprom.readCalibrationItem(tEEPROMPath::kDirect, {0, 1, 0, k10V}, bytesOf(gain), status);
            rig.parts->temperatureSensor->readRaw(raw, status);
            // 50 is 25 degrees in half steps. A failed ASSERT leaves only this lambda; the main
            // thread's rounds go on.
            ASSERT_EQ(std::tuple(gain, raw, status.code), std::tuple(u8{99}, 50u, 0));
        }
    });
    for (u32 round = 0; round < kRounds; ++round) {
        // The range changes with each round, since the same range again would load nothing.
        inputs.applyCalibration(kSelfCalibrationArea, 0, round % 2 != 0 ? &k10V : &k5V, 0, 0, rig.status);
        ASSERT_EQ(rig.board->getTrim(0, 0), round % 2 != 0 ? 10 : 5);
    }
}

TEST(OlderAssembly, WaitsForABoardWithAnFPGA) {
    tOlderHardware rig(tModel::kR753);
    rig.board->setLogging(false);
    rig.board->hold(0x42, true);
    rig.map->writeRegister(nQRT::kInputMode, 0x8000, &rig.status);
    // The board is in the same state both times; only the third argument decides whether its not
    // being ready is reported.
    tCalSubsystem(rig.descriptor, *rig.map, true, rig.status);
    EXPECT_EQ(rig.takeCode(), 0);
    tCalSubsystem(rig.descriptor, *rig.map, false, rig.status);
    EXPECT_EQ(rig.takeCode(), kStatusHardwareNotReady);
}

}  // namespace
