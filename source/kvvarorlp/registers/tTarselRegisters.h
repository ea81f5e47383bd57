/*
 * Describes the ASIC's registers as compile-time data: an id for each, the group it belongs to, a
 * table row with offset, width, access and reset treatment, and the bit fields that can be reached
 * by number. The id ties these together: kRegisters is expanded to kRegisterCount entries, and
 * kNumberedFields names the same ids, writing id + n for a later member of a register array. Ids
 * are therefore positions as well as names, and inserting one shifts those after it up to the next
 * explicit value. Several offsets carry two ids, one for reading and one for writing.
 */
#pragma once

#include "kvchipp/registerTable.h"
#include "kvvarorlp/statusHelpers.h"

// The registers of the newer boards' ASIC. The numbers in the comments are the register ids, which route data
// and the diagnosis of boards use.
namespace nSylRLP100::nTarsel {

using nKvChip100::operator+;

// clang-format off
enum class tRegisterID : u16 {
    // Analog-input timing. Counters: SC scans, SI scan interval, SI2 conversion interval, DIV conversions
    kAICommand,                    // 0
    // Has kDirect access, unlike the kWrite timing registers around it: tTarselHelper::resetAI
    // stores a whole 0 with writeDirect and stages no field. Its reset entry is kLeave, as in each
    // kDirect row.
    kAIStart,                      // 1
    // Holds the initial-load and reload-mode fields of both SI and SI2. tTarselHelper::load
    // flushes it for either counter, so loading one also stores the staged fields of the other.
    kAICounterMode,                // 2
    kAIPauseSelect,                // 3
    kAIConvertMode,                // 4
    // Numbered fields 1, 6, 7 and 8 take bits 0 to 1, 6 to 7, 8 to 9 and 10; numbers 2 to 5 have
    // no entry. The register is alone in kAIOutputGroup, apart from the timing registers beside
    // it.
    kAIOutputControl,              // 5: tAI_Output_Control
    // The offsets of the two load registers mean something else when read: 0x124 is kBCCount and
    // 0x128 is kUCCount, both analog-output counts. A load value can't be checked by reading its
    // offset. kSCCount keeps id 8 but has kNoOffset and kNeverRead.
    kSCLoadA, kSCLoadB, kSCCount,  // 6 to 8
    // kSILoadA has kKeepNone, while kSILoadB and both SI2 load registers have kKeepAll, so the A
    // and B registers of SI aren't interchangeable in the table. kSICount has no offset, like
    // kSCCount.
    kSILoadA, kSILoadB, kSICount,  // 9 to 11
    kSI2LoadA, kSI2LoadB,          // 12, 13
    kAITriggerSelect,              // 14
    // The read side of offset 0x104. A store to the same offset goes to kGroupAAcknowledge, which
    // has an id, access and reset entry of its own.
    kGroupAStatus,                 // 15
    // Shows how a numbered-field entry with a count is read: first 11, count 2, low 14, width 1
    // gives field 11 at bit 14 and field 12 at bit 15. Field 10 is three bits wide, 11 to 13, and
    // bits 8 to 10 belong to no numbered field.
    kAnalogTriggerControl,         // 16: tAnalog_Trigger_Etc
    kAISampleSelect,               // 17

    // Analog-output timing. Counters: BC buffers, UC updates in a buffer, UI update interval
    kBCLoadA, kBCLoadB, kBCCount,  // 18 to 20
    // The keep mask 0x3C0E covers bits 1 to 3 and 10 to 13 and leaves out the other nine. The
    // register also has a group to itself, so it is separate from the rest of the output timing.
    kAOStartCommand,               // 21
    // The keep mask 0x181E covers bits 1 to 4, 11 and 12. A field added to this register has to be
    // checked against the mask, since most of the bits are outside it.
    kAOCommand,                    // 22
    kAOSourceSelect,               // 23
    kAOCounterMode,                // 24
    kAOOutputControl,              // 25
    kAOTriggerOptions,             // 26
    kAOSignalOptions,              // 27
    kAOFIFOControl,                // 28
    kAOCounterStatus,              // 29
    kGroupBStatus,                 // 30
    // Writable but in kNoGroup, although the output counters' load and mode registers are in
    // kAOTimingGroup.
    kAOStartSelect,                // 31
    kUCLoadA, kUCLoadB, kUCCount,  // 32 to 34
    // kUICount has neither an offset nor read access, whereas the BC and UC counts can be read at
    // 0x124 and 0x128.
    kUILoadA, kUILoadB, kUICount,  // 35 to 37

