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
// and shared by the boards that agree in them.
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
    std::string_view fileName;
    i32 dmaChannel = 0;    // also the route inside the board
    i32 dmaEngine = 0;     // on the bus, with this channel
    u32 transferUnit = 2;  // bytes
};

// A FIFO in the memory of the second FPGA, and the image that makes it.
struct tFPGAWindow {
    u32 programMode;       // told to the board before the image: 1 input, 2 output
    u32 offset;            // of the FIFO's registers on the bus
    u32 blockSizeInBytes;  // what the FIFO moves at once; the small threshold
    u32 unitSizeInBytes;   // of one FIFO entry, and of the unit in which memory is detected
    const tFPGAImage* image;
    std::string_view memoryDetectImageName;  // empty when the memory size is fixed
    u32 halfLevelInBytes;                    // the large threshold
};

// ---- Analog input ----

// The converter itself.
struct tAIConverterParameters {
    u32 resolution;       // bits; also the identification byte in the EEPROM of " leg" and " lpl" boards
    u32 scanCountOffset;  // scans by which the converter lags behind its clock
    u32 minimumDivisor;   // of the sample clock: timebase ticks of one conversion
    u32 maximumDivisor;
    u32 convertOutputKind;    // the convert output is active 0: low, 1: high; another value switches it off
    u32 convertPulseKind;     // 1 sets the chip's option for the width of convert pulses, 2 does not
    u32 boardSetupKind = 0;   // the FPGAs must know the converter: 0 no, 1 as on "pell", 2 as on " lpl"
    u32 boardSetupValue = 0;  // an option of the converter that goes with it
};

// An input that the front end can see in place of its connector; both selections -1: the channel's own.
struct tInputSource {
    std::u16string_view name;
    i32 positiveSelection = -1;
    i32 negativeSelection = -1;
};

// How many sources the inputs can see at the same time.
enum class tSourceSwitching {
    kEachInput,    // each input has its own
    kOneInternal,  // one internal source; each input sees that or its connector
    kOneForAll     // all inputs see the same internal source, or all their connectors
};

// Microseconds that the front end needs after a change.
struct tAISettleTimes {
    u32 rangeChange;
    u32 toInternalSource;
    u32 toConnector;
    u32 configurationChange;
    u32 highRangeChange = 0;  // into or out of +-50 V and +-20 V
    u32 couplingChange = 0;
    u32 filterDelay = 0;  // unless the driver parameter says otherwise
};

struct tRangeCode {
    const tScaledRange* range;
    u16 gainCode;          // by which the front end knows the range
    u16 auxCode = 0xFFFF;  // no front end uses it
};

// Narrows the ranges of one channel configuration. The kinds stand in tAIFrontEndIntervalConstraintAlgorithm.
struct tIntervalConstraint {
    u32 kind;
    const tScaledRange* range;  // the one that is excluded, or kept alone
    i32 key;                    // the input selection or the index to which the constraint applies
    i32 secondKey;              // a terminal configuration's index, for kinds that need both
};

struct tAIRangeTable {
    std::span<const tScaledRange* const> supportedRanges;  // widest first; told apart by address
    std::span<const tRangeCode> codeEntries;
    std::span<const tIntervalConstraint> constraints;  // none on any model
};

// Capabilities that no model has so far.
struct tAICurrentMode {
    f64 resistance;  // ohms between volts and amperes
    tVoltageSpan limits;
    bool usesVoltRanges = false;  // a current is measured in the ranges for volts
};
struct tAIResistanceMode {
    tVoltageSpan limits;
    std::span<const i32> configurations;         // allowed values of kAIResistanceConfiguration
    std::span<const i32> configurationsOf10301;  // likewise, where the measurement type is kAIUsage10301
};
struct tAIBridgeMode {
    bool isQuarterBridgeUnlimited;  // a quarter bridge has resistance ranges and no limits
    tVoltageSpan limits;
};
struct tExcitationRecord {
    enum tKind : u32 { kUnset, kInternal, kExternal, kNone };
    tKind kind = kUnset;
    tScaledNumber value;
};
struct tExcitationRule {
    u32 kind;  // of the key: 0 and 1 an input's keyA and keyB, 2 the index of a usage type
    const tExcitationRecord* record;  // what is not available there
    i32 key;
};
struct tAIExcitation {
    tExcitationRecord maximumCurrent, maximumVoltage;
    std::span<const tExcitationRecord* const> records;  // what the board offers
    std::span<const tExcitationRule> exclusions;
    bool hasIndependentChannels = false;  // else all channels share one excitation
};

