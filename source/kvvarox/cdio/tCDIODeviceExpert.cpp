/*
 * Runs the digital lines of a board with a correlated port, either on demand or clocked through a
 * FIFO. initialize builds the routes, applies the board's defaults and finds the device node,
 * without which compile fails. compile lets the channel group settle the transfer, clears the
 * results of the last compile, analyzes the task into the node, and then exchanges the stream
 * builder if needed, finishes the settings and routes the clock. A tDirectionRow holds what
 * differs between input and output, so that the same code serves both.
 */
#include "kvvarox/cdio/tCDIODeviceExpert.h"

#include "kvvarox/cdio/tCDIOChannelExpert.h"

namespace nSylX100 {

// clang-format off
constinit const tCDIODeviceExpert::tDirectionRow tCDIODeviceExpert::kInputRow{
    kDITransferMechanism, kInputBufferSize, kInputOnboardBufferSize, kOverwriteMode,
    kReadWaitMode, kReadSleepTime, kInputTransferGranule,
    nTerminal::kDISampleClock, tCDIOStreamKind::kTimedInput, "nSylX100::tCDIOInputStreamSettingsBuilder"};
constinit const tCDIODeviceExpert::tDirectionRow tCDIODeviceExpert::kOutputRow{
    kDOTransferMechanism, kOutputBufferSize, kOutputOnboardBufferSize, kRegenerationMode,
    kWriteWaitMode, kWriteSleepTime, kOutputTransferGranule,
    nTerminal::kDOSampleClock, tCDIOStreamKind::kTimedOutput, "nSylX100::tCDIOOutputStreamSettingsBuilder"};
// clang-format on

std::string tCDIOImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(
    nKvDigR110::tImmedDigSettings& settings, const tSubdeviceNode& subdevice, const tGUID& device,
    std::string_view resourceName, tStatus2& status) {
    const auto* const node = castPart<tCDIODeviceNode>(lineTree->getDeviceNodeRef(), status);
    // Relies on the streamKind that keepStreamBuilder stores; for on-demand lines no mode is set
    // here.
    if (node != nullptr && node->streamKind != tCDIOStreamKind::kOnDemand)
        settings.setLineMode(channelGroup->isOutput() != 0 ? nKvDigP100::kLineModeCorrelatedOutput
                                                           : nKvDigP100::kLineModeCorrelatedInput,
                             status);
    return tVaroDigSettingsBuilder::_populateIDAndAdditionalSettings(settings, subdevice, device,
                                                                     resourceName, status);
}

// ---- Assembly

void tCDIODeviceExpert::initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) {
    tVaroDigDeviceExpert::initialize(task, std::move(device), status);
    if (status.code < 0)
        return;
    for (tAttributeList* attributes : {&timingAttributes_, &inputAttributes_, &outputAttributes_})
        attributes->setOwner(task);
    // Comes before the defaults, because queryAttribute finds the attributes of the clock source
    // only once that exists.
    createRoutes(status);
    board_ = castPart<tCDIODeviceCapabilities>(*capabilities, status);
    if (status.code < 0)
        return;
    board_->applyDeviceDefaults(*this, status);
    board_->applyTimingDefaults(*this, status);
    // Set last, so a null node_ tells compile that the initialisation did not succeed.
    if (status.code >= 0)
        node_ = castPart<tCDIODeviceNode>(lineTree->getDeviceNodeRef(), status);
}

// The source may be a placeholder such as "OnboardClock". These lines have no clock of their own, and the
// analysis tells the user so.
void tCDIODeviceExpert::createRoutes(tStatus2& status) {
    const tRTGRouteSpecifierStrategyParamBlock parameters;
    const tGUID& device = capabilities->getDeviceGUID();
    // Both routes are given a plain pointer to these utilities, so they must be made first. The
    // member is also declared before the routes and is therefore destroyed after them.
    terminalUtilities_ = createTerminalUtilities(taskFacade, status);
    clockSource_ = tryMake<tEdgeInvertableInputRouteExpert>(
        &status.code, taskFacade, terminalUtilities_.get(), device, kSampleClockSource,
        kSampleClockActiveEdge, &parameters, tInputRouteExpert::kWithPlaceholders, status);
    clockExport_.initialize(taskFacade, terminalUtilities_.get(), device, kSampleClockDestinations,
                            &parameters, status);
}

std::unique_ptr<tDigDeviceCapabilities> tCDIODeviceExpert::_createDeviceCapabilities(tStatus2& status) {
    return tryMake<tCDIODeviceCapabilities>(&status.code);
}

// This tree makes the tCDIODeviceNode to which the experts and the settings builder cast the
// device node; with another kind of node those casts would fail.
std::unique_ptr<tLineTree> tCDIODeviceExpert::_createLineTree(tStatus2& status) {
    return tryMake<tCDIOLineTree>(&status.code);
}

std::unique_ptr<nKvDigX100::tChannelGroup> tCDIODeviceExpert::_createChannelGroup(tStatus2& status) {
    return tryMake<tCDIOChannelGroup>(&status.code);
}

std::unique_ptr<tDigChannelExpert> tCDIODeviceExpert::_createChannelExpert(tStatus2& status) {
    return nKvBroker100::createByName<tCDIOChannelExpert>("nSylX100::tCDIOChannelExpert", &status.code);
}

std::unique_ptr<nKvDigX100::tImmedDigSettingsBuilder> tCDIODeviceExpert::_createImmedSettingsBuilder(
    tStatus2& status) {
    return tryMake<tCDIOImmedDigSettingsBuilder>(&status.code);
}

// ---- Queries

