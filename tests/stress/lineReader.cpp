/*
 * Reads a group of digital input lines at the rate of a clock and can tell what each sample must
 * be. The board asks a callback for its levels, and these come from a salt and the sample's
 * number, so getExpected works them out again with no record of what was played. connect must
 * install the callback and set the count to zero before a run takes samples. The destructor takes
 * the callback away, because it holds this object's address.
 */
#include "stress/tReader.h"
#include "stress/users.h"

namespace nStress {
namespace {

class tLineReader final : public tReader {
  public:
    tLineReader(tScene& scene, tRandom random, tLineGroup lines)
        : tReader("clocked input lines", scene, random), lines_(lines) {
        channels_ = {lines.getName(0)};
        for (u32 line = 0; line < lines.count; ++line)  // so that it shows when they are driven low
            scene.board.setLine(tLines::kPort, lines.first + line, true);
    }
    ~tLineReader() override { scene_.board.setDigitalInput(nullptr); }

  private:
    void drawTask() override {
        // The order matters: drawMechanism looks at the clock and the duration drawn here, the
        // next step may replace the mishap it draws, and the condition below depends on the
        // buffer.
        drawLineClock();
        drawMechanism(true);
        avoidOverrunOnOlderBoard();
        drawBuffer();
        condition_ = mechanism_ == kInterrupts && bufferSize_ == 0 && length_ > depth_
                         ? random_.choose<i32>({0, kFIFONotEmpty, kFIFOHalfFull})
                         : 0;
        // With a FIFO of 1024, a finite run of 300 samples adds 900 accesses to the longest turn,
        // and one of 5000 adds 3 * 512 = 1536.
        addInterruptLoad(kAccessesForSample, depth_ / 2);
    }
    std::string describe() const override {
        return join(describeTiming(), ", condition ", condition_, overwrites_ ? ", overwrites" : "");
    }
    void configure(tTask& task, tStatus2& status) override {
        task.setAttribute(kChannelType, kDigitalInput, status);
        configureTiming(task, status);
        configureBuffer(task, status);
        task.setAttribute(kDITransferMechanism, mechanism_, status);
        setOrReset(task, kDITransferCondition, condition_ != 0, condition_, status);
    }

    void connect(tSurroundings&) override {
        samples_ = 0;
        // The pattern is masked with the levels at the pins, so a line that someone drives low
        // reads 0 and shows. The salt is a copy, so the callback keeps to the one of this run.
        scene_.board.setDigitalInput(
            [this, salt = salt_](u8 levels) { return levels & getLevels(salt, samples_++); });
    }
    void force(tMishap mishap) override {
        scene_.board.force(mishap == kBufferFault ? nSimulation::tFault::kDIOverflow
                                                  : nSimulation::tFault::kDIOverrun);
        noteFault();
    }

    static u8 getLevels(u64 salt, u64 sample) { return static_cast<u8>(scramble(salt + sample) >> 56); }
    i32 getExpected(u32, u64 sample) const override { return select(getLevels(salt_, sample)); }
    // A fraction becomes -1, which no sample can be, since select yields 0 to 255.
    i32 fromValue(u32, f64 value) const override {
        return value == std::floor(value) ? static_cast<i32>(value) : -1;
    }
    i32 fromFrame(u32, const u8* frame) const override { return select(*frame); }
    // For lines from 2 on, the masked levels 10100 in binary become 5.
    i32 select(u8 levels) const { return static_cast<i32>((levels & lines_.getMask()) >> lines_.first); }
    u32 getFrameSize() const override { return 1; }
    u64 countSamples() override {
        scene_.board.getLine(tLines::kPort, 0);  // brings the board to the present
        return samples_;
    }

    i32 getOverrunCode() const override { return kStatusDigitalInputOverrun; }
    // A FIFO of 1024 leaves 512 - 120 = 392 samples of slack. The subtraction is unsigned, so the
    // depth must be at least 240.
    bool keepsUp() const override { return scene_.keepsUp(rate_, depth_ / 2 - 2 * kLongestBurst); }
    u64 getMostUnderWay() const override {
        const f64 delay = isByDMA_ ? 1.5 * kMillisecond + scene_.getDelay() : scene_.getDelay();
        return static_cast<u64>(rate_ * delay / kSecond) + kLongestBurst +
               (mechanism_ == kInterrupts ? depth_ / 2 : 0);
    }
    // A stop empties the FIFO, and only DMA has kept it empty.
    u64 getMostDroppedByStop() const override { return isByDMA_ ? getHeldUp() : ~u32{0}; }
    u32 getDepth() const override { return depth_; }

    static constexpr f64 kAccessesForSample = 3;

    const tLineGroup lines_;
    const u32 depth_ = scene_.descriptor.cdioRecord->fifoSize;
    i32 condition_ = 0;  // 0: the default
    std::atomic<u64> samples_ = 0;
};

}  // namespace

std::unique_ptr<tUser> makeLineReader(tScene& scene, tRandom random, tLineGroup lines) {
    return std::make_unique<tLineReader>(scene, random, lines);
}

}  // namespace nStress
