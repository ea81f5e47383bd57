#pragma once

#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "simulation/blocks/digital/tPort.h"
#include "simulation/blocks/tInterruptGroup.h"
#include "simulation/blocks/tIntervalCounter.h"
#include "simulation/blocks/tSampleFIFO.h"
#include "simulation/blocks/tSparseArray.h"

namespace nSimulation {

// Events of correlated digital I/O, as the newer boards' status word has them. There the further errors of
// the analog output share its interrupt group and stand above the word.
enum tCorrelatedEvent : u32 {
    kDOEmpty = 1 << 0,
    kDOFull = 1 << 1,
    kDORequest = 1 << 2,
    kDOOverrunEvent = 1 << 3,
    kDOUnderflowEvent = 1 << 4,
    kDIEmpty = 1 << 16,
    kDIFull = 1 << 17,
    kDIRequest = 1 << 18,
    kDIOverrunEvent = 1 << 19,
    kDIOverflowEvent = 1 << 20,
    kAOFurtherError0 = 1 << 24,
    kAOFurtherErrors = 15 << 24
};

// Correlated digital I/O: samples of the port lines at the edges of a clock.
class tCorrelatedIO {
  public:
    tCorrelatedIO(const tModelRecord& model, tSignals& signals, tPort& port);

    void setInput(std::function<u8(u8 levels)> sample) { makeSample_ = std::move(sample); }
    std::vector<u8> takeOutput() { return putOut_.take(); }
    u64 takeGaps() { return std::exchange(gaps_, 0); }
    void force(u32 events) { events_.set(events); }

    void onSource(u32 code, tEvent event);
    void sampleByHand() { sample(); }
    void putOutByHand() { putOut(); }
    u64 getNext() const { return std::min(input_.clock.getDue(), output_.clock.getDue()); }
    void run(u64 now);
    bool isAwaited() const;  // an enabled interrupt may come with one of the next clocks
    bool isPuttingOut() const { return output_.isRunning; }
    u32 getInputCount() const { return inputFIFO_.getCount(); }
    u32 getOutputCount() const { return outputFIFO_.getCount(); }
    bool isLineUp() const { return events_.isLineUp(); }

    std::optional<u32> getInputChannel() const { return inputChannel_; }
    std::optional<u32> getOutputChannel() const { return outputChannel_; }
    template <class F>
    void drainInput(F&& give) {
        inputFIFO_.drain(give);
        updateLevels();
    }
    template <class F>
    void fillOutput(F&& take) {
        outputFIFO_.fill(take);
        updateLevels();
    }

  protected:
    struct tDirection {
        explicit tDirection(const tSignals& signals) : clock(signals) {}

        tSelection source;
        bool isRequestBitSet = false;
        bool isRunning = false;
        tIntervalCounter clock;

        void select(const tSelection& selection, u64 now);
        void run(bool on, u64 now);
        bool isTickedBy(u32 code, tEvent event) {
            return isRunning && source.isMetBy(code, event) && clock.tick();
        }
    };

    u8 takeSample();
    void clearInput();
    void clearOutput();
    void sample();
    void putOut();
    void updateLevels();
    void watchSources();

    tSignals& signals_;
    tPort& port_;
    tInterruptGroup events_;
    tDirection input_{signals_}, output_{signals_};
    tSampleFIFO<u8> inputFIFO_, outputFIFO_;
    std::optional<u32> inputChannel_, outputChannel_;
    std::function<u8(u8 levels)> makeSample_;
    tRecording<u8> putOut_;
    bool isDry_ = false;  // the last clock has found no sample
    u64 gaps_ = 0;
};

}  // namespace nSimulation
