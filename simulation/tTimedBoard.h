#pragma once

#include <algorithm>
#include <bit>
#include <vector>

#include "kvhostp/threading/tClock.h"
#include "simulation/blocks/analog/tAnalogTrigger.h"
#include "simulation/blocks/analog/tScanList.h"
#include "simulation/blocks/digital/tChassisLink.h"
#include "simulation/blocks/digital/tCorrelatedIO.h"
#include "simulation/blocks/digital/tPort.h"
#include "simulation/blocks/tClocks.h"
#include "simulation/blocks/tDMAChannelBlock.h"
#include "simulation/blocks/tDMAPace.h"
#include "simulation/blocks/tOwnClock.h"
#include "simulation/blocks/tRouting.h"
#include "simulation/blocks/tTimingCore.h"
#include "simulation/registerKeys.h"
#include "simulation/tBoard.h"

namespace nSimulation {

// A board of either generation: its blocks, and how time passes for them. `Parts` names the blocks that
// differ; the generation's own class decodes the accesses.
template <class Parts>
class tTimedBoard : public tBoard {
  public:
    std::vector<tUpdate> takeUpdates() override;
    void clock(tClock clock, u32 ticks) override;
    std::vector<u8> takeDigitalOutput() override;
    u64 takeDigitalOutputGaps() override;
    void setDigitalInput(std::function<u8(u8 levels)> sample) override;
    void force(tFault fault) override;
    void stallDMA(u64 duration) override;
    void setChassisStatus(u8 status) override;
    void setReferenceClock(bool present) override;

  protected:
    static constexpr u32 kBoardSpace = nKvHostSim::busSpace(0, 0), kChipSpace = nKvHostSim::busSpace(1, 2),
                         kWindowSpace = nKvHostSim::busSpace(1, 3);

    tTimedBoard(const tModelRecord& model, u32 dmaChannels)
        : tBoard(model),
          inputFIFO_(model, time_),
          scanList_(model, analog_, inputFIFO_),
          outputs_(model, analog_),
          timing_(model, signals_, scanList_, outputs_),
          trigger_(model, analog_, signals_),
          routing_(model, signals_),
          port_(model, signals_),
          correlatedIO_(model, signals_, port_),
          clocks_(signals_),
          blocks_(dmaChannels, tDMAChannelBlock(getPhysicalMemory)) {}

    virtual void onPresent() {}                     // all that was due has happened
    virtual u64 getSamplesToInterrupt() const = 0;  // of the analog input, still to come; 0: none will
    virtual u64 getNextOwnInterrupt() const { return tPlatformClock::kNever; }

    void followStore();                       // what a store sets going in other blocks than its own
    tDMAChannelBlock* findBlock(u32 offset);  // in the DMA chip's space
    static u32 keyInBlock(u32 offset, u32 width) { return registerKey(offset % kBlockSize, width); }
    bool isBlockLineUp() const { return std::ranges::any_of(blocks_, &tDMAChannelBlock::isLineUp); }

    typename Parts::tInputFIFO inputFIFO_;
    tScanList<typename Parts::tInputFIFO> scanList_;
    typename Parts::tAnalogOutputs outputs_;
    tTimingCore timing_;
    tAnalogTrigger trigger_;
    tRouting routing_;
    tPort port_;
    typename Parts::tDigitalIO correlatedIO_;
    tClocks clocks_;
    tChassisLink chassisLink_{.isBusy = tSettlingBit(time_)};
    std::optional<u32> inputChannel_;  // the DMA channel of the AI FIFO
    std::optional<u32> counterChannels_[2];

  private:
    static constexpr u64 kSlice = 1'000'000;      // DMA has its turn at least this often
    static constexpr u64 kPatience = 50'000'000;  // for a board that catches up with the real clock
    static constexpr u32 kFirstBlock = 0x500, kBlockSize = 0x100;

    u64 advance(u64 time) override;
    void onSource(u32 code, tEvent event) override;
    void onLine(u32 line, tEvent event) override { port_.onLine(line, event); }

    void refreshTrigger();
    u64 getNext() const;
    void runNext();
    void runUntil(u64 end);
    bool isTooSlow(u64 time) const;
    void endStall();
    void runBursts();
    u32 give(u32 channel, const void* data, u32 bytes);
    u32 take(u32 channel, void* data, u32 bytes);
    void transfer();
    void transferInput();
    void transferPoints();
    u64 getNextCall() const;
    bool isAwaitingLines() const;
    u64 getNextTransfer() const;
    bool isStalled() const { return stallEnd_ != tPlatformClock::kNever; }
    // Select codes lead to more channels than the board has.
    bool isRingRunning() const {
        return inputChannel_ && *inputChannel_ < blocks_.size() && blocks_[*inputChannel_].isRunning();
    }

