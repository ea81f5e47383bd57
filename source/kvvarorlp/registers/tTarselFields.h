/*
 * Names the bit fields of the ASIC's registers, sorted by function: input and output timing,
 * analog outputs, interrupts, correlated digital lines, triggers and clocks, static lines and the
 * chassis link. The register IDs come from tTarselRegisters.h, and the map that uses both is put
 * together in tTarsel.h. A field of a repeated register is given for the first one only; adding a
 * number to it moves on to a later register and leaves the bit position alone. An interrupt source
 * is spread over separate status, enable and acknowledge registers, with different bit positions
 * in them. Several fields overlap on purpose, to reach a group of bits in one write.
 */
#pragma once

#include "kvvarorlp/registers/tTarselRegisters.h"

// The fields of the newer boards' ASIC: {register, lowest bit, width}.
namespace nSylRLP100::nTarsel {

using tField = tRegisterField<tRegisterID>;

// clang-format off

// Values of kJointStrobe. A configuration is framed by its begin and end.
constexpr u32 kResetAI              = 0x001;
// Bit 4 opens the configuration and bit 8 closes it. These are whole values for the strobe and not
// fields.
constexpr u32 kBeginAIConfiguration = 0x010;
// The end is a strobe of its own, not the begin taken back, so every path that has sent
// kBeginAIConfiguration must also get here, error paths included.
constexpr u32 kEndAIConfiguration   = 0x100;

// ---- Analog-input timing. Sources are named as in the settings block.
constexpr tField kConvertNow                 {kAICommand, 0, 1};
// SC, DIV, SI and SI2 each have a load bit with the arm bit right above it. All four loads
// together are 0xAA0, all four arms 0x1540.
constexpr tField kLoadSC                     {kAICommand, 5, 1};
constexpr tField kArmSC                      {kAICommand, 6, 1};
constexpr tField kLoadDIV                    {kAICommand, 7, 1};
constexpr tField kArmDIV                     {kAICommand, 8, 1};
constexpr tField kLoadSI                     {kAICommand, 9, 1};
constexpr tField kArmSI                      {kAICommand, 10, 1};
constexpr tField kLoadSI2                    {kAICommand, 11, 1};
constexpr tField kArmSI2                     {kAICommand, 12, 1};
constexpr tField kStopAI                     {kAICommand, 13, 1};

constexpr tField kStartRecord                {kAIStart, 0, 1};
constexpr tField kStartScan                  {kAIStart, 2, 1};

constexpr tField kSCReloadMode               {kAICounterMode, 1, 1};
constexpr tField kSCInitialLoad              {kAICounterMode, 2, 1};
// Three bits wide, while the reload modes of SC and SI2 have one bit each. kUIReloadMode and
// kUIInitialLoad have the same positions in kAOCounterMode.
constexpr tField kSIReloadMode               {kAICounterMode, 4, 3};
constexpr tField kSIInitialLoad              {kAICounterMode, 7, 1};
constexpr tField kSI2ReloadMode              {kAICounterMode, 8, 1};
constexpr tField kSI2InitialLoad             {kAICounterMode, 9, 1};
constexpr tField kSIOption                   {kAICounterMode, 12, 1};
constexpr tField kReferenceTriggeredRecord   {kAICounterMode, 13, 1};
constexpr tField kHoldConversions            {kAICounterMode, 14, 1};
constexpr tField kHoldSamples                {kAICounterMode, 15, 1};

constexpr tField kPauseTriggerSource         {kAIPauseSelect, 0, 5};
constexpr tField kPauseTriggerPolarity       {kAIPauseSelect, 5, 1};
// From here on the fields concern starting and clocking, not pausing, though they share the pause
// trigger's register. Whoever changes the pause trigger has to keep bits 8 to 11.
constexpr tField kScanStartImmediate         {kAIPauseSelect, 8, 1};
constexpr tField kRecordStartOption1         {kAIPauseSelect, 9, 1};
constexpr tField kRecordStartOption2         {kAIPauseSelect, 10, 1};
constexpr tField kSIClockOverride            {kAIPauseSelect, 11, 1};

constexpr tField kConvertOption              {kAIConvertMode, 6, 1};
constexpr tField kAIOutputFlag               {kAIConvertMode, 10, 1};

constexpr tField kAIOutputMode               {kAIOutputControl, 0, 2};
constexpr tField kAIOutputSelect             {kAIOutputControl, 8, 2};
constexpr tField kAIOutputOption             {kAIOutputOptions, 0, 1};

// The register holds two signals of seven bits each, start in bits 0 to 6 and stop in bits 7 to
// 13. Source 18 with edge and synchronous set is 18 + 32 + 64 = 114 for the start, and the same
// shifted left by 7 for the stop.
constexpr tField kScanStartSource            {kAITriggerSelect, 0, 5};
constexpr tField kScanStartEdge              {kAITriggerSelect, 5, 1};
constexpr tField kScanStartSynchronous       {kAITriggerSelect, 6, 1};
constexpr tField kScanStopSource             {kAITriggerSelect, 7, 5};
constexpr tField kScanStopEdge               {kAITriggerSelect, 12, 1};
constexpr tField kScanStopSynchronous        {kAITriggerSelect, 13, 1};
// The polarities are in reverse order: bit 14 belongs to the stop, bit 15 to the start.
constexpr tField kScanStopPolarity           {kAITriggerSelect, 14, 1};
constexpr tField kScanStartPolarity          {kAITriggerSelect, 15, 1};

// Same layout as kAITriggerSelect, with the record's start in the low half and its reference in
// the high half. Mind the register names: kAITriggerSelect holds the scan signals, and
// kAISampleSelect holds the record triggers.
constexpr tField kRecordStartSource          {kAISampleSelect, 0, 5};
constexpr tField kRecordStartEdge            {kAISampleSelect, 5, 1};
constexpr tField kRecordStartSynchronous     {kAISampleSelect, 6, 1};
constexpr tField kRecordReferenceSource      {kAISampleSelect, 7, 5};
constexpr tField kRecordReferenceEdge        {kAISampleSelect, 12, 1};
constexpr tField kRecordReferenceSynchronous {kAISampleSelect, 13, 1};
constexpr tField kRecordReferencePolarity    {kAISampleSelect, 14, 1};
constexpr tField kRecordStartPolarity        {kAISampleSelect, 15, 1};

constexpr tField kTriggerOnce                {kAIClockSelect, 0, 1};
constexpr tField kContinuous                 {kAIClockSelect, 1, 1};
constexpr tField kInternalSampling           {kAIClockSelect, 2, 1};
constexpr tField kInternalConvert            {kAIClockSelect, 3, 1};
constexpr tField kSIPolarity                 {kAIClockSelect, 4, 1};
constexpr tField kConvertPolarity            {kAIClockSelect, 5, 1};
// Two sources of five bits fill the register up to bit 15: source 2 here is 0x080, and source 2 in
// kConvertSource is 0x1000.
constexpr tField kSISource                   {kAIClockSelect, 6, 5};
constexpr tField kConvertSource              {kAIClockSelect, 11, 5};

// As long as this is set, one more sample can arrive, so an empty FIFO does not yet mean that the
// last sample has been read.
constexpr tField kConversionActive           {kJointStatus1, 15, 1};  // a conversion is not yet in the FIFO
constexpr tField kAIDMASelect                {kAIDMARouting, 0, 4};

// ---- Analog-output timing
constexpr tField kAOSoftwareStart            {kAOStartCommand, 0, 1};
constexpr tField kSwitchUILoad               {kAOStartCommand, 7, 1};
constexpr tField kLatchBC                    {kAOStartCommand, 10, 1};
constexpr tField kAOUpdateSourceActive       {kAOStartCommand, 11, 1};
constexpr tField kLatchUC                    {kAOStartCommand, 12, 1};

constexpr tField kAOSoftwareUpdate           {kAOCommand, 0, 1};
constexpr tField kLoadBC                     {kAOCommand, 5, 1};
constexpr tField kArmBC                      {kAOCommand, 6, 1};
constexpr tField kLoadUC                     {kAOCommand, 7, 1};
constexpr tField kArmUC                      {kAOCommand, 8, 1};
constexpr tField kLoadUI                     {kAOCommand, 9, 1};
constexpr tField kArmUI                      {kAOCommand, 10, 1};
constexpr tField kDisarmAO                   {kAOCommand, 13, 1};

constexpr tField kAOTriggerOnce              {kAOSourceSelect, 0, 1};
constexpr tField kAOStopMode                 {kAOSourceSelect, 1, 1};
// The sources in this register lie where kAIClockSelect has its own, at bits 6 and 11, but the
// polarities are one bit lower, at 3 and 4 instead of 4 and 5.
constexpr tField kUIPolarity                 {kAOSourceSelect, 3, 1};
constexpr tField kAOUpdatePolarity           {kAOSourceSelect, 4, 1};
constexpr tField kAOChannelOrderValid        {kAOSourceSelect, 5, 1};
constexpr tField kUISource                   {kAOSourceSelect, 6, 5};
constexpr tField kAOUpdateClock              {kAOSourceSelect, 11, 5};

constexpr tField kBCOption                   {kAOCounterMode, 2, 1};
constexpr tField kUIReloadMode               {kAOCounterMode, 4, 3};
constexpr tField kUIInitialLoad              {kAOCounterMode, 7, 1};
constexpr tField kUCOption                   {kAOCounterMode, 11, 1};
constexpr tField kAOFIFOOption               {kAOCounterMode, 13, 1};
constexpr tField kAOFIFOMode                 {kAOCounterMode, 14, 2};

constexpr tField kAOBoardUpdateMode          {kAOOutputControl, 0, 2};
constexpr tField kAOGatePolarity             {kAOOutputControl, 3, 1};
// Four bits at bit 6 hold counts from 1 to 16: four channels are written as 3, which is 0xC0 in
// the register. A count of 0 has no code, so an empty channel list must be dealt with before the
// subtraction.
constexpr tField kAOLastChannel              {kAOOutputControl, 6, 4};  // number of channels - 1
constexpr tField kAOGateSource               {kAOOutputControl, 10, 5};
constexpr tField kAOGateEnable               {kAOOutputControl, 15, 1};

constexpr tField kAOTriggersEnable           {kAOTriggerOptions, 0, 1};
constexpr tField kAOSoftwareGate             {kAOTriggerOptions, 1, 1};
constexpr tField kAONotAnUpdate              {kAOTriggerOptions, 2, 1};
constexpr tField kAOStopOption1              {kAOTriggerOptions, 3, 1};
constexpr tField kAOStopOption2              {kAOTriggerOptions, 4, 1};
constexpr tField kAOStopOption3              {kAOTriggerOptions, 5, 1};
constexpr tField kAOStartDelayOption         {kAOTriggerOptions, 11, 1};

constexpr tField kBCSource                   {kAOSignalOptions, 4, 1};
constexpr tField kAOBoardUpdateOption2       {kAOSignalOptions, 5, 1};
constexpr tField kAOBoardUpdateOption1       {kAOSignalOptions, 6, 1};
constexpr tField kTakesSamplesFromFIFO       {kAOSignalOptions, 10, 1};
constexpr tField kDACWriteBoardOption        {kAOSignalOptions, 12, 1};

constexpr tField kAOStartSource              {kAOStartSelect, 0, 5};
constexpr tField kAOStartEdge                {kAOStartSelect, 5, 1};
constexpr tField kAOStartSynchronous         {kAOStartSelect, 6, 1};
// Source, edge and synchronous have the positions of kScanStartSource and its companions, but the
// polarity is bit 13 here and not bit 15.
constexpr tField kAOStartPolarity            {kAOStartSelect, 13, 1};
constexpr tField kAOStartOption              {kAOStartSelect, 14, 1};

constexpr tField kUIRunsFromLoadB            {kAOCounterStatus, 6, 1};
constexpr tField kDACWriteActive             {kJointStatus2, 5, 1};
// Has a register ID of its own and still sits in bits 4 to 7, while kAIDMASelect uses bits 0 to 3.
constexpr tField kAODMASelect                {kAODMARouting, 4, 4};
// Each output has a register that tells its place in the sequence, not the other way round. For
// the order output 2, then output 0, register + 2 gets 0, register + 0 gets 1, and the others get
// 15.
constexpr tField kAOChannelPosition          {kAOChannelOrder, 0, 4};  // + output; 15: not in the sequence

// ---- Analog outputs and their FIFO
constexpr tField kDACOffset                  {kDACControl, 0, 3};  // + output, as all four
constexpr tField kDACReference               {kDACControl, 3, 3};
constexpr tField kDACTimedUpdate             {kDACControl, 6, 1};
constexpr tField kDACPolarity                {kDACControl, 7, 1};
// Lives among the kStaticAIControl registers, four behind the first: output 1 uses
// kStaticAIControl + 5. Code that writes a whole register of that series has to leave these alone.
constexpr tField kDACReferenceDivider        {kStaticAIControl + 4, 0, 1};  // + output
constexpr tField kAOGlobalControl            {kAOBoardControl, 0, 1};

constexpr tField kAOFIFORequestEnable        {kAOFIFOControl, 12, 1};
constexpr tField kClearAOFIFO                {kAOFIFOCommand, 0, 1};

// ---- Interrupts: group A analog input and counter 0, group B analog output and counter 1, group C correlated
// ---- digital input and output and the analog outputs' faults
constexpr tField kEnableGroupA               {kInterruptMasterEnable, 11, 1};
constexpr tField kEnableGroupB               {kInterruptMasterEnable, 15, 1};
constexpr tField kEnableGroupC               {kGroupCMasterEnable, 0, 1};
constexpr tField kGroupCAsserted             {kGroupCSummary, 0, 1};

constexpr tField kCounter0TerminalCount      {kGroupAStatus, 3, 1};
constexpr tField kSampleEnd                  {kGroupAStatus, 4, 1};
constexpr tField kSampleStart                {kGroupAStatus, 5, 1};
constexpr tField kRecordEnd                  {kGroupAStatus, 6, 1};
constexpr tField kAIFIFOOverflow             {kGroupAStatus, 10, 1};
constexpr tField kConverterOverrun           {kGroupAStatus, 11, 1};
constexpr tField kGroupAAsserted             {kGroupAStatus, 15, 1};

constexpr tField kEnableRecordEnd            {kGroupAEnable, 0, 1};
constexpr tField kEnableSampleStart          {kGroupAEnable, 3, 1};
constexpr tField kEnableSampleEnd            {kGroupAEnable, 4, 1};
// One enable bit stands for two status bits, kAIFIFOOverflow and kConverterOverrun.
constexpr tField kEnableAIErrors             {kGroupAEnable, 5, 1};  // FIFO overflow and converter overrun
// Covers bits 0 to 5, so one write of 0 turns off the analog-input timing sources and leaves
// counter 0 and kEnableAIFIFOData as they are. Record end, sample start, sample end and errors
// together are 1 + 8 + 16 + 32 = 57.
constexpr tField kEnableAITimingInterrupts   {kGroupAEnable, 0, 6};  // all of the above
constexpr tField kEnableCounter0TC           {kGroupAEnable, 6, 1};
constexpr tField kEnableAIFIFOData           {kGroupAEnable, 7, 1};
constexpr tField kEnableCounter0Status       {kGroupAEnable, 8, 1};

// An acknowledge bit is the enable bit plus 8 up to the terminal count of counter 0, for example 0
// and 8 here. kAcknowledgeCounter0Status breaks the pattern: enable 8, acknowledge 15. The status
// bits follow neither, as record end is bit 6 there.
constexpr tField kAcknowledgeRecordEnd       {kGroupAAcknowledge, 8, 1};
constexpr tField kAcknowledgeSampleStart     {kGroupAAcknowledge, 11, 1};
constexpr tField kAcknowledgeSampleEnd       {kGroupAAcknowledge, 12, 1};
// Acknowledges overflow and overrun together, so the handler has to look at both status bits first
// to know which one it was.
constexpr tField kAcknowledgeAIErrors        {kGroupAAcknowledge, 13, 1};
constexpr tField kAcknowledgeCounter0TC      {kGroupAAcknowledge, 14, 1};
constexpr tField kAcknowledgeCounter0Status  {kGroupAAcknowledge, 15, 1};

constexpr tField kAODataRequest              {kGroupBStatus, 1, 1};
constexpr tField kCounter1TerminalCount      {kGroupBStatus, 3, 1};
constexpr tField kAOUpdate                   {kGroupBStatus, 5, 1};
constexpr tField kBCTerminalCount            {kGroupBStatus, 7, 1};
constexpr tField kAOFIFOError                {kGroupBStatus, 9, 1};
// Empty, above the level and full are three separate marks of the same FIFO; between empty and the
// level none of them is set.
constexpr tField kAOFIFOEmpty                {kGroupBStatus, 12, 1};
constexpr tField kAOFIFOAboveLevel           {kGroupBStatus, 13, 1};
constexpr tField kAOFIFOFull                 {kGroupBStatus, 14, 1};
constexpr tField kGroupBAsserted             {kGroupBStatus, 15, 1};

constexpr tField kEnableBCTerminalCount      {kGroupBEnable, 0, 1};
constexpr tField kEnableAOUpdate             {kGroupBEnable, 2, 1};
constexpr tField kEnableAOFIFOError          {kGroupBEnable, 5, 1};
// Covers bits 0 to 6, one more than the analog-input counterpart. The three named sources together
// are 1 + 4 + 32 = 37. The data request and counter 1 start at bit 8 and stay untouched.
constexpr tField kEnableAOTimingInterrupts   {kGroupBEnable, 0, 7};  // all of the above
constexpr tField kEnableAODataRequest        {kGroupBEnable, 8, 1};
constexpr tField kEnableCounter1TC           {kGroupBEnable, 9, 1};
constexpr tField kEnableCounter1Status       {kGroupBEnable, 10, 1};

constexpr tField kAcknowledgeBCTerminalCount {kGroupBAcknowledge, 8, 1};
constexpr tField kAcknowledgeAOUpdate        {kGroupBAcknowledge, 10, 1};
constexpr tField kAcknowledgeAOFIFOError     {kGroupBAcknowledge, 13, 1};
// The counter's acknowledge bits are 14 and 15 in both groups, but its enable bits are not: 6 and
// 8 for counter 0, 9 and 10 for counter 1.
constexpr tField kAcknowledgeCounter1TC      {kGroupBAcknowledge, 14, 1};
constexpr tField kAcknowledgeCounter1Status  {kGroupBAcknowledge, 15, 1};

// Bit n belongs to entry n of the two arrays below: a value of 5 means faults at outputs 0 and 2,
// to be acknowledged with kAcknowledgeAOFault[0] and [2].
constexpr tField kAOFaults                   {kAOFaultStatus, 0, 4};
// An array, because the four bits share one register. Adding an output number to the first field
// would lead to another register instead.
constexpr std::array<tField, 4> kEnableAOFault     {{{kAOFaultEnable, 0, 1}, {kAOFaultEnable, 1, 1},
                                                     {kAOFaultEnable, 2, 1}, {kAOFaultEnable, 3, 1}}};
constexpr std::array<tField, 4> kAcknowledgeAOFault{{{kAOFaultAcknowledge, 0, 1}, {kAOFaultAcknowledge, 1, 1},
                                                     {kAOFaultAcknowledge, 2, 1}, {kAOFaultAcknowledge, 3, 1}}};

constexpr tField kCounterInterruptEnable1    {kCounterControl, 0, 1};  // + counter, as all three
constexpr tField kCounterInterruptEnable2    {kCounterControl, 2, 1};
constexpr tField kCounterAsserted            {kCounterStatus, 15, 1};
// Both counters share this register, so routing one has to keep the other's four bits.
constexpr tField kCounter0DMASelect          {kCounterDMARouting, 0, 4};
constexpr tField kCounter1DMASelect          {kCounterDMARouting, 4, 4};

// ---- Correlated digital input and output. Each command bit of kGroupCCommand acts once
constexpr tField kCDOEmpty                   {kGroupCStatus, 0, 1};
constexpr tField kCDOFull                    {kGroupCStatus, 1, 1};
constexpr tField kCDOTransferRequest         {kGroupCStatus, 2, 1};
constexpr tField kCDOOverrun                 {kGroupCStatus, 3, 1};
constexpr tField kCDOUnderflow               {kGroupCStatus, 4, 1};
// The input's status bits repeat the output's 16 bits higher. The last pair differs in meaning:
// bit 4 is an underflow of the output, bit 20 an overflow of the input.
constexpr tField kCDIEmpty                   {kGroupCStatus, 16, 1};
constexpr tField kCDIFull                    {kGroupCStatus, 17, 1};
constexpr tField kCDITransferRequest         {kGroupCStatus, 18, 1};
constexpr tField kCDIOverrun                 {kGroupCStatus, 19, 1};
constexpr tField kCDIOverflow                {kGroupCStatus, 20, 1};

// A 0 in this register changes nothing, so commands for one direction can be sent without regard
// to the other. Starting both at once is 2 + 8 = 10.
constexpr tField kStopCDO                    {kGroupCCommand, 0, 1};
constexpr tField kStartCDO                   {kGroupCCommand, 1, 1};
constexpr tField kStopCDI                    {kGroupCCommand, 2, 1};
constexpr tField kStartCDI                   {kGroupCCommand, 3, 1};
constexpr tField kClearCDO                   {kGroupCCommand, 4, 1};
constexpr tField kClearCDI                   {kGroupCCommand, 5, 1};
constexpr tField kEnableCDOErrors            {kGroupCCommand, 6, 1};
// Enabling and disabling are separate commands. Writing kEnableCDOErrors as 0 leaves the interrupt
// enabled; it takes this bit to turn it off. The same goes for the other pairs.
constexpr tField kDisableCDOErrors           {kGroupCCommand, 7, 1};
constexpr tField kEnableCDIErrors            {kGroupCCommand, 8, 1};
constexpr tField kDisableCDIErrors           {kGroupCCommand, 9, 1};
constexpr tField kEnableCDORequest           {kGroupCCommand, 10, 1};
constexpr tField kDisableCDORequest          {kGroupCCommand, 11, 1};
constexpr tField kEnableCDIRequest           {kGroupCCommand, 12, 1};
constexpr tField kDisableCDIRequest          {kGroupCCommand, 13, 1};
constexpr tField kAcknowledgeCDOErrors       {kGroupCCommand, 14, 1};
constexpr tField kAcknowledgeCDIErrors       {kGroupCCommand, 15, 1};
// Only the output has this pair, and the bits lie above 15, so a command has to be handled as a
// 32-bit value.
constexpr tField kEnableCDOEmpty             {kGroupCCommand, 16, 1};
constexpr tField kDisableCDOEmpty            {kGroupCCommand, 17, 1};
constexpr tField kStrobeCDO                  {kGroupCCommand, 19, 1};

constexpr tField kCDIModeOption              {kCDIMode, 9, 1};
constexpr tField kCDITransferCondition       {kCDIMode, 11, 1};
constexpr tField kCDOFIFOResident            {kCDOMode, 8, 1};
constexpr tField kCDOModeOption              {kCDOMode, 9, 1};
constexpr tField kCDOTransferCondition       {kCDOMode, 11, 1};
constexpr tField kCDIDMASelect               {kCDIODMARouting, 0, 4};
constexpr tField kCDODMASelect               {kCDIODMARouting, 4, 4};

// ---- Analog trigger, clocks
constexpr tField kAnalogTriggerMode          {kAnalogTriggerControl, 0, 3};
constexpr tField kAnalogTriggerEnable        {kAnalogTriggerControl, 3, 1};
// Has to agree with the mode. Mode 3 with the trigger enabled is 3 + 8 + 32 = 43; with another
// mode bit 5 stays 0.
constexpr tField kAnalogTriggerWindowEnable  {kAnalogTriggerControl, 5, 1};  // modes 3 and 4
constexpr tField kAnalogTriggerSource        {kAnalogTriggerSelect, 0, 2};

constexpr tField kPLLReference               {kPLLSelect, 0, 5};
constexpr tField kPLLEnable1                 {kPLLSelect, 5, 1};
constexpr tField kPLLEnable2                 {kPLLSelect, 6, 1};
constexpr tField kPLLSetting0                {kPLLControl, 0, 8};
constexpr tField kPLLSetting1                {kPLLControl, 8, 4};
constexpr tField kPLLRun                     {kPLLControl, 12, 1};
constexpr tField kPLLMode                    {kPLLControl, 13, 2};
// A PLL needs time to settle after its reference or settings change. Its clock has the right
// frequency only once this bit reads 1, and a wait for it needs a time limit, as it may never lock
// without a proper reference.
constexpr tField kPLLLocked                  {kPLLStatus, 0, 1};

// Holds 0 to 15, so 16 does not fit as a plain number.
constexpr tField kFrequencyDivisor           {kFrequencyOutput, 0, 4};
// The board clock is enabled in the register of the frequency output. Turning that output off by
// writing 0 to the whole register would stop the board clock as well.
constexpr tField kBoardClockEnable1          {kFrequencyOutput, 11, 1};
constexpr tField kBoardClockEnable2          {kFrequencyOutput, 12, 1};
constexpr tField kFrequencyTimebase          {kFrequencyOutput, 14, 1};
constexpr tField kFrequencyOutputEnable      {kFrequencyOutput, 15, 1};

// ---- Static digital lines. Line n of the PFI lines: kPFILineOutput[n % 3] + n / 3
constexpr u32 kPFIStaticOutput = 16;
constexpr std::array<tField, 3> kPFILineOutput{{{kPFIOutputSelect, 0, 5}, {kPFIOutputSelect, 5, 5},
                                                {kPFIOutputSelect, 10, 5}}};
constexpr tField kPFIOutputLow               {kPFIOutput, 0, 8};
constexpr tField kPFIOutputHigh              {kPFIOutput, 8, 8};
constexpr tField kPFIDirectionLow            {kPFIDirection, 0, 8};
constexpr tField kPFIDirectionHigh           {kPFIDirection, 8, 8};
// The same bit as bit 2 of kPFIDirectionHigh, so writing that port as a whole also sets the
// direction of this line.
constexpr tField kPFI10Direction             {kPFIDirection, 10, 1};

// ---- Link to the signal-conditioning chassis
constexpr tField kChassisSoftwareTiming      {kChassisControl, 0, 1};
constexpr tField kChassisOutputsRouted       {kChassisControl, 1, 1};
constexpr tField kChassisLinesRouted         {kChassisControl, 2, 1};
constexpr tField kChassisLine2               {kChassisControl, 3, 1};
constexpr tField kChassisLine1               {kChassisControl, 4, 1};
constexpr tField kChassisHardwareTiming      {kChassisControl, 5, 1};
// The start is in the control register, but the progress is seen in kChassisTransfer: wait until
// kChassisBusy is 0 before the next transfer or before taking the result.
constexpr tField kStartChassisTransfer       {kChassisControl, 6, 1};
constexpr tField kChassisTimingEnable        {kChassisControl, 7, 1};
constexpr tField kChassisLine4               {kChassisStatus, 0, 1};
constexpr tField kChassisBusy                {kChassisTransfer, 0, 1};
constexpr tField kEnableChassisOutputs       {kChassisOutputEnable, 0, 1};

// clang-format on

}  // namespace nSylRLP100::nTarsel
