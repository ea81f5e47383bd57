/*
 * Runs the analog input of one board by passing each request to the sub-experts that own the
 * matter and by fixing the order in which they work. After initialize has built them, channels are
 * created in the digitizer, and compile carries results from timing to digitizer to transfer plan
 * to stream, then back to the digitizer and the timing expert. The four methods that add control
 * operations then list the steps for commit, start, stop and uncommit. They rely on what compile
 * has stored, notably whether the subsystem accepts a start.
 */
#include "kvvarox/ai/tAIDeviceExpert.h"

#include <algorithm>

#include "kvvarox/defaults/modelDefaults.h"

namespace nSylX100 {

using nKvBroker100::createByName;
using nKvExpert200::isClassOf;
using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

// ---- Assembly

void tAIDeviceExpert::initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) {
    // The expert works with channel tasks alone. The error does not return at once; it stays in
    // status, so isInitialized_ is never set and isReady refuses later calls.
    if (castTo<nKvExpert200::iChannelTaskFacade>(task) == nullptr)
        raise(status, kStatusWrongClass);
    attributeMap_.initialize(task, getAIDeviceExpertAttributeHash(), status);
    attributeMap_.registerAttributes(
        {&attributes_.bufferSize, &attributes_.onboardBufferSize, &attributes_.overwriteMode,
         &attributes_.waitMode, &attributes_.sleepTime, &attributes_.attribute8903,
         &attributes_.checksLateness},
        status);
    identifyDevice(device, status);
    createSubExperts(task, device, status);
    if (status.code < 0)
        return;
    // The defaults are found by the board, which identifyDevice has set, and go in after the
    // attributes are registered. A model without a group keeps the attributes as they are.
    if (const tExpertDefaultsGroup* defaults = findAIDefaultsGroup(*device_.board))
        defaults->device(attributeMap_, status);
    // Set last, so that a partly built expert, whose sub-experts may be null, is not used by the
    // methods that ask isReady.
    isInitialized_ = status.code >= 0;
}

void tAIDeviceExpert::identifyDevice(const IkelmObjectEZPtr& device, tStatus2& status) {
    device_.guid = device.getGUID(status);
    device_.isSimulated = device.getU32Property(nKelm100::kIsSimulated, status) != 0;
    device_.board =
        nSylRLP100::findBoardDescriptor(device.getU32Property(nKelm100::kProductID, status), status);
    if (status.code < 0)
        return;

    // Only a driver that has to measure the board's memory stores its size. One block of a large memory is
    // always in transfer, so it does not count.
    u32 memory = 0;
    // The read has a status of its own, so that a driver without this property does not fail the
    // task. A result of 0 selects the size from the board's FIFO record instead.
    nKvDiag100::runDropped(
        [&](tStatus2& own) { memory = device.getU32Property(nKelm100::kAIMemoryBytes, own); });
    if (memory == 0)
        memory = device_.getFIFO().sizeInBytes;
    // With 1000 bytes of large memory and blocks of 100, 900 remain usable. The minimum keeps the
    // unsigned subtraction from wrapping when a block is larger than the memory; the result is
    // then 0.
    const u32 reserve = device_.hasLargeMemory() ? device_.getFIFO().inputWindow->blockSizeInBytes : 0;
    device_.usableMemory = memory - std::min(memory, reserve);
}

