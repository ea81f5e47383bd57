#include "simulation/tTarselBoard.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "simulation/registerKeys.h"
#include "simulation/tarselRegisters.h"

namespace nSimulation {
namespace {

using nKvHostSim::busSpace;

constexpr u64 kSlice = 1'000'000;  // DMA has its turn at least this often

constexpr u32 kBoardSpace = busSpace(0, 0), kChipSpace = busSpace(1, 2), kWindowSpace = busSpace(1, 3),
              kOpenerSpace = busSpace(3, 1);
constexpr u32 kFirstBlock = 0x500, kBlockSize = 0x100, kBlocks = 8;

}  // namespace

tTarselBoard::tTarselBoard(const tModelRecord& model, u32 productID)
    : tBoard(model),
      inputFIFO_(model.inputFIFOWords),
      frontEnd_(model, analog_, inputFIFO_),
      outputs_(model, analog_),
      timing_(model, signals_, frontEnd_, outputs_),
      trigger_(!model.isIsolated, analog_, signals_),
      routing_(model, signals_),
      port_(model, signals_),
      correlatedIO_(signals_, port_),
      clocks_(signals_),
      eeprom_(model, productID),
      blocks_(kBlocks, tDMAChannelBlock(getPhysicalMemory)) {}

// --- Time

u64 tTarselBoard::advance(u64 now) {
    for (u64 next = getNext(); next <= now; next = getNext()) {
        runUntil(std::min(now, next + kSlice));
        transfer();
    }
    now_ = std::max(now_, now);
    if (trigger_.isStale()) {
        trigger_.compare(now_);
        signals_.settle();
    }
    transfer();
    // An early call costs less than a bus that is told of a new time after every word that is read.
    const u64 next = getNextCall();
    promise_ = promise_ > now_ ? std::min(promise_, next) : next;
    return promise_;
}

u64 tTarselBoard::getNext() const {
    return std::min({timing_.getNext(), trigger_.getNext(), correlatedIO_.getNext(), clocks_.getNext(),
                     signals_.getNext()});
}

// Lets everything happen up to `end`, or until half a FIFO has come or gone.
void tTarselBoard::runUntil(u64 end) {
    const u32 highest = inputFIFO_.getCount() + inputFIFO_.getDepth() / 2,
              lowest = outputs_.getSampleCount() / 2;
    for (u64 next = getNext(); next <= end; next = getNext()) {
        now_ = next;
        runNext();
        signals_.settle();
        if (isRingRunning())
            transferInput();
        if (inputFIFO_.getCount() >= highest || outputs_.getSampleCount() < lowest)
            return;
    }
}

void tTarselBoard::runNext() {
    if (timing_.getNext() <= now_)
        timing_.run(now_);
    else if (trigger_.getNext() <= now_)
        trigger_.compare(now_);
    else if (clocks_.getNext() <= now_)
        clocks_.run(now_);
    else if (signals_.getNext() <= now_)
        signals_.run(now_);
    else
        correlatedIO_.run(now_);
}

void tTarselBoard::transfer() {
    transferInput();
    const auto give = [this](std::optional<u32> channel) {
        return [this, channel](const void* data, u32 bytes) { return giveToChannel(*channel, data, bytes); };
    };
    const auto take = [this](std::optional<u32> channel) {
        return [this, channel](void* data, u32 bytes) { return takeFromChannel(*channel, data, bytes); };
    };
    if (const auto channel = outputs_.getDMAChannel()) {
        outputs_.fill(take(channel));
        timing_.getAO().updateRequest();
    }
    if (const auto channel = correlatedIO_.getInputChannel())
        correlatedIO_.drainInput(give(channel));
    if (const auto channel = correlatedIO_.getOutputChannel())
        correlatedIO_.fillOutput(take(channel));
    for (u32 counter = 0; counter < std::size(counterChannels_); ++counter) {
        if (counterChannels_[counter])
            timing_.getCounter(counter).getStored().drain(give(counterChannels_[counter]));
    }
}

void tTarselBoard::transferInput() {
    if (isRingRunning()) {
        while (!inputFIFO_.isEmpty() && blocks_[*inputChannel_].put(inputFIFO_.getFirstSample()))
            inputFIFO_.dropFirstSample();
    } else if (inputChannel_ && inputFIFO_.getSamplesToTransfer() == 0) {
        transferredAt_ = now_;
        inputFIFO_.transfer(
            [this](const void* data, u32 bytes) { return giveToChannel(*inputChannel_, data, bytes); });
    }
}

u64 tTarselBoard::getNextCall() const {
    const tAITiming& ai = timing_.getAI();
    u64 next = std::min({timing_.getNextReport(), trigger_.getNext(), signals_.getNext()});
    if (const u64 samples = inputFIFO_.getSamplesToInterrupt())
        next = std::min(next, ai.getTimeOfSamples(samples));
    if (isRingRunning())
        next = std::min(next, ai.getTimeOfSamples(1));
    if (correlatedIO_.isAwaited() || isAwaitingLines())
        next = std::min(next, getNext());
    return std::min(next, getNextTransfer());
}

// Whether an enabled interrupt may come of what one block puts on a line and another one follows.
bool tTarselBoard::isAwaitingLines() const {
    u32 sources = signals_.getMovingSources();
    if (port_.isAwaited() && (sources != 0 || correlatedIO_.isPuttingOut()))
        return true;
    for (; sources != 0; sources &= sources - 1) {
        const u32 source = static_cast<u32>(std::countr_zero(sources));
        if (timing_.isAwaiting(source) || (timing_.getAI().isWatching(source) &&
                                           (inputFIFO_.getSamplesToInterrupt() != 0 || isRingRunning())))
            return true;
    }
    return false;
}

// DMA moves what has come once in a millisecond at most: a call for every scan would cost more than the scan.
u64 tTarselBoard::getNextTransfer() const {
    u64 next = tPlatformClock::kNever;
    if (inputChannel_ && !isRingRunning()) {
        const u64 samples = inputFIFO_.getSamplesToTransfer();
        const u64 isDue = samples == 0 ? now_ : timing_.getAI().getTimeOfSamples(samples);
        next = std::max(isDue, transferredAt_ + kSlice);
    }
    const bool isOtherOn = (inputChannel_ && signals_.getMovingSources() != 0) || outputs_.getDMAChannel() ||
                           correlatedIO_.getInputChannel() || correlatedIO_.getOutputChannel() ||
                           counterChannels_[0] || counterChannels_[1];
    if (isOtherOn && getNext() != tPlatformClock::kNever)
        next = std::min(next, (now_ / kSlice + 1) * kSlice);
    return next;
}

bool tTarselBoard::isInterruptAsserted() const {
    return timing_.isLineUp() || inputFIFO_.isLineUp() || correlatedIO_.isLineUp() || port_.isLineUp() ||
           std::any_of(blocks_.begin(), blocks_.end(), [](const auto& block) { return block.isLineUp(); });
}

void tTarselBoard::onSource(u32 code, tEvent event) {
    timing_.onSource(code, event, now_);
    correlatedIO_.onSource(code, event);
}

void tTarselBoard::onLine(u32 line, tEvent event) {
    port_.onLine(line, event);
}

// --- Registers

std::optional<u32> tTarselBoard::readRegister(u32 space, u32 offset, u32 width) {
    const u32 key = registerKey(offset, width);
    switch (space) {
        case kBoardSpace: return readBoard(key);
        case kWindowSpace: return eeprom_.readWindow(key);
        case kChipSpace:
            if (offset >= kFirstBlock && offset < kFirstBlock + kBlocks * kBlockSize)
                return blocks_[(offset - kFirstBlock) / kBlockSize].read(
                    registerKey(offset % kBlockSize, width));
            return eeprom_.readLocal(key);
        default: return std::nullopt;
    }
}

bool tTarselBoard::writeRegister(u32 space, u32 offset, u32 width, u32 value) {
    const u32 key = registerKey(offset, width);
    switch (space) {
        case kBoardSpace: return writeBoard(key, value);
        case kWindowSpace:
            if (key != r16(0x082))
                return eeprom_.writeWindow(key, value, now_);
            eeprom_.writeKey(value);
            return true;
        case kChipSpace:
            if (offset >= kFirstBlock && offset < kFirstBlock + kBlocks * kBlockSize)
                return blocks_[(offset - kFirstBlock) / kBlockSize].write(
                    registerKey(offset % kBlockSize, width), value);
            return eeprom_.writeLocal(key, value);
        case kOpenerSpace:
            if (key != r32(0x30))
                return false;
            eeprom_.writeOpener(value);
            return true;
        default: return false;
    }
}

std::optional<u32> tTarselBoard::readBoard(u32 key) {
    switch (key) {
        case r16(0x1DC): return signals_.getPins(tLines::kPFI);
        case r16(0x084): return eeprom_.isBusy(now_);
        case r32(0x46C): return static_cast<u32>(std::lround(analog_.getTemperature() * 4)) & 0x3FF;
        default: break;
    }
    std::optional<u32> value = inputFIFO_.read(key);
    if (!value)
        value = timing_.read(key, now_);
    if (!value)
        value = frontEnd_.read(key);
    if (!value)
        value = correlatedIO_.read(key);
    if (!value)
        value = port_.read(key);
    if (!value)
        value = clocks_.read(key);
    if (!value)
        value = chassisLink_.read(key);
    if (!value && isAcceptedByTarsel(key >> 8, key & 0xFF, false))
        value = 0;
    return value;
}

bool tTarselBoard::writeBoard(u32 key, u32 value) {
    const bool isKnown = writeOwn(key, value) || inputFIFO_.write(key, value) ||
                         timing_.write(key, value, now_) || frontEnd_.write(key, value) ||
                         outputs_.write(key, value) || trigger_.write(key, value) ||
                         routing_.write(key, value) || correlatedIO_.write(key, value, now_) ||
                         port_.write(key, value) || clocks_.write(key, value, now_) ||
                         chassisLink_.write(key, value) || isAcceptedByTarsel(key >> 8, key & 0xFF, true);
    timing_.getAO().updateRequest();
    clocks_.follow(now_);
    trigger_.setWatched(timing_.isWatching(kComparisonEvent) || signals_.isFollowed(kComparison), now_);
    signals_.settle();
    return isKnown;
}

bool tTarselBoard::writeOwn(u32 key, u32 value) {
    switch (key) {
        case r8(0x268): inputChannel_ = findDMAChannel(bits(value, 0, 4)); return true;
        case r8(0x00B):
            counterChannels_[0] = findDMAChannel(bits(value, 0, 4));
            counterChannels_[1] = findDMAChannel(bits(value, 4, 4));
            return true;
        case r32(0x040): analog_.setPWM(bits(value, 0, 16), bits(value, 16, 16)); return true;
        case r16(0x082): eeprom_.writeKey(value); return true;
        default: return false;
    }
}

// --- Hooks

std::vector<tUpdate> tTarselBoard::takeUpdates() {
    auto changing = change();
    return outputs_.takeUpdates();
}

std::vector<u8> tTarselBoard::takeDigitalOutput() {
    auto changing = change();
    return correlatedIO_.takeOutput();
}

void tTarselBoard::clock(tClock clock, u32 ticks) {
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

void tTarselBoard::force(tFault fault) {
    auto changing = change();
    switch (fault) {
        case tFault::kAIOverflow: inputFIFO_.forceOverflow(); break;
        case tFault::kAIOverrun: timing_.force(kAIOverrunEvent); break;
        case tFault::kAOUnderflow: timing_.force(kAOUnderflowEvent); break;
        case tFault::kAOFurtherError: correlatedIO_.force(kAOFurtherError0); break;
        case tFault::kDIOverflow: correlatedIO_.force(kDIOverflowEvent); break;
        case tFault::kDIOverrun: correlatedIO_.force(kDIOverrunEvent); break;
        case tFault::kDOUnderflow: correlatedIO_.force(kDOUnderflowEvent); break;
        case tFault::kDOOverrun: correlatedIO_.force(kDOOverrunEvent); break;
    }
}

void tTarselBoard::hold(u32 offset, bool on) {
    auto changing = change();
    switch (offset) {
        case 0x414: frontEnd_.holdListBusy(on); break;
        case 0x480: frontEnd_.holdModeBusy(on); break;
        case 0x44C: inputFIFO_.holdEmptyRequest(on); break;
        case 0x1C8: clocks_.holdLock(on); break;
        case 0x13A: timing_.getAO().holdFetch(on); break;
        case 0x007: chassisLink_.holdBusy(on); break;
        default: break;
    }
}

u8 tTarselBoard::getEEPROM(u32 address) {
    auto changing = change();
    return eeprom_.getByte(address);
}

void tTarselBoard::setEEPROM(u32 address, u8 value) {
    auto changing = change();
    eeprom_.setByte(address, value);
}

void tTarselBoard::setChassisStatus(u8 status) {
    auto changing = change();
    chassisLink_.setStatus(status);
}

void tTarselBoard::setReferenceClock(bool present) {
    auto changing = change();
    clocks_.setReferenceClock(present);
}

}  // namespace nSimulation
