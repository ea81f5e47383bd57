/*
 * Describes a timing-controller chip purely as data, for code that reads and writes it through
 * register IDs and fields. An ID picks a row with the address, width, access, kept bits, group and
 * reset behaviour; a field adds the lowest bit and the width within that register. expandRows
 * turns the rows into a table of kRegisterCount entries at compile time. Counter fields are
 * written for counter 0 and shifted by a fixed ID distance for counter 1, so the order of the IDs
 * is part of the design.
 */
#pragma once

#include "kvchipp/registerTable.h"

// The registers of the older boards' timing-controller chip, by their chip addresses. What is read and what
// is written at one address are two registers.
namespace nKvQrt200 {

using nKvChip100::operator+;

// clang-format off
enum class tRegisterID : u16 {
    // The IDs run without gaps, and the numbers at the line starts pin them. A register added in
    // the middle moves those after it up to the next pinned one, where two names would then share
    // a number.
    kAICommand = 0, kAIStart, kAIDIVLoad, kAISILoadA, kAISILoadB,
    kAIPersonality = 5, kAIMode1, kAIMode2, kAIOutputControl, kAIMode3,
    kAIScanSelect = 10, kAIRecordSelect, kAISI2LoadA, kAISI2LoadB, kAIStatus,
    kAIAcknowledge = 15, kAISCLoadA, kAISCLoadB, kInterruptAEnable, kAOPersonality,
    kAOCommand1 = 20, kAOCommand2, kInterruptControl, kInterruptBEnable, kAOStatus,
    kAOMode1 = 25, kAOMode2, kAOMode3, kAOControl, kAOOutputControl,
    kAOStartSelect = 30, kAOUILoadA, kAOUILoadB, kAOAcknowledge, kAOState,
    kAOBCLoad = 35, kAOBCCount, kAOUCLoad, kClockAndFrequencyOutput, kAOUCCount,
    kJointStatus = 40, kJointStrobe,
    // Both counters list their six registers in the same order. That is what lets one field
    // description serve both, so a change in one row must be made in the other.
    kCounterCommand0 = 42, kCounterMode0, kCounterInput0, kCounterLoadA0, kCounterLoadB0, kCounterCount0,
    kCounterCommand1 = 48, kCounterMode1, kCounterInput1, kCounterLoadA1, kCounterLoadB1, kCounterCount1,
    kPFIDirection = 54, kAnalogTrigger, kScanListClear, kSamplePulse, kAIFIFOClear,
    kTriggerBus = 59, kTriggerSignals0, kTriggerSignals4, kDigitalOutput, kDigitalDirection,
    kDigitalInput = 64, kAOFIFOClear, kChassisControl, kChassisData, kChassisStatus,
    kSpare = 69,  // to 87: a dirty flag and no register
};
using enum tRegisterID;
// The spare row starts at 69 and stands for 19 registers, 69 to 87, which makes 88 in all. A new
// register taken from the spares must raise kSpare and lower that 19 by the same amount.
constexpr u32 kRegisterCount = 88;
// Adding 6 to kCounterCommand0, 42, gives kCounterCommand1, 48. Adding it twice gives 54, which is
// kPFIDirection, so a counter index above 1 would reach a register that has nothing to do with
// counters.
constexpr u32 kRegistersPerCounter = 6;

// The AI registers have no group: only the task that owns the analog input programs them.
enum tGroupID : u8 {
    // The values start at 1 because 0 in a row means no group. The counter registers have 0 too,
    // like those of the analog input.
    kAOGroup = 1,
    kClockGroup,    // 2
    kRoutingGroup,  // 3
    kDigitalGroup,  // 4: static lines and chassis link
};

// Routes and static lines outlive the driver's objects: a reset does not store them.
constexpr auto kRegisters = [] {
    using enum nKvChip100::tAccess;
    using enum nKvChip100::tReset;
    using nKvChip100::kKeepAll, nKvChip100::kKeepNone, nKvChip100::kNoOffset;
    // One address can occur twice: 0x02 is kAIStatus when read and kAIAcknowledge when written,
    // and 0x12 reads kAOBCCount but writes kAISCLoadA. The keep masks leave out bits that start an
    // action. For kChassisControl, 0x00A1 is bits 0, 5 and 7, the two modes and the enable; bit 6,
    // which starts a transfer, is not in it. Registers made up of such bits alone have kKeepNone.
    constexpr nKvChip100::tRegisterRow<tRegisterID> kRows[] = {
        // register                address    bits access     keep       group          reset   value count
        {kAICommand,               0x08,      16,  kWrite,    kKeepNone, 0,             kSet},
        {kAIStart,                 0x04,      16,  kDirect},
        {kAIDIVLoad,               0x40,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAISILoadA,               0x0E,      32,  kWrite,    kKeepAll,  0,             kStore},
        {kAISILoadB,               0x10,      32,  kWrite,    kKeepAll,  0,             kStore},
        {kAIPersonality,           0x4D,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAIMode1,                 0x0C,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAIMode2,                 0x0D,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAIOutputControl,         0x3C,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAIMode3,                 0x57,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAIScanSelect,            0x3E,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAIRecordSelect,          0x3F,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAISI2LoadA,              0x16,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAISI2LoadB,              0x18,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAIStatus,                0x02,      16,  kRead,     kKeepAll,  0,             kClear},
        {kAIAcknowledge,           0x02,      16,  kDirect},
        {kAISCLoadA,               0x12,      32,  kWrite,    kKeepAll,  0,             kStore},
        {kAISCLoadB,               0x14,      32,  kWrite,    kKeepAll,  0,             kStore},
        {kInterruptAEnable,        0x49,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kAOPersonality,           0x4E,      16,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOCommand1,              0x09,      16,  kWrite,    0x101E,    kAOGroup,      kSet},
        {kAOCommand2,              0x05,      16,  kWrite,    0x3C0C,    kAOGroup,      kSet},
        {kInterruptControl,        0x3B,      16,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kInterruptBEnable,        0x4B,      16,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOStatus,                0x03,      16,  kRead,     kKeepAll,  kAOGroup,      kClear},
        {kAOMode1,                 0x26,      16,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOMode2,                 0x27,      16,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOMode3,                 0x56,      16,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOControl,               0x46,      16,  kWrite,    0x00DF,    kAOGroup,      kSet},
        {kAOOutputControl,         0x42,      16,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOStartSelect,           0x43,      16,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOUILoadA,               0x28,      32,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOUILoadB,               0x2A,      32,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOAcknowledge,           0x03,      16,  kDirect,   kKeepAll,  kAOGroup},
        {kAOState,                 0x06,      16,  kReadOnce, kKeepAll,  kAOGroup},
        {kAOBCLoad,                0x2C,      32,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kAOBCCount,               0x12,      32,  kReadOnce, kKeepAll,  kAOGroup},
        {kAOUCLoad,                0x30,      32,  kWrite,    kKeepAll,  kAOGroup,      kStore},
        {kClockAndFrequencyOutput, 0x38,      16,  kWrite,    kKeepAll,  kClockGroup,   kStore},
        {kAOUCCount,               0x14,      32,  kReadOnce},
        {kJointStatus,             0x1D,      16,  kReadOnce},
        {kJointStrobe,             0x48,      16,  kDirect},
        {kCounterCommand0,         0x06,      16,  kWrite,    kKeepNone, 0,             kSet},
        {kCounterMode0,            0x1A,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kCounterInput0,           0x24,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kCounterLoadA0,           0x1C,      32,  kWrite,    kKeepAll,  0,             kStore},
        {kCounterLoadB0,           0x1E,      32,  kWrite,    kKeepAll,  0,             kStore},
        {kCounterCount0,           0x08,      32,  kReadOnce},
        {kCounterCommand1,         0x07,      16,  kWrite,    kKeepNone, 0,             kSet},
        {kCounterMode1,            0x1B,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kCounterInput1,           0x25,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kCounterLoadA1,           0x20,      32,  kWrite,    kKeepAll,  0,             kStore},
        {kCounterLoadB1,           0x22,      32,  kWrite,    kKeepAll,  0,             kStore},
        {kCounterCount1,           0x0A,      32,  kReadOnce},
        {kPFIDirection,            0x39,      16,  kWrite,    kKeepAll,  kRoutingGroup, kSet},
        {kAnalogTrigger,           0x3D,      16,  kWrite,    kKeepAll,  0,             kStore},
        {kScanListClear,           0x52,      16,  kWrite,    kKeepNone, 0,             kSet},
        {kSamplePulse,             0x4C,      16,  kWrite,    kKeepAll,  kRoutingGroup, kSet},
        {kAIFIFOClear,             0x53,      16,  kWrite,    kKeepNone, 0,             kSet},
        {kTriggerBus,              0x3A,      16,  kWrite,    kKeepAll,  kRoutingGroup, kSet},
        {kTriggerSignals0,         0x4F,      16,  kWrite,    kKeepAll,  kRoutingGroup, kSet},
        {kTriggerSignals4,         0x50,      16,  kWrite,    kKeepAll,  kRoutingGroup, kSet},
        {kDigitalOutput,           0x34,      16,  kWrite,    kKeepAll,  kDigitalGroup, kSet},
        {kDigitalDirection,        0x35,      16,  kWrite,    kKeepAll,  kDigitalGroup, kSet},
        {kDigitalInput,            0x36,      16,  kReadOnce, kKeepAll,  kDigitalGroup},
        {kAOFIFOClear,             0x54,      16,  kWrite,    kKeepNone, 0,             kSet},
        {kChassisControl,          0x37,      16,  kWrite,    0x00A1,    kDigitalGroup, kSet},
        {kChassisData,             0x41,      16,  kWrite,    kKeepAll,  kDigitalGroup, kStore},
        {kChassisStatus,           0x47,      16,  kReadOnce, kKeepAll,  kDigitalGroup},
        {kSpare,                   kNoOffset, 16,  kUnused,   kKeepAll,  0,             kLeave, 0,    19},
    };
    return nKvChip100::expandRows<kRegisterCount>(kRows);
}();

// The fields that route data names by number.
constexpr auto kNumberedFields = std::to_array<nKvChip100::tNumberedField<tRegisterID>>({
    // register         first  count  low  width
    {kPFIDirection,     1,     10,    0,   1},
    {kSamplePulse,      1,     1,     0,   1},
    {kTriggerBus,       1,     16,    0,   1},
    {kTriggerSignals0,  1,     4,     0,   4},
    {kTriggerSignals4,  1,     3,     0,   4},
});

// Values of kJointStrobe.
constexpr u32 kResetAI              = 0x001;
// Counter 1 therefore has 0x008, and both counters together 0x00C. Each of these values is a bit
// of its own, so they can be combined in one write.
constexpr u32 kResetCounter0        = 0x004;  // twice that: counter 1
// Beginning and ending are two different bits, not one bit that is set and cleared, so the end
// needs a write of its own with 0x100.
constexpr u32 kBeginAIConfiguration = 0x010;
constexpr u32 kEndAIConfiguration   = 0x100;

// Codes of the source fields; 1 to 10 are PFI0 to PFI9, 11 to 17 the trigger lines.
constexpr u32 kOwnSource   = 0;
// The highest code that a source field of five bits can hold. PFI n has the code n + 1, so PFI3 is
// 4, and the first trigger line follows PFI9 at 11.
constexpr u32 kConstantLow = 31;

// Values of the output selects.
constexpr u32 kOutputOff = 0, kOutputActiveLow = 2, kOutputActiveHigh = 3;

// Values of kAIFIFORequest: when the AI FIFO asks for an interrupt and for DMA.
enum tAIFIFORequest : u32 { kWhileNotEmpty, kFromHalfFull, kWhileFull, kFromHalfFullUntilEmpty };

using tField = nKvChip100::tRegisterField<tRegisterID>;

// ---- Analog input

constexpr tField kConvertNow                 {kAICommand, 0, 1};
// Each counter has a load bit and, right above it, an arm bit: SC 5 and 6, DIV 7 and 8, SI 9 and
// 10, SI2 11 and 12. Loading all four is 0x0AA0 and arming all four is 0x1540. The register has
// kKeepNone, so these are requests and not settings.
constexpr tField kLoadSC                     {kAICommand, 5, 1};
constexpr tField kArmSC                      {kAICommand, 6, 1};
constexpr tField kLoadDIV                    {kAICommand, 7, 1};
constexpr tField kArmDIV                     {kAICommand, 8, 1};
constexpr tField kLoadSI                     {kAICommand, 9, 1};
constexpr tField kArmSI                      {kAICommand, 10, 1};
constexpr tField kLoadSI2                    {kAICommand, 11, 1};
constexpr tField kArmSI2                     {kAICommand, 12, 1};
constexpr tField kStopAI                     {kAICommand, 13, 1};
// The starts lie in a register of their own, apart from the load and arm bits, so arming and
// starting are separate writes. Bit 0 is the record start and bit 2 the scan start.
constexpr tField kStartRecord                {kAIStart, 0, 1};
constexpr tField kStartScan                  {kAIStart, 2, 1};

constexpr tField kConvertOption              {kAIPersonality, 6, 1};
constexpr tField kAIFrequencyPolarity        {kAIPersonality, 9, 1};
constexpr tField kConvertPulseWidth          {kAIPersonality, 10, 1};
constexpr tField kConvertPulseTimebase       {kAIPersonality, 11, 1};
// The index is the bit number only up to 5. Bit 6 is kConvertOption and bits 9 to 11 are named
// above, so index 6 is bit 7, index 7 is bit 8 and index 8 is bit 12.
constexpr tField kAIOptions[]                {{kAIPersonality, 0, 1}, {kAIPersonality, 1, 1}, {kAIPersonality, 2, 1},
                                              {kAIPersonality, 3, 1}, {kAIPersonality, 4, 1}, {kAIPersonality, 5, 1},
                                              {kAIPersonality, 7, 1}, {kAIPersonality, 8, 1}, {kAIPersonality, 12, 1}};
// The four outputs take two bits each and use the output select values. Convert active low with
// scan in progress active high is 2 | 3 << 6 = 0xC2.
constexpr tField kConvertOutput              {kAIOutputControl, 0, 2};
constexpr tField kSCTerminalCountOutput      {kAIOutputControl, 2, 2};
constexpr tField kLocalMuxClockOutput        {kAIOutputControl, 4, 2};
constexpr tField kScanInProgressOutput       {kAIOutputControl, 6, 2};

constexpr tField kTriggerOnce                {kAIMode1, 0, 1};
constexpr tField kAIContinuous               {kAIMode1, 1, 1};
constexpr tField kInternalSampling           {kAIMode1, 2, 1};
constexpr tField kInternalConvert            {kAIMode1, 3, 1};
constexpr tField kSIPolarity                 {kAIMode1, 4, 1};
constexpr tField kConvertPolarity            {kAIMode1, 5, 1};
// The two sources fill bits 6 to 15. PFI3 as the SI source is 4 << 6 = 0x0100, and a convert
// source held low is 31 << 11 = 0xF800.
constexpr tField kSISource                   {kAIMode1, 6, 5};
constexpr tField kConvertSource              {kAIMode1, 11, 5};
constexpr tField kSCReloadMode               {kAIMode2, 1, 1};
constexpr tField kSCInitialLoad              {kAIMode2, 2, 1};
// Three bits wide, unlike the reload modes of SC and SI2, which have one bit each. It ends at bit
// 6, directly below kSIInitialLoad.
constexpr tField kSIReloadMode               {kAIMode2, 4, 3};
constexpr tField kSIInitialLoad              {kAIMode2, 7, 1};
constexpr tField kSI2ReloadMode              {kAIMode2, 8, 1};
constexpr tField kSI2InitialLoad             {kAIMode2, 9, 1};
constexpr tField kSIOption                   {kAIMode2, 12, 1};  // several conversions in a scan
constexpr tField kReferenceTriggeredRecord   {kAIMode2, 13, 1};
constexpr tField kHoldConversions            {kAIMode2, 14, 1};
constexpr tField kHoldSamples                {kAIMode2, 15, 1};
constexpr tField kPauseSource                {kAIMode3, 0, 5};
constexpr tField kPausePolarity              {kAIMode3, 5, 1};
// Takes the values of tAIFIFORequest, which fill its two bits completely: kFromHalfFullUntilEmpty
// is 3 << 6 = 0x00C0.
constexpr tField kAIFIFORequest              {kAIMode3, 6, 2};
constexpr tField kScanStartImmediate         {kAIMode3, 8, 1};
constexpr tField kRecordStartOption1         {kAIMode3, 9, 1};
constexpr tField kRecordStartOption2         {kAIMode3, 10, 1};
constexpr tField kSIClockOverride            {kAIMode3, 11, 1};

// Start takes bits 0 to 6 and stop bits 7 to 13, each as source, edge and synchronous. A start
// from PFI2 with both flags set is 3 | 0x20 | 0x40 = 0x63.
constexpr tField kScanStartSource            {kAIScanSelect, 0, 5};
constexpr tField kScanStartEdge              {kAIScanSelect, 5, 1};
constexpr tField kScanStartSynchronous       {kAIScanSelect, 6, 1};
constexpr tField kScanStopSource             {kAIScanSelect, 7, 5};
constexpr tField kScanStopEdge               {kAIScanSelect, 12, 1};
constexpr tField kScanStopSynchronous        {kAIScanSelect, 13, 1};
// The polarities do not follow the order of the fields below them: stop has bit 14 and start has
// bit 15.
constexpr tField kScanStopPolarity           {kAIScanSelect, 14, 1};
constexpr tField kScanStartPolarity          {kAIScanSelect, 15, 1};
// Laid out like kAIScanSelect, with the reference trigger in the place of the stop. Here too the
// polarity of the start is the top bit and that of the other trigger lies below it.
constexpr tField kRecordStartSource          {kAIRecordSelect, 0, 5};
constexpr tField kRecordStartEdge            {kAIRecordSelect, 5, 1};
constexpr tField kRecordStartSynchronous     {kAIRecordSelect, 6, 1};
constexpr tField kRecordReferenceSource      {kAIRecordSelect, 7, 5};
constexpr tField kRecordReferenceEdge        {kAIRecordSelect, 12, 1};
constexpr tField kRecordReferenceSynchronous {kAIRecordSelect, 13, 1};
constexpr tField kRecordReferencePolarity    {kAIRecordSelect, 14, 1};
constexpr tField kRecordStartPolarity        {kAIRecordSelect, 15, 1};
// The register is written as 32 bits, but the count has 24, so the largest load value is 16777215.
// A larger count has to be refused or split before it gets here.
constexpr tField kSCLoadValueA               {kAISCLoadA, 0, 24};
constexpr tField kSCLoadValueB               {kAISCLoadB, 0, 24};

// Clearing the scan list and clearing the AI FIFO are bits of two different registers, so one
// write cannot do both.
constexpr tField kClearScanList              {kScanListClear, 0, 1};
constexpr tField kClearAIFIFO                {kAIFIFOClear, 0, 1};
constexpr tField kComparatorMode             {kAnalogTrigger, 0, 3};
constexpr tField kComparatorEnable           {kAnalogTrigger, 3, 1};  // it stands in for PFI0

// ---- Status and interrupts. The sources stand in the table of tInterruptDispatcher

constexpr tField kHasScanStarted             {kAIStatus, 5, 1};
constexpr tField kHasAIOverflowed            {kAIStatus, 10, 1};
constexpr tField kHasAIOverrun               {kAIStatus, 11, 1};
// Empty, half full and full are bits 12 to 14, and the group flag is bit 15. kAOStatus has its
// FIFO and group flags at the same places.
constexpr tField kIsAIFIFOEmpty              {kAIStatus, 12, 1};
constexpr tField kIsAIFIFOHalfFull           {kAIStatus, 13, 1};
constexpr tField kIsAIFIFOFull               {kAIStatus, 14, 1};
constexpr tField kIsGroupAAsserted           {kAIStatus, 15, 1};
constexpr tField kIsGroupBAsserted           {kAOStatus, 15, 1};
constexpr tField kAcknowledgeScanStart       {kAIAcknowledge, 11, 1};

constexpr tField kInterruptOutputPolarity    {kInterruptControl, 0, 1};
constexpr tField kInterruptOutputSelect      {kInterruptControl, 1, 1};
constexpr tField kPassThru0Polarity          {kInterruptControl, 2, 1};  // 1: asserted while the input is low
constexpr tField kPassThru1Polarity          {kInterruptControl, 3, 1};
// Both enables are in kInterruptControl, which belongs to kAOGroup, although group A reports
// through the status register of the analog input. Enabling both is 0x0800 | 0x8000 = 0x8800.
constexpr tField kEnableGroupA               {kInterruptControl, 11, 1};
constexpr tField kEnableGroupB               {kInterruptControl, 15, 1};

// ---- Analog output

constexpr tField kUpdateNow                  {kAOCommand1, 0, 1};
// This bit and bit 4 are settings in a register that otherwise holds requests here. The keep mask
// 0x101E contains them and leaves out the update, load, arm and disarm bits.
constexpr tField kIsAO0Timed                 {kAOCommand1, 2, 1};
constexpr tField kAreOtherAOsTimed           {kAOCommand1, 4, 1};
// Load and arm bits alternate as in kAICommand, for BC, UC and UI in turn: loading all three is
// 0x02A0, arming them 0x0540.
constexpr tField kLoadBC                     {kAOCommand1, 5, 1};
constexpr tField kArmBC                      {kAOCommand1, 6, 1};
constexpr tField kLoadUC                     {kAOCommand1, 7, 1};
constexpr tField kArmUC                      {kAOCommand1, 8, 1};
constexpr tField kLoadUI                     {kAOCommand1, 9, 1};
constexpr tField kArmUI                      {kAOCommand1, 10, 1};
constexpr tField kDisarmAO                   {kAOCommand1, 13, 1};
// The start and kSwitchUILoad lie outside the keep mask 0x3C0C, while bits 10 to 12 below are
// inside it.
constexpr tField kStartAO                    {kAOCommand2, 0, 1};
constexpr tField kSwitchUILoad               {kAOCommand2, 7, 1};
constexpr tField kCaptureBC                  {kAOCommand2, 10, 1};
constexpr tField kUpdatesFromOutside         {kAOCommand2, 11, 1};
constexpr tField kCaptureUC                  {kAOCommand2, 12, 1};  // without it UC reads as a tally of updates

constexpr tField kBCSource                   {kAOPersonality, 4, 1};
constexpr tField kTakesSamplesFromFIFO       {kAOPersonality, 10, 1};
// The number in the names of these options is their bit in the register. Bit 10 is not among them,
// because it is kTakesSamplesFromFIFO.
constexpr tField kAOOption5                  {kAOPersonality, 5, 1};
constexpr tField kAOOption6                  {kAOPersonality, 6, 1};
constexpr tField kAOFIFOOption8              {kAOPersonality, 8, 1};
constexpr tField kAOFIFOOption9              {kAOPersonality, 9, 1};
constexpr tField kAOFIFOOption11             {kAOPersonality, 11, 1};
constexpr tField kAOOption12                 {kAOPersonality, 12, 1};
constexpr tField kAOOption13                 {kAOPersonality, 13, 1};
constexpr tField kAOOption14                 {kAOPersonality, 14, 1};
// These two belong to kSamplePulse, a register of kRoutingGroup that also carries a route in bit
// 0. Setting them must leave that route as it is.
constexpr tField kAOSampleOptions[]          {{kSamplePulse, 4, 1}, {kSamplePulse, 5, 1}};

constexpr tField kAOTriggerOnce              {kAOMode1, 0, 1};
constexpr tField kAOContinuous               {kAOMode1, 1, 1};
// The sources below are at the same bits as in kAIMode1, but the polarities are one bit lower, at
// 3 and 4. Bit 5, a polarity there, says here that there are several channels.
constexpr tField kUIPolarity                 {kAOMode1, 3, 1};
constexpr tField kUpdatePolarity             {kAOMode1, 4, 1};
constexpr tField kHasSeveralAOChannels       {kAOMode1, 5, 1};
constexpr tField kUISource                   {kAOMode1, 6, 5};
constexpr tField kUpdateSource               {kAOMode1, 11, 5};
constexpr tField kBCInitialLoad              {kAOMode2, 2, 1};
constexpr tField kUIReloadMode               {kAOMode2, 4, 3};
constexpr tField kUIInitialLoad              {kAOMode2, 7, 1};
constexpr tField kUCInitialLoad              {kAOMode2, 11, 1};
constexpr tField kAOFIFORepeats              {kAOMode2, 13, 1};
constexpr tField kAOFIFORequest              {kAOMode2, 14, 2};
constexpr tField kUpdateOption               {kAOMode3, 0, 2};
constexpr tField kAOGatePolarity             {kAOMode3, 3, 1};
// Four bits, so 0 to 15. Last channel 3 with an enabled gate on PFI1 is 3 << 6 | 2 << 10 | 0x8000
// = 0x88C0.
constexpr tField kAOLastChannel              {kAOMode3, 6, 4};
constexpr tField kAOGateSource               {kAOMode3, 10, 5};
constexpr tField kAOGateEnable               {kAOMode3, 15, 1};
constexpr tField kAOSoftwareGate             {kAOControl, 1, 1};
constexpr tField kNotAnUpdate                {kAOControl, 2, 1};
// The keep mask 0x00DF contains bits 3 and 4 but not bit 5, so the third option is not kept as the
// first two are. kAOStartDelayOption at bit 11 is outside the mask as well.
constexpr tField kAOStopOptions[]            {{kAOControl, 3, 1}, {kAOControl, 4, 1}, {kAOControl, 5, 1}};
constexpr tField kAOStartDelayOption         {kAOControl, 11, 1};
constexpr tField kEnableAODMARequest         {kAOOutputControl, 12, 1};
constexpr tField kAOStartSource              {kAOStartSelect, 0, 5};
constexpr tField kAOStartEdge                {kAOStartSelect, 5, 1};
constexpr tField kAOStartSynchronous         {kAOStartSelect, 6, 1};
// Source, edge and synchronous are placed as in kAIScanSelect, but the polarity is bit 13 and not
// bit 15.
constexpr tField kAOStartPolarity            {kAOStartSelect, 13, 1};
constexpr tField kAOStartOption              {kAOStartSelect, 14, 1};
constexpr tField kClearAOFIFO                {kAOFIFOClear, 0, 1};

constexpr tField kIsAOFIFORequesting         {kAOStatus, 1, 1};
constexpr tField kHasUpdated                 {kAOStatus, 5, 1};
constexpr tField kHasBCTerminated            {kAOStatus, 7, 1};
constexpr tField kHasAOUnderflowed           {kAOStatus, 9, 1};
constexpr tField kIsAOFIFOEmpty              {kAOStatus, 12, 1};
constexpr tField kIsAOFIFOAboveHalf          {kAOStatus, 13, 1};
constexpr tField kIsAOFIFOFull               {kAOStatus, 14, 1};
constexpr tField kUIRunsFromLoadB            {kAOState, 6, 1};
// Found in kJointStatus and not in kAOStatus, so it takes a read of its own.
constexpr tField kIsWritingDACs              {kJointStatus, 5, 1};
// No acknowledge bit matches its status bit: BC termination is 7 in the status and 8 here, an
// update 5 and 10, an underflow 9 and 13.
constexpr tField kAcknowledgeBCTermination   {kAOAcknowledge, 8, 1};
constexpr tField kAcknowledgeUpdate          {kAOAcknowledge, 10, 1};
constexpr tField kAcknowledgeAOUnderflow     {kAOAcknowledge, 13, 1};
// Covers bits 0 to 6 as one field, so all ones is 0x7F. The FIFO interrupt is enabled apart from
// them by bit 8, 0x100.
constexpr tField kEnableAOTimingInterrupts   {kInterruptBEnable, 0, 7};
constexpr tField kEnableAOFIFOInterrupt      {kInterruptBEnable, 8, 1};

// ---- Counter 0; kRegistersPerCounter further on, counter 1

constexpr tField kArmCounter                 {kCounterCommand0, 0, 1};
constexpr tField kLoadCounter                {kCounterCommand0, 2, 1};  // from A
constexpr tField kDisarmCounter              {kCounterCommand0, 4, 1};
constexpr tField kCountsUp                   {kCounterMode0, 0, 1};
constexpr tField kCounterGateMode            {kCounterMode0, 1, 2};
constexpr tField kAlternatesLoads            {kCounterMode0, 3, 1};
constexpr tField kTogglesOutput              {kCounterMode0, 4, 1};
constexpr tField kStopsAtTerminalCount       {kCounterMode0, 5, 1};
// Source and gate take the common source codes. PFI8 as source and PFI9 as gate are 9 << 2 | 10 <<
// 7 = 0x0524; the polarities are the separate bits 13 and 15.
constexpr tField kCounterSource              {kCounterInput0, 2, 5};
constexpr tField kCounterGate                {kCounterInput0, 7, 5};
constexpr tField kCounterGatePolarity        {kCounterInput0, 13, 1};
constexpr tField kCounterSourcePolarity      {kCounterInput0, 15, 1};
constexpr tField kCounterLoadValueA          {kCounterLoadA0, 0, 24};
constexpr tField kCounterLoadValueB          {kCounterLoadB0, 0, 24};
// A count wraps after 24 bits, so the difference of two readings must be taken modulo 0x1000000:
// counting up from 0xFFFFF0 to 0x000010 is 0x20 steps.
constexpr tField kCounterValue               {kCounterCount0, 0, 24};

// ---- Static lines and chassis link

constexpr tField kLineLevels                 {kDigitalOutput, 0, 8};
constexpr tField kOutputLines                {kDigitalDirection, 0, 8};
constexpr tField kLinePins                   {kDigitalInput, 0, 8};
constexpr tField kChassisSoftwareMode        {kChassisControl, 0, 1};
constexpr tField kChassisHardwareMode        {kChassisControl, 5, 1};
constexpr tField kStartChassisTransfer       {kChassisControl, 6, 1};
constexpr tField kEnableChassisLink          {kChassisControl, 7, 1};
constexpr tField kChassisControlByte         {kChassisData, 0, 8};
// The busy flag is bit 15 of the same register, so one read gives the byte together with the flag
// that tells whether the transfer still runs.
constexpr tField kChassisStatusByte          {kChassisStatus, 0, 8};
constexpr tField kIsChassisBusy              {kChassisStatus, 15, 1};

// ---- Clocks

constexpr tField kFrequencyDivisor           {kClockAndFrequencyOutput, 0, 4};  // 0 stands for 16
constexpr tField kFrequencyTimebase          {kClockAndFrequencyOutput, 14, 1};
constexpr tField kEnableFrequencyOutput      {kClockAndFrequencyOutput, 15, 1};
// The board clock enables share a register with the frequency output. Changing the divisor or
// switching that output off must therefore preserve bits 11 and 12.
constexpr tField kBoardClockEnable1          {kClockAndFrequencyOutput, 11, 1};
constexpr tField kBoardClockEnable2          {kClockAndFrequencyOutput, 12, 1};
// This is also a route of kTriggerBus: numbered from 1 with one bit each, the route with number 2
// is bit 1.
constexpr tField kDrivesMasterTimebase       {kTriggerBus, 1, 1};  // onto the trigger bus
// clang-format on

}  // namespace nKvQrt200