void tAIDeviceExpert::createSubExperts(iTaskFacade* task, const IkelmObjectEZPtr& device, tStatus2& status) {
    if (status.code < 0)
        return;
    const tBoardDescriptor& board = *device_.board;
    const nSylRLP100::tAIPrimitiveClassNames& classNames = *board.aiRecord->classNames;
    terminalUtilities_ = createTerminalUtilities(task, status);
    // A board without a calibration record gets a dummy retriever, because createChannel
    // dereferences the pointer without a test.
    if (board.calRecord != nullptr)
        retriever_ =
            createByName<iAICalibrationDataRetriever>(board.calRecord->aiRetrieverName, &status.code);
    else
        retriever_ = tryMake<tDummyAICalibrationDataRetriever>(&status.code);
    digitizer_ = tryMake<tAIDigitizerSubExpert>(&status.code, task, device, board, status);
    timing_ = createByName<tAITimingExpert>(classNames.timingExpert, &status.code);
    // The pointers can be null after a failed creation, so nothing may be called through them
    // before this test.
    if (status.code < 0)
        return;
    retriever_->initialize(device, board, status);
    // The timing expert is given a plain pointer to the terminal utilities, which this object owns
    // and must keep alive as long as the timing expert.
    timing_->initialize(task, device, terminalUtilities_.get(), device_.guid, board, status);
    subsystem_.initialize(task, getBoardEnvironment(), {device_.guid, "AISubsystem", 0}, classNames.subsystem,
                          status);
    stream_.initialize(task, device_, status);
}

// Also false when status already carries an error, so callers that return on false skip their work
// after an earlier failure.
bool tAIDeviceExpert::isReady(tStatus2& status) const {
    if (!isInitialized_)
        raise(status, kStatusObjectMissing);
    return status.code >= 0;
}

void tAIDeviceExpert::setParentExpert(iDeviceExpert* parent, tStatus2& status) {
    if (status.code >= 0)
        parent_ = parent;
}

// The child is kept as a plain pointer and not owned. Growing the list can run out of memory,
// which tryAllocate reports through the status code.
void tAIDeviceExpert::addChildExpert(iDeviceExpert* child, tStatus2& status) {
    tryAllocate(&status.code, [&] { children_.push_back(child); });
}

// Builds the channel from the outermost device inwards: the parent makes its channel first,
// because the digitizer needs that channel to make its own. The parent does the same with its own
// parent, if it has one.
iChannelExpert* tAIDeviceExpert::createChannel(
    const tName& name, const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
    tStatus2& status) {
    if (!isReady(status))
        return nullptr;
    iChannelExpert* const parentChannel =
        parent_ != nullptr
            ? parent_->createChannel(name, physicalChannel.getParentPhysicalChannelConfigurationItr(), status)
            : nullptr;
    if (status.code < 0)
        return nullptr;
    iChannelExpert* const channel =
        digitizer_->createChannel(name, *physicalChannel, *retriever_, parentChannel, status);
    // If the digitizer fails, the parent's channel of the same name is taken away again, so that
    // the two devices do not end up with different sets of channels.
    if (parent_ != nullptr)
        nKvDiag100::undoOnError(status, [&](tStatus2& own) { parent_->disableChannel(name, own); });
    return channel;
}

void tAIDeviceExpert::disableChannel(const tName& name, tStatus2& status) {
    if (!isReady(status))
        return;
    // The reverse of createChannel: the channel here goes before the parent's channel that it was
    // created with.
    digitizer_->removeChannel(name);
    if (parent_ != nullptr)
        parent_->disableChannel(name, status);
}

// ---- Queries

nKvBroker100::tObject* tAIDeviceExpert::queryExpertInterface(const nKvBroker100::tClass& wanted,
                                                             tStatus2& status) {
    if (!isReady(status))
        return nullptr;
    if (isClassOf<iTerminalProviderExpert, iControlProviderExpert, iCapsProvider>(wanted))
        return this;
    // The timing class depends on the board and need not implement both interfaces, so the object
    // itself is asked; null means that it lacks the wanted one.
    if (isClassOf<nKvExpert200::iTimingExpert, nKvExpert200::iSupportedSyncStrategies>(wanted))
        return wanted.isInstance(timing_.get()) ? timing_.get() : nullptr;
    if (isClassOf<nKvExpert200::iWaitForNextSampleClockExpert>(wanted))
        return stream_.getClockWaitExpert();
    if (isClassOf<nKvCond100::iAccessoryControlOperationSequence>(wanted))
        return &accessories_;
    if (isClassOf<nKvCond100::iSynchronousScanningMaster>(wanted))
        return &digitizer_->getScanningMaster();
    return nullptr;
}

