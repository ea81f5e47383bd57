/*
 * Turns a tRequest into attributes of one analog-input task and reads raw codes from the stream
 * that the task reserves. The constructor finds the device's name and calls configure, which stops
 * the task, sets channels, timing, triggers and transfer, reserves, and only then notes the ID by
 * which read finds the stream. One task serves request after request, so most settings go through
 * setOrReset: what the new request leaves out returns to its default instead of lingering from the
 * one before.
 */
#include "support/handMade/tAcquisition.h"

#include "kvbufp/streamSettings.h"
#include "kvdevcfgp/configuration.h"
#include "kvtaskp/streams.h"
#include "kvvaror/settings/aiSettings.h"
#include "kvvarorlp/boards/terminalNames.h"

namespace nAcquisition {

using namespace nKvAttributes;

// Takes the attached range off the attribute, so that kDigitalLevel can be set afterwards. The
// status is a local one, which keeps a failed lookup out of the caller's; without the attribute
// nothing is changed.
void allowPauseTrigger(nKvExpert200::tTask& task) {
    tStatus2 status;
    if (auto* type = nKvExpert200::castToAttribute<i32>(task.findAttribute(kPauseTriggerType, {}, status)))
        type->attachRange(nullptr, nullptr);
}

tAcquisition::tAcquisition(const nSylRLP100::tBoardDescriptor& board, const nKvBroker100::tGUID& device,
                           const tRequest& request, tStatus2& status)
    : board_(board), task_(u"", status) {
    // Has to come before configure, because setChannels builds the channel names from deviceName_.
    if (const auto configuration = nKvDevCfg100::tDevCfgConfiguration::initialize(u"", 0, status))
        deviceName_ = configuration->getDeviceConfiguration().getDeviceIdentifier(device, status).str();
    configure(request, status);
}

void tAcquisition::configure(const tRequest& request, tStatus2& status) {
    task_.stop(status);
    setChannels(request, status);
    setTiming(request, status);
    setTriggers(request, status);
    setTransfer(request, status);
    task_.reserve(status);
    // The ID is read from the settings blocks after the reservation. Either of two kinds can carry
    // it, a buffered input stream or an immediate tap; if several match, the last one counts.
    for (const nKvRt100::iPrimitiveSettings* block : task_.getFiledSettings()) {
        if (dynamic_cast<const nKvBufR100::tBufferInputStreamUserModeSettings*>(block) != nullptr ||
            dynamic_cast<const nSylR100::tAIImmediateTapSettings*>(block) != nullptr)
            streamID_ = block->getRuntimePrimitiveID(status);
    }
}

// The type_identity_t keeps `value` out of the deduction, so T comes from the attribute's ID alone
// and an argument such as the literal 1 is converted to the attribute's type.
template <class T>
void tAcquisition::setOrReset(nKvExpert200::tAttributeId<T> id, bool isSet,
                              const std::type_identity_t<T>& value, tStatus2& status) {
    if (isSet)
        task_.setAttribute(id, value, status);
    else
        task_.resetAttribute(id, {}, status);
}

void tAcquisition::setChannels(const tRequest& request, tStatus2& status) {
    // Adds a single digit, so a channel number must stay within 0 to 9: channel 3 gives "/ai3"
    // after the device's name.
    const auto getName = [this](u32 channel) { return deviceName_ + u"/ai" + char16_t(u'0' + channel); };
    // channels_ counts what the task really has, so it moves only when a call succeeds, and a
    // failure ends the loop. Going from 2 to 4 channels creates ai2 and ai3; going from 4 to 1
    // removes ai3, ai2 and ai1, the highest first.
    for (; channels_ < request.channels && status.code >= 0; channels_ += status.code >= 0)
        task_.createChannel({}, getName(channels_), status);
    for (; channels_ > request.channels && status.code >= 0; channels_ -= status.code >= 0)
        task_.removeChannel(getName(channels_ - 1), status);
    // The request is cut to what the front end can take, and the range is made symmetric: the
    // minimum is the negated limit, not the request's own minimum.
    const f64 limit =
        std::min(request.range.maximum.toDouble(), board_.aiRecord->converter->frontEnd->limits.high);
    task_.setAttribute(kAIMinimum, -limit, status);
    task_.setAttribute(kAIMaximum, limit, status);
}

// With `scans` 0 the clock and its rate are still set, but mode and sample count fall back to
// their defaults. On demand all four do.
void tAcquisition::setTiming(const tRequest& request, tStatus2& status) {
    const bool isTimed = request.transfer != tTransfer::kOnDemand;
    setOrReset(kSampleTimingType, isTimed, kSampleClock, status);
    setOrReset(kSampleClockRate, isTimed, request.rate, status);
    setOrReset(kSampleMode, isTimed && request.scans != 0, kFinite, status);
    setOrReset(kSamplesPerChannel, isTimed && request.scans != 0, request.scans, status);
}

void tAcquisition::setTriggers(const tRequest& request, tStatus2& status) {
    const auto setLine = [&](const std::optional<tTrigger>& line, tTextId source, tIntegerId polarity,
                             i32 plain, i32 inverted) {
        // An absent line still needs some value to form the arguments below, so PFI0 stands in;
        // setOrReset then ignores it.
        const tTrigger chosen = line.value_or(tTrigger{});
        setOrReset(source, line.has_value(), nSylRLP100::nTerminal::kPFI[chosen.pfi], status);
        setOrReset(polarity, line.has_value(), chosen.isInverted ? inverted : plain, status);
    };
    setLine(request.sampleClock, kSampleClockSource, kSampleClockActiveEdge, kRising, kFalling);
    setLine(request.startTrigger, kStartTriggerDigitalSource, kStartTriggerDigitalEdge, kRising, kFalling);
    setLine(request.referenceTrigger, kReferenceTriggerDigitalSource, kReferenceTriggerDigitalEdge, kRising,
            kFalling);
    // The levels are those that pause, so a plain trigger pauses while its line is low.
    setLine(request.pauseTrigger, kPauseTriggerDigitalSource, kPauseTriggerDigitalLevel, kLow, kHigh);
    // Must precede the setting of kPauseTriggerType below, which the default range would refuse.
    allowPauseTrigger(task_);
    setOrReset(kStartTriggerType, request.startTrigger.has_value(), kDigitalEdge, status);
    setOrReset(kReferenceTriggerType, request.referenceTrigger.has_value(), kDigitalEdge, status);
    setOrReset(kPreTriggerSamples, request.referenceTrigger.has_value(), request.preTriggerScans, status);
    setOrReset(kPauseTriggerType, request.pauseTrigger.has_value(), kDigitalLevel, status);
}

// Only before a reference trigger may a scan be overwritten, and nobody waits half a FIFO for slow ones.
void tAcquisition::setTransfer(const tRequest& request, tStatus2& status) {
    constexpr u32 kLongBuffer = 1'000'000;
    constexpr f64 kSlowRate = 1000;
    const bool isTimed = request.transfer != tTransfer::kOnDemand,
               isByDMA = request.transfer == tTransfer::kDMA;
    const bool isPlain = isTimed && !request.referenceTrigger;
    setOrReset(kAITransferMechanism, isTimed, isByDMA ? kDMA : kInterrupts, status);
    setOrReset(kAITransferCondition, isByDMA, request.staysOnBoard ? kAfterAcquisition : kFIFONotEmpty,
               status);
    setOrReset(kOverwriteMode, isPlain, kDoNotOverwrite, status);
    // With `bufferScans` 500 the size is 500. With neither `bufferScans` nor `scans` it is
    // 1,000,000, and with 0 and 1000 the task chooses for itself.
    setOrReset(kInputBufferSize, isPlain && (request.bufferScans != 0 || request.scans == 0),
               request.bufferScans != 0 ? request.bufferScans : kLongBuffer, status);
    // A rate of exactly 1000, the request's default, still counts as slow and has each sample
    // passed on singly.
    setOrReset(kInputTransferGranule, request.rate <= kSlowRate, 1, status);
    setOrReset(kReadWaitMode, isTimed, kWaitPoll, status);
}

// The stream is borrowed from the runtime between beginStreamUse and endStreamUse, which must stay
// paired. A null supervisor means that no use has begun, so that path returns 0 without ending
// one.
u32 tAcquisition::read(i16* samples, u32 scans, u32 timeout, tStatus2& status) {
    nKvRt100::iPrimitiveSupervisor* const supervisor = task_.getRuntime().beginStreamUse(streamID_, status);
    if (supervisor == nullptr)
        return 0;
    auto* const stream = nKvBroker100::castTo<nKvStream100::iInputStreamPrimitiveSupervisor>(supervisor);
    const u32 count = stream->getInputStream(status)->read(scans, timeout, samples, nullptr, nullptr, status);
    task_.getRuntime().endStreamUse(streamID_, status);
    return count;
}

}  // namespace nAcquisition
