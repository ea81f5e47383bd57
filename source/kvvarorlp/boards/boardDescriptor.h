#pragma once

#include <array>
#include <span>
#include <string_view>

#include "kvhostp/hostTypes.h"
#include "kvvarorlp/values/scaledNumber.h"

namespace nKvDiag100 {
class tStatus2;
}

// What each board model has. All records are constant data, built once for each generation, variant or model
// and shared by the boards that agree in them. The numbers in the comments are the words at which other
// documents of the board family quote the values; "11, 0" is word 0 of a record at word 11.
namespace nSylRLP100 {

// Four characters, the first at the lowest address.
constexpr u32 makeTag(const char (&text)[5]) {
    u32 tag = 0;
    for (u32 i = 0; i < 4; ++i)
        tag |= u32{static_cast<u8>(text[i])} << (8 * i);
    return tag;
}

enum class tGenerationTag : u32 {
    kQRT = makeTag(" qrt"),    // older boards: timing-controller chip and FPGAs
    kTarsel = makeTag(" trs")  // newer boards: one ASIC
};

enum class tFamilyTag : u32 { kSylvar = makeTag("  sy") };

enum class tVariantTag : u32 {
    kLeg = makeTag(" leg"),   // R740, R741: FIFOs beside the timing-controller chip
    kLpl = makeTag(" lpl"),   // R745, R750: input and output FIFOs in the second FPGA
    kPell = makeTag("pell"),  // R752, R753, R762, R763: input FIFO in the second FPGA, no analog output
    kNP = makeTag("  np"),    // R773
    kNP2 = makeTag(" np2")    // R784, R754
};

enum class tBusKind : u32 { kPCI = 2, kPXI = 3, kPXIe = 7 };

struct tLimits {
    u32 minimum, maximum;
};

struct tVoltageSpan {
    f64 high = 0, low = 0;
};

// ---- FPGA images ----

struct tFPGAImage {
    std::string_view fileName;  // 0
    i32 dmaChannel = 0;         // 1, also the route inside the board
    i32 dmaEngine = 0;          // 2
    u32 transferUnit = 2;       // 3, bytes
};

// A FIFO in the memory of the second FPGA, and the image that makes it.
struct tFPGAWindow {
    u32 programMode;          // 0
    u32 offset;               // 1, of the FIFO's registers on the bus
    u32 blockSizeInBytes;     // 2, what the FIFO moves at once; the small threshold
    u32 unitSizeInBytes;      // 3, of one FIFO entry, and of the unit in which memory is detected
    const tFPGAImage* image;  // 4
    std::string_view memoryDetectImageName;  // 5, empty when the memory size is fixed
    u32 halfLevelInBytes;                    // 6, the large threshold
};

// ---- Analog input ----

// The converter itself.
struct tAIConverterParameters {
    u32 resolution;         // 1, bits; also the identification byte in the EEPROM of " leg" and " lpl" boards
    u32 scanCountOffset;    // 4, scans by which the converter lags behind its clock
    u32 minimumDivisor;     // 5, of the sample clock: timebase ticks of one conversion
    u32 maximumDivisor;     // 6
    u32 convertOutputKind;  // 7: 0 the convert output is active low, 1 active high
    u32 convertPulseKind;   // 8: 1 or 2
    u32 boardSetupKind = 0;   // 11, 0: 1 on "pell", 2 on " lpl", 0 nothing to set up
    u32 boardSetupValue = 0;  // 11, 1
};

// An input that the front end can see in place of its connector; both selections -1: the channel's own.
struct tInputSource {
    std::u16string_view name;
    i32 positiveSelection = -1;
    i32 negativeSelection = -1;
};

// Microseconds that the front end needs after a change.
struct tAISettleTimes {
    u32 rangeChange;          // 1
    u32 toInternalSource;     // 2
    u32 toConnector;          // 3
    u32 configurationChange;  // 4
    u32 highRangeChange = 0;  // 5, into or out of +-50 V and +-20 V
    u32 couplingChange = 0;   // 6
    u32 filterDelay = 0;      // 7, unless the driver parameter says otherwise
};

struct tRangeCode {
    const tScaledRange* range;
    u16 gainCode;
    u16 auxCode = 0xFFFF;
};

// Narrows the ranges of one channel configuration. The kinds stand in tAIFrontEndIntervalConstraintAlgorithm.
struct tIntervalConstraint {
    u32 kind;
    const tScaledRange* range;
    i32 key;
    i32 secondKey;
};

struct tAIRangeTable {
    std::span<const tScaledRange* const> supportedRanges;  // 0, widest first; told apart by address
    std::span<const tRangeCode> codeEntries;               // 1
    std::span<const tIntervalConstraint> constraints;      // 2, none on any model
};

// Capabilities that no model has so far.
struct tAICurrentMode {
    f64 resistance;               // 0, ohms between volts and amperes
    tVoltageSpan limits;          // 2 and 4
    bool usesVoltRanges = false;  // 7
};
struct tAIResistanceMode {
    tVoltageSpan limits;                                   // 0 and 2
    std::span<const i32> configurations;                   // 6
    std::span<const i32> currentExcitationConfigurations;  // 8
};
struct tAIBridgeMode {
    bool isQuarterBridgeUnlimited;  // 2
    tVoltageSpan limits;            // 6 and 8
};
struct tExcitationRecord {
    enum tKind : u32 { kUnset, kInternal, kExternal, kNone };
    tKind kind = kUnset;
    tScaledNumber value;
};
struct tExcitationRule {
    u32 kind;
    const tExcitationRecord* record;
    i32 key;
};
struct tAIExcitation {
    tExcitationRecord maximumCurrent, maximumVoltage;   // 0: 1 and 3
    std::span<const tExcitationRecord* const> records;  // 0: 4
    std::span<const tExcitationRule> exclusions;        // 0: 5
    bool hasIndependentChannels = false;                // 1
};

// The front end before the converter.
struct tAIFrontEndCaps {
    bool isMultiplexed = false;               // 0
    u32 maximumScanEntries = 0;               // 1, 2: read on multiplexed boards
    i32 differentialInputOffset = 8;          // 1, 3: likewise; from a positive input to its negative one
    std::span<const tInputSource> sources;    // 2, 0
    const tAISettleTimes* settleTimes;        // 2, 1 to 7
    std::span<const f64> filterCutoffs = {};  // 4 and 5, hertz
    f64 filteredConvertRate = 0;              // 6, read on multiplexed boards with a filter
    tVoltageSpan limits;                      // 8 and 10
    bool needsSortedScan = false;             // 14
    const tAICurrentMode* current = nullptr;  // 15
    const tAIResistanceMode* resistance = nullptr;  // 16
    const tAIRangeTable* ranges;                    // 17
    bool hasHardwareAutoZero = false;               // 18, bit 31
    const tAIBridgeMode* bridge = nullptr;          // 20
    const tAIExcitation* excitation = nullptr;      // 21
};

struct tAIConverterRecord {
    const tAIConverterParameters* parameters;  // 0
    const tAIFrontEndCaps* frontEnd;           // 1
    u32 minimumDivisorOneChannel;              // 2
    u32 minimumDivisor;                        // 3, for several channels
};

// Options of the older boards' timing-controller chip, by the names of its AI personality.
struct tAIChipOptions {
    u32 localMuxClockOutputSelect, scanInProgressOutputSelect, scTerminalCountOutputSelect;
    u32 aiFreqPolarity, convertPulseTimebase;
    std::array<u32, 9> options;  // option0 to option8
};

struct tAITimingRecord {
    tLimits startDelay;                           // 5 and 6, ticks
    tLimits sampleClockDivisor;                   // 7 and 8
    tLimits scanCount;                            // 9 and 10
    tLimits postTriggerCount;                     // 11 and 12
    const tAIChipOptions* chipOptions = nullptr;  // 15, older boards
    u32 outputOption = 0;                         // 16, 0: newer boards
    u32 clockOption = 0;                          // 16, 1: newer boards
};

struct tAIFIFORecord {
    u32 sizeInBytes;                           // 0
    u32 wordSizeInBytes = 4;                   // 1, also the width of a transfer
    u32 sampleSizeInBytes = 2;                 // 2
    bool isLeftJustified = false;              // 3
    const tFPGAWindow* inputWindow = nullptr;  // 5, null when the FIFO is not in the second FPGA
};

struct tAnalogTriggerRecord {
    enum tKind : u32 { kDAC = 0, kCoarseFineDACs = 1, kCode = 2 };
    tKind kind;                                         // 0
    u32 resolution;                                     // 1, bits of a threshold
    bool hasExternalInput = false;                      // 2
    tVoltageSpan externalRange = {};                    // 4 and 6
    std::span<const std::u16string_view> sources = {};  // 8, terminals besides the channels
    bool hasInvertedCodes = false;                      // 9, the code falls as the voltage rises
    bool startsInverted = false;                        // 10
    bool hasSymmetricRange = false;                     // 11
    std::string_view supervisorName, chipExpertName;    // 12
    u32 settlingTime = 0;                               // 13, microseconds after new thresholds, newer boards
};

struct tAIPrimitiveClassNames {
    std::string_view converter;           // 0
    std::string_view fifo;                // 1
    std::string_view dmaTap;              // 2
    std::string_view immediateTap;        // 3
    std::string_view immediateDMATap;     // 4
    std::string_view interruptTap;        // 5
    std::string_view frontEnd;            // 6
    std::string_view subsystem;           // 7
    std::string_view timingController;    // 8
    std::string_view waitForSampleClock;  // 9
    std::string_view timingExpert;        // 10
    std::string_view sampleOutputExpert;  // 11
};

struct tAIRecord {
    u32 channelCount;                                     // 0
    bool checksSharedChannels = false;                    // 1
    const tAIConverterRecord* converter;                  // 2
    const tAITimingRecord* timing;                        // 3
    const tAIFIFORecord* fifo;                            // 4
    const tAnalogTriggerRecord* analogTrigger = nullptr;  // 5, null when the model has none
    bool hasStartTrigger = true;                          // 6
    bool hasReferenceTrigger = true;                      // 7
    bool hasPauseTrigger = true;                          // 8
    bool hasDMA = true;                                   // 11, 0
    bool hasInterrupts = true;                            // 11, 1
    bool hasProgrammedIO = true;                          // 11, 2
    bool isMemoryOnlyByDefault = false;                   // 11, 3
    bool allowsUnbufferedDMA = false;                     // 11, 4
    bool allowsSinglePointDMA = false;                    // 11, 5
    u32 alternativeSampleSizeInBytes = 0;                 // 11, 6
    bool hasProgrammableThreshold = false;                // 11, 7
    const tAIPrimitiveClassNames* classNames;             // 12
    bool hasUnsignedData = false;                         // 13
    bool allowsRuntimeChanges = false;                    // 14
    bool isSinglePointCapable = false;                    // 15, hardware-timed single point
};

// ---- Analog output ----

// Options of the older boards' timing-controller chip.
struct tQRTAOOptions {
    std::array<u32, 2> sampleOptions;  // 0 and 1
    u32 timedUpdate0, timedUpdate1;    // 2 and 3: of channel 0 and of the others
    u32 updateOption;                  // 4
    u32 personality13;                 // 5
    u32 personality6, personality5;    // 6 and 7
    u32 fifoOption8, fifoOption9;      // 8 and 9
    u32 personality12;                 // 10
    u32 fifoOption11;                  // 11
    u32 personality14;                 // 12
};

// Options of the newer boards' ASIC.
struct tTarselAOOptions {
    u32 updateOption;                // 0
    std::array<u32, 2> modeOptions;  // 1 and 2
    u32 dacWriteOption;              // 3
    bool hasReferenceDivider;        // 5, references of 2 V and 1 V
};

struct tAOFixedRangeRecord {
    bool isEnabled;
    f64 low, high;
};

struct tAOClassNames {
    std::string_view dac;              // 0
    std::string_view immediateWriter;  // 1
    std::string_view timing;           // 5
};

struct tAOCapabilityRecord {
    u32 sampleSizeInBytes = 2;                  // 0
    u32 resolution;                             // 1, bits
    u32 fifoSize;                               // 2, samples
    u32 transferGranularity;                    // 3, samples
    u32 channelCount;                           // 4 and 5
    const tFPGAWindow* outputWindow = nullptr;  // 6, null when the FIFO is not in the second FPGA
    bool isUnipolarCapable = false;             // codes from 0 to 2^n - 1
    tVoltageSpan unipolarRange = {};
    bool isBipolarCapable = true;
    tVoltageSpan offsetBounds = {10.0, -10.0};
    tVoltageSpan range = {10.0, -10.0};
    std::span<const f64> internalReferences;  // volts
    std::span<const f64> internalOffsets;
    tVoltageSpan externalRange = {};
    std::span<const std::string_view> externalReferenceSources = {};
    std::span<const std::string_view> externalOffsetSources = {};
    bool clipsCodes;
    const tAOFixedRangeRecord* fixedRange = nullptr;  // replaces the ranges above where a model has one
    const tVoltageSpan* currentRange = nullptr;       // amperes, for current outputs
    bool checksLowEnd = true;                         // calibration tests the low end of the range as well
    bool needsConsecutiveChannels = false;
    bool isBuffered = true;  // by DMA and by interrupts
    u32 countLimit;          // ticks and counts that a counter holds
    u32 minimumSamples = 2;
    u32 countsPerBuffer;
    tLimits startDelay;
    u32 minimumDivisor = 2;         // of the sample clock; 0: no hardware-timed output
    u32 updateDivisor;              // timebase ticks of the fastest update
    u32 updateDivisorOverride = 0;  // another one for several channels, when not 0
    u32 maximumDivisor;
    bool isSinglePointCapable = true;  // hardware-timed single point
    u32 defaultMechanism = 0;          // index of the data-transfer mechanisms
    const tAOClassNames* classNames;
    const tQRTAOOptions* qrtOptions = nullptr;        // 67, older boards
    const tTarselAOOptions* tarselOptions = nullptr;  // 68, newer boards
    bool isUpdateModeInBlock = false;  // 71, kept in the high-speed AO block alone, not in the chip as well
};

// ---- Digital lines ----

struct tDigitalPort {
    u32 lineCount;
    std::string_view supervisorName;  // of its static settings; empty: the digital library's own
    bool isHardwareTimed = false;
};

struct tDIORecord {
    u32 capabilityCode = 0;               // 0
    std::span<const tDigitalPort> ports;  // 1 and 2, by port number
    bool hasChassisLink = false;          // 3
    u32 powerUpMode = 0;                  // 4: 0 none, 1 to 3 programmable power-up states

