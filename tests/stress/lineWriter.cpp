/*
 * Writes a computed pattern to a group of digital output lines at the rate of a clock, and gathers
 * what reached the pins. getCode derives each sample from the salt and its number, and
 * takeFromPins brings the board's output into the same form, so the two can be compared. The draw
 * settles clock, mechanism, source and buffer in that order, since each later choice looks at
 * earlier ones.
 */
#include "stress/tWriter.h"
#include "stress/users.h"

namespace nStress {
namespace {

class tLineWriter final : public tWriter {
  public:
    tLineWriter(tScene& scene, tRandom random, tLineGroup lines)
        : tWriter("clocked output lines", scene, random), lines_(lines) {
        channels_ = {lines.getName(0)};
    }

  private:
    void drawTask() override {
        drawLineClock();
        drawMechanism(true);
        avoidOverrunOnOlderBoard();
        // A finite run fits into the FIFO if it is no longer than that; an endless one needs a
        // board that can repeat the FIFO's contents.
        drawSource(1,
                   isFinite() ? length_ <= getDepth() : scene_.descriptor.cdioRecord->canRegenerateFromFIFO);
        // Such a buffer must hold what one interrupt asks for.
        if (mechanism_ == kInterrupts && source_ == kFeeding && (!isFinite() || length_ > getDepth()))
            bufferSize_ = std::max(bufferSize_, getDepth());
        // The buffer must be larger than the FIFO, so one that was just raised to its depth keeps
        // the default.
        condition_ = mechanism_ == kInterrupts && bufferSize_ > getDepth()
                         ? random_.choose<i32>({0, kRequestWholeFIFO, kRequestHalfFIFO})
                         : 0;
        // One interrupt may fill the whole FIFO here, while the reader counts with half of it.
        addInterruptLoad(kAccessesForSample, getDepth());
    }
    std::string describe() const override { return join(describeSource(), ", condition ", condition_); }
    void configure(tTask& task, tStatus2& status) override {
        task.setAttribute(kChannelType, kDigitalOutput, status);
        configureTiming(task, status);
        configureBuffer(task, status);
        task.setAttribute(kDOTransferMechanism, mechanism_, status);
        setOrReset(task, kDOTransferCondition, condition_ != 0, condition_, status);
        setOrReset(task, kDOOnlyOnboardMemory, source_ == kBoardMemory, 1, status);
    }

    // The answer is dropped on purpose: gaps from before this run must not count as its own.
    void connect(tSurroundings&) override { scene_.board.takeDigitalOutputGaps(); }
    bool hadGap() override { return scene_.board.takeDigitalOutputGaps() != 0; }
    void force(tMishap mishap) override {
        scene_.board.force(mishap == kBufferFault ? nSimulation::tFault::kDOUnderflow
                                                  : nSimulation::tFault::kDOOverrun);
    }
    void takeFromPins() override {
        for (const u8 sample : scene_.board.takeDigitalOutput())
            codes_.push_back(static_cast<i32>((sample & lines_.getMask()) >> lines_.first));
    }

    // Takes the topmost bits: three lines shift by 61 and give 0 to 7. There must be at least one
    // line, as a shift by 64 is undefined.
    i32 getCode(u32, u64 sample) const override {
        return static_cast<i32>(scramble(salt_ + sample) >> (64 - lines_.count));
    }
    f64 toValue(i32 code) const override { return code; }

    u32 getDepth() const override { return scene_.descriptor.cdioRecord->fifoSize; }
    u32 getReserve() const override { return getDepth() / 2 - 2 * kLongestBurst; }
    i32 getOverrunCode() const override { return kStatusDigitalOutputOverrun; }
    bool isAnalog() const override { return false; }

    static constexpr f64 kAccessesForSample = 3;

    const tLineGroup lines_;
    i32 condition_ = 0;  // 0: the default
};

}  // namespace

std::unique_ptr<tUser> makeLineWriter(tScene& scene, tRandom random, tLineGroup lines) {
    return std::make_unique<tLineWriter>(scene, random, lines);
}

}  // namespace nStress