    // Shares kClockGroup with kPLLSelect and kPLLControl, whose ids are far away at 96 and 97.
    kFrequencyOutput,              // 38: tClock_and_FOUT
    // Numbered fields 8 to 14 lie on bits 7 to 13, the same seven bits that tTarselHelper::resetAI
    // acknowledges with 0x80 to 0x2000. Fields 6 and 7 are bits 5 and 6, and fields 15 and 16 are
    // bits 14 and 15.
    kGroupAAcknowledge,            // 39: tInterrupt_A_Ack
    // Counter 0 has enables here too, so a store for analog input carries the counter's bits as
    // well. That is why resetAI stages and flushes its two fields inside runAtomically.
    kGroupAEnable,                 // 40: tInterrupt_A_Enable
    kGroupBAcknowledge,            // 41
    kInterruptMasterEnable,        // 42
    kGroupBEnable,                 // 43
    // Sixteen one-bit fields, with line field n at bit n - 1. Its reset entry is kSet and not
    // kStore, as for kPFIOutputSelect and kPFIOutput, so the PFI pins' direction, source and level
    // are treated alike.
    kPFIDirection,                 // 44: tIO_Bidirection_Pin
    // Written directly as whole values: the reset strobe and the begin and end of tConfiguration
    // all go through here. No staged field is merged in, so a value has to contain every bit it is
    // meant to strobe.
    kJointStrobe,                  // 45
    kJointStatus2, kJointStatus1,  // 46, 47: tJoint_Status_2, tJoint_Status_1
    // Four fields of four bits fill the register; field n starts at bit 4 * (n - 1), so field 3
    // takes bits 8 to 11. kXSYNOutputA and kXSYNOutputB are divided the same way.
    kXSYNSharedSelect,             // 48: tXSYN_Shared_MUX
    kXSYNOutputA,                  // 49: tXSYN_Trig_A_Output
    // Fields 1 to 3 are bits 0 to 2 and fields 9 to 16 are bits 8 to 15. Numbers 4 to 8 have no
    // entry, but field n is at bit n - 1 on both sides of the gap.
    kXSYNDirection,                // 50: tXSYN_Trig_Direction
    kXSYNOutputB,                  // 51: tXSYN_Trig_B_Output
    // One enumerator stands for two ids: kCounterControl + 1 is 53, and the row's step of 2 puts
    // it at 0x1BA.
    kCounterControl,               // 52, 53: one for each counter
    // The explicit value steps over id 53; without it this enumerator would collide with the
    // second counter's control. Its row repeats offset 0x1B8 with read access, so control and
    // status differ only in direction.
    kCounterStatus = 54,           // 54, 55: one for each counter
    // A byte at 0x007 when written; the same offset is read as kChassisTransfer.
    kCDIODMARouting = 56,          // 56
    // The keep mask 0xBF leaves out bit 6 alone.
    kChassisControl,               // 57
    kAIClockSelect,                // 58
    kDIVLoad,                      // 59
    kChassisStatus,                // 60
    kChassisOutput,                // 61
    kChassisTransfer,              // 62
    // Field 4 takes five bits from bit 3 and so ends exactly at the top of this 8-bit register;
    // fields 1 to 3 are the single bits below it.
    kChassisOutputEnable,          // 63: tCNDX_Output_Enable
    kChassisRouting,               // 64
    // Shares offset 0x024 with kPortInput: a store sets the output value, while a read returns the
    // input. The output value therefore can't be recovered by reading this offset.
    kPortOutput,                   // 65
    kPortInput,                    // 66
    kPortDirection,                // 67: tDIO_Direction
    kAOFaultEnable,                // 68
    // The keep mask 0xF0 leaves out the low four bits. Reading the same offset, 0x0A1, is
    // kAOFaultStatus.
    kAOFaultAcknowledge,           // 69
    kAOFaultStatus,                // 70
    kGroupCMasterEnable,           // 71
    kGroupCSummary,                // 72
    kAnalogTriggerSelect,          // 73
    // Only kUnused74 is without an offset. kUnused75 is a writable 16-bit register at 0x1A6 with a
    // kStore reset and its own group, so its row must stay complete despite the name.
    kUnused74, kUnused75,          // 74, 75
    kAODMARouting,                 // 76
    kAIFrontEndSetup,              // 77
    // The keep mask 0xFFFE leaves out bit 0 alone, as it does for kAOFIFOCommand. kAIFrontEndSetup
    // keeps all its bits and is in no group, while this one has kAIFrontEndGroup.
    kAIFrontEndStart,              // 78
    kAOFIFOData,                   // 79
    kAOFIFOCommand,                // 80
    kEEPROMWriteKey,               // 81
    kEEPROMStatus,                 // 82
    kCounterDMARouting,            // 83
    kUnused84,                     // 84
    // The one row with a reset value other than 0: its value column is 1.
    kAOBoardControl,               // 85
    kPFIOutputSelect,              // 86 to 91: tPFI_Output_Select_1 to 6, three PFI lines each
    kPFIInput = 92,                // 92
    kPFIOutput,                    // 93
    // Two bits for each of sixteen lines fill all 32 bits; field n starts at bit 2 * (n - 1).
    kPFIFilter,                    // 94: tPFI_Filter
    // Has two bits for each of eight lines, so its numbered fields end at bit 15 of the 32. It is
    // in kPFIGroup together with kPFIFilter, not in kXSYNGroup.
    kXSYNFilter,                   // 95: tXSYN_Filter
    kPLLSelect,                    // 96: tClock_And_Fout2
    kPLLControl,                   // 97
    kPLLStatus,                    // 98
    kUnused99,                     // 99

