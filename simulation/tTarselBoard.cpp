#include "simulation/tTarselBoard.h"

#include <algorithm>
#include <cmath>

#include "simulation/registerKeys.h"
#include "simulation/tarselRegisters.h"

namespace nSimulation {
namespace {

using nKvHostSim::busSpace;

constexpr u64 kNever = tPlatformClock::kNever;
constexpr u64 kSlice = 1'000'000;  // DMA has its turn at least this often

constexpr u32 kBoardSpace = busSpace(0, 0), kChipSpace = busSpace(1, 2), kWindowSpace = busSpace(1, 3),
              kOpenerSpace = busSpace(3, 1);
constexpr u32 kFirstBlock = 0x500, kBlockSize = 0x100, kBlocks = 8;

}  // namespace

tTarselBoard::tTarselBoard(const tModelRecord& model, u32 productID)
    : tBoard(model),
      fifo_(model.inputFIFOWords),
      frontEnd_(model, analog_, fifo_),
      timing_(model, signals_, frontEnd_),
      trigger_(!model.isIsolated, analog_, signals_),
      routing_(model, signals_),
      eeprom_(model, productID),
      blocks_(kBlocks, tDMAChannelBlock(getPhysicalMemory)) {}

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

// Lets everything happen up to `end`, or until half a FIFO has come.
void tTarselBoard::runUntil(u64 end) {
    const u32 limit = fifo_.getCount() + fifo_.getDepth() / 2;
    for (u64 next = getNext(); next <= end && fifo_.getCount() < limit; next = getNext()) {
        now_ = next;
        if (timing_.getNext() == next)
            timing_.run(next);
        else
            trigger_.compare(next);
        signals_.settle();
        if (isRingRunning())
            transfer();
    }
}

void tTarselBoard::transfer() {
    if (isRingRunning()) {
        while (!fifo_.isEmpty() && blocks_[*channel_].put(fifo_.getFirstSample()))
            fifo_.dropFirstSample();
    } else if (channel_ && fifo_.isTransferDue()) {
        fifo_.transfer([this](const void* data, u32 bytes) { return giveToChannel(*channel_, data, bytes); });
    }
}

u64 tTarselBoard::getNextCall() const {
    const tAITiming& ai = timing_.getAI();
    u64 next = std::min(ai.getNextReport(), trigger_.getNext());
    if (const u64 samples = fifo_.getSamplesToInterrupt())
        next = std::min(next, ai.getTimeOfSamples(samples));
    if (isRingRunning())
        next = std::min(next, ai.getTimeOfSamples(1));
    else if (channel_ && (fifo_.isTransferDue() || ai.getNext() != kNever))
        next = std::min(next, (now_ / kSlice + 1) * kSlice);
    return next;
}

bool tTarselBoard::isInterruptAsserted() const {
    return timing_.isLineUp() || fifo_.isLineUp() ||
           std::any_of(blocks_.begin(), blocks_.end(), [](const auto& block) { return block.isLineUp(); });
}

void tTarselBoard::onSource(u32 code, tEvent event) {
    timing_.onSource(code, event, now_);
}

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
    if (const auto value = fifo_.read(key))
        return value;
    if (const auto value = timing_.read(key))
        return value;
    if (const auto value = frontEnd_.read(key))
        return value;
    switch (key) {
        case r16(0x1DC): return signals_.getPins(tLines::kPFI);
        case r16(0x084): return eeprom_.isBusy(now_);
        case r32(0x46C): return static_cast<u32>(std::lround(analog_.getTemperature() * 4)) & 0x3FF;
        default: break;
    }
    return isAcceptedByTarsel(key >> 8, key & 0xFF, false) ? std::optional<u32>(0) : std::nullopt;
}

bool tTarselBoard::writeBoard(u32 key, u32 value) {
    bool isKnown = true;
    switch (key) {
        case r8(0x268): channel_ = findDMAChannel(bits(value, 0, 4)); break;
        case r32(0x040): analog_.setPWM(bits(value, 0, 16), bits(value, 16, 16)); break;
        case r16(0x082): eeprom_.writeKey(value); break;
        default:
            isKnown = fifo_.write(key, value) || timing_.write(key, value, now_) ||
                      frontEnd_.write(key, value) || trigger_.write(key, value) ||
                      routing_.write(key, value) || isAcceptedByTarsel(key >> 8, key & 0xFF, true);
    }
    trigger_.setWatched(timing_.getAI().isWatching(kComparisonEvent) || signals_.isCarried(kComparison),
                        now_);
    signals_.settle();
    return isKnown;
}

std::vector<tUpdate> tTarselBoard::takeUpdates() {
    return {};
}

void tTarselBoard::clock(tClock clock, u32 ticks) {
    auto changing = change();
    for (u32 i = 0; i < ticks && clock == tClock::kAI; ++i) {
        timing_.getAI().clockByHand(now_);
        signals_.settle();
        transfer();
    }
}

std::vector<u8> tTarselBoard::takeDigitalOutput() {
    return {};
}

void tTarselBoard::force(tFault fault) {
    auto changing = change();
    switch (fault) {
        case tFault::kAIOverflow: fifo_.forceOverflow(); break;
        case tFault::kAIOverrun: timing_.getGroupA().set(kAIOverrunEvent); break;
        default: break;
    }
}

void tTarselBoard::hold(u32 offset, bool on) {
    auto changing = change();
    switch (offset) {
        case 0x414: frontEnd_.holdListBusy(on); break;
        case 0x480: frontEnd_.holdModeBusy(on); break;
        case 0x44C: fifo_.holdEmptyRequest(on); break;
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

void tTarselBoard::setChassisStatus(u8) {}

void tTarselBoard::setReferenceClock(bool) {}

}  // namespace nSimulation