iAttribute* tAIDeviceExpert::queryDeviceAttributePtr(i32 id, tStatus2& status) {
    return attributeMap_.getAttributePtr(id, status);
}

// Leaves out the size of the board's memory, because the user cannot choose it.
void tAIDeviceExpert::exportDeviceAttributes(iObjectWriter& writer, tStatus2& status) {
    for (const iAttribute* attribute : std::initializer_list<const iAttribute*>{
             &attributes_.bufferSize, &attributes_.overwriteMode, &attributes_.waitMode,
             &attributes_.sleepTime, &attributes_.attribute8903, &attributes_.checksLateness})
        attribute->exportUserDesiredValue(writer, status);
}

// ---- From attributes to settings blocks

void tAIDeviceExpert::analyzeChannels(tStatus2& status) {
    if (isReady(status))
        digitizer_->configureScanningProtocols(status);
}

// Just passes the call on to the children. The timing of this board is analyzed within compile,
// where its result is used.
void tAIDeviceExpert::analyzeTiming(tStatus2& status) {
    for (iDeviceExpert* child : children_)
        child->analyzeTiming(status);
}

// Turns attributes into settings in a fixed chain, in which each step takes the results of those
// before it. An error does not stop the chain here; the steps receive the failed status, and
// finishCompile returns early on it.
void tAIDeviceExpert::compile(tStatus2& status) {
    if (!isReady(status))
        return;
    attributeMap_.forgetCoercions(status);
    // The subsystem's block is filed before any route, so that it is reserved first: its pool can tell why a
    // board has failed to start.
    subsystem_.settings.acceptsStart = timing_->isImmediateStart();
    subsystem_.commit(kLinksKept, status);

    tAITiming timing = timing_->analyzeTiming(status);
    // The trigger sources are asked for after analyzeTiming, which resets the claims on the analog
    // trigger, and before compileTiming, which needs the digitizer's result.
    const tAIDigitizerResult channels = digitizer_->compile(timing_->getTriggerExperts(status), status);
    timing_->compileTiming(channels, timing, status);

    tAITransferPlan plan(device_, attributes_, timing, channels);
    plan.chooseMechanism(status);
    // The size of a sample aggregate depends on whether the plan is buffered and on its mechanism,
    // so chooseMechanism has to run first.
    plan.chooseDetails(digitizer_->getSampleAggregateSize(plan.isBuffered, plan.values.mechanism, status),
                       status);
    // The stream's id exists after this call, and the input expressions are built with it.
    const u32 streamID = stream_.compile(plan, status);
    digitizer_->setTransferValues(plan.values, status);
    digitizer_->buildInputExpressions(streamID, status);

    // True for an unbuffered transfer by DMA whose loop signal comes at the end of the sample. The
    // timing expert is told, so that it can leave the loop out of its own settings.
    const bool doesTapDriveLoop =
        !plan.isBuffered && plan.isByDMA() && timing.loopSignal == tTimedLoopKind::kAtSampleEnd;
    timing_->commitSettings(plan.values.memoryOnly != 0, doesTapDriveLoop, status);
    finishCompile(timing, channels.channelCount, status);
}

void tAIDeviceExpert::finishCompile(const tAITiming& timing, u32 channelCount, tStatus2& status) {
    if (status.code < 0)
        return;
    // A rate that is unset or 0 gives an unset interval instead of a division by zero; a rate of
    // 1000 gives 0.001.
    const f64 channelRate = timing.channelRate.getOr(0);
    digitizer_->setChannelTimes(timing.firstChannelTime, channelRate > 0 ? 1 / channelRate : f64k(), status);
    accessories_.clear(status);  // their experts compile next
    // The result is in samples per channel, rounded down: 8192 usable bytes, 2 bytes a sample and
    // 4 channels give 1024. The early return above keeps a failed compile from reaching this
    // division.
    attributes_.onboardBufferSize.setCoercedValue(
        device_.usableMemory / device_.getFIFO().sampleSizeInBytes / channelCount, status);
    attributeMap_.markAllVerified(status);
}

