/*
 * Checks how stored calibration constants become the polynomials and lines that scale samples, for
 * analog input, analog output and the analog trigger. The StoredCalibration tests copy the bytes a
 * simulated board has in its store, spoil single values in the copy, write it back and load a
 * fresh retriever from it, so a change counts only once load() has run. The other tests cover a
 * device marked as simulated, the index order of the trigger's values and the channel number taken
 * from a name.
 */
#include <cstring>
#include <numeric>

#include "acquisition/tSimulatedDevice.h"
#include "kvdevcfgp/configuration.h"
#include "kvvarox/retrievers/storedRetrievers.h"
#include "support/expertRig.h"
#include "support/loadedModule.h"
#include "support/tStatusHolder.h"

namespace {

using namespace nExpertRig;
using nSylRLP100::k10V;
using tNumbers = std::vector<f64>;

IkelmObjectEZPtr calibrationOf(const IkelmObjectEZPtr& device, tStatus2& status) {
    return nKvDevCfg100::tDevCfgConfiguration::getCapabilityByCLSID(
               device, nKelm100::kCalibrationSectionClass, status)
        .getObjectProperty(nKelm100::kCalibrationData, status);
}

// What the driver of an R754 has put into the store, for a test to spoil.
class StoredCalibration : public testing::Test, public tStatusHolder {
  protected:
    // Input n starts at byte 20 + 16 + 48 * n. Its cubic takes 16 of the 48 bytes, which leaves
    // room for four pairs of offset and gain.
    static constexpr u32 kDescriptorSize = 20, kFixedItemsSize = 16, kInputSize = 48;
    // Within an input: its cubic, then offset and gain of each range from the widest on.
    static constexpr u32 kSquare = 8, kOffset = 16, kGain = 20;

    // A read without a buffer gives the size, the second read fills the buffer. The members are
    // built before this body in the order they are declared: device needs simulated, and data
    // needs device.
    StoredCalibration() {
        bytes.resize(data.readBytes(0, nullptr, status));
        data.readBytes(static_cast<u32>(bytes.size()), bytes.data(), status);
    }
    // Changes the copy alone; the device sees it at the next load(). Input 0 at kGain, for
    // example, is byte 20 + 16 + 0 + 20 = 56.
    void store(u32 input, u32 place, f32 value) {
        std::memcpy(&bytes.at(kDescriptorSize + kFixedItemsSize + input * kInputSize + place), &value,
                    sizeof value);
    }
    template <class Retriever>
    Retriever load() {
        // The whole copy is written each time, so the changes of earlier store() calls add up
        // within a test.
        data.writeBytes(static_cast<u32>(bytes.size()), bytes.data(), status);
        Retriever retriever;
        retriever.initialize(device, board, status);
        return retriever;
    }
    // Loads anew on each call. The result stays empty when the data cannot be used, and the code
    // is left in status for takeCode().
    tNumbers input(const char16_t* name, const tScaledRange& range = k10V) {
        tNumbers coefficients;
        load<tTarselSylvarAICalibrationDataRetriever>().getCoefficients(coefficients, range, 1, name, status);
        return coefficients;
    }

