// How the samples of a digital task move: what the user has left open is chosen, and what the port cannot
// run is refused.
#include <algorithm>

#include "kvbufp/dmaExperts.h"
#include "kvvarox/cdio/tCDIODeviceExpert.h"

namespace nSylX100 {

// On-demand transfers use no sample clock, so the routes of the clock source and of the clock
// export are released before the mechanism and the wait mode are settled.
void tCDIODeviceExpert::analyzeOnDemand(tStatus2& status) {
    clockSource_->releaseRoute(status);
    clockExport_.releaseRoute(status);
    tSharedValue<i32>& mechanism = getTransfer().mechanism;
    // Only value is filled in. isSet stays false, so a later analysis can still tell this choice
    // from one the user made. Any other mechanism the user has set is raised as a conflict with
    // the timing type.
    if (!mechanism.isSet)
        mechanism.value = kProgrammedIO;
    if (mechanism.value != kProgrammedIO)
        raise(
            status, kStatusMechanismWithOnDemand,
            tConflicts().addConflict(timingType_).addConflict(getDirection().row.mechanism, mechanism.value));
    resolveWaitMode(status);
}

// Fills node_->stream, from which the stream builders compile. The sample count and rate go in
// before the transfer is analyzed, because computeInputBufferSize reads them. bufferSize is copied
// after that analysis, which may replace it, and before resolveWaitMode, which goes by it.
void tCDIODeviceExpert::analyzeHardwareTimed(tStatus2& status) {
    constexpr u64 kFewestSamples = 1, kMostSamples = 0xFFFFFFFE;
    tDirection& direction = getDirection();
    checkTimedLines(status);
    const u64 samples = samplesPerChannel_.getCoercedValue();
    tCDIOStream& stream = node_->stream;
    stream.acquisitionType = acquisitionType_.getCoercedValue();
    stream.samplesPerChannel = static_cast<u32>(samples);
    stream.rate = rate_.getCoercedValue();
    stream.transferGranule = direction.transferGranule.getCoercedValue();
    chooseMechanism(status);
    if (isOutput())
        analyzeOutputTransfer(status);
    else
        analyzeInputTransfer(status);
    stream.bufferSize = direction.bufferSize.getCoercedValue();

    // The test uses the 64-bit count and not the 32-bit copy in the plan: 0x100000001 would be cut
    // to 1 there and pass. Continuous tasks are not tested.
    if (stream.isFinite() && (samples < kFewestSamples || samples > kMostSamples))
        raise(status, kStatusValueOutOfRange,
              tReport().outsideRange(kSamplesPerChannel, samples, kFewestSamples, kMostSamples));
    // A highest rate of 0 switches this comparison off.
    const f64 highestRate = board_->getMaxSampleClockRate(isOutput());
    if (highestRate != 0 && stream.rate > highestRate)
        raise(status, kWarningDigitalRateTooHigh);
    resolveWaitMode(status);

    timingAttributes_.markAllVerified(status);
    for (tDirection* each : {&input_, &output_}) {
        each->bufferSize.markVerified(status);
        each->onboardBufferSize.markVerified(status);
        each->bufferMode.markVerified(status);
    }
}

void tCDIODeviceExpert::checkTimedLines(tStatus2& status) {
    for (const auto& port : *lineTree) {
        if (board_->isHardwareTimedPort(port->getNumber(), status))
            continue;
        // The report names the port by its first line, so a port in the tree must hold at least
        // one line.
        const nKvDigX100::tLineNode& first =
            *lineTree->find(port->getNumber(), port->getLineNumbers().front());
        return raise(
            status, kStatusPortCannotBeTimed,
            tReport().device(board_->getDeviceGUID()).add(kItemPhysicalChannelName, first.getPhysicalName()));
    }
    if (clockSource_->resolveSource(status))
        return raise(status, kStatusExternalClockRequired);
    for (const auto& channel : channelExperts) {
        if (!channel->isOutput() && channel->getTristate(status) == 0)
            return raise(status, kStatusTimedInputNeedsTristate,
                         tConflicts().addConflict(timingType_).addConflict(kDITristate, 0u));
    }
}

// Programmed I/O is the one mechanism without a buffer. So if the user has set only the mechanism or only the
// buffer's size, that decides the other.
void tCDIODeviceExpert::chooseMechanism(tStatus2& status) {
    const tDirection& direction = getDirection();
    tSharedValue<i32>& mechanism = getTransfer().mechanism;
    const bool isSizeSet = direction.bufferSize.isSet(status);
    const bool refusesBuffer = isSizeSet && direction.bufferSize.getCoercedValue() == 0;
    if (!mechanism.isSet)
        mechanism.value = refusesBuffer ? kProgrammedIO : kDMA;
    // When the mechanism was chosen just above, both sides agree and nothing is raised. For a
    // user's mechanism, interrupts with size 0 give true != false and programmed I/O with size
    // 1000 gives false != true, so both are refused.
    if (isSizeSet && refusesBuffer != (mechanism.value == kProgrammedIO))
        raise(status, kStatusBufferAgainstMechanism,
              tConflicts()
                  .addConflict(direction.row.mechanism, mechanism.value)
                  .addConflict(direction.bufferSize));
}

// ---- Input

void tCDIODeviceExpert::analyzeInputTransfer(tStatus2& status) {
    if (!input_.bufferSize.isSet(status))
        input_.bufferSize.setCoercedValue(computeInputBufferSize(status), status);
    node_->stream.overwrites = input_.bufferMode.getCoercedValue() == kOverwrite;

    // A request for half a FIFO never comes for a run that is shorter, nor for the rest of a finite one.
    const i32 mechanism = getTransfer().mechanism.value;
    // With a half FIFO of 1024 samples, a run of 1000 by interrupts gets kFIFONotEmpty even if the
    // user asked for half full. So does a finite run of 1500 by DMA, whose last 476 samples would
    // not fill another half.
    tSharedValue<i32>& condition = getTransfer().condition;
    const bool isShort = samplesPerChannel_.getCoercedValue() < board_->getHalfFIFOSize();
    if (!condition.isSet)
        condition.value = mechanism == kDMA || isShort ? kFIFONotEmpty : kFIFOHalfFull;
    else if ((mechanism == kInterrupts && isShort) || (mechanism == kDMA && node_->stream.isFinite()))
        condition.value = kFIFONotEmpty;
}

u32 tCDIODeviceExpert::computeInputBufferSize(tStatus2& status) {
    const tCDIOStream& stream = node_->stream;
    if (getTransfer().mechanism.value == kProgrammedIO)
        return 0;
    // The largest of three sizes wins. A finite run is sized by its own samples, so its rate
    // counts as 0: 5000 samples give 5000, unless the smallest automatic buffer is larger. A
    // continuous run also has to satisfy its rate.
    const u32 forRate = stream.isFinite()         ? 0
                        : rate_.isDefault(status) ? nKvBufX100::kBufferWithoutRate
                                                  : nKvScale200::getDefaultContinuousBufferSize(stream.rate);
    return std::max({forRate, stream.samplesPerChannel, nKvBufX100::kSmallestAutomaticBuffer});
}

// ---- Output

void tCDIODeviceExpert::analyzeOutputTransfer(tStatus2& status) {
    // The order matters: analyzeOutputBuffer replaces a zero size first, so checkOnboardOnly
    // measures the size that will be used. An unset condition is filled in last.
    tCDIOTransfer& transfer = getTransfer();
    if (transfer.mechanism.value != kProgrammedIO)
        analyzeOutputBuffer(status);
    if (transfer.onboardOnly.value != 0)
        checkOnboardOnly(status);
    node_->stream.regenerates = output_.bufferMode.getCoercedValue() == kRegenerate;
    if (!transfer.condition.isSet)
        transfer.condition.value = transfer.mechanism.value == kDMA ? kRequestWholeFIFO : kRequestHalfFIFO;
}

// A buffer that does not regenerate must hold what one interrupt asks of it.
void tCDIODeviceExpert::analyzeOutputBuffer(tStatus2& status) {
    constexpr u32 kUsualBufferSize = 1000;
    const u32 size = output_.bufferSize.getCoercedValue();
    if (size == 0)
        output_.bufferSize.setCoercedValue(kUsualBufferSize, status);
    if (size == 0 || output_.bufferMode.getCoercedValue() != kDoNotRegenerate)
        return;
    tCDIOStream& stream = node_->stream;
    const tCDIOTransfer& transfer = getTransfer();
    stream.fitsFIFO = stream.isFinite() && samplesPerChannel_.getCoercedValue() <= board_->getFIFOSize();
    const u32 least = board_->getRequestSize(transfer.condition.value);
    // For interrupts, analyzeOutputTransfer later turns an unset condition into kRequestHalfFIFO.
    // A size of at least half the FIFO will therefore be enough, whatever least says now.
    const bool willAskForHalf = !transfer.condition.isSet && size >= board_->getHalfFIFOSize();
    if (!stream.fitsFIFO && !transfer.isByDMA() && size < least && !willAskForHalf)
        raise(status, kStatusBufferTooSmall, tReport().add(kItemOtherValue, least));
}

// No check returns early. With a FIFO of 2048 samples, a buffer of 1000 passes the first check,
// but a finite run of 5000 still fails the last one, since the whole run has to fit and not just
// the buffer.
void tCDIODeviceExpert::checkOnboardOnly(tStatus2& status) {
    const u32 fifoSize = board_->getFIFOSize(), bufferSize = output_.bufferSize.getCoercedValue();
    const u64 samples = samplesPerChannel_.getCoercedValue();
    if (bufferSize > fifoSize)
        raise(status, kStatusOnboardMemoryTooSmall,
              tReport().add(kItemFIFOSize, fifoSize).add(kItemOtherValue, bufferSize));
    if (output_.bufferMode.getCoercedValue() == kDoNotRegenerate)
        raise(status, kStatusOnboardOnlyNeedsRegeneration);
    if (node_->stream.isFinite() && samples > fifoSize)
        raise(status, kStatusOnboardMemoryTooSmall,
              tReport().add(kItemFIFOSize, fifoSize).add(kItemSamplesPerChannel, samples));
}

// ---- Waiting

// The user can choose how reads and writes wait, but only if there is a buffer.
void tCDIODeviceExpert::resolveWaitMode(tStatus2& status) {
    tDirection& direction = getDirection();
    tCDIOStream& stream = node_->stream;
    const bool isUsers = direction.waitMode.isUserSet(status);
    // The mode in use is written back to the attribute, so it also shows the kWaitSleep chosen for
    // the user. Without a buffer the plan's wait fields are left alone.
    if (stream.bufferSize != 0) {
        stream.waitMode = isUsers ? direction.waitMode.getCoercedValue() : kWaitSleep;
        stream.sleepTime = direction.sleepTime.getCoercedValue();
        direction.waitMode.setCoercedValue(stream.waitMode, status);
    } else if (isUsers) {
        raise(status, kStatusWaitModeNotAllowed,
              tConflicts()
                  .addConflict(direction.waitMode)
                  .addConflict(timingType_)
                  .addConflict(kSampleMode, stream.acquisitionType)
                  .addConflict(direction.row.bufferSize, stream.bufferSize));
    }
}

}  // namespace nSylX100