nKvBroker100::tObject* tCDIODeviceExpert::queryExpertInterface(const nKvBroker100::tClass& wanted,
                                                               tStatus2& status) {
    if (status.code >= 0 && nKvExpert200::isClassOf<iTimingExpert>(wanted))
        return this;
    return tVaroDigDeviceExpert::queryExpertInterface(wanted, status);
}

// Which attributes there are depends on the direction, which the user may have set only now.
iAttribute* tCDIODeviceExpert::queryDeviceAttributePtr(i32 id, tStatus2& status) {
    // Without a channel there is no direction to go by, and the input attributes answer.
    if (channelExperts.empty())
        return inputAttributes_.getAttributePtr(id, status);
    channelExperts.front()->resolveDirection(status);
    return (isOutput() ? outputAttributes_ : inputAttributes_).getAttributePtr(id, status);
}

iAttribute* tCDIODeviceExpert::queryAttribute(i32 id, tStatus2& status) {
    // clockSource_ is null until createRoutes has made it, and stays so if that fails. The
    // transfer granules of both directions are found here too, as they belong to
    // timingAttributes_.
    iAttribute* found = clockSource_ != nullptr ? clockSource_->queryAttribute(id, status) : nullptr;
    if (found == nullptr)
        found = clockExport_.queryAttribute(id, status);
    return found != nullptr ? found : timingAttributes_.getAttributePtr(id, status);
}

// Searches the attributes of both directions, whereas queryDeviceAttributePtr keeps to one.
iAttribute* tCDIODeviceExpert::getAttributePtr(i32 id, tStatus2& status) {
    for (tAttributeList* attributes : {&inputAttributes_, &outputAttributes_})
        if (iAttribute* const found = attributes->getAttributePtr(id, status))
            return found;
    return queryAttribute(id, status);
}

void tCDIODeviceExpert::exportDeviceAttributes(iObjectWriter& writer, tStatus2& status) {
    inputAttributes_.exportAttributes(writer, status);
    outputAttributes_.exportAttributes(writer, status);
}

void tCDIODeviceExpert::exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) {
    if (clockSource_ != nullptr)
        clockSource_->exportAttributes(writer, status);
    clockExport_.exportAttributes(writer, status);
    timingAttributes_.exportAttributes(writer, status);
}

// ---- From attributes to settings blocks

void tCDIODeviceExpert::compile(tStatus2& status) {
    if (node_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (!beginCompile(status))
        return;
    controlProviderExpert.registerControlProvider(this, nKvDigX100::kWithCommit, nKvDigX100::kWithStart,
                                                  status);
    // Writes the transfer that the channels agree on into the node, where the analysis reaches it
    // through getTransfer(), so it has to run first.
    channelGroup->compile(status);
    _verifyLines(status);

    // Has to happen before the coerced values are read below; otherwise choices of the last
    // compile would pass for the user's wishes.
    for (tAttributeList* attributes : {&timingAttributes_, &inputAttributes_, &outputAttributes_})
        attributes->forgetCoercions(status);
    clockSource_->forgetCoercions(status);
    clockExport_.forgetCoercions(status);
    // Starts afresh, so that a field which this analysis leaves alone has its default and not a
    // value from an earlier compile.
    node_->stream = {};

    const bool isTimed = timingType_.getCoercedValue() != kOnDemand;
    // Hardware-timed single point is refused with either timing type; only the error differs.
    if (acquisitionType_.getCoercedValue() == kHardwareTimedSinglePoint)
        raise(status, isTimed ? kStatusSinglePointNotForLines : kStatusSinglePointNeedsClock,
              tConflicts().addConflict(timingType_).addConflict(input_.bufferSize));
    if (status.code < 0)
        return;
    if (isTimed)
        analyzeHardwareTimed(status);
    else
        analyzeOnDemand(status);
    // Comes before finishCompile, so that the stream builder and streamKind already fit the task
    // by then.
    keepStreamBuilder(isTimed, status);
    finishCompile(status);
    if (isTimed)
        routeClock(status);
}

// The route comes after the lines, so that these are reserved first: when the board is removed, the framework
// finds the task by their pool.
void tCDIODeviceExpert::routeClock(tStatus2& status) {
    // One terminal serves both routes: the clock source leads to it, and the export starts from
    // it.
    const tName clock = getDirection().row.sampleClock;
    clockSource_->specifyRouteWithPolarity(clock, status);
    clockExport_.compileExport(clock, kSignalUnchanged, nullptr, status);
}

// Replaces the stream builder also when the direction has changed: that happens when the task's channels are
// exchanged one by one.
void tCDIODeviceExpert::keepStreamBuilder(bool isTimed, tStatus2& status) {
    const tDirectionRow& row = getDirection().row;
    // For example, a timed output whose channel is exchanged for an input goes from kTimedOutput
    // to kTimedInput and gets a new builder, while a second compile without a change finds the
    // same kind and keeps the old one.
    const tCDIOStreamKind kind = isTimed ? row.streamKind : tCDIOStreamKind::kOnDemand;
    if (status.code < 0 || kind == node_->streamKind)
        return;
    replaceStreamBuilder(isTimed ? nKvBroker100::createByName<nKvDigX100::iDigStreamBuilder>(
                                       row.streamBuilderName, &status.code)
                                 : _createStreamBuilder(status),
                         status);
    // Recorded only after success, so a failed replacement is tried again by the next compile.
    if (status.code >= 0)
        node_->streamKind = kind;
}

void tCDIODeviceExpert::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    clockSource_->getCommitControlOperation(adder, status);
    clockExport_.getCommitControlOperation(adder, status);
}

// Takes the routes in the same order as the commit does, the source first. Neither method tests
// clockSource_, so both need a successful initialize.
void tCDIODeviceExpert::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    clockSource_->getUncommitControlOperation(adder, status);
    clockExport_.getUncommitControlOperation(adder, status);
}

}  // namespace nSylX100