// The front end before the converter.
struct tAIFrontEndCaps {
    bool isMultiplexed = false;
    u32 maximumScanEntries = 0;       // read on multiplexed boards
    i32 differentialInputOffset = 8;  // likewise; from a positive input to its negative one
    std::span<const tInputSource> sources;
    tSourceSwitching sourceSwitching = tSourceSwitching::kOneInternal;
    const tAISettleTimes* settleTimes;
    std::span<const f64> filterCutoffs = {};  // hertz
    f64 filteredConvertRate = 0;              // read on multiplexed boards with a filter
    tVoltageSpan limits;                      // of the voltages that can be measured
    bool needsSortedScan = false;             // scans its channels in a fixed order
    const tAICurrentMode* current = nullptr;
    const tAIResistanceMode* resistance = nullptr;
    const tAIRangeTable* ranges;
    bool hasHardwareAutoZero = false;  // measures 0 V in each scan, which takes the time of one more channel
    const tAIBridgeMode* bridge = nullptr;
    const tAIExcitation* excitation = nullptr;
};

struct tAIConverterRecord {
    const tAIConverterParameters* parameters;
    const tAIFrontEndCaps* frontEnd;
    u32 minimumDivisorOneChannel;  // of the sample clock, when a task has one channel
    u32 minimumDivisor;            // for several channels
};

// Options of the older boards' timing-controller chip, by the names of its AI personality.
struct tAIChipOptions {
    u32 localMuxClockOutputSelect, scanInProgressOutputSelect, scTerminalCountOutputSelect;
    u32 aiFreqPolarity, convertPulseTimebase;
    std::array<u32, 9> options;  // option0 to option8
};

struct tAITimingRecord {
    tLimits startDelay;  // ticks
    tLimits sampleClockDivisor;
    tLimits scanCount;
    tLimits postTriggerCount;
    const tAIChipOptions* chipOptions = nullptr;  // older boards
    u32 outputOption = 0;                         // of the convert output, on newer boards
    u32 clockOption = 0;                          // likewise
};

struct tAIFIFORecord {
    u32 sizeInBytes;
    u32 wordSizeInBytes = 4;  // also the width of a transfer
    u32 sampleSizeInBytes = 2;
    bool isLeftJustified = false;
    const tFPGAWindow* inputWindow = nullptr;  // null when the FIFO is not in the second FPGA
};

struct tAnalogTriggerRecord {
    enum tKind : u32 { kDAC = 0, kCoarseFineDACs = 1, kCode = 2 };
    tKind kind;
    u32 resolution;  // bits of a threshold
    bool hasExternalInput = false;
    tVoltageSpan externalRange = {};
    std::span<const std::u16string_view> sources = {};  // terminals besides the channels
    bool hasInvertedCodes = false;                      // the code falls as the voltage rises
    bool startsInverted = false;                        // the comparator sees a rising voltage fall
    bool hasSymmetricRange = false;  // a level's codes span the input's range; else they span +- its high end
    std::string_view supervisorName, chipExpertName;
    u32 settlingTime = 0;  // microseconds after new thresholds, newer boards
};

struct tAIPrimitiveClassNames {
    std::string_view converter;
    std::string_view fifo;
    std::string_view dmaTap;
    std::string_view immediateTap;
    std::string_view immediateDMATap;
    std::string_view interruptTap;
    std::string_view frontEnd;
    std::string_view subsystem;
    std::string_view timingController;
    std::string_view waitForSampleClock;
    std::string_view timingExpert;
    std::string_view sampleOutputExpert;
};

