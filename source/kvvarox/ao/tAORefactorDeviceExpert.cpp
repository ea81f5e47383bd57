/*
 * Brings the outputs of one task on one board together: it creates their channel experts, answers
 * queries, compiles the attributes into settings blocks and lists the control steps of a run.
 * initialize() must succeed first, which isReady() checks. analyzeChannels() verifies the channels
 * and collects what they share; compile() builds a transfer plan on that and passes it through the
 * stream, the DACs and the timing. Channels and sub-experts borrow the same board data, and a
 * parent expert, if there is one, gets matching channels and the attribute queries that find no
 * answer here.
 */
#include "kvvarox/ao/tAORefactorDeviceExpert.h"

#include <algorithm>

#include "kvrtp/parameterBlocks.h"
#include "kvvaror/aoRefactor/tAO_DACSupervisor.h"
#include "kvvarox/defaults/modelDefaults.h"

namespace nSylX100 {

using nKvExpert200::isClassOf;
using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

// ---- Assembly

void tAORefactorDeviceExpert::initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) {
    // The board must be identified first, since the defaults, the calibration retriever and the
    // sub-experts all read its descriptor.
    identifyDevice(device, status);
    terminalUtilities_ = createTerminalUtilities(task, status);
    if (status.code < 0)
        return;
    device_.task = task;
    device_.terminals = terminalUtilities_.get();
    applyDefaults(status);

    // The calibration record names the class of the retriever. A board without such a record gets
    // a dummy, so that the channels always have a retriever to refer to.
    if (const nSylRLP100::tCalRecord* calibration = device_.board->calRecord)
        retriever_ = nKvBroker100::createByName<iAOCalibrationDataRetriever>(calibration->aoRetrieverName,
                                                                             &status.code);
    else
        retriever_ = tryMake<tDummyAOCalibrationDataRetriever>(&status.code);
    if (status.code < 0)
        return;
    retriever_->initialize(device, *device_.board, status);
    timing_.initialize(device_, device, status);
    dacs_.initialize(task, getBoardEnvironment(), device_.getOutput().classNames->dac, status);
    // Comes last because the stream needs the primitive IDs of the DACs and of the timing.
    stream_.initialize(device_, dacs_.getPrimitiveID(), timing_.getPrimitiveID(), status);
    isInitialized_ = status.code >= 0;
}

void tAORefactorDeviceExpert::identifyDevice(const IkelmObjectEZPtr& device, tStatus2& status) {
    device_.board =
        nSylRLP100::findBoardDescriptor(device.getU32Property(nKelm100::kProductID, status), status);
    device_.guid = device.getGUID(status);
    device_.name = device.getTextProperty(nKelm100::kDeviceName, status);
    device_.isSimulated = device.getU32Property(nKelm100::kIsSimulated, status) != 0;
    // Every later access goes through getOutput(), which dereferences this record without a test.
    if (status.code >= 0 && device_.board->aoRecord == nullptr)
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return;

    // Only a driver that has to measure the board's memory stores its size.
    u32 bytes = 0;
    nKvDiag100::runDropped(
        [&](tStatus2& own) { bytes = device.getU32Property(nKelm100::kAOMemoryBytes, own); });
    // A stored size is in bytes and is converted to samples: 16,777,216 bytes at 2 bytes per
    // sample make 8,388,608 samples. Without one, the FIFO size of the record is used as it
    // stands.
    device_.memory =
        bytes != 0 ? bytes / device_.getOutput().sampleSizeInBytes : device_.getOutput().fifoSize;
}

void tAORefactorDeviceExpert::applyDefaults(tStatus2& status) {
    attributeList_.setOwner(device_.task);
    tDeviceExpertAttributeProvider provider(*this);
    applyAODeviceDefaults(*device_.board, provider, status);
    // Set after the defaults of the model, so that the memory found on this very board replaces
    // what they say.
    if (device_.hasLargeMemory())
        attributes_.onboardBufferSize.setDefault(device_.memory, status);
    for (tDACQuery& query : queries_) {
        query.any.setDefault(0, status);
        // Reading one of these attributes leads to retrieveAttributeValue(), so its value is
        // fetched on demand rather than kept up to date.
        query.any.setRetrievalStrategy(this);
        query.names.setDefault({}, status);
        query.names.setRetrievalStrategy(this);
    }
}

bool tAORefactorDeviceExpert::isReady(tStatus2& status) const {
    if (!isInitialized_)
        raise(status, kStatusObjectMissing);
    return status.code >= 0;
}

// To be set before the first channel is created, because createChannel() makes the parent's
// channel along with its own and doesn't add one later.
void tAORefactorDeviceExpert::setParentExpert(iDeviceExpert* parent, tStatus2& status) {
    if (status.code >= 0)
        parent_ = parent;
}