    std::vector<tDMAChannelBlock> blocks_;
    tDMAPace pace_{time_};
    u64 transferredAt_ = 0;    // analog input
    bool isCutShort_ = false;  // its last transfer, by the pace of the bus
    u64 stallEnd_ = tPlatformClock::kNever;
    u64 promise_ = 0;  // the last answer of `advance`, on the board's clock
    tOwnClock ownClock_{chance_};
};

template <class Parts>
void tTimedBoard<Parts>::followStore() {
    timing_.getAO().updateRequest();
    clocks_.follow(now_);
    trigger_.setWatched(
        timing_.isWatching(signals_.getComparisonSource()) || signals_.isFollowed(kComparison), now_);
    signals_.settle();
}

template <class Parts>
tDMAChannelBlock* tTimedBoard<Parts>::findBlock(u32 offset) {
    const u32 number = (offset - kFirstBlock) / kBlockSize;
    return number < blocks_.size() ? &blocks_[number] : nullptr;
}

// --- Time

// Everybody else waits while the board catches up. On the real clock, a board that is too slow would have
// more to catch up at each call than at the last. So its own clock leaves out the time that it cannot follow.
template <class Parts>
u64 tTimedBoard<Parts>::advance(u64 time) {
    refreshTrigger();  // what has changed at the last call counts from then on
    u64 now = ownClock_.read(time);
    for (u64 next = getNext(); next <= now; next = getNext()) {
        runUntil(std::min(now, next + kSlice));
        transfer();
        if (isTooSlow(time)) {
            now = now_;
            ownClock_.set(now);
        }
    }
    now_ = std::max(now_, now);
    refreshTrigger();
    transfer();
    onPresent();
    // An early call costs less than a bus that is told of a new time after every word that is read.
    const u64 next = getNextCall();
    promise_ = promise_ > now_ ? std::min(promise_, next) : next;
    return ownClock_.toPlatformTime(promise_);
}

template <class Parts>
void tTimedBoard<Parts>::refreshTrigger() {
    if (!trigger_.isStale(now_))
        return;
    trigger_.compare(now_);
    signals_.settle();
}

template <class Parts>
bool tTimedBoard<Parts>::isTooSlow(u64 time) const {
    return !nKvHostSim::tClock::isVirtualNow() && tPlatformClock::now() > time + kPatience;
}

template <class Parts>
u64 tTimedBoard<Parts>::getNext() const {
    return std::min({timing_.getNext(), trigger_.getNext(), correlatedIO_.getNext(), clocks_.getNext(),
                     signals_.getNext(), stallEnd_, pace_.getNext()});
}

// Lets everything happen up to `end`, or until half a FIFO has come or gone.
template <class Parts>
void tTimedBoard<Parts>::runUntil(u64 end) {
    const u32 highest = inputFIFO_.getCount() + inputFIFO_.getDepth() / 2,
              lowest = outputs_.getSampleCount() / 2;
    const u32 highestDigital = correlatedIO_.getInputCount() + model_.digitalFIFOSamples / 2,
              lowestDigital = correlatedIO_.getOutputCount() / 2;
    for (u64 next = getNext(); next <= end; next = getNext()) {
        now_ = next;
        runNext();
        signals_.settle();
        if (isRingRunning() && !isStalled())
            transferInput();
        if (!pace_.isExact(&tImperfections::burstPause))
            transfer();
        if (inputFIFO_.getCount() >= highest || outputs_.getSampleCount() < lowest ||
            correlatedIO_.getInputCount() > highestDigital || correlatedIO_.getOutputCount() < lowestDigital)
            return;
    }
}

template <class Parts>
void tTimedBoard<Parts>::runNext() {
    if (timing_.getNext() <= now_)
        timing_.run(now_);
    else if (trigger_.getNext() <= now_)
        trigger_.compare(now_);
    else if (clocks_.getNext() <= now_)
        clocks_.run(now_);
    else if (signals_.getNext() <= now_)
        signals_.run(now_);
    else if (correlatedIO_.getNext() <= now_)
        correlatedIO_.run(now_);
    else if (stallEnd_ <= now_)
        endStall();
    else
        runBursts();
}

template <class Parts>
void tTimedBoard<Parts>::endStall() {
    stallEnd_ = tPlatformClock::kNever;
    transfer();
}

template <class Parts>
void tTimedBoard<Parts>::runBursts() {
    pace_.run();
    transfer();
}

template <class Parts>
u32 tTimedBoard<Parts>::give(u32 channel, const void* data, u32 bytes) {
    return pace_.move(channel, bytes, &tImperfections::burstPause,
                      [&](u32 burst) { return giveToChannel(channel, data, burst); });
}

template <class Parts>
u32 tTimedBoard<Parts>::take(u32 channel, void* data, u32 bytes) {
    return pace_.move(channel, bytes, &tImperfections::burstPause,
                      [&](u32 burst) { return takeFromChannel(channel, data, burst); });
}

template <class Parts>
void tTimedBoard<Parts>::transfer() {
    if (isStalled())
        return;
    transferInput();
    const auto giveTo = [this](std::optional<u32> channel) {
        return [this, channel](const void* data, u32 bytes) { return give(*channel, data, bytes); };
    };
    const auto takeFrom = [this](std::optional<u32> channel) {
        return [this, channel](void* data, u32 bytes) { return take(*channel, data, bytes); };
    };
    if (const auto channel = outputs_.getDMAChannel()) {
        outputs_.fill(takeFrom(channel));
        timing_.getAO().updateRequest();
    }
    if (const auto channel = correlatedIO_.getInputChannel())
        correlatedIO_.drainInput(giveTo(channel));
    if (const auto channel = correlatedIO_.getOutputChannel())
        correlatedIO_.fillOutput(takeFrom(channel));
    for (u32 counter = 0; counter < std::size(counterChannels_); ++counter) {
        if (counterChannels_[counter])
            timing_.getCounter(counter).getStored().drain(giveTo(counterChannels_[counter]));
    }
}

// Once the FIFO has held its DMA level, everything in it goes, however long that takes.
template <class Parts>
void tTimedBoard<Parts>::transferInput() {
    if (inputFIFO_.getSamplesToTransfer() != 0 && !isCutShort_)
        return;
    if (isRingRunning()) {
        transferPoints();
        isCutShort_ = !inputFIFO_.isEmpty() && !pace_.isExact(&tImperfections::pointDelay);
    } else if (inputChannel_ && inputFIFO_.isDMAOn()) {
        transferredAt_ = now_;
        inputFIFO_.transfer(
            [this](const void* data, u32 bytes) { return give(*inputChannel_, data, bytes); });
        isCutShort_ = !inputFIFO_.isEmpty() && !pace_.isExact(&tImperfections::burstPause);
    }
}

template <class Parts>
void tTimedBoard<Parts>::transferPoints() {
    const auto put = [this](u32 bytes) {
        return blocks_[*inputChannel_].put(inputFIFO_.getFirstSample()) ? bytes : 0;
    };
    while (!inputFIFO_.isEmpty()) {
        const bool isBehind = inputFIFO_.getCount() > model_.inputs;  // then the bus catches up
        const auto pause = isBehind ? nullptr : &tImperfections::pointDelay;
        if (pace_.move(*inputChannel_, sizeof(u16), pause, put) == 0)
            return;
        inputFIFO_.dropFirstSample();
    }
}

template <class Parts>
u64 tTimedBoard<Parts>::getNextCall() const {
    const tAITiming& ai = timing_.getAI();
    u64 next =
        std::min({timing_.getNextReport(), trigger_.getNext(), signals_.getNext(), getNextOwnInterrupt()});
    if (const u64 samples = getSamplesToInterrupt())
        next = std::min(next, ai.getTimeOfSamples(samples));
    if (isRingRunning())
        next = std::min(next, ai.getTimeOfSamples(1));
    if (correlatedIO_.isAwaited() || isAwaitingLines())
        next = std::min(next, getNext());
    return std::min({next, getNextTransfer(), pace_.getNext()});
}

// Whether an enabled interrupt may come of what one block puts on a line and another one follows.
template <class Parts>
bool tTimedBoard<Parts>::isAwaitingLines() const {
    u32 sources = signals_.getMovingSources();
    if (port_.isAwaited() && (sources != 0 || correlatedIO_.isPuttingOut()))
        return true;
    for (; sources != 0; sources &= sources - 1) {
        const u32 source = static_cast<u32>(std::countr_zero(sources));
        if (timing_.isAwaiting(source) ||
            (timing_.getAI().isWatching(source) && (getSamplesToInterrupt() != 0 || isRingRunning())))
            return true;
    }
    return false;
}

// DMA moves what has come once in a millisecond at most: a call for every scan would cost more than the scan.
template <class Parts>
u64 tTimedBoard<Parts>::getNextTransfer() const {
    if (isStalled())
        return stallEnd_;
    u64 next = tPlatformClock::kNever;
    if (inputChannel_ && inputFIFO_.isDMAOn() && !isRingRunning()) {
        const u64 samples = inputFIFO_.getSamplesToTransfer();
        const u64 isDue = samples == 0 ? now_ : timing_.getAI().getTimeOfSamples(samples);
        next = std::max(isDue, transferredAt_ + kSlice);
    }
    // On the real clock the board is called in any case, so that it never has much to catch up.
    const bool isOtherOn = !nKvHostSim::tClock::isVirtualNow() ||
                           (inputChannel_ && signals_.getMovingSources() != 0) || outputs_.getDMAChannel() ||
                           correlatedIO_.getInputChannel() || correlatedIO_.getOutputChannel() ||
                           counterChannels_[0] || counterChannels_[1];
    if (isOtherOn && getNext() != tPlatformClock::kNever)
        next = std::min(next, (now_ / kSlice + 1) * kSlice);
    return next;
}

template <class Parts>
void tTimedBoard<Parts>::onSource(u32 code, tEvent event) {
    timing_.onSource(code, event, now_);
    correlatedIO_.onSource(code, event);
}

// --- Hooks

template <class Parts>
std::vector<tUpdate> tTimedBoard<Parts>::takeUpdates() {
    auto looking = look();
    return outputs_.takeUpdates();
}

template <class Parts>
std::vector<u8> tTimedBoard<Parts>::takeDigitalOutput() {
    auto looking = look();
    return correlatedIO_.takeOutput();
}

template <class Parts>
u64 tTimedBoard<Parts>::takeDigitalOutputGaps() {
    auto looking = look();
    return correlatedIO_.takeGaps();
}

template <class Parts>
void tTimedBoard<Parts>::setDigitalInput(std::function<u8(u8 levels)> sample) {
    auto changing = change();
    correlatedIO_.setInput(std::move(sample));
}

template <class Parts>
void tTimedBoard<Parts>::clock(tClock clock, u32 ticks) {
    auto changing = change();
    for (u32 i = 0; i < ticks; ++i) {
        switch (clock) {
            case tClock::kAI: timing_.getAI().clockByHand(now_); break;
            case tClock::kAO: timing_.getAO().clockByHand(now_); break;
            case tClock::kDI: correlatedIO_.sampleByHand(); break;
            case tClock::kDO: correlatedIO_.putOutByHand(); break;
        }
        signals_.settle();
        transfer();
    }
}

template <class Parts>
void tTimedBoard<Parts>::force(tFault fault) {
    auto changing = change();
    switch (fault) {
        case tFault::kAIOverflow: inputFIFO_.forceOverflow(); break;
        case tFault::kAIOverrun: timing_.getGroupA().set(kAIOverrunEvent); break;
        case tFault::kAOUnderflow: timing_.getGroupB().set(kAOUnderflowEvent); break;
        case tFault::kAOFurtherError: correlatedIO_.force(kAOFurtherError0); break;
        case tFault::kDIOverflow: correlatedIO_.force(kDIOverflowEvent); break;
        case tFault::kDIOverrun: correlatedIO_.force(kDIOverrunEvent); break;
        case tFault::kDOUnderflow: correlatedIO_.force(kDOUnderflowEvent); break;
        case tFault::kDOOverrun: correlatedIO_.force(kDOOverrunEvent); break;
    }
}

template <class Parts>
void tTimedBoard<Parts>::stallDMA(u64 duration) {
    auto changing = change();
    stallEnd_ = now_ + duration;
}

template <class Parts>
void tTimedBoard<Parts>::setChassisStatus(u8 status) {
    auto changing = change();
    chassisLink_.status = status;
}

template <class Parts>
void tTimedBoard<Parts>::setReferenceClock(bool present) {
    auto changing = change();
    clocks_.setReferenceClock(present);
}

}  // namespace nSimulation