struct tAIRecord {
    u32 channelCount;
    bool checksSharedChannels = false;  // an input that is read twice must have one coupling
    const tAIConverterRecord* converter;
    const tAITimingRecord* timing;
    const tAIFIFORecord* fifo;
    const tAnalogTriggerRecord* analogTrigger = nullptr;  // null when the model has none
    bool hasStartTrigger = true;
    bool hasReferenceTrigger = true;
    bool hasPauseTrigger = true;
    bool hasDMA = true;
    bool hasInterrupts = true;
    bool hasProgrammedIO = true;
    bool isMemoryOnlyByDefault = false;  // kAIMemoryOnly is usually on, without a buffer and DMA
    bool allowsUnbufferedDMA = false;
    bool allowsSinglePointDMA = false;      // DMA is the default for hardware-timed single point
    u32 alternativeSampleSizeInBytes = 0;   // of a sample that comes by DMA without a buffer
    bool hasProgrammableThreshold = false;  // the FIFO requests a transfer at a level that the user chooses
    const tAIPrimitiveClassNames* classNames;
    bool hasUnsignedData = false;  // the codes are unsigned in every range
    // Range and input may change while the task runs. No model may set this yet: the samples are scaled for
    // the new range at once, but the front end takes it only at the next commit.
    bool allowsRuntimeChanges = false;
    bool isSinglePointCapable = false;  // hardware-timed single point
};

// ---- Analog output ----

// Options of the older boards' timing-controller chip, as its registers take them. The numbers are those in
// the names of the register fields.
struct tQRTAOOptions {
    std::array<u32, 2> sampleOptions;
    u32 timedUpdate0, timedUpdate1;  // of channel 0 and of the others
    u32 updateOption;
    u32 personality13;
    u32 personality6, personality5;
    u32 fifoOption8, fifoOption9;
    u32 personality12;
    u32 fifoOption11;
    u32 personality14;
};

// Options of the newer boards' ASIC, as its registers take them.
struct tTarselAOOptions {
    u32 updateOption;
    std::array<u32, 2> modeOptions;
    u32 dacWriteOption;
    bool hasReferenceDivider;  // references of 2 V and 1 V
};

struct tAOFixedRangeRecord {
    bool isEnabled;
    f64 low, high;
};

struct tAOClassNames {
    std::string_view dac;
    std::string_view immediateWriter;
    std::string_view timing;
};

struct tAOCapabilityRecord {
    u32 sampleSizeInBytes = 2;
    u32 resolution;           // bits
    u32 fifoSize;             // samples
    u32 transferGranularity;  // samples in a word; a transfer has whole words
    u32 channelCount;
    const tFPGAWindow* outputWindow = nullptr;  // null when the FIFO is not in the second FPGA
    bool isUnipolarCapable = false;             // codes from 0 to 2^n - 1
    tVoltageSpan unipolarRange = {};
    bool isBipolarCapable = true;
    tVoltageSpan offsetBounds = {10.0, -10.0};  // within which the limits must lie when an offset is given
    tVoltageSpan range = {10.0, -10.0};
    std::span<const f64> internalReferences;  // volts
    std::span<const f64> internalOffsets;
    tVoltageSpan externalRange = {};
    std::span<const std::string_view> externalReferenceSources = {};
    std::span<const std::string_view> externalOffsetSources = {};
    bool clipsCodes;  // the highest code lies one step below the top of the range
    const tAOFixedRangeRecord* fixedRange = nullptr;  // replaces the ranges above where a model has one
    const tVoltageSpan* currentRange = nullptr;       // amperes, for current outputs
    bool checksLowEnd = true;                         // calibration tests the low end of the range as well
    bool needsConsecutiveChannels = false;  // the numbers of a task's outputs must follow each other
    bool isBuffered = true;                 // by DMA and by interrupts
    u32 countLimit;                         // ticks and counts that a counter holds
    u32 minimumSamples = 2;
    u32 countsPerBuffer;  // most updates in a buffer
    tLimits startDelay;
    u32 minimumDivisor = 2;         // of the sample clock; 0: no hardware-timed output
    u32 updateDivisor;              // timebase ticks of the fastest update
    u32 updateDivisorOverride = 0;  // another one for several channels, when not 0
    u32 maximumDivisor;
    bool isSinglePointCapable = true;  // hardware-timed single point
    u32 defaultMechanism = 0;          // index of the data-transfer mechanisms
    const tAOClassNames* classNames;
    const tQRTAOOptions* qrtOptions = nullptr;        // older boards
    const tTarselAOOptions* tarselOptions = nullptr;  // newer boards
    bool isUpdateModeInBlock = false;  // kept in the high-speed AO block alone, not in the chip as well
};