// ---- Channels

iChannelExpert* tAORefactorDeviceExpert::createChannel(
    const tName& name, const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
    tStatus2& status) {
    if (!isReady(status))
        return nullptr;
    const tName& physicalName = getPhysicalName(*physicalChannel);
    const u32 number = findChannelNumber(name, physicalName, status);
    // Room is reserved before anything is created, so that the final emplace_back() needs no
    // memory and can't fail once the parent's channel is linked.
    tryAllocate(&status.code, [&] { channels_.reserve(channels_.size() + 1); });
    iChannelExpert* const parentChannel =
        parent_ != nullptr && status.code >= 0
            ? parent_->createChannel(name, physicalChannel.getParentPhysicalChannelConfigurationItr(), status)
            : nullptr;
    if (status.code < 0)
        return nullptr;

    // The first channel of the task lends its shared values to the new one; for the first channel
    // itself there is none to pass.
    auto channel = tryMake<tAORefactorChannelExpert>(
        &status.code, device_, *retriever_, name, physicalName, number, parentChannel,
        channels_.empty() ? nullptr : channels_.front().get(), status);
    if (parentChannel != nullptr) {
        parentChannel->setChildChannelExpert(channel.get(), status);
        // If the new channel fails, the one already created in the parent is removed again. The
        // removal has a status of its own, because the original one already carries the error.
        nKvDiag100::undoOnError(status, [&](tStatus2& own) { parent_->disableChannel(name, own); });
    }
    return status.code >= 0 ? channels_.emplace_back(std::move(channel)).get() : nullptr;
}

// Finds the number of an output, which the task must still be able to take.
u32 tAORefactorDeviceExpert::findChannelNumber(const tName& name, const tName& physicalName,
                                               tStatus2& status) const {
    const auto outputs = device_.board->routingRecord->aoChannels;
    const auto output = std::ranges::find_if(outputs, [&](const nSylRLP100::tPhysicalChannelEntry& entry) {
        // Case doesn't matter, so "AO0" finds an output that the board calls "ao0".
        return nKvTaskS100::compareIgnoreCase(entry.name, physicalName.str()) == 0;
    });
    // For an unknown name the 0 is only a filler and is returned together with an error.
    const u32 number = output != outputs.end() ? output->keyA : 0;
    tReport report;
    const auto aboutChannel = [&]() -> tReport& { return report.add(kItemPhysicalChannel, physicalName); };
    // The order of the tests decides which error the user sees. After outputs 0 and 1, a second
    // request for 1 breaks the sequence as well, but is reported as used twice. Where consecutive
    // channels are needed, the first may have any number, and after output 2 only 3 is accepted.
    if (output == outputs.end())
        raise(status, kStatusNoSuchChannel, aboutChannel().device(device_.guid));
    else if (std::ranges::count(channels_, number, &tAORefactorChannelExpert::getNumber) != 0)
        raise(status, kStatusOutputUsedTwice,
              aboutChannel().add(kItemRequestedChannel, name).device(device_.guid));
    else if (device_.getOutput().needsConsecutiveChannels && !channels_.empty() &&
             number != channels_.back()->getNumber() + 1)
        raise(status, kStatusChannelsOutOfOrder, aboutChannel().device(device_.guid));
    return number;
}

void tAORefactorDeviceExpert::disableChannel(const tName& name, tStatus2& status) {
    const auto channel = std::ranges::find(channels_, name, &tAORefactorChannelExpert::getName);
    // An unknown name is ignored without an error, and the parent isn't asked either.
    if (status.code < 0 || channel == channels_.end())
        return;
    channels_.erase(channel);
    if (parent_ != nullptr)
        parent_->disableChannel(name, status);
}

// ---- Queries

nKvBroker100::tObject* tAORefactorDeviceExpert::queryExpertInterface(const nKvBroker100::tClass& wanted,
                                                                     tStatus2& status) {
    if (!isReady(status))
        return nullptr;
    if (isClassOf<iTerminalProviderExpert, iControlProviderExpert>(wanted))
        return this;
    if (isClassOf<nKvExpert200::iTimingExpert>(wanted))
        return &timing_;
    if (isClassOf<nKvExpert200::iWaitForNextSampleClockExpert>(wanted))
        return stream_.getClockWaitExpert();
    return nullptr;
}

iAttribute* tAORefactorDeviceExpert::queryDeviceAttributePtr(i32 id, const tName& channelName,
                                                             tStatus2& status) {
    // No attribute of this expert depends on a channel name, so only the parent can answer.
    return parent_ != nullptr && status.code >= 0 ? parent_->queryDeviceAttributePtr(id, channelName, status)
                                                  : nullptr;
}

