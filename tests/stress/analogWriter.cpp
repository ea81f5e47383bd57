/*
 * Draws random analog output tasks, runs them on a simulated board and compares what its outputs
 * show with the codes that were written. A drawn task runs in one of three ways: written on
 * demand, clocked one sample at a time, or buffered by the base class. Expected codes are not
 * stored, since getCode computes them again from salt_, channel and sample number. takeFromPins
 * moves the board's updates into codes_, one code per output in the order of outputs_, and the
 * checks rely on that layout.
 */
#include <algorithm>

#include "stress/tWriter.h"
#include "stress/users.h"

namespace nStress {
namespace {

class tAnalogWriter final : public tWriter {
  public:
    tAnalogWriter(tScene& scene, tRandom random) : tWriter("analog output", scene, random) {}

  private:
    void drawTask() override {
        constexpr u32 kMostSamples = 30'000, kMostEdges = 100;
        const f64 timebase = scene_.descriptor.timingRecord->rate;
        // The outputs of the last draw stay half of the time. The first draw finds none and must
        // choose, so the divisions by channels below never meet zero.
        if (outputs_.empty() || random_.oneIn(2))
            drawChannels();
        const u32 channels = static_cast<u32>(outputs_.size());
        // An older board's FIFO is shorter.
        drawLength(2, (scene_.isOlder() ? kMostSamples / 3 : kMostSamples) / channels,
                   timebase / (record_.updateDivisor * channels));
        // Kept for takeFromPins, which derives the expected time between updates from it.
        divisor_ = setDividedRate(rate_);
        isOnDemand_ = random_.oneIn(6);
        if (!isOnDemand_) {
            // The conditions are tried in order, so a pause pin is drawn only without a start pin,
            // and a clock pin only without either, for a short and slow task.
            if (!(startPin_ = drawPin(kOutputPFI, 6)) && !(pausePin_ = drawPin(kOutputPFI, 6)) &&
                length_ <= kMostEdges && rate_ < 100'000)
                clockPin_ = drawPin(kOutputPFI, 4);
            scene_.round.clocks.push_back({"ao/SampleClock", rate_});
        }
        drawMechanism(false);
        // The R754's tasks refuse that mode.
        if ((scene_.isOlder() || scene_.isIsolated()) && !isOnDemand_ && !scene_.isRealTime() &&
            random_.oneIn(4)) {
            divisor_ = drawSinglePoints();
            mechanism_ = kProgrammedIO;
            isByDMA_ = false;
        }
        avoidOverrunOnOlderBoard();
        drawSource(record_.transferGranularity, true);
        // isServedSingly reads source_ and bufferSize_, so the source has to be settled before the
        // load is reckoned.
        if (isServedSingly())
            addInterruptLoad(kAccessesForInterrupt + channels, 2);
        else
            addInterruptLoad(channels, getDepth());
    }

    // In any order.
    void drawChannels() {
        const u32 first = random_.below(record_.channelCount);
        outputs_.clear();
        channels_.clear();
        // Neighbouring numbers modulo the channel count, counted down, so none comes twice. With
        // four channels, first = 3 and three to draw, more runs 2, 1, 0 and gives ao1, ao0, ao3.
        // outputs_ and channels_ stay parallel, index by index.
        for (u32 more = 1 + random_.below(record_.channelCount); more-- > 0;)
            channels_.push_back(join("ao", outputs_.emplace_back((first + more) % record_.channelCount)));
    }

    std::string describe() const override { return describeSource(); }

    void configure(tTask& task, tStatus2& status) override {
        task.setAttribute(kAOMinimum, -10, status);
        task.setAttribute(kAOMaximum, 10, status);
        configureTiming(task, status);
        configureTriggers(task, status);
        configureBuffer(task, status);
        setOrReset(task, kAOTransferMechanism, !isOnDemand_, mechanism_, status);
        setOrReset(task, kAOOnlyOnboardMemory, source_ == kBoardMemory, 1, status);
        if (record_.outputWindow != nullptr)  // or the start has 64 MB to fill
            setOrReset(task, kOutputOnboardBufferSize, hasBuffer(), getDepth(), status);
    }

    // ---- The run

    void use() override {
        if (!isSinglePoint())
            return isOnDemand_ ? writeOnDemand() : tWriter::use();
        writeSinglePoints();
        awaitMishap();
        scene_.board.takeUpdates();  // are not the next run's
    }

    // A write may carry up to three samples, but only its last one stays on the outputs, so that
    // is the one compared.
    void writeOnDemand() {
        salt_ = random_.next();
        written_ = 0;
        for (u32 writes = random_.spreadCount(1, 8); writes > 0; --writes) {
            if (!expect("the write", write(random_.spreadCount(1, 3), 60'000)))
                return;
            meetRival();
            sleepFor(duration_ / 8);
            for (u32 channel = 0; channel < outputs_.size(); ++channel) {
                // Rounding back to a whole code absorbs the small errors of the conversion to
                // volts and allows an exact comparison.
                const i64 code = std::llround(scene_.board.getOutput(outputs_[channel]) * codesPerVolt_);
                check(code == getCode(channel, written_ - 1) || scene_.isUpset, channels_[channel], " shows ",
                      code);
            }
            countCompared(outputs_.size());
        }
    }

    // The first value is there before the start.
    void writeSinglePoints() {
        // A new salt changes the expected codes, so a value left over from an earlier run is
        // unlikely to pass for a new one.
        salt_ = random_.next();
        written_ = 0;
        if (!expect("the first write", write(1, 0)))
            return;
        // Collects what the outputs did before the start and then drops it, in this order because
        // takeFromPins appends to codes_. From here codes_ starts with the first clocked update.
        takeFromPins();
        codes_.clear();
        if (!start())
            return;
        meetRival();
        // Before the write only the newest sample may appear. A clock can fall just before or just
        // after the write, so the look that follows it accepts the sample before as well.
        while (awaitClock() && showsNewest(1) && written_ < length_ && !mayBeCancelled()) {
            if (!expect("the write", write(1, 0)) || !showsNewest(2))
                break;
        }
        // Two periods leave time for at least one more clock. getShown is read before showsNewest
        // collects, so the count must grow, and with the last value only.
        sleepFor(2 * kSecond / rate_);
        const u64 shown = getShown();
        check((showsNewest(1) && getShown() > shown) || mayBeCancelled(), "the last value does not come out");
        succeeds("stop", [&](tStatus2& s) { task_->stop(s); });
    }

    // Whether each clock since the last look has put out one of the last values that he wrote: of two, if he
    // was writing meanwhile. An abort ends what can be known.
    bool showsNewest(u32 values) {
        // Remembered before collecting, so that only codes that are new since the last look are
        // compared.
        std::size_t index = codes_.size();
        if (mayBeCancelled())
            return false;
        takeFromPins();
        countCompared(codes_.size() - index);
        for (; index < codes_.size(); ++index) {
            // With three outputs, index 7 is update 7 / 3 = 2 on the output at position 7 % 3 = 1.
            const u32 channel = index % outputs_.size();
            if (codes_[index] != getCode(channel, written_ - 1) &&
                codes_[index] != getCode(channel, written_ - values))
                return check(false, "update ", index / outputs_.size(), " is not sample ", written_ - 1);
        }
        return true;
    }

    void connect(tSurroundings& surroundings) override {
        wirePins(surroundings, [this] {
            takeFromPins();
            return getShown();
        });
    }

    void force(tMishap mishap) override {
        scene_.board.force(mishap == kBufferFault ? nSimulation::tFault::kAOUnderflow
                                                  : nSimulation::tFault::kAOFurtherError);
    }

    // All outputs change at once, and a period after the last time.
    void takeFromPins() override {
        constexpr u64 kTick = 50;
        const std::vector<nSimulation::tUpdate> updates = scene_.board.takeUpdates();
        const std::size_t channels = outputs_.size();
        // The loop below advances by whole groups, and an incomplete one would carry the iterator
        // past the end.
        if (!check(updates.size() % channels == 0, "an update of some outputs only"))
            return;
        for (auto update = updates.begin(); update != updates.end(); update += channels) {
            const u64 time = update->time;
            // The first update has no predecessor to measure from. After that the distance must be
            // exact: a divisor of 200 means 10,000 ns.
            if (isEven() && !codes_.empty() && time != lastUpdate_ + kTick * divisor_)
                check(false, "update ", getShown(), " comes after ", time - lastUpdate_, " ns");
            lastUpdate_ = time;
            for (const u32 output : outputs_) {
                // The order of channels within a group does not matter. An output that is missing,
                // or that changed at another time, gets kNoCode and fails the later comparison.
                const auto own = std::find_if(update, update + channels, [&](const auto& each) {
                    return each.channel == output && each.time == time;
                });
                codes_.push_back(own != update + channels ? own->code : kNoCode);
            }
        }
    }

    // ---- Samples

    // Neighbours differ, so that a sample that is shown twice cannot pass for the next.
    i32 getCode(u32 channel, u64 sample) const override {
        // Even samples get even codes and odd samples odd ones. With 16 bits over 20 V, most is
        // 16,383 and the codes run from -32,766 to 32,765, which stays within the converter's
        // range. The scrambled number differs per channel because the channel index is below
        // channelCount.
        const i32 most = static_cast<i32>(10 * codesPerVolt_) / 2 - 1;
        const u32 number = static_cast<u32>(scramble(salt_ + sample * record_.channelCount + channel) >> 32);
        return 2 * (static_cast<i32>(number % (2 * most)) - most) + static_cast<i32>(sample % 2);
    }
    f64 toValue(i32 code) const override { return code / codesPerVolt_; }

    // Samples per output, as all outputs share the memory: a ring of 4,096 gives two outputs 2,048
    // each.
    u32 getDepth() const override {
        constexpr u32 kRing = 4096;
        return (record_.outputWindow != nullptr ? kRing : record_.fifoSize) /
               static_cast<u32>(outputs_.size());
    }
    // With a depth of 2,048 the reserve is 1,023, but a fed buffer of 1,024 samples or fewer is
    // served singly and has a reserve of 1.
    u32 getReserve() const override { return isServedSingly() ? 1 : getDepth() / 2 - 1; }
    // A buffer that is not repeated must be able to answer a request, so a small one is asked for single
    // updates.
    bool isServedSingly() const { return source_ == kFeeding && bufferSize_ <= getDepth() / 2; }
    i32 getOverrunCode() const override { return kStatusDACOverrun; }
    bool isAnalog() const override { return true; }

    static constexpr f64 kAccessesForInterrupt = 20;
    // One above the largest 16-bit number, so no code of such a converter equals it.
    static constexpr i32 kNoCode = 1 << 16;

    const nSylRLP100::tAOCapabilityRecord& record_ = *scene_.descriptor.aoRecord;
    // Reads record_, which must therefore stay declared before it. At 16 bits this is 3,276.8
    // codes per volt on an older board and about 3,244.4 on the others.
    const f64 codesPerVolt_ = (1 << record_.resolution) / (scene_.isOlder() ? 20.0 : 20.2);
    std::vector<u32> outputs_;
    u32 divisor_ = 0;
    u64 lastUpdate_ = 0;
};

}  // namespace

std::unique_ptr<tUser> makeAnalogWriter(tScene& scene, tRandom random) {
    return std::make_unique<tAnalogWriter>(scene, random);
}

}  // namespace nStress
