#include "simulation/blocks/digital/tCorrelatedIO.h"

namespace nSimulation {

tCorrelatedIO::tCorrelatedIO(const tModelRecord& model, tSignals& signals, tPort& port)
    : signals_(signals),
      port_(port),
      events_({}),
      inputFIFO_(model.digitalFIFOSamples),
      outputFIFO_(model.digitalFIFOSamples) {
    updateLevels();
}

u8 tCorrelatedIO::takeSample() {
    const u8 sample = inputFIFO_.isEmpty() ? 0 : inputFIFO_.take();
    updateLevels();
    return sample;
}

void tCorrelatedIO::clearInput() {
    inputFIFO_.clear();
    events_.clear(kDIOverflowEvent | kDIOverrunEvent);
}

void tCorrelatedIO::clearOutput() {
    outputFIFO_.clear();
    isDry_ = false;
    events_.clear(kDOUnderflowEvent | kDOOverrunEvent);
}

void tCorrelatedIO::tDirection::select(const tSelection& selection, u64 now) {
    source = selection;
    if (isRunning && clock.getSource() != source.source)
        run(true, now);
}

void tCorrelatedIO::tDirection::run(bool on, u64 now) {
    isRunning = on;
    if (on)
        clock.start(source.source, 1, now);
    else
        clock.stop();
}

void tCorrelatedIO::watchSources() {
    const auto isSelected = [this](u32 source) {
        return (input_.isRunning && input_.source.source == source) ||
               (output_.isRunning && output_.source.source == source);
    };
    signals_.watch(kAIScanStart, isSelected(kAIScanStartSource));
    signals_.watch(kAOUpdate, isSelected(kAOUpdateSource));
    signals_.watch(kFrequencyOutput, isSelected(kFrequencyOutputSource));
}

// On a common clock the input sees what the output had before.
void tCorrelatedIO::onSource(u32 code, tEvent event) {
    if (input_.isTickedBy(code, event)) {
        input_.clock.restart(1, 0);
        sample();
    }
    if (output_.isTickedBy(code, event)) {
        output_.clock.restart(1, 0);
        putOut();
    }
}

void tCorrelatedIO::run(u64 now) {
    if (input_.clock.getDue() <= now) {
        input_.clock.restart(1, now);
        sample();
    }
    if (output_.clock.getDue() <= now) {
        output_.clock.restart(1, now);
        putOut();
    }
}

bool tCorrelatedIO::isAwaited() const {
    return (input_.isRunning && events_.isAwaited(kDIRequest | kDIOverflowEvent)) ||
           (output_.isRunning && events_.isAwaited(kDORequest | kDOUnderflowEvent | kDOEmpty));
}

void tCorrelatedIO::sample() {
    signals_.pulse(kInputClock);
    const u8 levels = static_cast<u8>(signals_.getPins(tLines::kPort));
    if (!inputFIFO_.put(makeSample_ ? makeSample_(levels) : levels))
        events_.set(kDIOverflowEvent);
    updateLevels();
}

void tCorrelatedIO::putOut() {
    signals_.pulse(kOutputClock);
    if (outputFIFO_.isEmpty()) {
        events_.set(kDOUnderflowEvent);
        isDry_ = true;
        return;
    }
    gaps_ += std::exchange(isDry_, false);
    const u8 sample = outputFIFO_.take();
    putOut_.note(sample);
    port_.setCorrelatedOutput(sample);
    updateLevels();
}

void tCorrelatedIO::updateLevels() {
    const auto isHalf = [](u32 part, const auto& fifo) { return 2 * part >= fifo.getDepth(); };
    const u32 room = outputFIFO_.getDepth() - outputFIFO_.getCount();
    events_.setLevel(kDOEmpty, outputFIFO_.isEmpty());
    events_.setLevel(kDOFull, outputFIFO_.isFull());
    events_.setLevel(kDORequest, output_.isRequestBitSet ? isHalf(room, outputFIFO_) : room != 0);
    events_.setLevel(kDIEmpty, inputFIFO_.isEmpty());
    events_.setLevel(kDIFull, inputFIFO_.isFull());
    events_.setLevel(kDIRequest, input_.isRequestBitSet ? isHalf(inputFIFO_.getCount(), inputFIFO_)
                                                        : !inputFIFO_.isEmpty());
}

}  // namespace nSimulation
