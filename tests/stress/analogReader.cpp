#include <algorithm>
#include <cstring>
#include <limits>

#include "acquisition/boardLimits.h"
#include "kvhostp/iSync.h"
#include "kvvarorlp/boards/terminalNames.h"
#include "stress/tReader.h"
#include "stress/users.h"
#include "support/handMade/tAcquisition.h"

namespace nStress {
namespace {

class tAnalogReader final : public tReader {
  public:
    tAnalogReader(tScene& scene, tRandom random) : tReader("analog input", scene, random) {}
    ~tAnalogReader() override {
        for (u32 input = 0; input < limits_.channels; ++input)
            scene_.board.setInput(input, 0.0);
    }

  private:
    struct tChannel {
        u32 input;
        f64 limit, voltsPerCode;
    };

    // ---- Drawing

    void drawTask() override {
        constexpr u32 kMostSamples = 24'000, kMostEdges = 100;
        if (inputs_.empty() || random_.oneIn(2))
            drawChannels();
        drawLength(limits_.minimumScans, kMostSamples / getChannelCount(), limits_.maximumRate);
        setDividedRate(std::max(rate_, limits_.minimumRate));
        isOnDemand_ = random_.oneIn(8);
        referencePin_.reset();
        if (!isOnDemand_) {
            startPin_ = drawPin(kInputStartPFI, 6);
            pausePin_ = drawPin(kInputPausePFI, 6);
            if (length_ <= kMostEdges && rate_ < 100'000)
                clockPin_ = drawPin(kInputClockPFI, 4);
            // No task can ask for more than 10 MHz.
            if (random_.oneIn(30) && !clockPin_ && limits_.maximumRate < 10e6 && !scene_.isRealTime())
                setDividedRate(1.2 * limits_.maximumRate);
            scene_.round.clocks.push_back({"ai/SampleClock", rate_});
        }
        drawMechanism(getWarning() == 0);
        if (scene_.descriptor.aiRecord->isSinglePointCapable && getChannelCount() % 2 == 0 && !isOnDemand_ &&
            !scene_.isRealTime() && random_.oneIn(2)) {
            drawSinglePoints();
            mechanism_ = random_.choose({kDMA, kProgrammedIO});
            isByDMA_ = mechanism_ == kDMA;
            mishap_ = mishap_ == kNoMishap && random_.oneIn(3) ? kStop : mishap_;
        }
        isDMAUnbuffered_ = !isOnDemand_ && mechanism_ == kProgrammedIO && !isSinglePoint() &&
                           scene_.descriptor.aiRecord->allowsUnbufferedDMA && random_.oneIn(2);
        if (isDMAUnbuffered_) {
            mechanism_ = kDMA;
            isByDMA_ = true;
        }
        drawAnalogStart();
        if (!isOnDemand_ && startSlope_ == 0 && isFinite() && isBuffered() &&
            length_ >= 2 * limits_.minimumScans && !scene_.isRealTime())
            referencePin_ = drawPin(kInputReferencePFI, 4);
        isRecordAtEnd_ = referencePin_.has_value();
        preTrigger_ =
            referencePin_ ? random_.spreadCount(limits_.minimumScans, length_ - limits_.minimumScans) : 0;
        const bool mayStayOnBoard = referencePin_ && fifo_.inputWindow != nullptr;
        const bool hasLevel = scene_.descriptor.aiRecord->hasProgrammableThreshold;
        condition_ = !isByDMA_ || isSinglePoint() || random_.oneIn(2) ? kFIFONotEmpty
                     : mayStayOnBoard                                 ? kAfterAcquisition
                     : hasLevel                                       ? kFIFOHalfFull
                                                                      : kFIFONotEmpty;
        if (!isBuffered() && !isSinglePoint() && random_.oneIn(2))
            waitMode_ = kWaitBlocking;
        drawBuffer();
        // Only these boards say when their FIFO has been emptied.
        isFIFOStuck_ =
            (!scene_.isOlder() || scene_.descriptor.aiRecord->hasProgrammableThreshold) && random_.oneIn(60);
        addInterruptLoad(kAccessesForSample * getChannelCount(), getHalfLevel() / getChannelCount());
        scene_.round.holdsInputs = true;
        scene_.round.hasInputFault = mishap_ >= kBufferFault || isFIFOStuck_;
    }
    void rest() override {
        tReader::rest();
        scene_.round.holdsInputs = task_ != nullptr;
    }

    void drawChannels() {
        const auto& frontEnd = *scene_.descriptor.aiRecord->converter->frontEnd;
        const auto ranges = frontEnd.ranges->supportedRanges;
        inputs_.clear();
        channels_.clear();
        const u32 mask = random_.oneIn(4) ? 1u << random_.below(limits_.channels)
                                          : 1 + random_.below((1u << limits_.channels) - 1);
        for (u32 input = 0; input < limits_.channels; ++input) {
            if ((mask >> input & 1) == 0)
                continue;
            const f64 end = ranges[random_.below(ranges.size())]->maximum.toDouble();
            inputs_.push_back({input, std::min(end, frontEnd.limits.high),
                               std::ldexp(scene_.isOlder() ? end : 1.01 * end, 1 - bits_)});
            channels_.push_back(join("ai", input));
        }
    }

    // The first channel gives the trigger, and the last one counts the scans.
    void drawAnalogStart() {
        const bool isPossible = scene_.descriptor.aiRecord->analogTrigger != nullptr &&
                                getChannelCount() > 1 && !isOnDemand_ && !isSinglePoint() && !startPin_ &&
                                !scene_.isRealTime();
        startSlope_ = isPossible && random_.oneIn(4) ? random_.choose({1, -1}) : 0;
    }

    std::string describe() const override {
        scene_.journal.count("runs of analog input", "with an analog start", startSlope_ != 0);
        return join(describeTiming(), startSlope_ != 0 ? join(", analog start with slope ", startSlope_) : "",
                    referencePin_ ? join(", reference after ", preTrigger_) : "", ", condition ", condition_,
                    overwrites_ ? ", overwrites" : "");
    }

    void configure(tTask& task, tStatus2& status) override {
        for (u32 channel = 0; channel < getChannelCount(); ++channel) {
            task.setAttribute(kAIMinimum, -inputs_[channel].limit, widen(channels_[channel]), status);
            task.setAttribute(kAIMaximum, inputs_[channel].limit, widen(channels_[channel]), status);
        }
        nAcquisition::allowPauseTrigger(task);
        configureTiming(task, status);
        configureTriggers(task, status);
        if (startSlope_ != 0)
            task.setAttribute(kStartTriggerType, kAnalogEdge, status);
        setOrReset(task, kStartTriggerAnalogSource, startSlope_ != 0, widen(channels_[0]), status);
        setOrReset(task, kStartTriggerSlope, startSlope_ < 0, kFalling, status);
        configureBuffer(task, status);
        setOrReset(task, kReferenceTriggerType, isRecordAtEnd_, kDigitalEdge, status);
        setOrReset(task, kReferenceTriggerDigitalSource, isRecordAtEnd_,
                   nSylRLP100::nTerminal::kPFI[kInputReferencePFI], status);
        setOrReset(task, kReferenceTriggerDigitalEdge, isRecordAtEnd_ && !referencePin_->isHigh, kFalling,
                   status);
        setOrReset(task, kPreTriggerSamples, isRecordAtEnd_, preTrigger_, status);
        setOrReset(task, kAITransferMechanism, !isOnDemand_, mechanism_, status);
        setOrReset(task, kAITransferCondition, isByDMA_ && isBuffered(), condition_, status);
    }

    i32 getWarning() const override {
        return !isOnDemand_ && rate_ > limits_.maximumRate ? kWarningRateTooHigh : 0;
    }
    bool mayBeRefused() const override {
        return tReader::mayBeRefused() || scene_.round.needsInputsForTemperature;
    }

    // ---- The run

    void use() override {
        if (isFIFOStuck_)
            startWithStuckFIFO();
        if (isOnDemand_)
            readOnDemand();
        else if (isSinglePoint())
            readSinglePoints();
        else
            tReader::use();
    }

    void startWithStuckFIFO() {
        constexpr u32 kOlderFIFOStatus = 0x88, kNewerFIFOStatus = 0x44C;
        const u32 offset = scene_.isOlder() ? kOlderFIFOStatus : kNewerFIFOStatus;
        if (mishap_ == kAbort || scene_.accessTime < 1000 ||
            !succeeds("commit", [&](tStatus2& s) { task_->commit(s); }))
            return;
        scene_.journal.count("mishaps", "stuck FIFO");
        scene_.board.hold(offset, true);
        const i32 code = take("start with a stuck FIFO", [&](tStatus2& s) { task_->start(s); });
        scene_.board.hold(offset, false);
        expect("it", code, scene_.isOlder() ? kStatusHardwareTimeout : kStatusFIFONotEmptied);
    }

    // A read starts each of its scans, and the board makes records of two, or longer by a converter's lag.
    // Not even a read that may not wait gives a scan from before its call.
    void readOnDemand() {
        const u64 record = 1 + std::max(lag_, 1u);
        beginRun();
        connectInputs();
        u32 left = 0;  // scans of a read that ran out of time; the next one waits for them too
        for (u32 reads = mishap_ == kAbort ? 1 : random_.spreadCount(1, 8); reads > 0; --reads) {
            const u32 samples = random_.spreadCount(1, 12);
            const u32 timeout = random_.choose({0u, 1u, 1u, 10u, kWaitForever});
            const u64 records = (countScans() + record - 1) / record;
            codes_.clear();
            const i32 code = read(samples, timeout);
            compare(records * record, record);
            const bool isOutOfTime = code == kStatusTimeout && mayTakeLonger(samples + left, timeout);
            if (!(code == kStatusRunHasEnded && mayBeCancelled()) && !isOutOfTime &&
                !expect("the read", code))
                break;
            left = isOutOfTime;
            meetRival();
            sleepFor(duration_ / 8);
        }
        // An older board warns of any record that has not ended.
        const i32 code = take("stop", [&](tStatus2& s) { task_->stop(s); });
        if (!(code == kWarningStoppedEarly && scene_.isOlder() && mayBeCancelled()))
            expect("the stop", code);
    }

    // A read starts its scans one after the other, and begins one in any case. The others may come too late.
    bool mayTakeLonger(u32 scans, u32 timeout) const {
        constexpr f64 kLeastTime = 100 * kMillisecond;  // which the driver gives itself for its own scans
        const f64 time = timeout == 0 ? kLeastTime : f64{kMillisecond} * timeout;
        const f64 late = scans > 1 ? scans * scene_.getDelay() + static_cast<f64>(scene_.limits.holdUp) : 0;
        return timeout != kWaitForever && (!scene_.isPunctual() || late >= time);
    }

    void readSinglePoints() {
        beginRun();
        connectInputs();
        if (!start())
            return;
        mayRestart_ = mishap_ == kStop;
        expectMishap();
        meetRival();
        u64 next = 0;
        for (u32 turn = 0; turn < length_ && !mayHaveEnded(); ++turn) {
            if ((!random_.oneIn(3) && !awaitClock()) || !readNewest(next))
                break;
        }
        succeeds("stop", [&](tStatus2& s) { task_->stop(s); });
        awaitMishap();
        expect("the other stop", otherStopCode_);
    }

    // The scan is one from `next` on, and none older than the last that had begun when the read did.
    bool readNewest(u64& next) {
        const u64 tooOld = 1 + countLatePoints();
        const u64 newest = std::max(countSamples(), tooOld) - tooOld;
        codes_.clear();
        const i32 code = read(1, random_.oneIn(4) ? kWaitForever : getTimeoutOfPoint(false));
        if ((code == kStatusRunHasEnded && mayHaveEnded()) || mayRunOver(code) || !expect("the read", code))
            return false;
        const u64 first = isByDMA_ && scene_.hasStallBegun ? next : std::max(next, newest),
                  end = countSamples();
        for (next = first; next < end && countEqual(0, next) != getChannelCount();)
            ++next;
        countCompared(codes_.size());
        return check(next++ < end, "it is none of the scans from ", first, " up to ", end);
    }

    // Without DMA the FIFO runs over when the reader is away too long. With DMA its ring does, and the FIFO
    // only when DMA stands still.
    bool mayRunOver(i32 code) const {
        return isByDMA_ && code == kStatusFIFOOverflow
                   ? getHeldUp() >= getDepth() / 2
                   : code == (isByDMA_ ? kStatusOverwritten : kStatusFIFOOverflow) && mayBeAwayTooLong();
    }

    // A scan reaches memory sample by sample. One that takes longer than a period, or than the driver waits
    // for it, leaves the reader an older one.
    u64 countLatePoints() const {
        constexpr f64 kConversion = 4 * kMicrosecond, kLongestWait = kMillisecond;
        const f64 way = kConversion + getChannelCount() * scene_.limits.pointDelay +
                        std::max(2.0 * scene_.limits.outage, scene_.getDMADelay(rate_ * getFrameSize()));
        const f64 periods = way * rate_ / kSecond;
        return !isByDMA_ || (periods < 1 && way < kLongestWait) ? 0 : 1 + static_cast<u64>(periods);
    }

    void connectInputs() {
        scans_ = 0;
        for (u32 channel = startSlope_ != 0 ? 1 : 0; channel < getChannelCount(); ++channel) {
            scene_.board.setInput(inputs_[channel].input,
                                  [this, channel, isLast = channel + 1 == getChannelCount(), salt = salt_,
                                   voltsPerCode = inputs_[channel].voltsPerCode](u64 time) {
                                      if (isLast)
                                          noteScan(time);
                                      return voltsPerCode * getCode(salt, channel, time);
                                  });
        }
    }
    void noteScan(u64 time) {
        if (scans_ < kMostScans)
            times_[scans_] = time;
        ++scans_;
    }

    void connect(tSurroundings& surroundings) override {
        connectInputs();
        wirePins(surroundings, [this] { return scans_.load(); });
        if (startSlope_ != 0)
            wireAnalogStart(surroundings);
        references_.clear();
        if (!referencePin_)
            return;
        // Time stands still meanwhile, so the number of scans is exact.
        wire(surroundings, *referencePin_, duration_ / 4, false, [this](bool isActive) {
            scene_.board.setLine(tLines::kPFI, kInputReferencePFI, referencePin_->isHigh == isActive);
            if (isActive)
                references_.push_back(scans_);
        });
    }

    // The input crosses 0 V the wrong way, and later the right way, again and again. For those times it goes
    // back while time stands still, so no scan sees that.
    void wireAnalogStart(tSurroundings& surroundings) {
        const auto set = [this](i32 code) {
            scene_.board.setInput(inputs_[0].input, inputs_[0].voltsPerCode * code);
            countSamples();  // lets the comparator see it
        };
        set(getStartCode());
        surroundings.add(duration_ * random_.spread(0.01, 1), [=, this, turn = 0]() mutable {
            set(-getStartCode());
            check(++turn > 2 || scans_ == 0, "samples before the start trigger");
            if (turn > 1)
                set(getStartCode());
            return duration_ / 4;
        });
    }

    void force(tMishap mishap) override {
        scene_.board.force(mishap == kBufferFault ? nSimulation::tFault::kAIOverflow
                                                  : nSimulation::tFault::kAIOverrun);
        noteFault();
    }

    // ---- Samples

    // No two moments look alike, nor do two channels.
    i32 getCode(u64 salt, u32 channel, u64 time) const {
        return static_cast<i32>(static_cast<i64>(scramble(salt + time * limits_.channels + channel)) >>
                                (64 - bits_));
    }
    i32 getExpected(u32 channel, u64 scan) const override {
        return scan >= std::min(scans_.load(), kMostScans) ? kNoScan
               : channel == 0 && startSlope_ != 0          ? getStartCode()
                                                           : getCode(salt_, channel, times_[scan]);
    }
    i32 getStartCode() const { return startSlope_ * (1 << bits_) / 8; }
    // The EEPROM keeps the volts of a code in single precision.
    i32 fromValue(u32 channel, f64 volts) const override {
        const f64 codes = volts / inputs_[channel].voltsPerCode, code = std::round(codes);
        const bool isCode = std::abs(codes - code) <= std::abs(code) * std::numeric_limits<f32>::epsilon();
        return isCode ? static_cast<i32>(code) : kNoCode;
    }
    i32 fromFrame(u32 channel, const u8* frame) const override {
        i16 sample = 0;
        std::memcpy(&sample, frame + channel * sizeof sample, sizeof sample);
        const i32 step = fifo_.isLeftJustified ? 1 << (16 - bits_) : 1;
        return sample % step == 0 ? sample / step : kNoCode;
    }
    u32 getFrameSize() const override { return getChannelCount() * sizeof(i16); }

    u64 countScans() {
        scene_.board.getLine(tLines::kPFI, 0);  // brings the board to the present
        return scans_;
    }
    u64 countSamples() override { return std::max<u64>(countScans(), lag_) - lag_; }

    // A record lies around the first edge that came after enough scans.
    u64 findFirst() override {
        if (!referencePin_)
            return 0;
        const auto edge = std::ranges::find_if(references_, [&](u64 scans) { return scans >= preTrigger_; });
        return check(edge != references_.end(), "a record without its trigger") ? *edge - preTrigger_ : 0;
    }
    // The scans that were read lie a period apart.
    void checkClock(u64 first) override {
        const u64 period = std::llround(kSecond / rate_);
        for (u64 scan = first + 1, end = first + getDelivered(); isEven() && scan < end; ++scan) {
            const u64 interval = times_[scan] - times_[scan - 1];
            if (!check(interval == period, "scan ", scan, " comes after ", interval, " ns"))
                return;
        }
    }
    i32 getNoise() const override { return static_cast<i32>(scene_.limits.noise); }

    // ---- Losses

    bool mayLose(i32 code) const override {
        return tReader::mayLose(code) || (code == kStatusConverterOverrun && getWarning() != 0);
    }
    i32 getOverrunCode() const override { return kStatusConverterOverrun; }
    bool countsItsRecord() const override { return true; }
    bool staysOnBoard() const override { return condition_ == kAfterAcquisition; }
    // A buffer smaller than half the FIFO gets its samples as they come. Then each word of a small FIFO takes
    // some looks of its own.
    bool keepsUp() const override {
        constexpr f64 kAccessesForWord = 8, kSamplesOfWord = 2;
        const f64 rate = rate_ * getChannelCount();
        const bool isWordByWord = fifo_.inputWindow == nullptr && bufferSize_ != 0 &&
                                  bufferSize_ * getChannelCount() < getHalfLevel();
        const f64 load = rate / kSamplesOfWord * kAccessesForWord * scene_.getMeanAccessTime() / kSecond;
        return scene_.keepsUp(rate, getHalfLevel()) && !(isWordByWord && load > 1);
    }
    // What the board has converted is there soon. DMA brings it each millisecond, and the look that confirms
    // it may be half a one older; interrupts bring half a FIFO. An FPGA passes samples on when it has a block
    // of them.
    u64 getMostUnderWay() const override {
        const u32 block =
            fifo_.inputWindow != nullptr ? fifo_.inputWindow->blockSizeInBytes / fifo_.sampleSizeInBytes : 0;
        const f64 delay = scene_.getDelay() + (isByDMA_ ? 1.5 * kMillisecond - scene_.round.latency : 0);
        return static_cast<u64>(rate_ * delay / kSecond) +
               (block + (!isBuffered() || (isByDMA_ && condition_ != kFIFOHalfFull) ? 0 : getHalfLevel())) /
                   getChannelCount() +
               3;
    }
    u32 getDepth() const override { return fifo_.sizeInBytes / fifo_.sampleSizeInBytes / getChannelCount(); }
    u32 getHalfLevel() const {  // samples
        return (fifo_.inputWindow != nullptr ? fifo_.inputWindow->halfLevelInBytes : fifo_.sizeInBytes / 2) /
               fifo_.sampleSizeInBytes;
    }
    u32 getChannelCount() const { return static_cast<u32>(inputs_.size()); }

    static constexpr f64 kAccessesForSample = 1;
    static constexpr i32 kNoCode = 1 << 16, kNoScan = 1 << 17;

    const nAcquisition::tLimits limits_ = nAcquisition::getLimits(scene_.descriptor);
    const nSylRLP100::tAIFIFORecord& fifo_ = *scene_.descriptor.aiRecord->fifo;
    const i32 bits_ = scene_.descriptor.aiRecord->converter->parameters->resolution;
    const u32 lag_ =
        scene_.descriptor.aiRecord->converter->parameters->scanCountOffset;  // scans in the converters

    std::vector<tChannel> inputs_;
    std::optional<tPin> referencePin_;
    u32 preTrigger_ = 0;
    i32 startSlope_ = 0;             // of an analog start trigger: 1 or -1
    i32 condition_ = kFIFONotEmpty;  // of DMA
    bool isFIFOStuck_ = false;

    static constexpr u64 kMostScans = 1 << 24;                 // only those that come take memory
    std::atomic<u64> scans_ = 0;                               // that have begun
    const std::unique_ptr<u64[]> times_{new u64[kMostScans]};  // of these scans
    std::vector<u64> references_;                              // their number at each edge
};

}  // namespace

std::unique_ptr<tUser> makeAnalogReader(tScene& scene, tRandom random) {
    return std::make_unique<tAnalogReader>(scene, random);
}

}  // namespace nStress