    // Correlated digital input and output
    kCDIData,                      // 100
    // Shares offset 0x220 with kCDIData: writes are output samples, reads are input samples. It
    // has kKeepNone, like the other sample registers kAOFIFOData and kDACData.
    kCDOData,                      // 101
    kGroupCStatus,                 // 102
    // A store to the offset that reads as kGroupCStatus, 0x224. It has direct access, so a command
    // is a whole 32-bit value and isn't built from staged fields.
    kGroupCCommand,                // 103
    kCDIMode,                      // 104: tCDI_Mode
    kCDOMode,                      // 105: tCDO_Mode
    kPortMode6Lines,               // 106
    kPortMode7Lines,               // 107

    // Change detection
    kRisingEdgeLines,              // 108
    // Read at 0x240, where a write would set kRisingEdgeLines. In the same way kChangeOverflow is
    // read at 0x244, where kFallingEdgeLines is written, so the edge masks can't be read back.
    kChangeStatus,                 // 109
    kFallingEdgeLines,             // 110
    kChangeOverflow,               // 111
    // Enabling and disabling are separate direct registers, 0x248 and 0x24C, and so are the two
    // acknowledges after them.
    kChangeEnable,                 // 112
    kChangeDisable,                // 113
    kChangeAcknowledge,            // 114
    kChangeOverflowAcknowledge,    // 115

