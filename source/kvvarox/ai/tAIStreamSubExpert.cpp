/*
 * Turns a finished transfer plan into settings for the board's FIFO and for one path to the
 * reader: interrupts, DMA, or a tap without a buffer. The blocks are first bound to their
 * supervisors and linked by id; only then can a compile run. Each compile sets up the FIFO, picks
 * the path from the plan's buffering and mechanism, and answers the id of the primitive to read
 * from. The settings outlive a compile, so fields that a path does not need are written back to
 * neutral values.
 */
#include "kvvarox/ai/tAIStreamSubExpert.h"

#include <algorithm>

#include "kvvarop/ai/aiModes.h"
#include "kvvarox/hostTime.h"
#include "kvvarox/waitModes.h"

namespace nSylX100 {

namespace {

// ---- Values of the FIFO's block

using nSylP100::tAIFIFOCondition;
using nSylP100::tAIFIFOMode;
using nSylP100::tAIFIFOThreshold;

// One row translates a transfer condition into the FIFO's own settings. The custom threshold has
// no thresholdSelect because its level travels separately, in customLevel.
struct tFIFORequest {
    i32 condition;
    tAIFIFOCondition requestCondition;
    tAIFIFOThreshold thresholdSelect;  // for interrupts only
};
// clang-format off
constexpr tFIFORequest kFIFORequests[]{
    {kFIFONotEmpty,         tAIFIFOCondition::kNotEmpty, tAIFIFOThreshold::kNone},
    {kFIFOHalfFull,         tAIFIFOCondition::kHalfFull, tAIFIFOThreshold::kHalf},
    {kInputCondition10238,  tAIFIFOCondition::kHalfFull, tAIFIFOThreshold::kNone},
    {kFIFOFull,             tAIFIFOCondition::kFull,     tAIFIFOThreshold::kWhole},
    {kAfterAcquisition,     tAIFIFOCondition::kHeld,     tAIFIFOThreshold::kNone},
    {kCustomThreshold,      tAIFIFOCondition::kCustom,   tAIFIFOThreshold::kNone},
};
// clang-format on

const tFIFORequest& findFIFORequest(i32 condition) {
    // A condition without a row falls back to the first one, so the row for kFIFONotEmpty has to
    // stay at the top of the table.
    const auto* const found = std::ranges::find(kFIFORequests, condition, &tFIFORequest::condition);
    return found != std::end(kFIFORequests) ? *found : kFIFORequests[0];
}

// How many samples an interrupt surely finds in the FIFO: a number of whole words, at least one.
u32 getInterruptBlockSize(const tAITransferPlan& plan) {
    constexpr nSylRLP100::tBusKind kBusOfShortBlocks{5};  // no model is made for it
    constexpr u64 kShortBlock = 512;
    const nSylRLP100::tAIFIFORecord& fifo = plan.device.getFIFO();
    const bool isHalfFull =
        plan.values.condition == kFIFOHalfFull || plan.values.condition == kInputCondition10238;
    u64 samples = 0;
    // Sizes are kept in bytes and divided into samples: a half level of 4096 bytes with 2-byte
    // samples gives 2048. Without a window only the half-full conditions promise more than the
    // minimum; for the others samples stays 0.
    if (const nSylRLP100::tFPGAWindow* window = fifo.inputWindow) {
        samples = (isHalfFull ? window->halfLevelInBytes : window->blockSizeInBytes) / fifo.sampleSizeInBytes;
    } else if (isHalfFull) {
        samples = plan.device.getHalfMemory() / fifo.sampleSizeInBytes;
        // A granule of 0 means that none was set. Otherwise the block must not exceed one granule,
        // or the interrupt would come later than the application wants its data: 4 channels with a
        // granule of 10 give at most 40 samples.
        if (plan.timing.transferGranule != 0)
            samples = std::min(samples, u64{plan.channelCount} * plan.timing.transferGranule);
        if (plan.device.board->busRecord->kind == kBusOfShortBlocks)
            samples = std::min(samples, kShortBlock);
    }
    // Rounds down to whole words, then up to at least one: with 2 samples per word, 7 becomes 6,
    // and 0 or 1 becomes 2.
    const u32 word = plan.device.getSamplesPerWord();
    return std::max(static_cast<u32>(samples) / word * word, word);
}

// ---- Values of the taps' and the clock wait's blocks

nSylP100::tWaiterMode getTapWaiterMode(i32 waitMode) {
    using nSylP100::tWaiterMode;
    // Any other mode polls. Sleeping has no counterpart here because the plan refuses it for a
    // task without a buffer.
    return waitMode == kWaitBlocking ? tWaiterMode::kBlocking
           : waitMode == kWaitYield  ? tWaiterMode::kYield
                                     : tWaiterMode::kPoll;
}

// An on-demand record has more scans than the one that is wanted. A converter that lags first gives old
// scans, which are skipped. Any other gives surplus scans afterwards, because a record has a least length.
void setSkipping(nSylR100::tAIImmediateTapSettings& tap, const tAITransferPlan& plan) {
    const nSylRLP100::tAIRecord& input = plan.device.getInput();
    const bool isSimultaneous = !input.converter->frontEnd->isMultiplexed;
    // Only a simultaneous board without a sample clock drops scans. With a lag of 2, the first
    // read skips none and each later one skips 2 beforehand. With no lag and a least count of 4,
    // every read skips 3 afterwards, since the wanted scan is one of the 4.
    const bool dropsScans = isSimultaneous && !plan.timing.usesSampleClock();
    const u32 lag = input.converter->parameters->scanCountOffset;
    tap.skipBeforeFirst = 0;
    tap.skipBeforeLater = dropsScans ? lag : 0;
    tap.skipAfterFirst = tap.skipAfterLater =
        dropsScans && lag == 0 ? input.timing->postTriggerCount.minimum - 1 : 0;
    // This flag can be on while all four counts are 0: a clocked simultaneous board with several
    // samples per word sets it too, unless the task is single point.
    tap.skipping =
        dropsScans || (isSimultaneous && plan.device.getSamplesPerWord() > 1 && !plan.timing.isSinglePoint);
}

}  // namespace

void tAIStreamSubExpert::initialize(iTaskFacade* task, const tAIBoard& device, tStatus2& status) {
    task_ = task;
    const nSylRLP100::tAIPrimitiveClassNames& supervisors = *device.getInput().classNames;
    // A generic lambda, because each manager has its own settings type. The resource names are
    // fixed, while the supervisor's class comes from the board's record.
    const auto bind = [&](auto& manager, std::string_view resource, std::string_view supervisor) {
        manager.initialize(task, getBoardEnvironment(), {device.guid, resource, 0}, supervisor, status);
    };
    // clang-format off
    bind(fifo_,            "AIDeviceFIFO",      supervisors.fifo);
    bind(immediateTap_,    "AIImmediateTap",    supervisors.immediateTap);
    bind(immediateDMATap_, "AIImmediateDMATap", supervisors.immediateDMATap);
    bind(clockWait_,       "AIWFNSCPrimitive",  supervisors.waitForSampleClock);
    bind(interruptTap_,    "AIInterruptTap",    supervisors.interruptTap);
    bind(dmaTap_,          "AIDMATap",          supervisors.dmaTap);
    // clang-format on
    paths_.initialize(task, status);
    // After a failure the ids below may not exist, so nothing is linked.
    if (status.code < 0)
        return;

    // The blocks refer to each other in the same way in every compile.
    interruptTap_.settings.bufferSupervisorID = paths_.buffer.getPrimitiveID();
    // Both buffered taps draw on the same FIFO, so they carry the same id.
    interruptTap_.settings.fifoSupervisorID = dmaTap_.settings.fifoSupervisorID = fifo_.getPrimitiveID();
    dmaTap_.settings.dmaChannelSupervisorID = paths_.dma->getTapParameterA(status);
    dmaTap_.settings.transferCoordinatorSupervisorID = paths_.dma->getTapParameterB(status);
    immediateTap_.settings.streamMode = immediateDMATap_.settings.streamMode = device.isSimulated;
    // Simulation is fixed at initialization: the two immediate taps, the DMA tap and the clock
    // wait each get the flag, and no compile changes it.
    dmaTap_.settings.streamOverride = clockWait_.settings.skipWait = device.isSimulated;
}

u32 tAIStreamSubExpert::compile(const tAITransferPlan& plan, tStatus2& status) {
    if (status.code < 0)
        return nKvRt100::kNoPrimitiveID;
    // The FIFO comes before the choice of path, because every path needs it and its mode depends
    // on the same two facts as the choice.
    compileFIFO(plan, status);
    if (!plan.isBuffered)
        return compileImmediatePath(plan, status);
    return plan.values.mechanism == kInterrupts ? compileInterruptPath(plan, status)
                                                : compileDMAPath(plan, status);
}

void tAIStreamSubExpert::compileFIFO(const tAITransferPlan& plan, tStatus2& status) {
    const tAIFIFOMode mode = !plan.isBuffered                       ? tAIFIFOMode::kByReading
                             : plan.values.mechanism == kInterrupts ? tAIFIFOMode::kByInterrupt
                                                                    : tAIFIFOMode::kByDMA;
    // Without a buffer the plan's condition is ignored: the plan does not settle one in that case,
    // and a read must be able to get at even a single scan.
    const tFIFORequest& request = findFIFORequest(plan.isBuffered ? plan.values.condition : kFIFONotEmpty);
    nSylR100::tAIDeviceFIFOSettings& fifo = fifo_.settings;
    fifo.fifoMode = mode;
    fifo.requestCondition = request.requestCondition;
    fifo.thresholdSelect =
        mode == tAIFIFOMode::kByInterrupt ? request.thresholdSelect : tAIFIFOThreshold::kNone;
    fifo.transferBlockSize = mode == tAIFIFOMode::kByInterrupt ? getInterruptBlockSize(plan) : 1;
    // The plan counts the threshold in samples, the FIFO in words: 100 samples at 2 per word give
    // a level of 50. The plan has already made it a multiple of the word, so the division loses
    // nothing.
    fifo.customLevel =
        mode == tAIFIFOMode::kByDMA ? plan.values.threshold / plan.device.getSamplesPerWord() : 0;
    fifo.dualLevel = mode == tAIFIFOMode::kByDMA && plan.device.getInput().hasProgrammableThreshold;
    // None of the fields set here refers to another block, so the links are reported as kept.
    fifo_.commit(kLinksKept, status);
}

// ---- By interrupts

u32 tAIStreamSubExpert::compileInterruptPath(const tAITransferPlan& plan, tStatus2& status) {
    // Names the one tap that this path uses, so that a tap from an earlier compile with another
    // mechanism does not stay in use.
    paths_.keepOnly({&interruptTap_}, status);
    const tAITiming& timing = plan.timing;
    nKvBufR100::tBufferInputStreamUserModeSettings& stream = paths_.stream.settings;
    stream.setIsContinuous(!timing.isFinite, status);
    stream.setIsOverwritingInMainBufferAllowed(plan.allowsOverwriting(), status);
    stream.setPreReferenceTriggerSampleAggregates(static_cast<u32>(timing.preTriggerSamples), status);
    // In a continuous task samplesPerChannel only helps to size the buffer and is no total, so 0
    // is passed instead.
    stream.setTotalSampleAggregatesToAcquire(timing.isFinite ? timing.samplesPerChannel : 0, status);
    stream.setSampleAggregatesPerSecond(plan.getRate(), status);
    applyWaitMode(stream, plan.attributes.waitMode.getCoercedValue(),
                  plan.attributes.sleepTime.getCoercedValue(), status);

    // Here the read position belongs to the buffered flavor; on the DMA path the DMA expert takes
    // it.
    castTo<nKvScale200::iBufferInputStreamFlavor>(paths_.bufferedFlavor.get())
        ->setReadPositionCode(timing.getReadPosition(), status);
    return paths_.fileInterruptPath(plan.scanSize, plan.getBufferSize(), status);
}

// ---- By DMA

u32 tAIStreamSubExpert::compileDMAPath(const tAITransferPlan& plan, tStatus2& status) {
    paths_.keepOnly({&dmaTap_}, status);
    configureDMAExpert(plan, status);
    paths_.dma->finishConfiguration(status);
    // The size is read back only after finishConfiguration, because the DMA expert may have chosen
    // it itself. The attribute then shows the size really in use.
    plan.attributes.bufferSize.setCoercedValue(paths_.dma->getMainBufferSizeInSampleAggregates(status),
                                               status);

    const bool isAfterAcquisition = plan.values.condition == kAfterAcquisition;
    dmaTap_.settings.streamFlag = isAfterAcquisition;
    // A record can end inside a word: 5 samples at 2 per word fill two words and leave one sample
    // over.
    dmaTap_.settings.readsRemainder = plan.device.getSamplesPerWord() > 1 && !isAfterAcquisition;
    // The tap is committed before the DMA expert accepts its changes, and the stream's id is asked
    // for last.
    dmaTap_.commit(kLinksChanged, status);
    paths_.dma->acceptChanges(status);
    return paths_.dma->getStreamPrimitiveID(status);
}

void tAIStreamSubExpert::configureDMAExpert(const tAITransferPlan& plan, tStatus2& status) {
    using namespace nKvBufD100;
    constexpr u32 kTransferMode = 3;
    constexpr u32 kBufferBesideLargeMemory = 1'000'000;
    const tAITiming& timing = plan.timing;
    const bool isAfterAcquisition = plan.values.condition == kAfterAcquisition;
    paths_.dma->setTransferFlag(!isAfterAcquisition, status);
    paths_.describeDMA(plan.device.guid, plan.scanSize, plan.getRate(), timing.transferGranule, status);
    paths_.dma->setIsContinuous(!timing.isFinite, status);
    paths_.dma->setPreReferenceTriggerSampleAggregates(timing.preTriggerSamples, status);
    paths_.dma->setTotalSampleAggregatesToAcquire(timing.samplesPerChannel, status);
    paths_.dma->setRequestCondition(plan.values.condition, status);
    // When the transfer waits for the end of the acquisition, the record lies in the board's
    // memory, so reading starts there whatever the reference trigger says.
    paths_.dma->setReadPositionCode(isAfterAcquisition ? kReadFromOnboardMemory : timing.getReadPosition(),
                                    status);
    paths_.dma->setIsOverwritingInMainBufferAllowed(plan.allowsOverwriting(), status);
    paths_.dma->setTransferMode(kTransferMode, status);
    applyWaitMode(*paths_.dma, plan.attributes.waitMode.getCoercedValue(),
                  plan.attributes.sleepTime.getCoercedValue(), status);

    // The part of a long record that the board's memory can hold need not fit into the host's buffer.
    const bool canWaitOnBoard =
        plan.device.hasLargeMemory() && timing.isFinite && !plan.allowsOverwriting() &&
        timing.samplesPerChannel > kBufferBesideLargeMemory &&
        timing.samplesPerChannel - kBufferBesideLargeMemory <= plan.countOnboardScans();
    // A size set by the application wins. Otherwise a finite record of 1,500,000 scans gets a
    // buffer of 1,000,000 if the board can hold the other 500,000; if it cannot, the DMA expert is
    // left to choose. The test for a longer record stands before the subtraction, which would wrap
    // around for a shorter one.
    if (plan.attributes.bufferSize.isSet(status))
        paths_.dma->setMainBufferSizeInSampleAggregates(plan.getBufferSize(), status);
    else if (canWaitOnBoard)
        paths_.dma->setMainBufferSizeInSampleAggregates(kBufferBesideLargeMemory, status);

    tDMAConfigParamBlock configuration;
    configuration.setEnumerated(
        kDMAInputFIFOKind, plan.device.hasLargeMemory() ? kDMAFromLargeMemory : kDMAFromSmallFIFO, status);
    // The transfer unit is a FIFO word, but the counts are in whole scans, hence two different
    // sizes.
    configuration.set(kDMABytesPerTransfer, plan.device.getFIFO().wordSizeInBytes, status);
    configuration.set(kDMAAttribute3, kDMAAttribute3Value, status);
    configuration.set(kDMABytesPerCount, plan.scanSize, status);
    paths_.dma->setDMAConfiguration(configuration, status);
}

// ---- Without a buffer

u32 tAIStreamSubExpert::compileImmediatePath(const tAITransferPlan& plan, tStatus2& status) {
    const tAITiming& timing = plan.timing;
    tImmediateTap& manager = plan.isByDMA() ? immediateDMATap_ : immediateTap_;
    // The null entry stands for a clock wait that is not needed. One left from an earlier
    // single-point compile would otherwise still be offered by getClockWaitExpert.
    paths_.keepOnly({&manager, timing.isSinglePoint ? &clockWait_ : nullptr}, status);
    if (timing.isSinglePoint)
        compileClockWait(timing, status);

    // Untouched defaults, used below to reset fields that an earlier compile may have changed.
    const nSylR100::tAIImmediateTapSettings usual;
    nSylR100::tAIImmediateTapSettings& tap = manager.settings;
    tap.primed = !timing.usesSampleClock();
    setSkipping(tap, plan);
    // The time value is the period of one scan, 1 ms at 1000 scans per second. An external clock
    // of unknown rate has no period, so the default stays.
    tap.timeValue =
        timing.usesSampleClock() && timing.rate.isSet() ? toHostTime(1 / plan.getRate()) : usual.timeValue;
    tap.sampleAggregateSize = plan.scanSize;
    tap.waiterMode = getTapWaiterMode(plan.attributes.waitMode.getCoercedValue());
    tap.draining = timing.isSinglePoint;
    tap.counted = timing.isSinglePoint && plan.attributes.checksLateness.getCoercedValue() != 0;
    tap.backlogGraceReads = timing.isSinglePoint ? timing.uncheckedClocks : usual.backlogGraceReads;
    tap.backlogIsWarning = timing.isSinglePoint ? timing.isLatenessAWarning : usual.backlogIsWarning;

    const bool drivesLoop = timing.loopSignal == tTimedLoopKind::kAtSampleEnd;
    const u32 scheduler = drivesLoop ? timing.schedulerActionID : nKvRt100::kNoPrimitiveID;
    tap.timedLoopAttachKind = drivesLoop ? tTimedLoopKind::kAtSampleEnd : tTimedLoopKind::kNone;
    // Stores the new id and compares it with the old one in a single step. A first loop action, or
    // its removal, makes the link new; a recompile with the same action does not.
    const bool isLinkNew = std::exchange(tap.schedulerActionID, scheduler) != scheduler;
    return paths_.fileImmediatePath(manager, isLinkNew, plan.scanSize, status);
}

void tAIStreamSubExpert::compileClockWait(const tAITiming& timing, tStatus2& status) {
    clockWait_.settings.missedClockIsWarning = timing.isLatenessAWarning != 0;
    clockWait_.settings.waitMode = getClockWaitMode(timing.clockWaitMode);
    clockWait_.settings.uncheckedWaits = timing.uncheckedClocks;
    clockWait_.commit(kLinksKept, status);
    // The wait expert is given the primitive's id, so it follows the commit.
    clockWaitExpert_.initialize(clockWait_.getPrimitiveID(), task_, status);
}

}  // namespace nSylX100