// ---- Digital lines ----

struct tDigitalPort {
    u32 lineCount;
    std::string_view supervisorName;  // of its static settings; empty: the digital library's own
    bool isHardwareTimed = false;
};

struct tDIORecord {
    u32 capabilityCode = 0;  // tells whether power-up states can be programmed, and where they are kept
    std::span<const tDigitalPort> ports;  // by port number
    bool hasChassisLink = false;          // to an external chassis that conditions signals
    u32 powerUpMode = 0;                  // 0 none, 1 to 3 programmable power-up states

    // Six input lines and four output lines in place of ports whose lines turn round.
    bool hasFixedDirections() const {
        return ports.size() == 2 && ports[0].lineCount == 6 && ports[1].lineCount == 4;
    }
};

struct tCDIOClassNames {
    std::string_view inputDMATap, inputFIFO, inputInterruptTap, inputImmediateTap;
    std::string_view outputDMATap, outputFIFO, outputInterruptTap, outputImmediateTap;
};

struct tCDIORecord {
    u32 fifoSize;  // samples
    u32 sampleSizeInBytes = 1;
    bool canRegenerateFromFIFO;
    bool isSinglePointCapable = false;
    const tCDIOClassNames* classNames;
    f64 maximumInputRate = 10.0e6;
    f64 maximumOutputRate = 10.0e6;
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
    tEEPROMKind chip;
    std::string_view supervisorName;
    tContentMapKind contentMap;
    std::string_view runtimeManagerName;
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
    std::span<const tRangeEntry> inputs;
    std::span<const tModeEntry> outputs;  // by output mode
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
    std::string_view boardCalibratorName;
    std::string_view aiRetrieverName;
    std::string_view aoRetrieverName;
    std::string_view analogTriggerRetrieverName = "";  // empty: no coefficients for the trigger
    std::string_view refVoltageSupervisorName = "";
    std::string_view pwmSupervisorName;
    std::string_view temperatureSupervisorName = "";
    const tCalRanges* ranges = nullptr;  // newer boards
    tVoltageSpan reference;              // accepted external references
    std::string_view managerName;
    u32 deviceKind = 0;                     // the kCalibrationDeviceKind that this device accepts
    u32 triggerCoefficientCount = 0;        // 32-bit words of the trigger's calibration data in the store
    u32 interval = 12;                      // months
    const tCaldacMap* aiCaldacs = nullptr;  // null without an AI reference-voltage controller
    const tCaldacMap* aoCaldacs = nullptr;  // likewise AO
    tTemperatureSensorKind temperatureSensor;
    bool isTemperatureInverted = false;
    tCalReferenceKind calReference;
    bool canCalibrateExternally = true;
    bool canCalibrateItself = true;
    f64 aoScaleFactor = 0;                           // read only where the outputs have a fixed range
    const tScaledRange* temperatureRange = nullptr;  // LM50: the input range in which it is read
    u32 temperatureDivisor = 0;                      // LM50: sample-clock divisor while it is read
};

// ---- Physical channels and routing ----

struct tAccessoryName {
    u32 id;
    std::u16string_view name;
};

struct tPhysicalChannelEntry {
    static constexpr u32 kDCCoupling = 1, kACCoupling = 2, kGroundCoupling = 4;  // bits of `couplings`