iAttribute* tAORefactorDeviceExpert::queryDeviceAttributePtr(i32 id, tStatus2& status) {
    if (iAttribute* const own = attributeList_.getAttributePtr(id, status))
        return own;
    return parent_ != nullptr && status.code >= 0 ? parent_->queryDeviceAttributePtr(id, status) : nullptr;
}

void tAORefactorDeviceExpert::exportDeviceAttributes(iObjectWriter& writer, tStatus2& status) {
    attributeList_.exportAttributes(writer, status);
}

// Each query is a pair of attributes that must be read in order: `any` asks the DACs and prepares
// the list, `names` hands it out.
void tAORefactorDeviceExpert::retrieveAttributeValue(iAttribute& attribute, tStatus2& status) {
    for (tDACQuery& query : queries_) {
        if (&attribute == &query.any)
            return askDACs(query, status);
        if (&attribute == &query.names) {
            // Taking the list out uses it up. A second read of `names` without another read of
            // `any` gives an empty list and kStatusListNotPrepared.
            std::optional<std::vector<tName>> found = std::exchange(query.found, std::nullopt);
            const bool isPrepared = found.has_value();
            query.names.setCoercedValue(std::move(found).value_or(std::vector<tName>()), status);
            if (!isPrepared)
                raise(status, kStatusListNotPrepared);
            return;
        }
    }
    raise(status, kStatusInconsistent);
}

void tAORefactorDeviceExpert::askDACs(tDACQuery& query, tStatus2& status) {
    // Dropped first, so that a failed query can't leave the names of an earlier one behind.
    query.found.reset();
    // Room for one word per channel, for example 16 bytes for four channels.
    nKvRt100::tFixedSizeControlParameterBlock out(static_cast<u32>(channels_.size() * sizeof(u32)), status);
    device_.task->controlPrimitive({dacs_.getPrimitiveID(), query.controlCode}, nullptr, &out, status);
    u32 any = 0;
    tryAllocate(&status.code, [&] {
        nKvRt100::tDelegatingControlParameterBlock words(out);
        std::vector<tName> names;
        for (const auto& channel : channels_) {
            // The words are matched to the channels by position, which works because compileDACs()
            // files the records in the same order. Words 0, 2, 0, 1 give 3 for `any` and the names
            // of the second and fourth channels.
            const u32 word = words.readU32(&status.code);
            any |= word;
            if (word != 0)
                names.push_back(channel->getName());
        }
        query.found = std::move(names);
    });
    query.any.setCoercedValue(any, status);
}

// ---- From attributes to settings blocks

void tAORefactorDeviceExpert::analyzeChannels(tStatus2& status) {
    if (!isReady(status))
        return;
    attributeList_.forgetCoercions(status);
    for (const auto& channel : channels_)
        channel->verifyChannel(status);

    // Values from an earlier analysis must not count, or a channel would be compared with settings
    // that have since changed.
    shared_ = {};
    for (const auto& channel : channels_) {
        if (status.code < 0)
            return;
        channel->joinSharedValues(shared_, status);
        if (shared_.onlyOnboard.value != 0 && !attributes_.allowsRegeneration())
            raise(status, kStatusOnboardOnlyNeedsRegeneration);
        // The value means something only if a channel has set it, hence the test of isSet. Both
        // checks stand inside the loop so that the error can name the channel at which it arose.
        if (shared_.onlyOnboard.value != 0 && shared_.mechanism.isSet &&
            shared_.mechanism.value == kProgrammedIO)
            raise(status, kStatusOnboardOnlyWithProgrammedIO);
        channel->addChannelToStatus(status);
    }
}

void tAORefactorDeviceExpert::compile(tStatus2& status) {
    if (!isReady(status) || channels_.empty())
        return;
    // The DACs' block is filed before any route or DMA channel, so that the DACs are reserved first: a
    // removal finds the task by their pools, and these can tell why a board has failed to start.
    dacs_.commit(kLinksKept, status);
    // Relies on the shared values from analyzeChannels(), which must therefore run before each
    // compile.
    groundSwitch_.configure(device_.task, dacs_.getPrimitiveID(), shared_.allowsGrounding.value != 0);
    for (const auto& channel : channels_)
        channel->attachGroundSwitch(groundSwitch_, status);

    tAOTiming timing = timing_.getTiming();
    tAOTransferPlan plan(device_, attributes_, timing, shared_, static_cast<u32>(channels_.size()));
    // The buffer size has to be known before the timing is analyzed, because the analysis depends
    // on whether there is a buffer. The timing is then read again, as the analysis may have
    // settled values in it, and only after that is the mechanism chosen.
    plan.sizeBuffers(status);
    timing_.analyzeTiming(plan.channelCount, plan.getBufferSize() != 0, status);
    timing = timing_.getTiming();
    plan.chooseMechanism(status);

    // The stream is compiled first, as an argument of the call, because the channels need its ID
    // for the layout of their samples. compileDACs() also adds the channel numbers to the timing
    // record, so that record is completed and committed only afterwards.
    compileDACs(plan, stream_.compile(plan, timing_, status), status);
    plan.completeTimingRecord(timing_.getTimingRecord());
    timing_.commitTimingSettings(status);
    for (const auto& channel : channels_)
        channel->setTransferValues(plan.mechanism, plan.getConditionInUse(), status);
    attributeList_.markAllVerified(status);
}

