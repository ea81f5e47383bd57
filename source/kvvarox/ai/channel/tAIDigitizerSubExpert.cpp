/*
 * Owns the analog input channels of one device and turns them into the scan list of its front end.
 * A compile resets the channels, checks the trigger sources, finds how many channels one entry may
 * stand for, collects the entries and commits the front end and the converter. Sample widths must
 * be asked for before the input expressions are built, since the channels keep them for that
 * purpose. Changes in a running task go through changeEntry, which depends on the entries and the
 * repeat factor that the last compile left behind.
 */
#include "kvvarox/ai/channel/tAIDigitizerSubExpert.h"

#include <algorithm>
#include <numeric>

#include "kvrtp/parameterBlocks.h"
#include "kvvarorlp/boards/boardLookups.h"

// Channels, their compile and their changes. What only accessories need stands in accessoryScanning.cpp.
namespace nSylX100 {

using nSylP100::tAIChannelEntry;

tAIDigitizerSubExpert::tAIDigitizerSubExpert(iTaskFacade* task, const IkelmObjectEZPtr& device,
                                             const tBoardDescriptor& board, tStatus2& status)
    : task_(task),
      board_(board),
      device_(device.getGUID(status)),
      isSimulated_(device.getU32Property(nKelm100::kIsSimulated, status) != 0),
      scanningMaster_(status) {
    setUpScanningMaster(status);
    // The board's record names the classes of both supervisors, so this code needs no case for
    // each board.
    const nSylRLP100::tAIPrimitiveClassNames& supervisors = *board.aiRecord->classNames;
    frontEnd_.initialize(task, getBoardEnvironment(), {device_, "AIScanningFrontEnd", 0},
                         supervisors.frontEnd, status);
    converter_.initialize(task, getBoardEnvironment(), {device_, "AIADC", 0}, supervisors.converter, status);
}

// ---- Channels

tAIChannelExpert* tAIDigitizerSubExpert::createChannel(const tName& name,
                                                       const tPhysicalChannelConfiguration& physicalChannel,
                                                       iAICalibrationDataRetriever& retriever,
                                                       iChannelExpert* parent, tStatus2& status) {
    const tName& physicalName = getPhysicalName(physicalChannel);
    // Without a multiplexer an input can serve one channel. A multiplexed front end may visit the
    // same input several times in a scan, so there a repeated name is accepted.
    for (const auto& other : channels_)
        if (other->getPhysicalChannelName() == physicalName && !getFrontEnd().isMultiplexed)
            raise(status, kStatusPhysicalChannelUsedTwice,
                  tReport()
                      .channel(other->getName())
                      .add(kItemNewChannel, name)
                      .add(kItemPhysicalChannelName, physicalName)
                      .device(physicalChannel.componentGUID));

    // The digitizer passes itself as the change handler, so a channel's later changes come back to
    // handleRangeChange and handleInputSourceChange. The front channel, if there is one, is the
    // source of the inherited transfer values.
    auto channel = tryMake<tAIChannelExpert>(
        &status.code, tAIChannelExpert::tDevice{task_, this, board_, retriever, isSimulated_}, name,
        physicalChannel, parent, channels_.empty() ? nullptr : channels_.front().get(), status);
    if (!tryAllocate(&status.code, [&] { channels_.push_back(std::move(channel)); }))
        return nullptr;
    // The parent is linked after the list has taken ownership, so it is not left pointing to a
    // channel that could not be stored. The pointer returned is borrowed and ends with
    // removeChannel.
    if (parent != nullptr)
        parent->setChildChannelExpert(channels_.back().get(), status);
    return channels_.back().get();
}

// Gives end() for an unknown name. The position matters too: callers compare it with begin() or
// turn it into an index.
auto tAIDigitizerSubExpert::find(const tName& name) const -> tChannels::const_iterator {
    return std::ranges::find(channels_, name, &tAIChannelExpert::getName);
}

// Destroys the channel, and an unknown name is ignored. If the first one goes, its successor
// becomes the model for new channels and the one a multiplexed start trigger must name.
void tAIDigitizerSubExpert::removeChannel(const tName& name) {
    if (const auto channel = find(name); channel != channels_.end())
        channels_.erase(channel);
}

iAttribute* tAIDigitizerSubExpert::queryChannelAttribute(i32 id, const tName& channelName, tStatus2& status) {
    const auto channel = find(channelName);
    return channel != channels_.end() ? (*channel)->queryChannelAttributePtr(id, status) : nullptr;
}

// ---- The compile

tAIDigitizerResult tAIDigitizerSubExpert::compile(const tAnalogTriggerSources& triggerSources,
                                                  tStatus2& status) {
    tAIDigitizerResult result;
    if (status.code < 0)
        return result;
    // All channels are reset before anything is checked, because the repeat factor compares the
    // settings of neighbours.
    for (const auto& channel : channels_)
        if (status.code >= 0)
            channel->beginCompile(status);
    result.channelCount = getChannelCount();
    result.scanning = summarizeScanningTiming(status);
    checkTriggerSourceChannels(triggerSources, status);
    result.repeatFactor = computeRepeatFactor(status);
    // A list that is too long gives a repeat factor of 0. Leaving here keeps that 0 out of
    // repeatFactor_, by which compileChannels takes a remainder.
    if (status.code < 0)
        return result;

    repeatFactor_ = result.repeatFactor;
    compileChannels(triggerSources, result, status);
    if (std::ranges::all_of(channels_, &tAIChannelExpert::isScanned))
        raise(status, kStatusNoDirectChannel);
    // Known only now, since the channels settle the shared values while compileChannels runs.
    const tName& inputSource = result.shared.inputSource.value;
    if (board_.variantTag == nSylRLP100::tVariantTag::kLeg && inputSource != kExternalInputSource &&
        channels_.size() > 1)
        raise(status, kStatusInternalSourceNeedsOneChannel,
              tReport().attribute(kAIInputSource, inputSource).add(kItemChannelCount, getChannelCount()));

    // Has to stand between compileChannels, which settles the shared filter setting, and the
    // commit that sends it.
    frontEnd_.settings.frontEndSetting = getConversionInterval(result.shared);
    frontEnd_.commit(kLinksKept, status);
    converter_.commit(kLinksKept, status);
    return result;
}

void tAIDigitizerSubExpert::compileChannels(const tAnalogTriggerSources& sources, tAIDigitizerResult& result,
                                            tStatus2& status) {
    // This refers to the front end's own settings, so the entries pushed here are what the commit
    // takes. Those of an earlier compile must go first.
    std::vector<tAIChannelEntry>& entries = frontEnd_.settings.channels;
    entries.clear();
    bool autoZeroesEveryScan = false;
    // Each channel is compiled, even one that gets no entry, because the shared values and the
    // checks concern all of them.
    for (u32 i = 0; i < channels_.size() && status.code >= 0; ++i) {
        tAIChannelExpert& channel = *channels_[i];
        tAIChannelEntry entry = channel.compileChannel(result.shared, status);
        checkSharedInputAttribute(channel, status);
        // One channel in this mode is enough to set the flag for the whole scan.
        autoZeroesEveryScan = autoZeroesEveryScan || entry.autoZero == tAIChannelExpert::kEveryScanCode;
        // A trigger that is not in use has a null source. getTriggerSource has to follow the
        // channel's own compile.
        for (const tAttribute<tName>* source : {sources.start, sources.reference, sources.pause})
            if (source != nullptr && source->getCoercedValue() == channel.getName())
                result.triggerSource = channel.getTriggerSource(status);

        // The repeat factor divides the channel count, so the mark falls on the last entry pushed.
        // With 8 channels and a factor of 4, entries arise at i = 0 and i = 4, and 4 + 4 = 8 marks
        // the second.
        entry.isGroupEnd = i + repeatFactor_ == channels_.size();
        if (i % repeatFactor_ == 0)
            tryAllocate(&status.code, [&] { entries.push_back(std::move(entry)); });
    }
    // Zeroing in each scan takes one more conversion for the scan as a whole, not one per channel:
    // 4 channels count as 5.
    if (getFrontEnd().hasHardwareAutoZero && autoZeroesEveryScan)
        ++result.channelCount;
}

void tAIDigitizerSubExpert::checkTriggerSourceChannels(const tAnalogTriggerSources& sources,
                                                       tStatus2& status) const {
    if (channels_.empty())
        return;
    for (const tAttribute<tName>* source : {sources.start, sources.reference, sources.pause})
        if (source != nullptr && find(source->getCoercedValue()) == channels_.end())
            reportTriggerSource(kStatusInvalidAnalogTriggerSource, *source, status);
    if (!getFrontEnd().isMultiplexed)
        return;

    // The comparator stands behind the multiplexer, which rests on the first channel until the scans begin.
    if (sources.start != nullptr && find(sources.start->getCoercedValue()) != channels_.begin())
        reportTriggerSource(kStatusTriggerChannelNotFirst, *sources.start, status);
    // Reference and pause triggers are watched while the scans run. With a second channel the
    // multiplexer would move on and show the comparator a different signal, so being first in the
    // list is not enough here.
    for (const auto& [source, code] : {std::pair{sources.reference, i32{kStatusReferenceChannelNotAlone}},
                                       std::pair{sources.pause, i32{kStatusPauseChannelNotAlone}}})
        if (source != nullptr && channels_.size() > 1)
            raise(status, code, tReport().attribute(*source).add(kItemChannelCount, getChannelCount()));
}

void tAIDigitizerSubExpert::reportTriggerSource(i32 code, const tAttribute<tName>& source,
                                                tStatus2& status) const {
    // Building the list allocates, so it runs inside tryAllocate, which reports a failure in the
    // status.
    tryAllocate(&status.code, [&] {
        std::vector<tName> allowed;
        // Taking the first element needs a list that is not empty, which
        // checkTriggerSourceChannels ensures by returning early. The names offered follow the same
        // rule as the check: the first channel behind a multiplexer, otherwise all of them.
        for (const auto& channel :
             std::span(channels_).first(getFrontEnd().isMultiplexed ? 1 : channels_.size()))
            allowed.push_back(channel->getName());
        if (const nSylRLP100::tAnalogTriggerRecord* trigger = board_.aiRecord->analogTrigger)
            allowed.insert(allowed.end(), trigger->sources.begin(), trigger->sources.end());
        raise(status, code, tReport().attribute(source).add(kItemAllowedSources, allowed));
    });
}

// A list that is too long for a multiplexer may fit when each entry stands for a run of equal channels.
u32 tAIDigitizerSubExpert::computeRepeatFactor(tStatus2& status) const {
    const u32 count = getChannelCount(), maximum = getFrontEnd().maximumScanEntries;
    // An empty list leaves here too, so the divisions below do not meet a zero.
    if (!getFrontEnd().isMultiplexed || count <= maximum)
        return 1;
    // Each i at which a channel differs from its predecessor is a border between runs. The
    // greatest common divisor of the count and all borders is the longest run length that crosses
    // none. With 12 channels, borders at 4 and 8 and room for 4 entries, the factor stays 4 and 3
    // entries suffice. Borders at 3 and 8 bring it down to 1, and 12 entries do not fit.
    u32 factor = count;
    for (u32 i = 1; i < count; ++i)
        if (!channels_[i - 1]->isCompatibleWith(*channels_[i]))
            factor = std::gcd(factor, i);
    if (count / factor <= maximum)
        return factor;
    raise(status, kStatusTooManyChannels,
          tReport().add(kItemScanEntriesNeeded, count).add(kItemScanEntriesAvailable, maximum));
    return 0;
}

// An input with a choice of couplings has one relay for all channels on it.
void tAIDigitizerSubExpert::checkSharedInputAttribute(const tAIChannelExpert& channel,
                                                      tStatus2& status) const {
    constexpr u32 kDCAndAC = tPhysicalChannelEntry::kDCCoupling | tPhysicalChannelEntry::kACCoupling;
    constexpr u32 kSharedInputHeader = 304;
    if (!board_.aiRecord->checksSharedChannels)
        return;
    const tName& name = channel.getPhysicalChannelName();
    const tPhysicalChannelEntry* input =
        nSylRLP100::findPhysicalChannelRecord(*board_.routingRecord, name.str(), status);
    // An input that offers just one coupling leaves no room for disagreement, so it is passed
    // over.
    if (input == nullptr || input->couplings != kDCAndAC)
        return;
    // The list includes the channel itself, which agrees with itself and needs no exception. The
    // first disagreement ends the search.
    for (const auto& other : channels_)
        if (other->getPhysicalChannelName() == name && other->getCoupling() != channel.getCoupling())
            return raise(status, kStatusCouplingsDisagree,
                         tReport(kSharedInputHeader)
                             .channel(other->getName())
                             .attribute(kAICoupling, other->getCoupling())
                             .newLine()
                             .channel(channel.getName())
                             .attribute(kAICoupling, channel.getCoupling()));
}

// Nanoseconds from one conversion to the next.
u32 tAIDigitizerSubExpert::getConversionInterval(const tAISharedValues& shared) const {
    constexpr f64 kNanosecondsPerSecond = 1e9;
    // Rounding up keeps the converter from being driven faster than it allows: a filtered rate of
    // 300000 per second gives 3333.3, hence 3334. Without the filter, a divisor of 80 on a 20 MHz
    // clock gives 4000. The product starts with a floating-point factor, so no integer division
    // cuts it short.
    return ceilToUnsigned32(shared.filterEnable.value != 0
                                ? kNanosecondsPerSecond / getFrontEnd().filteredConvertRate
                                : kNanosecondsPerSecond * board_.aiRecord->converter->minimumDivisor /
                                      board_.timingRecord->rate);
}

// Besides adding up the bytes of one scan, this makes each channel keep its width, so it must
// precede buildInputExpressions.
u32 tAIDigitizerSubExpert::getSampleAggregateSize(bool isBuffered, i32 mechanism, tStatus2& status) {
    u32 size = 0;
    for (const auto& channel : channels_)
        size += channel->getRawSampleWidth(isBuffered, mechanism, status);
    return size;
}

void tAIDigitizerSubExpert::setTransferValues(const tAITransferValues& values, tStatus2& status) {
    for (const auto& channel : channels_)
        channel->setTransferValues(values, status);
}

void tAIDigitizerSubExpert::buildInputExpressions(u32 streamPrimitiveID, tStatus2& status) {
    // Each channel moves the offset on behind its own sample, so the order of the list is the
    // order within a scan. Widths of 2, 2 and 4 bytes put the samples at 0, 2 and 4. After an
    // error the offset can no longer be relied on, and the rest are left out.
    u32 byteOffset = 0;
    for (const auto& channel : channels_)
        if (status.code >= 0)
            channel->buildInputExpression(streamPrimitiveID, byteOffset, status);
}

void tAIDigitizerSubExpert::setChannelTimes(f64k first, f64k period, tStatus2& status) {
    f64k time = first;
    for (const auto& channel : channels_) {
        channel->storeExpertValue8552(time, status);
        // Channel times rise by one period each: a first time of 1 and a period of 2 give 1, 3, 5.
        // Without a period the first channel still gets its time, and those after it get an unset
        // value, which then stays unset.
        time = time.isSet() && period.isSet() ? f64k(time.get(status) + period.get(status)) : f64k();
    }
}

// ---- Changes while the task runs

// Sends the channel's index and what `write` adds. Answers the entry once the front end has taken the change.
template <class Write>
tAIChannelEntry* tAIDigitizerSubExpert::changeEntry(const tName& channelName, u32 code, u32 size,
                                                    tStatus2& status, Write write) {
    const u32 index = static_cast<u32>(find(channelName) - channels_.begin());
    // An unknown name yields the list's size as index and fails here, as does a channel added
    // since the entries were made. With a repeat factor above 1 an entry stands for several
    // channels, so one of them cannot be changed alone.
    if (index >= std::min(channels_.size(), frontEnd_.settings.channels.size()) || repeatFactor_ != 1)
        raise(status, kStatusChannelNotInTask, tReport().channel(channelName));
    if (status.code < 0)
        return nullptr;
    // The block has a fixed size, so `size` must match the bytes that `write` adds after the
    // index.
    nKvRt100::tFixedSizeControlParameterBlock in(sizeof index + size, status), out(sizeof(u32), status);
    in.writeU32(index, &status.code);
    write(in);
    if (status.code >= 0)
        task_->controlPrimitive({frontEnd_.getPrimitiveID(), code}, &in, &out, status);
    // The caller gets the entry after the front end has accepted the change, so the stored list
    // does not run ahead of the hardware.
    return status.code >= 0 ? &frontEnd_.settings.channels[index] : nullptr;
}

void tAIDigitizerSubExpert::handleRangeChange(const tName& channelName, const tScaledRange& range,
                                              tStatus2& status) {
    const auto write = [&](nKvRt100::iControlParameterBlock& in) {
        // Minimum before maximum, each as 4 + 2 + 2 bytes, 16 in all. This has to agree with the
        // size passed below.
        for (const nSylRLP100::tScaledNumber& end : {range.minimum, range.maximum}) {
            in.writeI32(end.mantissa, &status.code);
            in.writeI16(end.power, &status.code);
            in.writeI16(end.unit, &status.code);
        }
    };
    if (tAIChannelEntry* entry =
            changeEntry(channelName, frontEnd_.settings.kSetRange, sizeof range, status, write))
        entry->range = range;
}

void tAIDigitizerSubExpert::handleInputSourceChange(const tName& channelName, i32 positive, i32 negative,
                                                    tStatus2& status) {
    const auto write = [&](nKvRt100::iControlParameterBlock& in) {
        in.writeI32(positive, &status.code);
        in.writeI32(negative, &status.code);
    };
    if (tAIChannelEntry* entry = changeEntry(channelName, frontEnd_.settings.kSetInputs,
                                             sizeof positive + sizeof negative, status, write)) {
        // Stored so that the settings match the inputs now in use. On failure the entry is null
        // and both old values remain.
        entry->positiveInput = positive;
        entry->negativeInput = negative;
    }
}

}  // namespace nSylX100