// ---- The life of a run. The routes are there before the subsystem needs them, and the buffer before the
// first sample.

using tAccessorySteps = nKvCond100::iAccessoryControlOperationSequence;
using tDMASteps = nKvExpert200::iControlProviderExpert;

// clang-format off
void tAIDeviceExpert::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    // A step added here needs its counterpart in addUncommitControlOperations, which undoes these
    // steps in exactly the opposite order.
    addControlSteps({
        stepsOf<&tAccessorySteps::addTriggerRoutingCommitOperations>(&accessories_),
        stepsOf<&tAITimingExpert::addCommitControlOperations>(timing_.get()),
        {stream_.getClockWait(), kControlCommit},
        {subsystem_, kControlCommit},
        stepsOf<&tAccessorySteps::addScanningCommitOperations>(&accessories_),
        stepsOf<&tDMASteps::addCommitControlOperations>(stream_.getDMAExpert()),
    }, adder, status);
}

// Starts the receiving side first: interrupts and DMA, then the armed subsystem, accessories and
// clock wait, and the timing expert near the end. The final start of the subsystem is left out
// when compile stored that it does not accept one, for instance with a start trigger.
void tAIDeviceExpert::addStartControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        {stream_.getInterruptStream(), kControlStart},
        stepsOf<&tDMASteps::addStartControlOperations>(stream_.getDMAExpert()),
        {subsystem_, kControlArm},
        stepsOf<&tAccessorySteps::addPreScanningStartOperations>(&accessories_),
        stepsOf<&tAccessorySteps::addScanningStartOperations>(&accessories_),
        {stream_.getClockWait(), kControlArm},
        stepsOf<&tAITimingExpert::addStartControlOperations>(timing_.get()),
        tControlStep{subsystem_, kControlStart}.onlyIf(subsystem_.settings.acceptsStart != 0),
    }, adder, status);
}

// Largely the start in reverse, except that the timing expert stops before the subsystem does. The
// subsystem is stopped whether or not it was given a start step. DMA and interrupts go last, after
// the subsystem is disarmed.
void tAIDeviceExpert::addStopControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        stepsOf<&tAITimingExpert::addStopControlOperations>(timing_.get()),
        {subsystem_, kControlStop},
        {stream_.getClockWait(), kControlDisarm},
        stepsOf<&tAccessorySteps::addScanningStopOperations>(&accessories_),
        stepsOf<&tAccessorySteps::addPostScanningStopOperations>(&accessories_),
        {subsystem_, kControlDisarm},
        stepsOf<&tDMASteps::addStopControlOperations>(stream_.getDMAExpert()),
        {stream_.getInterruptStream(), kControlStop},
    }, adder, status);
}

// The exact reverse of commit: the transfer is released first, and the timing expert's routes and
// the accessories' trigger routing last, once the subsystem no longer needs them.
void tAIDeviceExpert::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    addControlSteps({
        stepsOf<&tDMASteps::addUncommitControlOperations>(stream_.getDMAExpert()),
        stepsOf<&tAccessorySteps::addScanningUncommitOperations>(&accessories_),
        {subsystem_, kControlUncommit},
        {stream_.getClockWait(), kControlUncommit},
        stepsOf<&tAITimingExpert::addUncommitControlOperations>(timing_.get()),
        stepsOf<&tAccessorySteps::addTriggerRoutingUncommitOperations>(&accessories_),
    }, adder, status);
}
// clang-format on

void tAIDeviceExpert::addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                                   tStatus2& status) {
    stream_.addTerminals(collector, provided, status);
}

}  // namespace nSylX100