// The DACs' records, the engine's list and the samples of a frame all stand in the order of the channels.
void tAORefactorDeviceExpert::compileDACs(const tAOTransferPlan& plan, u32 streamID, tStatus2& status) {
    // With a buffer the DACs take their values from the FIFO. Without one they wait for the clock
    // if the timing is in hardware, and otherwise change as soon as a value is written.
    const nSylP100::tDACUpdateMode updateMode = plan.isBuffered()               ? nSylP100::kDACUpdateFromFIFO
                                                : plan.timing.isHardwareTimed() ? nSylP100::kDACUpdateByClock
                                                                                : nSylP100::kDACUpdateAtOnce;
    // The settings outlive a compile, so the records of the last one must go.
    dacs_.settings.channels.clear();
    u32 byteOffset = 0;
    for (const auto& channel : channels_) {
        tryAllocate(&status.code, [&] {
            dacs_.settings.channels.push_back(channel->getDACChannelRecord(updateMode));
            if (plan.isBuffered())
                timing_.getTimingRecord().channels.push_back(channel->getNumber());
        });
        channel->configureOutputScaling(streamID, byteOffset, status);
        // Samples of a frame lie side by side: with 2 bytes each, three channels start at bytes 0,
        // 2 and 4.
        byteOffset += device_.getOutput().sampleSizeInBytes;
    }
    // The commit at the start of compile() only secured the place of the block; this one files the
    // finished records.
    dacs_.commit(kLinksChanged, status);
}

// ---- The life of a run. The engine is armed before its FIFO is filled, and started when it is.

void tAORefactorDeviceExpert::addSteps(std::initializer_list<tControlStep> steps, tAdder& adder,
                                       tStatus2& status) const {
    // Without channels compile() files nothing, so there is nothing to control either.
    if (!channels_.empty())
        addControlSteps(steps, adder, status);
}

// clang-format off
void tAORefactorDeviceExpert::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    // One grounded output is enough, since the switch acts on all DACs of the board. The step
    // stands after the commit of the DACs, which must be set up before they can take the control
    // code.
    const bool isGrounding = std::ranges::any_of(channels_, &tAORefactorChannelExpert::isGrounding);
    addSteps({
        {dacs_, kControlCommit},
        tControlStep{dacs_, nSylR100::tAO_DACSupervisor::kControlGroundOutputs}.onlyIf(isGrounding),
        {stream_.getClockWait(), kControlCommit},
        stepsOf<&tAORefactorTimingExpert::addCommitControlOperations>(&timing_),
        stepsOf<&tAOStreamSubExpert::addCommitControlOperations>(&stream_),
    }, adder, status);
}

void tAORefactorDeviceExpert::addStartControlOperations(tAdder& adder, tStatus2& status) {
    // The wait for the clock is armed before the engine starts, so that the first clocks find it
    // ready.
    addSteps({
        timing_.getRunStep(kControlArm),
        {stream_.getClockWait(), kControlArm},
        stepsOf<&tAOStreamSubExpert::addStartControlOperations>(&stream_),
        timing_.getRunStep(kControlStart),
    }, adder, status);
}

void tAORefactorDeviceExpert::addStopControlOperations(tAdder& adder, tStatus2& status) {
    // The engine stops first, so that it no longer asks for samples while the stream is being shut
    // down, and is disarmed last.
    addSteps({
        timing_.getRunStep(kControlStop),
        {stream_.getClockWait(), kControlDisarm},
        stepsOf<&tAOStreamSubExpert::addStopControlOperations>(&stream_),
        timing_.getRunStep(kControlDisarm),
    }, adder, status);
}

void tAORefactorDeviceExpert::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    // Undoes the commit in reverse: stream, timing, clock wait, DACs. What was set up last may
    // rest on what came before it and has to go first.
    addSteps({
        stepsOf<&tAOStreamSubExpert::addUncommitControlOperations>(&stream_),
        stepsOf<&tAORefactorTimingExpert::addUncommitControlOperations>(&timing_),
        {stream_.getClockWait(), kControlUncommit},
        {dacs_, kControlUncommit},
    }, adder, status);
}
// clang-format on

void tAORefactorDeviceExpert::addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector,
                                           u32& provided, tStatus2& status) {
    stream_.addTerminals(collector, provided, status);
}

}  // namespace nSylX100