    // Six input lines and four output lines in place of ports whose lines turn round.
    bool hasFixedDirections() const {
        return ports.size() == 2 && ports[0].lineCount == 6 && ports[1].lineCount == 4;
    }
};

struct tCDIOClassNames {
    std::string_view inputDMATap, inputFIFO, inputInterruptTap, inputImmediateTap;      // 0 to 3
    std::string_view outputDMATap, outputFIFO, outputInterruptTap, outputImmediateTap;  // 4 to 7
};

struct tCDIORecord {
    u32 fifoSize;                       // 0, samples
    u32 sampleSizeInBytes = 1;          // 1
    bool canRegenerateFromFIFO;         // 2
    bool isSinglePointCapable = false;  // 3
    const tCDIOClassNames* classNames;  // 4
    f64 maximumInputRate = 10.0e6;      // 6
    f64 maximumOutputRate = 10.0e6;     // 8
};

// ---- Calibration ----

enum class tEEPROMKind : u32 { kTarsel = 0, kX25040 = 8, kX25080 = 9 };
enum class tContentMapKind : u32 {
    kR77x = 1,
    kR745 = 2,
    kR750 = 3,
    kR74xNoPellum = 4,
    kR753_R763 = 9,
    kSelfDescribing = 10
};

struct tEEPROMRecord {
    tEEPROMKind chip;                     // 0
    std::string_view supervisorName;      // 1
    tContentMapKind contentMap;           // 2
    std::string_view runtimeManagerName;  // 3
};

// The limits of one calibration coefficient, which must lie strictly between lower and upper. A list has
// those of the offset first, then those of the gain, and one that nobody checks.
struct tCalLimits {
    f64 upper, nominal, lower;
};

struct tCalRanges {
    struct tRangeEntry {
        const tScaledRange* range;
        std::span<const tCalLimits> limits;
    };
    struct tModeEntry {
        i32 id;
        std::span<const tCalLimits> limits;
    };
    std::span<const tRangeEntry> inputs;  // 0
    std::span<const tModeEntry> outputs;  // 3, by output mode
};

// One output of a trimming DAC on the older boards' serial line.
struct tCaldacOutput {
    u32 address;       // within the chip
    u32 deviceLine;    // of the chip on the serial line
    u32 chipType = 2;  // AD8804
};
// The outputs by EEPROM item, 0 to 8, and then by channel. A map may be longer than the model has channels.
using tCaldacMap = std::array<std::span<const tCaldacOutput>, 9>;

enum class tTemperatureSensorKind : u32 { kDS1620 = 1, kLM50 = 2, kAD7814 = 3 };
enum class tCalReferenceKind : u32 { kVoltageSource = 1, kPWM = 2 };

struct tCalRecord {
    std::string_view boardCalibratorName;              // 0
    std::string_view aiRetrieverName;                  // 1
    std::string_view aoRetrieverName;                  // 2
    std::string_view analogTriggerRetrieverName = "";  // 3, empty: no coefficients for the trigger
    std::string_view refVoltageSupervisorName = "";    // 4
    std::string_view pwmSupervisorName;                // 5
    std::string_view temperatureSupervisorName = "";   // 6
    const tCalRanges* ranges = nullptr;                // 7, newer boards
    tVoltageSpan reference;                            // 8, accepted external references
    std::string_view managerName;                      // 9
    u32 deviceKind = 0;                                // 10
    u32 triggerCoefficientCount = 0;                   // 13
    u32 interval = 12;                                 // 14, months
    const tCaldacMap* aiCaldacs = nullptr;           // 15, 0: null without an AI reference-voltage controller
    const tCaldacMap* aoCaldacs = nullptr;           // 15, 1: likewise AO
    tTemperatureSensorKind temperatureSensor;        // 16
    bool isTemperatureInverted = false;              // 17
    tCalReferenceKind calReference;                  // 18
    bool canCalibrateExternally = true;              // 19
    bool canCalibrateItself = true;                  // 20
    f64 aoScaleFactor = 0;                           // 22, read only where the outputs have a fixed range
    const tScaledRange* temperatureRange = nullptr;  // LM50: the input range in which it is read
    u32 temperatureDivisor = 0;                      // LM50: sample-clock divisor while it is read
};

// ---- Physical channels and routing ----

struct tAccessoryName {
    u32 id;
    std::u16string_view name;
};

struct tPhysicalChannelEntry {
    std::u16string_view name;                          // 1
    u32 kind = 0;                                      // 2
    std::span<const u32> terminalConfigurations = {};  // 3, indices of terminalConfigurationCode
    std::span<const u32> usageTypes = {};              // 4, indices of usageTypeCode
    std::string_view expertName = "";                  // 5, device expert; empty on ports
    bool isLine = false;                               // 6
    i32 keyA = 0;                                      // 7, positive input selection; output; port number
    i32 keyB = 0;                                      // 8, negative input selection; line number
    i32 alternativeKeyB = -1;                          // 9, -1: none
    const tAccessoryName* accessory = nullptr;         // 10
    u32 couplings = 0;                                 // 11, of inputs: bit 0 DC, bit 1 AC, bit 2 ground
    std::string_view alias = "";                       // 12, "PFI0" on lines that are PFI terminals as well
    bool isPort = false;
    std::span<const std::u16string_view> lineNames = {};  // of a port
};

// Where an input terminal is on the board's connector.
struct tPinRecord {
    i32 terminal;
    std::u16string_view connector;
    i32 pin;
};

struct tPhysicalChannelDescriptor {
    bool hasTriggerBus = true;                               // 1
    std::span<const tPhysicalChannelEntry> aiChannels;       // 3
    std::span<const tPhysicalChannelEntry> aoChannels = {};  // 6
    std::span<const tPhysicalChannelEntry> digitalChannels;  // 7, ports and lines
    std::span<const tPhysicalChannelEntry> counterChannels;  // 8, with the frequency output
    std::span<const tPinRecord> aiPins;                      // 9, by terminal
    u32 connectorIndex = 0;                                  // 11
    bool matchesAccessoriesByName = false;                   // 12
    std::string_view modelText = "";                         // 13
    bool hasIsolatedGround = false;                          // 15, differential inputs are read against 257
};

// ---- Timebases, bus, filters ----

// What the older boards' interrupt dispatcher is made with.
struct tQRTRecord {
    u32 outputPolarity;     // 0
    u32 outputSelect;       // 1
    u32 passThru0Polarity;  // 2
    u32 passThru1Polarity;  // 3
};

struct tTimebaseRecord {
    f64 rate = 20.0e6;                                              // of the master timebase, hertz
    std::span<const u32> divisors;                                  // that give the sample-clock timebases
    std::span<const std::u16string_view> names;                     // by divisor
    bool exportsMasterTimebase = false;                             // older boards
    std::span<const std::u16string_view> masterTimebaseNames = {};  // by divisor
    bool hasReferenceClock = false;                                 // newer boards
    f64 referenceClockRate = 0;
    std::span<const f64> referenceClockRates = {};
    std::span<const std::u16string_view> referenceClockRateNames = {};  // by rate
    std::string_view subExpertName;
    bool hasExportRoute = true;
};

struct tBusRecord {
    tBusKind kind;                // 0
    u32 dmaChannelCount;          // 2
    bool selectsCounterDMA;       // 3, by a board register
    bool hasDMAChannelMaps;       // 4, 0
    u32 reportedDMAChannelCount;  // 6, what a capability query answers
};

struct tLineFilterRecord {
    u32 pfiLineCount;             // 0
    u32 triggerLineCount = 8;     // 1
    u32 filterCount = 1;          // 2, line-filter primitives
    std::span<const f64> widths;  // 8 and 9, seconds, of the filter codes 0, 3, 2 and 1
};

// Fixed answers to capability queries; 0 or empty: unanswered.
struct tFunctionValueRecord {
    struct tDigitalValues {
        u32 a, b, c;
        f64 d, e;
    };
    std::span<const f64> aiValues = {};             // 0
    f64 aiValue = 0;                                // 0
    f64 aoValue = 0;                                // 1
    f64 counterValue = 900.0;                       // 2
    const tDigitalValues* digitalValues = nullptr;  // 3
};

// ---- The board ----

struct tBoardDescriptor {
    std::string_view name;                                // 0
    u32 productID;                                        // 1
    tGenerationTag generationTag;                         // 2
    tFamilyTag familyTag = tFamilyTag::kSylvar;           // 3
    tVariantTag variantTag;                               // 4
    std::string_view pinoutTopic;                         // 7
    const tQRTRecord* qrtRecord = nullptr;                // 8, older boards
    const tAIRecord* aiRecord;                            // 9
    const tAOCapabilityRecord* aoRecord = nullptr;        // 10, null without analog output
    const tDIORecord* dioRecord;                          // 11
    const tEEPROMRecord* eepromRecord;                    // 12
    const tCalRecord* calRecord;                          // 13
    std::string_view registrarName;                       // 14, 0: class name of the routable registrar
    const tPhysicalChannelDescriptor* routingRecord;      // 14
    const tCDIORecord* cdioRecord = nullptr;              // 15, null without correlated digital I/O
    const tFPGAImage* fpgaRecord = nullptr;               // 16, first FPGA, loaded at start-up
    const tFunctionValueRecord* functionValueRecord;      // 17
    const tTimebaseRecord* timingRecord;                  // 18
    const tBusRecord* busRecord;                          // 20
    const tLineFilterRecord* lineFilterRecord = nullptr;  // 21, newer boards
    bool hasPLL;                                          // 24, for a reference clock
};

inline constexpr u32 kBoardDescriptorCount = 18;

// Null with kStatusProductNotSupported when no model has the product ID.
const tBoardDescriptor* findBoardDescriptor(u32 productID, nKvDiag100::tStatus2& status);
// Null with an unchanged status when the device tree does not know the device.
const tBoardDescriptor* findBoardDescriptorForDevice(u32 deviceTreeID, nKvDiag100::tStatus2& status);
std::span<const tBoardDescriptor, kBoardDescriptorCount> getBoardDescriptors();

}  // namespace nSylRLP100