    std::u16string_view name;
    u32 kind = 0;                                      // handed on to the framework, which knows 0 to 2
    std::span<const u32> terminalConfigurations = {};  // indices of terminalConfigurationCode
    std::span<const u32> usageTypes = {};              // indices of usageTypeCode
    std::string_view expertName = "";                  // device expert; empty on ports
    bool isLine = false;
    i32 keyA = 0;                               // positive input selection; output; port number
    i32 keyB = 0;                               // negative input selection; line number
    i32 alternativeKeyB = -1;                   // -1: none
    const tAccessoryName* accessory = nullptr;  // none on any model
    u32 couplings = 0;                          // of inputs
    std::string_view alias = "";                // "PFI0" on lines that are PFI terminals as well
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
    bool hasTriggerBus = true;  // to other boards
    std::span<const tPhysicalChannelEntry> aiChannels;
    std::span<const tPhysicalChannelEntry> aoChannels = {};
    std::span<const tPhysicalChannelEntry> digitalChannels;  // ports and lines
    std::span<const tPhysicalChannelEntry> counterChannels;  // with the frequency output
    std::span<const tPinRecord> aiPins;                      // by terminal
    u32 connectorIndex = 0;                                  // accessories for another connector do not fit
    bool matchesAccessoriesByName = false;  // by the next text, when their product ID is unknown
    std::string_view modelText = "";        // the accessory that a model has built in; none so far
    bool hasIsolatedGround = false;  // an input's alternative negative selection gives way to the ground
};

// ---- Timebases, bus, filters ----

// What the older boards' interrupt dispatcher is made with.
struct tQRTRecord {
    u32 outputPolarity;
    u32 outputSelect;
    u32 passThru0Polarity;
    u32 passThru1Polarity;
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
    std::string_view subExpertName;  // class name of the expert for the sample-clock timebase
    bool hasExportRoute = true;      // the master timebase or the reference clock can go out
};

struct tBusRecord {
    tBusKind kind;
    u32 dmaChannelCount;
    bool selectsCounterDMA;       // a board register is told that a DMA request is a counter's
    bool hasDMAChannelMaps;       // each DMA channel has a register window of its own
    u32 reportedDMAChannelCount;  // what a capability query answers
};

struct tLineFilterRecord {
    u32 pfiLineCount;
    u32 triggerLineCount = 8;
    u32 filterCount = 1;          // line-filter primitives
    std::span<const f64> widths;  // seconds, of the filter codes 0, 3, 2 and 1
};

// Fixed answers to capability queries; 0 or empty: unanswered.
struct tFunctionValueRecord {
    struct tDigitalValues {
        u32 a, b, c;
        f64 d, e;
    };
    std::span<const f64> aiValues = {};
    f64 aiValue = 0;
    f64 aoValue = 0;
    f64 counterValue = 900.0;
    const tDigitalValues* digitalValues = nullptr;
};

// ---- The board ----

struct tBoardDescriptor {
    std::string_view name;
    u32 productID;
    tGenerationTag generationTag;
    tFamilyTag familyTag = tFamilyTag::kSylvar;
    tVariantTag variantTag;
    std::string_view pinoutTopic;           // of the help about its connector
    const tQRTRecord* qrtRecord = nullptr;  // older boards
    const tAIRecord* aiRecord;
    const tAOCapabilityRecord* aoRecord = nullptr;  // null without analog output
    const tDIORecord* dioRecord;
    const tEEPROMRecord* eepromRecord;
    const tCalRecord* calRecord;
    std::string_view registrarName;  // class name of the routable registrar
    const tPhysicalChannelDescriptor* routingRecord;
    const tCDIORecord* cdioRecord = nullptr;  // null without correlated digital I/O
    const tFPGAImage* fpgaRecord = nullptr;   // first FPGA, loaded at start-up
    const tFunctionValueRecord* functionValueRecord;
    const tTimebaseRecord* timingRecord;
    const tBusRecord* busRecord;
    const tLineFilterRecord* lineFilterRecord = nullptr;  // newer boards
    bool hasPLL;                                          // for a reference clock
};

// Null with kStatusProductNotSupported when no model has the product ID.
const tBoardDescriptor* findBoardDescriptor(u32 productID, nKvDiag100::tStatus2& status);
// Null with an unchanged status when the device tree does not know the device.
const tBoardDescriptor* findBoardDescriptorForDevice(u32 deviceTreeID, nKvDiag100::tStatus2& status);
std::span<const tBoardDescriptor> getBoardDescriptors();

}  // namespace nSylRLP100
