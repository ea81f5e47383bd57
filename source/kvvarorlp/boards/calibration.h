/*
 * Builds the constant EEPROM and calibration records of the boards at compile time. Small
 * constexpr makers fill in what a family shares, and their arguments or later assignments supply
 * what differs. The records take one of two routes: those from makeQRTCalibration point to maps of
 * trimming DACs, while those from makeTarselCalibration point to a table of accepted coefficients.
 * Records hold pointers and spans to the arrays here, not copies, so those arrays must have static
 * storage.
 */
#pragma once

#include "kvtaskp/attributeNames.h"
#include "kvvarorlp/boards/boardDescriptor.h"

// EEPROMs and calibration of every model.
namespace nSylRLP100::nBoards {

// ---- EEPROMs ----

constexpr tEEPROMRecord makeQRTEEPROM(tEEPROMKind chip, tContentMapKind contentMap) {
    // Only the chip and the content map vary within this family; the supervisor and the runtime
    // manager are fixed.
    return {chip, "nSylR100::tQRTEEPROMSupervisor", contentMap, "nSylR100::tVaroEEPROMRuntimeManager"};
}
inline constexpr auto kLegEEPROM = makeQRTEEPROM(tEEPROMKind::kX25040, tContentMapKind::kR74xNoPellum);
inline constexpr auto kR745EEPROM = makeQRTEEPROM(tEEPROMKind::kX25040, tContentMapKind::kR745);
inline constexpr auto kR750EEPROM = makeQRTEEPROM(tEEPROMKind::kX25040, tContentMapKind::kR750);
inline constexpr auto kPellEEPROM = makeQRTEEPROM(tEEPROMKind::kX25080, tContentMapKind::kR753_R763);
inline constexpr auto kR773EEPROM = makeQRTEEPROM(tEEPROMKind::kX25080, tContentMapKind::kR77x);
// Written out in full because its supervisor differs from the one makeQRTEEPROM puts in; the
// runtime manager is the same.
inline constexpr tEEPROMRecord kTarselEEPROM{tEEPROMKind::kTarsel, "nSylR100::tTarselEEPROMSupervisor",
                                             tContentMapKind::kSelfDescribing,
                                             "nSylR100::tVaroEEPROMRuntimeManager"};

// ---- Trimming DACs, by channel: {address in the chip, device line}. By item of the EEPROM: 0 and 1 coarse
// and fine gain, 6 and 7 coarse and fine offset. ----

inline constexpr tCaldacOutput kLegInputGains[] = {{1, 0}, {3, 0}, {5, 0}, {7, 0}};
// Gain and offset alternate in the chip: channel n has its gain at address 2n + 1 and its offset
// at 2n + 2. Channel 2 thus uses 5 and 6.
inline constexpr tCaldacOutput kLegInputOffsets[] = {{2, 0}, {4, 0}, {6, 0}, {8, 0}};
// The outputs reuse addresses 1 to 4 of the inputs, and only the device line tells them apart: {1,
// 0} is the gain of input 0, {1, 1} that of output 0.
inline constexpr tCaldacOutput kLegOutputGains[] = {{1, 1}, {3, 1}};
inline constexpr tCaldacOutput kLegOutputOffsets[] = {{2, 1}, {4, 1}};

// Here the gain of channel n is at 2n and the offset at 2n + 1, one lower than in the kLeg tables.
inline constexpr tCaldacOutput kLplInputGains[] = {{0, 0}, {2, 0}, {4, 0}, {6, 0}};
inline constexpr tCaldacOutput kLplInputFineGains[] = {{0, 1}, {2, 1}, {4, 1}, {6, 1}};
inline constexpr tCaldacOutput kLplInputOffsets[] = {{1, 0}, {3, 0}, {5, 0}, {7, 0}};
inline constexpr tCaldacOutput kLplInputFineOffsets[] = {{1, 1}, {3, 1}, {5, 1}, {7, 1}};
// The outputs continue after the inputs, from address 8, so both share the two lines without
// overlap. Output 1 has its gain at 10 and its offset at 11.
inline constexpr tCaldacOutput kLplOutputGains[] = {{8, 0}, {10, 0}};
inline constexpr tCaldacOutput kLplOutputFineGains[] = {{8, 1}, {10, 1}};
inline constexpr tCaldacOutput kLplOutputOffsets[] = {{9, 0}, {11, 0}};
inline constexpr tCaldacOutput kLplOutputFineOffsets[] = {{9, 1}, {11, 1}};

inline constexpr tCaldacOutput kPellGains[] = {{4, 1}, {5, 1}, {6, 1},  {7, 1},
                                               {8, 1}, {9, 1}, {10, 1}, {11, 1}};
inline constexpr tCaldacOutput kPellFineGains[] = {{0, 4}, {1, 4}, {2, 4}, {3, 4},
                                                   {4, 4}, {5, 4}, {6, 4}, {7, 4}};
inline constexpr tCaldacOutput kPellOffsets[] = {{0, 0}, {1, 0}, {2, 0}, {3, 0},
                                                 {4, 0}, {5, 0}, {6, 0}, {7, 0}};
inline constexpr tCaldacOutput kPellFineOffsets[] = {{8, 0}, {9, 0}, {10, 0}, {11, 0},
                                                     {0, 1}, {1, 1}, {2, 1},  {3, 1}};
inline constexpr tCaldacOutput kR773Gains[] = {{0, 1}, {1, 1}, {2, 1}, {3, 1},
                                               {4, 1}, {5, 1}, {6, 1}, {7, 1}};

// The position in the initializer is the EEPROM item: gains land on 0 and 1, offsets on 6 and 7,
// and items 2 to 5 and 8 stay empty. Moving an argument would tie a DAC to the wrong stored value.
// An empty span means that the item has no DAC.
constexpr tCaldacMap makeCaldacMap(std::span<const tCaldacOutput> gains,
                                   std::span<const tCaldacOutput> fineGains,
                                   std::span<const tCaldacOutput> offsets,
                                   std::span<const tCaldacOutput> fineOffsets) {
    return {gains, fineGains, {}, {}, {}, {}, offsets, fineOffsets, {}};
}
inline constexpr auto kLegInputCaldacs = makeCaldacMap(kLegInputGains, {}, kLegInputOffsets, {});
inline constexpr auto kLegOutputCaldacs = makeCaldacMap(kLegOutputGains, {}, kLegOutputOffsets, {});
// Takes the same coarse tables as kR750InputCaldacs but no fine ones; the output map below, with
// fine DACs, serves both boards.
inline constexpr auto kR745InputCaldacs = makeCaldacMap(kLplInputGains, {}, kLplInputOffsets, {});
inline constexpr auto kR750InputCaldacs =
    makeCaldacMap(kLplInputGains, kLplInputFineGains, kLplInputOffsets, kLplInputFineOffsets);
inline constexpr auto kLplOutputCaldacs =
    makeCaldacMap(kLplOutputGains, kLplOutputFineGains, kLplOutputOffsets, kLplOutputFineOffsets);
inline constexpr auto kPellCaldacs =
    makeCaldacMap(kPellGains, kPellFineGains, kPellOffsets, kPellFineOffsets);
// The coarse offsets are the same as for kPellCaldacs, so that table is shared.
inline constexpr auto kR773Caldacs = makeCaldacMap(kR773Gains, {}, kPellOffsets, {});

// ---- Accepted coefficients of the newer boards: offset and gain, volts and volts per code, for outputs
// codes and codes per volt ----

inline constexpr tCalLimits k10VLimits[] = {
    {0.4, 0, -0.4}, {0.000457763671875, 0.0003082275390625, 0.000152587890625}, {-1, 0, 1}};
// The offset and gain rows run from the largest value to the smallest, with the nominal one in the
// middle. The gains are 15, 10.1 and 5 volts divided by 65536 codes. Those of the 10 V table are
// twice as large, at 30, 20.2 and 10 volts.
inline constexpr tCalLimits k5VLimits[] = {
    {0.221, 0, -0.221}, {0.0002288818359375, 0.00015411376953125, 0.0000762939453125}, {-1, 0, 1}};
inline constexpr tCalLimits k2VLimits[] = {
    {0.1, 0, -0.1}, {0.000091552734375, 0.0000616455078125, 0.000030517578125}, {-1, 0, 1}};
inline constexpr tCalLimits k1VLimits[] = {
    {0.054, 0, -0.054}, {0.0000457763671875, 0.00003082275390625, 0.0000152587890625}, {-1, 0, 1}};
// The middle gain, 327680 / 101, equals 65536 / 20.2, about 3244.36 codes per volt. That is the
// inverse of the middle gain in k10VLimits. The ends are 1.5 and 0.5 times 3276.8, which is 65536
// / 20.
inline constexpr tCalLimits kOutputLimits[] = {
    {1000, 0, -1000}, {4915.2, 327680.0 / 101.0, 1638.4}, {-1, 0, 1}};
// findCalRangeEntry searches a table of this shape by the value of the range, so the order of the
// rows is free, but a second row for an equal range would never be found.
inline constexpr tCalRanges::tRangeEntry kInputLimitsByRange[] = {
    {&k10V, k10VLimits}, {&k5V, k5VLimits}, {&k2V, k2VLimits}, {&k1V, k1VLimits}};
// Mode 0 is the only one listed, so findCalRangeEntryById returns null for any other id in this
// table.
inline constexpr tCalRanges::tModeEntry kOutputLimitsByMode[] = {{0, kOutputLimits}};
inline constexpr tCalRanges kCalRanges{kInputLimitsByRange, kOutputLimitsByMode};

// ---- Records ----

inline constexpr tVoltageSpan kWideReference{9.998, 6.0};
inline constexpr tVoltageSpan kNarrowReference{5.005, 4.995};
inline constexpr tVoltageSpan kLowReference{4.998, 3.0};

// The record keeps the address of inputs, so pass a map with static storage, not a temporary.
// Outputs may be null for a record without output DACs. Designated initializers must follow the
// order in which tCalRecord declares its members, and members not named here, such as ranges, keep
// their defaults.
constexpr tCalRecord makeQRTCalibration(std::string_view calibrator, tVoltageSpan reference,
                                        const tCaldacMap& inputs, const tCaldacMap* outputs,
                                        tCalReferenceKind calReference) {
    return {.boardCalibratorName = calibrator,
            .aiRetrieverName = "nSylX100::tDummyAICalibrationDataRetriever",
            .aoRetrieverName = "nSylX100::tDummyAOCalibrationDataRetriever",
            .refVoltageSupervisorName = "nSylR100::tRefVoltageControllerSupervisor",
            .pwmSupervisorName = "nSylR100::tCalPWMSupervisor",
            .temperatureSupervisorName = "nSylR100::tTemperatureSensorSupervisor",
            .reference = reference,
            .managerName = "nSylR100::tSylvarCalibrationManager",
            .deviceKind = nKvAttributes::kCalibrationDeviceKind15856,
            .aiCaldacs = &inputs,
            .aoCaldacs = outputs,
            .temperatureSensor = tTemperatureSensorKind::kDS1620,
            .calReference = calReference};
}
// Adds the analog trigger data to the common record, which has no arguments for it. There is no
// output map.
constexpr tCalRecord makePellCalibration(u32 triggerCoefficientCount) {
    tCalRecord record = makeQRTCalibration("nSylR100::tR753_R763BoardCalibrator", kWideReference,
                                           kPellCaldacs, nullptr, tCalReferenceKind::kPWM);
    record.analogTriggerRetrieverName = "nSylX100::tR753_R763AnalogTriggerCalibrationDataRetriever";
    record.triggerCoefficientCount = triggerCoefficientCount;
    return record;
}
constexpr tCalRecord makeR773Calibration() {
    tCalRecord record = makeQRTCalibration("nSylR100::tR773Calibrator", kLowReference, kR773Caldacs, nullptr,
                                           tCalReferenceKind::kPWM);
    record.temperatureSupervisorName = "";
    // Replaces the DS1620 set by makeQRTCalibration. The LM50 puts out an analog voltage, where
    // the DS1620 is a digital sensor, so this record also carries an input range and a divisor.
    record.temperatureSensor = tTemperatureSensorKind::kLM50;
    record.temperatureRange = &k5V;
    record.temperatureDivisor = 200;
    return record;
}
// Sets no DAC maps and points to kCalRanges instead. It also names no temperature or reference
// voltage supervisor, so a board that needs one must add it afterwards.
constexpr tCalRecord makeTarselCalibration(std::string_view calibrator, tTemperatureSensorKind sensor) {
    return {.boardCalibratorName = calibrator,
            .aiRetrieverName = "nSylX100::tTarselSylvarAICalibrationDataRetriever",
            .aoRetrieverName = "nSylX100::tTarselSylvarAOCalibrationDataRetriever",
            .pwmSupervisorName = "nSylR100::tCalPWMSupervisor",
            .ranges = &kCalRanges,
            .reference = kWideReference,
            .managerName = "nSylR100::tTarselCalibrationManager",
            .deviceKind = nKvAttributes::kCalibrationDeviceKind15856,
            .temperatureSensor = sensor,
            .calReference = tCalReferenceKind::kPWM};
}
constexpr tCalRecord makeR784Calibration() {
    tCalRecord record = makeTarselCalibration("nSylR100::tIsolatedTarselSylvarBoardCalibrator",
                                              tTemperatureSensorKind::kLM50);
    // The LM50 is read here on the 10 V range, not the 5 V range of makeR773Calibration, with the
    // same divisor.
    record.temperatureRange = &k10V;
    record.temperatureDivisor = 200;
    return record;
}
constexpr tCalRecord makeR754Calibration() {
    tCalRecord record =
        makeTarselCalibration("nSylR100::tTarselSylvarBoardCalibrator", tTemperatureSensorKind::kAD7814);
    // The AD7814 is a digital sensor, so the record gets a supervisor but no temperature range or
    // divisor.
    record.temperatureSupervisorName = "nSylR100::tTemperatureSensorSupervisor";
    return record;
}
inline constexpr auto kLegCalibration =
    makeQRTCalibration("nSylR100::tR7xxNoPellumBoardCalibrator", kWideReference, kLegInputCaldacs,
                       &kLegOutputCaldacs, tCalReferenceKind::kVoltageSource);
inline constexpr auto kR745Calibration =
    makeQRTCalibration("nSylR100::tR745BoardCalibrator", kNarrowReference, kR745InputCaldacs,
                       &kLplOutputCaldacs, tCalReferenceKind::kVoltageSource);
inline constexpr auto kR750Calibration =
    makeQRTCalibration("nSylR100::tR750BoardCalibrator", kNarrowReference, kR750InputCaldacs,
                       &kLplOutputCaldacs, tCalReferenceKind::kVoltageSource);
// The two records differ only in the number of trigger coefficients, 64 against 128.
inline constexpr auto kPell4Calibration = makePellCalibration(64);
inline constexpr auto kPell8Calibration = makePellCalibration(128);
inline constexpr auto kR773Calibration = makeR773Calibration();
inline constexpr auto kR784Calibration = makeR784Calibration();
inline constexpr auto kR754Calibration = makeR754Calibration();

}  // namespace nSylRLP100::nBoards