    kAIOutputOptions,              // 116
    // Four byte registers at consecutive offsets, 0x268 to 0x26B, so kAIDMARouting + 3 is id 120.
    // The next enumerator needs its explicit 121 for that reason.
    kAIDMARouting,                 // 117 to 120
    // Interleaved with the next two arrays in steps of 4: for output 1 the order is at 0x0C6, the
    // control at 0x0C7 and the data at 0x0C4. The order and control bytes lie within the four
    // bytes that the 32-bit data offset spans, so the access width matters here.
    kAOChannelOrder = 121,         // 121 to 136: one for each output
    // The row provides four controls, ids 137 to 140, against sixteen orders and sixteen data
    // registers. An index above 3 would run into kDACData, which begins at 141.
    kDACControl = 137,             // 137 to 140: one for each output
    kDACData = 141,                // 141 to 156: one for each output
    kCalibrationPWM = 157,         // 157
    // Seven 16-bit registers from 0x044 to 0x050. They directly follow the 32-bit kCalibrationPWM
    // at 0x040.
    kGeneralPWM,                   // 158 to 164
    // Eight ids with a break in their offsets: the first is at 0x064, the other seven at 0x261 to
    // 0x267. An offset can't be computed from the first one by a fixed step, so the table has a
    // second row starting at kStaticAIControl + 1.
    kStaticAIControl = 165,        // 165 to 172: tStatic_AI_Control
};
using enum tRegisterID;
// The highest id plus one: kStaticAIControl + 7 is 172. It has to grow with any id added at the
// end, because expandRows takes it as the size.
constexpr u32 kRegisterCount = 173;

// Unscoped, so the rows can name a group without qualification. Each register has one group at
// most, and membership follows the group column, not the neighbourhood of ids.
enum tRegisterGroupID : u8 {
    // Value 0 marks a register outside the groups. Every readable status register has it, but so
    // do some writable ones, such as kAOStartSelect and kPortMode6Lines.
    kNoGroup,
    // Covers the registers tTarselHelper loads and arms with, from kAICommand to the distant
    // kAIClockSelect and kDIVLoad, but not kAIOutputControl.
    kAITimingGroup,          // 1
    kAIOutputGroup,          // 2
    // Besides the counters and modes it contains the arrays kAOChannelOrder and kDACControl, 16 +
    // 4 ids.
    kAOTimingGroup,          // 3
    // kAOSourceSelect, kAOOutputControl and kAOFIFOControl.
    kAOConfigurationGroup,   // 4
    kAOStartGroup,           // 5
    kCDIModeGroup,           // 6
    kCDOModeGroup,           // 7
    // Joins kPortOutput and kPortDirection with kPFIOutput, so static levels of the PFI lines
    // belong here and not to kPFIGroup.
    kStaticDigitalGroup,     // 8
    // Both the A and B acknowledges and enables, plus kInterruptMasterEnable. The group C
    // registers aren't members.
    kInterruptGroup,         // 9
    kAnalogTriggerGroup,     // 10
    kClockGroup,             // 11: frequency output and PLL
    kXSYNGroup,              // 12
    kJointStrobeGroup,       // 13
    kPFIGroup,               // 14
    kChassisOutputGroup,     // 15
    kAIFrontEndGroup,        // 16
    kUnused75Group,          // 17
    kAOFIFOGroup,            // 18
    kAODMAGroup,             // 19
    kCounterDMAGroup,        // 20
    kCDIODMAGroup,           // 21
    // All eight kStaticAIControl registers, from both of their rows.
    kStaticAIGroup,          // 22
};
// Equal to the last enumerator, since kNoGroup isn't counted. An array indexed directly by
// tRegisterGroupID needs kGroupCount + 1 elements.
constexpr u32 kGroupCount = 22;

// Evaluated at compile time. The using declarations inside the lambda keep the short access and
// reset names out of the namespace.
constexpr auto kRegisters = [] {
    using enum tAccess;
    using enum tReset;
    // Rows follow the id order. Reset goes with access: kRead and kNeverRead rows have kClear,
    // kDirect rows kLeave, and kWrite rows kStore or kSet. Omitted trailing columns are left to
    // the row type's defaults, so a row that needs a count has to spell out the value before it.
    constexpr tRegisterRow<tRegisterID> kRows[] = {
        // register                   offset     bits access      keep        group                  reset    value  count  step
        {kAICommand,                  0x110,     16,  kWrite,     kKeepNone,  kAITimingGroup,        kStore},
        {kAIStart,                    0x108,     16,  kDirect,    kKeepAll,   kAITimingGroup,        kLeave},
        {kAICounterMode,              0x11A,     16,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kAIPauseSelect,              0x1AE,     16,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kAIConvertMode,              0x19A,     16,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kAIOutputControl,            0x178,     16,  kWrite,     kKeepAll,   kAIOutputGroup,        kStore},
        {kSCLoadA,                    0x124,     32,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kSCLoadB,                    0x128,     32,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kSCCount,                    kNoOffset, 32,  kNeverRead, kKeepAll,   kNoGroup,              kClear},
        {kSILoadA,                    0x11C,     32,  kWrite,     kKeepNone,  kAITimingGroup,        kStore},
        {kSILoadB,                    0x120,     32,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kSICount,                    kNoOffset, 32,  kNeverRead, kKeepAll,   kNoGroup,              kClear},
        {kSI2LoadA,                   0x12C,     32,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kSI2LoadB,                   0x130,     32,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kAITriggerSelect,            0x17C,     16,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kGroupAStatus,               0x104,     16,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kAnalogTriggerControl,       0x17A,     16,  kWrite,     kKeepAll,   kAnalogTriggerGroup,   kStore},
        {kAISampleSelect,             0x17E,     16,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kBCLoadA,                    0x158,     32,  kWrite,     kKeepAll,   kAOTimingGroup,        kStore},
        {kBCLoadB,                    0x15C,     32,  kWrite,     kKeepAll,   kAOTimingGroup,        kStore},
        {kBCCount,                    0x124,     32,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kAOStartCommand,             0x10A,     16,  kWrite,     0x3C0E,     kAOStartGroup,         kStore},
        {kAOCommand,                  0x112,     16,  kWrite,     0x181E,     kAOTimingGroup,        kStore},
        {kAOSourceSelect,             0x14C,     16,  kWrite,     kKeepAll,   kAOConfigurationGroup, kStore},
        {kAOCounterMode,              0x14E,     16,  kWrite,     kKeepAll,   kAOTimingGroup,        kStore},
        {kAOOutputControl,            0x1AC,     16,  kWrite,     kKeepAll,   kAOConfigurationGroup, kStore},
        {kAOTriggerOptions,           0x18C,     16,  kWrite,     kKeepAll,   kAOTimingGroup,        kStore},
        {kAOSignalOptions,            0x19C,     16,  kWrite,     kKeepAll,   kAOTimingGroup,        kStore},
        {kAOFIFOControl,              0x184,     16,  kWrite,     kKeepAll,   kAOConfigurationGroup, kStore},
        {kAOCounterStatus,            0x10C,     16,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kGroupBStatus,               0x106,     16,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kAOStartSelect,              0x186,     16,  kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kUCLoadA,                    0x160,     32,  kWrite,     kKeepAll,   kAOTimingGroup,        kStore},
        {kUCLoadB,                    0x164,     32,  kWrite,     kKeepAll,   kAOTimingGroup,        kStore},
        {kUCCount,                    0x128,     32,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kUILoadA,                    0x150,     32,  kWrite,     kKeepAll,   kAOTimingGroup,        kStore},
        {kUILoadB,                    0x154,     32,  kWrite,     kKeepAll,   kAOTimingGroup,        kStore},
        {kUICount,                    kNoOffset, 32,  kNeverRead, kKeepAll,   kNoGroup,              kClear},
        {kFrequencyOutput,            0x170,     16,  kWrite,     kKeepAll,   kClockGroup,           kStore},
        {kGroupAAcknowledge,          0x104,     16,  kDirect,    kKeepAll,   kInterruptGroup,       kLeave},
        {kGroupAEnable,               0x192,     16,  kWrite,     kKeepAll,   kInterruptGroup,       kStore},
        {kGroupBAcknowledge,          0x106,     16,  kDirect,    kKeepAll,   kInterruptGroup,       kLeave},
        {kInterruptMasterEnable,      0x176,     16,  kWrite,     kKeepAll,   kInterruptGroup,       kStore},
        {kGroupBEnable,               0x196,     16,  kWrite,     kKeepAll,   kInterruptGroup,       kStore},
        {kPFIDirection,               0x172,     16,  kWrite,     kKeepAll,   kPFIGroup,             kSet},
        {kJointStrobe,                0x190,     16,  kDirect,    kKeepAll,   kJointStrobeGroup,     kLeave},
        {kJointStatus2,               0x13A,     16,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kJointStatus1,               0x136,     16,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kXSYNSharedSelect,           0x1A2,     16,  kWrite,     kKeepAll,   kXSYNGroup,            kStore},
        {kXSYNOutputA,                0x19E,     16,  kWrite,     kKeepAll,   kXSYNGroup,            kStore},
        {kXSYNDirection,              0x174,     16,  kWrite,     kKeepAll,   kXSYNGroup,            kStore},
        {kXSYNOutputB,                0x1A0,     16,  kWrite,     kKeepAll,   kXSYNGroup,            kStore},
        {kCounterControl,             0x1B8,     16,  kWrite,     kKeepAll,   kNoGroup,              kStore,  0,     2,     2},
        {kCounterStatus,              0x1B8,     16,  kRead,      kKeepAll,   kNoGroup,              kClear,  0,     2,     2},
        {kCDIODMARouting,             0x007,     8,   kWrite,     kKeepAll,   kCDIODMAGroup,         kStore},
        {kChassisControl,             0x013,     8,   kWrite,     0xBF,       kNoGroup,              kStore},
        {kAIClockSelect,              0x118,     16,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kDIVLoad,                    0x180,     16,  kWrite,     kKeepAll,   kAITimingGroup,        kStore},
        {kChassisStatus,              0x009,     8,   kRead,      kKeepAll,   kNoGroup,              kClear},
        {kChassisOutput,              0x011,     8,   kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kChassisTransfer,            0x007,     8,   kRead,      kKeepAll,   kNoGroup,              kClear},
        {kChassisOutputEnable,        0x015,     8,   kWrite,     kKeepAll,   kChassisOutputGroup,   kStore},
        {kChassisRouting,             0x21C,     8,   kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kPortOutput,                 0x024,     32,  kWrite,     kKeepAll,   kStaticDigitalGroup,   kSet},
        {kPortInput,                  0x024,     32,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kPortDirection,              0x028,     32,  kWrite,     kKeepAll,   kStaticDigitalGroup,   kSet},
        {kAOFaultEnable,              0x0A0,     8,   kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kAOFaultAcknowledge,         0x0A1,     8,   kWrite,     0xF0,       kNoGroup,              kStore},
        {kAOFaultStatus,              0x0A1,     8,   kRead,      kKeepAll,   kNoGroup,              kClear},
        {kGroupCMasterEnable,         0x088,     8,   kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kGroupCSummary,              0x088,     8,   kRead,      kKeepAll,   kNoGroup,              kClear},
        {kAnalogTriggerSelect,        0x08C,     8,   kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kUnused74,                   kNoOffset, 32,  kNeverRead, kKeepAll,   kNoGroup,              kClear},
        {kUnused75,                   0x1A6,     16,  kWrite,     kKeepAll,   kUnused75Group,        kStore},
        {kAODMARouting,               0x009,     8,   kWrite,     kKeepAll,   kAODMAGroup,           kStore},
        {kAIFrontEndSetup,            0x05E,     16,  kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kAIFrontEndStart,            0x1A4,     16,  kWrite,     0xFFFE,     kAIFrontEndGroup,      kStore},
        {kAOFIFOData,                 0x0A4,     32,  kWrite,     kKeepNone,  kNoGroup,              kStore},
        {kAOFIFOCommand,              0x1A8,     16,  kWrite,     0xFFFE,     kAOFIFOGroup,          kStore},
        {kEEPROMWriteKey,             0x082,     16,  kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kEEPROMStatus,               0x084,     16,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kCounterDMARouting,          0x00B,     8,   kWrite,     kKeepAll,   kCounterDMAGroup,      kStore},
        {kUnused84,                   0x00F,     8,   kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kAOBoardControl,             0x0A3,     8,   kWrite,     kKeepAll,   kNoGroup,              kStore,  1},
        {kPFIOutputSelect,            0x1D0,     16,  kWrite,     kKeepAll,   kPFIGroup,             kSet,    0,     6,     2},
        {kPFIInput,                   0x1DC,     16,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kPFIOutput,                  0x1DE,     16,  kWrite,     kKeepAll,   kStaticDigitalGroup,   kSet},
        {kPFIFilter,                  0x0B0,     32,  kWrite,     kKeepAll,   kPFIGroup,             kStore},
        {kXSYNFilter,                 0x0B4,     32,  kWrite,     kKeepAll,   kPFIGroup,             kStore},
        {kPLLSelect,                  0x1C4,     16,  kWrite,     kKeepAll,   kClockGroup,           kStore},
        {kPLLControl,                 0x1C6,     16,  kWrite,     kKeepAll,   kClockGroup,           kStore},
        {kPLLStatus,                  0x1C8,     16,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kUnused99,                   0x218,     32,  kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kCDIData,                    0x220,     32,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kCDOData,                    0x220,     32,  kWrite,     kKeepNone,  kNoGroup,              kStore},
        {kGroupCStatus,               0x224,     32,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kGroupCCommand,              0x224,     32,  kDirect,    kKeepAll,   kNoGroup,              kLeave},
        {kCDIMode,                    0x228,     32,  kWrite,     kKeepAll,   kCDIModeGroup,         kStore},
        {kCDOMode,                    0x22C,     32,  kWrite,     kKeepAll,   kCDOModeGroup,         kStore},
        {kPortMode6Lines,             0x230,     32,  kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kPortMode7Lines,             0x234,     32,  kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kRisingEdgeLines,            0x240,     32,  kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kChangeStatus,               0x240,     32,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kFallingEdgeLines,           0x244,     32,  kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kChangeOverflow,             0x244,     32,  kRead,      kKeepAll,   kNoGroup,              kClear},
        {kChangeEnable,               0x248,     32,  kDirect,    kKeepAll,   kNoGroup,              kLeave},
        {kChangeDisable,              0x24C,     32,  kDirect,    kKeepAll,   kNoGroup,              kLeave},
        {kChangeAcknowledge,          0x250,     32,  kDirect,    kKeepAll,   kNoGroup,              kLeave},
        {kChangeOverflowAcknowledge,  0x254,     32,  kDirect,    kKeepAll,   kNoGroup,              kLeave},
        {kAIOutputOptions,            0x0BC,     8,   kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kAIDMARouting,               0x268,     8,   kWrite,     kKeepAll,   kNoGroup,              kStore,  0,     4,     1},
        {kAOChannelOrder,             0x0C2,     8,   kWrite,     kKeepAll,   kAOTimingGroup,        kStore,  0,     16,    4},
        {kDACControl,                 0x0C3,     8,   kWrite,     kKeepAll,   kAOTimingGroup,        kStore,  0,     4,     4},
        {kDACData,                    0x0C0,     32,  kWrite,     kKeepNone,  kNoGroup,              kSet,    0,     16,    4},
        {kCalibrationPWM,             0x040,     32,  kWrite,     kKeepAll,   kNoGroup,              kStore},
        {kGeneralPWM,                 0x044,     16,  kWrite,     kKeepAll,   kNoGroup,              kStore,  0,     7,     2},
        {kStaticAIControl,            0x064,     8,   kWrite,     kKeepAll,   kStaticAIGroup,        kSet},
        {kStaticAIControl + 1,        0x261,     8,   kWrite,     kKeepAll,   kStaticAIGroup,        kSet,    0,     7,     1},
    };
    // Turns rows into one entry per id. A row with a count covers that many consecutive ids:
    // kPFIOutputSelect with count 6 and step 2 gives ids 86 to 91 at 0x1D0 to 0x1DA. With the
    // arrays counted in full, the rows cover ids 0 to 172, the 173 entries asked for.
    return expandRows<kRegisterCount>(kRows);
}();

// The fields that route data and line filters reach by number; these registers alone are known by number.
constexpr auto kNumberedFields = std::to_array<tNumberedField<tRegisterID>>({
    // register               first  count  low  width
    {kAIOutputControl,        1,     1,     0,   2,  false},
    {kAIOutputControl,        6,     1,     6,   2},
    {kAIOutputControl,        7,     1,     8,   2,  false},
    {kAIOutputControl,        8,     1,     10,  1},
    {kAnalogTriggerControl,   1,     1,     0,   3,  false},
    {kAnalogTriggerControl,   2,     1,     3,   1,  false},
    {kAnalogTriggerControl,   3,     1,     4,   1},
    {kAnalogTriggerControl,   4,     2,     5,   1,  false},
    {kAnalogTriggerControl,   6,     1,     7,   1},
    {kAnalogTriggerControl,   10,    1,     11,  3},
    {kAnalogTriggerControl,   11,    2,     14,  1},
    {kFrequencyOutput,        1,     1,     0,   4,  false},
    {kFrequencyOutput,        2,     1,     4,   1},
    {kFrequencyOutput,        4,     1,     6,   1},
    {kFrequencyOutput,        6,     2,     8,   1,  false},
    {kFrequencyOutput,        8,     3,     10,  1},
    {kFrequencyOutput,        12,    1,     14,  1,  false},
    {kFrequencyOutput,        13,    1,     15,  1},
    {kGroupAAcknowledge,      6,     2,     5,   1},
    {kGroupAAcknowledge,      8,     7,     7,   1,  false},
    {kGroupAAcknowledge,      15,    2,     14,  1},
    {kPFIDirection,           1,     16,    0,   1},
    {kJointStatus2,           1,     3,     0,   1},
    {kJointStatus2,           5,     4,     4,   1},
    {kJointStatus2,           9,     1,     8,   4},
    {kJointStatus2,           10,    4,     12,  1},
    {kJointStatus1,           1,     8,     0,   1},
    {kJointStatus1,           9,     1,     8,   2},
    {kJointStatus1,           10,    2,     10,  1},
    {kJointStatus1,           14,    2,     14,  1},
    {kXSYNSharedSelect,       1,     4,     0,   4},
    {kXSYNOutputA,            1,     4,     0,   4},
    {kXSYNDirection,          1,     3,     0,   1},
    {kXSYNDirection,          9,     8,     8,   1},
    {kXSYNOutputB,            1,     4,     0,   4},
    {kChassisOutputEnable,    1,     1,     0,   1,  false},
    {kChassisOutputEnable,    2,     2,     1,   1},
    {kChassisOutputEnable,    4,     1,     3,   5},
    {kPortDirection,          1,     32,    0,   1},
    {kPFIOutputSelect,        1,     3,     0,   5},
    {kPFIOutputSelect + 1,    1,     3,     0,   5},
    {kPFIOutputSelect + 2,    1,     3,     0,   5},
    {kPFIOutputSelect + 3,    1,     3,     0,   5},
    {kPFIOutputSelect + 4,    1,     3,     0,   5},
    {kPFIOutputSelect + 5,    1,     1,     0,   5},
    {kPFIFilter,              1,     16,    0,   2},
    {kXSYNFilter,             1,     8,     0,   2},
    {kPLLSelect,              1,     1,     0,   5,  false},
    {kPLLSelect,              2,     2,     5,   1,  false},
    {kPLLSelect,              4,     1,     7,   1},
    {kCDIMode,                1,     1,     0,   6},
    {kCDIMode,                5,     1,     9,   1,  false},
    {kCDIMode,                6,     1,     10,  1},
    {kCDIMode,                7,     1,     11,  1,  false},
    {kCDIMode,                8,     1,     12,  2,  false},
    {kCDOMode,                1,     1,     0,   6},
    {kCDOMode,                4,     2,     8,   1,  false},
    {kCDOMode,                6,     1,     10,  1},
    {kCDOMode,                7,     1,     11,  1,  false},
    {kCDOMode,                8,     1,     12,  2,  false},
    {kStaticAIControl,        1,     1,     0,   1},
    {kStaticAIControl + 1,    1,     1,     0,   1},
    {kStaticAIControl + 2,    1,     1,     0,   1},
    {kStaticAIControl + 3,    1,     1,     0,   1},
    {kStaticAIControl + 4,    1,     1,     0,   1},
    {kStaticAIControl + 5,    1,     1,     0,   1},
    {kStaticAIControl + 6,    1,     1,     0,   1},
    {kStaticAIControl + 7,    1,     1,     0,   1},
});
// clang-format on

}  // namespace nSylRLP100::nTarsel
