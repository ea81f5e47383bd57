#include "simulation/tTarselCorrelatedIO.h"

#include <utility>

#include "simulation/registerKeys.h"
#include "simulation/tDMAChannelBlock.h"

namespace nSimulation {
namespace {

struct tEnable {
    u32 events, on, off;  // of the command register
};

// clang-format off
constexpr tEnable kEnables[] = {
    {kDIRequest,                             0x1000,  0x2000 },
    {kDIOverflowEvent | kDIOverrunEvent,     0x100,   0x200  },
    {kDORequest,                             0x400,   0x800  },
    {kDOUnderflowEvent | kDOOverrunEvent,    0x40,    0x80   },
    {kDOEmpty,                               0x10000, 0x20000},
};
constexpr tInterruptSource kAcknowledges[] = {
    {kDIOverflowEvent | kDIOverrunEvent,     0,       0x8000 },
    {kDOUnderflowEvent | kDOOverrunEvent,    0,       0x4000 },
};
// clang-format on

}  // namespace

tTarselCorrelatedIO::tTarselCorrelatedIO(tSignals& signals, tTarselPort& port)
    : signals_(signals), port_(port), events_(kAcknowledges) {
    updateLevels();
}

std::optional<u32> tTarselCorrelatedIO::read(u32 key) {
    switch (key) {
        case r32(0x220): {
            const u32 sample = inputFIFO_.isEmpty() ? 0 : inputFIFO_.take();
            updateLevels();
            return sample;
        }
        case r32(0x224): return events_.get() & ~u32{kAOFurtherErrors};
        case r8(0x088): return u32{events_.isAnyAsserted()};
        case r8(0x0A1): return bits(events_.get(), 24, 4);
        default: return std::nullopt;
    }
}

bool tTarselCorrelatedIO::write(u32 key, u32 value, u64 now) {
    switch (key) {
        case r32(0x220): outputFIFO_.put(static_cast<u8>(value)); break;
        case r32(0x224): command(value, now); break;
        case r32(0x228): input_.set(value, now); break;
        case r32(0x22C):
            output_.set(value, now);
            outputFIFO_.setRepeating(bit(value, 8));
            break;
        case r8(0x007):
            inputChannel_ = findDMAChannel(bits(value, 0, 4));
            outputChannel_ = findDMAChannel(bits(value, 4, 4));
            return true;
        case r8(0x088): events_.setMaster(bit(value, 0)); return true;
        case r8(0x0A0):
            for (u32 error = 0; error < 4; ++error)
                events_.enableEvent(u32{1} << (24 + error), bit(value, error));
            return true;
        case r8(0x0A1): events_.clear(bits(value, 0, 4) << 24); return true;
        default: return false;
    }
    watchSources();
    updateLevels();
    return true;
}

void tTarselCorrelatedIO::command(u32 value, u64 now) {
    for (const tEnable& enable : kEnables) {
        if ((value & enable.on) != 0)
            events_.enableEvent(enable.events, true);
        if ((value & enable.off) != 0)
            events_.enableEvent(enable.events, false);
    }
    events_.acknowledge(value);
    if (bit(value, 4)) {
        outputFIFO_.clear();
        events_.clear(kDOUnderflowEvent | kDOOverrunEvent);
    }
    if (bit(value, 5)) {
        inputFIFO_.clear();
        events_.clear(kDIOverflowEvent | kDIOverrunEvent);
    }
    if ((value & 3) != 0)
        output_.run(bit(value, 1), now);
    if ((value & 12) != 0)
        input_.run(bit(value, 3), now);
    if (bit(value, 19))
        putOut();
}

void tTarselCorrelatedIO::tDirection::set(u32 value, u64 now) {
    source = {.source = bits(value, 0, 6), .isInverted = bit(value, 10)};
    isRequestBitSet = bit(value, 11);
    if (isRunning && clock.getSource() != source.source)
        run(true, now);
}

void tTarselCorrelatedIO::tDirection::run(bool on, u64 now) {
    isRunning = on;
    if (on)
        clock.start(source.source, 1, now);
    else
        clock.stop();
}

void tTarselCorrelatedIO::watchSources() {
    const auto isSelected = [this](u32 source) {
        return (input_.isRunning && input_.source.source == source) ||
               (output_.isRunning && output_.source.source == source);
    };
    signals_.watch(kAIScanStart, isSelected(kAIScanStartSource));
    signals_.watch(kAOUpdate, isSelected(kAOUpdateSource));
    signals_.watch(kFrequencyOutput, isSelected(kFrequencyOutputSource));
}

// On a common clock the input sees what the output had before.
void tTarselCorrelatedIO::onSource(u32 code, tEvent event) {
    if (input_.isTickedBy(code, event)) {
        input_.clock.restart(1, 0);
        sample();
    }
    if (output_.isTickedBy(code, event)) {
        output_.clock.restart(1, 0);
        putOut();
    }
}

void tTarselCorrelatedIO::run(u64 now) {
    if (input_.clock.getDue() <= now) {
        input_.clock.restart(1, now);
        sample();
    }
    if (output_.clock.getDue() <= now) {
        output_.clock.restart(1, now);
        putOut();
    }
}

bool tTarselCorrelatedIO::isAwaited() const {
    return (input_.isRunning && events_.isAwaited(kDIRequest | kDIOverflowEvent)) ||
           (output_.isRunning && events_.isAwaited(kDORequest | kDOUnderflowEvent | kDOEmpty));
}

void tTarselCorrelatedIO::sample() {
    signals_.pulse(kInputClock);
    if (!inputFIFO_.put(static_cast<u8>(signals_.getPins(tLines::kPort))))
        events_.set(kDIOverflowEvent);
    updateLevels();
}

void tTarselCorrelatedIO::putOut() {
    signals_.pulse(kOutputClock);
    if (outputFIFO_.isEmpty()) {
        events_.set(kDOUnderflowEvent);
        return;
    }
    const u8 sample = outputFIFO_.take();
    putOut_.push_back(sample);
    port_.setCorrelatedOutput(sample);
    updateLevels();
}

std::vector<u8> tTarselCorrelatedIO::takeOutput() {
    return std::exchange(putOut_, {});
}

void tTarselCorrelatedIO::updateLevels() {
    const auto isHalfFull = [](const auto& fifo) { return fifo.getCount() > fifo.getDepth() / 2; };
    events_.setLevel(kDOEmpty, outputFIFO_.isEmpty());
    events_.setLevel(kDOFull, outputFIFO_.isFull());
    events_.setLevel(kDORequest, output_.isRequestBitSet ? !isHalfFull(outputFIFO_) : !outputFIFO_.isFull());
    events_.setLevel(kDIEmpty, inputFIFO_.isEmpty());
    events_.setLevel(kDIFull, inputFIFO_.isFull());
    events_.setLevel(kDIRequest, input_.isRequestBitSet ? isHalfFull(inputFIFO_) : !inputFIFO_.isEmpty());
}

}  // namespace nSimulation