    const tBoardDescriptor& board = findBoard("PXIe-R754");
    nAcquisition::tSimulatedDevice simulated{board, status};
    const IkelmObjectEZPtr device = openStored(simulated.getGUID(), status),
                           data = calibrationOf(device, status);
    std::vector<u8> bytes;
};

TEST_F(StoredCalibration, EachInputAndRangeHasItsOwnPolynomial) {
    constexpr f32 kSquarePart = 1e-9f;  // a bare literal may be more exact with the x87
    // An offset of 0.1 moves the second input from 5.00007 to 5.10007 at the raw value 16222 and
    // must leave the first one alone. The square is stored relative to the gain, so the
    // coefficient is the product of the two.
    store(1, kOffset, 0.1f);
    store(1, kSquare, kSquarePart);
    const tNumbers first = input(u"ai0"), second = input(u"ai1");
    EXPECT_NEAR(first[0] + 16222 * first[1], 5.00007, 1e-5);
    EXPECT_NEAR(second[0] + 16222 * second[1], 5.10007, 1e-5);
    EXPECT_EQ(second[2], kSquarePart * second[1]);
    EXPECT_NEAR(input(u"ai1", nSylRLP100::k2V)[1] * 24333, 1.5, 1e-4);
    EXPECT_EQ(takeCode(), 0);

    auto retriever = load<tTarselSylvarAICalibrationDataRetriever>();
    tNumbers moved;
    // A nominal line set by hand replaces the stored constants of a loaded retriever. Initializing
    // that retriever a second time is refused.
    retriever.setNominalLine(1, 0.25, true);
    retriever.getCoefficients(moved, k10V, 1, u"ai1", status);
    EXPECT_EQ(moved[0], 0.25);
    retriever.initialize(device, board, status);
    EXPECT_EQ(takeCode(), kStatusNotSupported);
}

TEST_F(StoredCalibration, AnImplausibleConstantGivesWayToTheNominalOne) {
    constexpr f32 kErased = std::numeric_limits<f32>::quiet_NaN();
    // The gain of ai0 is about 1.6 times the nominal 0.000308. Its square would be acceptable, but
    // one bad constant discards the whole polynomial, so that square must come out as 0 too.
    store(0, kGain, 0.0005f);
    store(0, kSquare, 1e-9f);
    store(1, kGain, kErased);
    store(2, kSquare, kErased);
    for (const char16_t* name : {u"ai0", u"ai1", u"ai2"}) {
        const tNumbers coefficients = input(name);
        EXPECT_EQ(takeCode(), kWarningInputCalibrationInvalid);
        EXPECT_NEAR(coefficients[1], 0.0003082275390625, 1e-10);
        // With parentheses tNumbers(3) is three zeros; braces would make it a single 3.
        EXPECT_EQ((tNumbers{coefficients[0], coefficients[2], coefficients[3]}), tNumbers(3));
    }
}

TEST_F(StoredCalibration, NothingIsReadBeyondTheData) {
    input(u"ai7");
    EXPECT_EQ(takeCode(), kStatusCalibrationFailed);
    // The list is built before the first resize, so its first size is one byte short of the full
    // data. 19 is one byte short of the descriptor, and 0 counts as nothing stored, which has a
    // code of its own.
    for (const std::size_t size : {bytes.size() - 1, std::size_t{19}, std::size_t{0}}) {
        bytes.resize(size);
        EXPECT_TRUE(input(u"ai0").empty());
        EXPECT_EQ(takeCode(), size != 0 ? kStatusCalibrationFailed : kStatusNoStoredCalibration);
    }
}

TEST_F(StoredCalibration, AnOutputIsScaledEitherByItsConstantsOrByItsLine) {
    // Index 4 reaches past the blocks of four inputs to byte 228, where the outputs begin with 8
    // bytes each; 8 + 4 = 12 is the second gain.
    store(4, 12, 9000);  // the gain of the second output
    auto retriever = load<tTarselSylvarAOCalibrationDataRetriever>();
    // getCoefficients must come first: the offset and gain read afterwards depend on the range it
    // was given.
    const auto output = [&](i32 rangeID, u32 channel) {
        tNumbers all;
        retriever.getCoefficients(all, rangeID, channel, status);
        all.insert(all.end(), {retriever.getOffset(status), retriever.getGain(status)});
        return all;
    };
    retriever.setCoefficientPair(3000, 7);
    retriever.setReference(2);
    // Range 3 leaves the polynomial at 0 and 1 and puts the scaling into the line, with the
    // reference taken off: 7 - 2 * 3000 = -5993. Range 0 does the reverse, and its line becomes 0
    // and 1.
    EXPECT_EQ(output(3, 0), (tNumbers{0, 1, -5993, 3000}));
    const tNumbers calibrated = output(0, 0);
    EXPECT_NEAR(calibrated[1], 3244.356, 1e-3);
    EXPECT_EQ(calibrated, (tNumbers{-2 * calibrated[1], calibrated[1], 0, 1}));
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(output(0, 1)[1], 3244.3564356435645);
    EXPECT_EQ(takeCode(), kWarningOutputCalibrationInvalid);
    output(7, 0);
    EXPECT_EQ(takeCode(), kStatusCalibrationFailed);
}

TEST(Retrievers, ASimulatedDeviceNeedsNoConstants) {
    const tBoardDescriptor& board = findBoard("PXIe-R754");
    const tStoredDevice device(board, true);
    tStatus2 status;
    tTarselSylvarAICalibrationDataRetriever input;
    tTarselSylvarAOCalibrationDataRetriever output;
    tR753_R763AnalogTriggerCalibrationDataRetriever trigger;
    input.initialize(device.handle, board, status);
    output.initialize(device.handle, board, status);
    trigger.initialize(device.handle, board, status);
    tNumbers coefficients;
    input.getCoefficients(coefficients, k10V, 1, u"ai0", status);
    output.getCoefficients(coefficients, 0, 0, status);
    // Four numbers, because getCoefficients appends to the vector and does not clear it: two from
    // the input, then two from the output.
    EXPECT_EQ(coefficients, (tNumbers{0, 0.00030517578125, 0, 3244.3564356435645}));
    EXPECT_EQ(trigger.getGain(k10V, 0, 0, status), 1);
    EXPECT_EQ(status.code, 0);
}

TEST(Retrievers, TheTriggerHasALineForEachRangeChannelAndDAC) {
    const tBoardDescriptor& board = findBoard("PCI-R753");
    const tStoredDevice device(board);
    std::array<f32, 128> values;
    // Each value equals its index, so a result tells which place was read.
    std::iota(values.begin(), values.end(), 0.0f);
    tStatus2 status, tooShort;
    tR753_R763AnalogTriggerCalibrationDataRetriever retriever;
    // One byte too few must fail. The code goes into tooShort to keep status clean, and the same
    // retriever can then be initialized again.
    calibrationOf(device.handle, status).writeBytes(sizeof values - 1, values.data(), status);
    retriever.initialize(device.handle, board, tooShort);
    EXPECT_EQ(tooShort.code, kStatusCalibrationFailed);

    calibrationOf(device.handle, status).writeBytes(sizeof values, values.data(), status);
    retriever.initialize(device.handle, board, status);
    // A range takes 32 values, four for each of 8 channels, so channel 3 of the second range
    // starts at 32 + 3 * 4 = 44. 127 is the last value of all: 3 * 32 + 7 * 4 + 3. k2V has no
    // lines and gives 0 without an error.
    EXPECT_EQ(retriever.getGain(nSylRLP100::k5V, 3, 1, status), 32 + 12);
    EXPECT_EQ(retriever.getOffset(nSylRLP100::k1250mV, 7, 0, status), 127);
    EXPECT_EQ(retriever.getGain(nSylRLP100::k2V, 1, 0, status), 0);
    EXPECT_EQ(status.code, 0);
    retriever.getGain(k10V, 8, 0, status);
    EXPECT_EQ(status.code, kStatusNoSuchItem);
}

TEST(Retrievers, AChannelsNumberIsTheDigitsAtItsEnd) {
    // The last number is the width when there are leading zeros, otherwise 0. Ten digits are
    // refused even though 1234567890 would fit in 32 bits.
    const std::tuple<const char16_t*, i32, u32> cases[]{{u"ai12", 12, 0}, {u"ai007", 7, 3},
                                                        {u"ai0", 0, 0},   {u"ai00", 0, 2},
                                                        {u"ai", -1, 0},   {u"ai1234567890", -1, 0}};
    tStatus2 status;
    for (const auto& [name, number, width] : cases) {
        // A missing number becomes ~0u, which the cast below turns into the -1 of the table.
        const tChannelNumber found = channelNumberFromName(name, status).value_or(tChannelNumber{~0u, 0});
        EXPECT_EQ(std::pair(static_cast<i32>(found.number), found.paddedWidth), std::pair(number, width));
    }
    // A name without a usable number is no error, but a name of digits alone is.
    EXPECT_EQ(status.code, 0);
    EXPECT_FALSE(channelNumberFromName(u"123", status));
    EXPECT_EQ(status.code, kStatusInconsistent);
}

}  // namespace
