#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <vector>

#include "busCallbacks.h"
#include "kvhostp/iDMAChannel.h"
#include "kvhostp/iSync.h"
#include "kvhostp/simulatedBus/tSimulatedBoard.h"
#include "kvhostp/tMemBlockReferenceBase.h"
#include "kvhostp/tPlatformClock.h"
#include "kvhostp/volatileAccess.h"
#include "support/tTestDevice.h"

namespace {

constexpr u64 kPeriod = 100'000;  // nanoseconds

// Takes a sample every 100 us and has one word of FIFO: each sample goes to DMA channel 2 and, when an
// address is set, to physical memory. Every tenth raises the line, until register 0 is written. What channel
// 3 offers it eats.
class tSampler : public nKvHostSim::tSimulatedBoard {
  public:
    void setRing(u32 address) {
        const auto changing = change();
        ring_ = address;
    }
    std::vector<u8> takeEaten() {
        const auto changing = change();
        return std::exchange(eaten_, {});
    }

  private:
    u64 advance(u64 now) override {
        while ((samples_ + 1) * kPeriod <= now) {
            const u32 sample = static_cast<u32>(samples_++);
            giveToChannel(2, &sample, sizeof sample);
            if (u8* memory = getPhysicalMemory(ring_ + 4 * sample, 4); memory != nullptr)
                volatileWrite32(reinterpret_cast<std::uintptr_t>(memory), sample + 1);
            isUp_ = isUp_ || samples_ % 10 == 0;
        }
        std::array<u8, 16> bytes;
        const u32 given = takeFromChannel(3, bytes.data(), bytes.size());
        eaten_.insert(eaten_.end(), bytes.begin(), bytes.begin() + given);
        return (samples_ + 1) * kPeriod;
    }
    u32 read(u32, u32, u32) override { return static_cast<u32>(samples_); }
    void write(u32, u32, u32, u32) override { isUp_ = false; }
    bool isInterruptAsserted() const override { return isUp_; }

    u64 samples_ = 0;
    u32 ring_ = 0;
    bool isUp_ = false;
    std::vector<u8> eaten_;
};

// Takes samples with the time at which they come.
class tCollector : public iDMAEndpoint, public iDMATransferCompleteObserver {
  public:
    explicit tCollector(u32 wanted) : wanted_(wanted) {}

    u32 put(const u8* data, u32 bytes) override {
        u32 sample = 0;
        std::memcpy(&sample, data, sizeof sample);
        samples.push_back(sample);
        times.push_back(tPlatformClock::now());
        return bytes;
    }
    u32 get(u8*, u32) override { return 0; }
    bool isComplete() const override { return samples.size() >= wanted_; }
    void onTransferComplete() override { done->signal(nullptr); }

    std::vector<u32> samples;
    std::vector<u64> times;
    const tSyncPointer done{syncOpen({.kind = kSyncEvent}, nullptr)};

  private:
    const u32 wanted_;
};

TEST(DMA, ABoardFillsMemoryAndInterruptsAtItsTimesWhileAllSleep) {
    nKvHostSim::tVirtualTime time(0);
    tSampler board;
    const tTestDevice device(&board);
    iBus& bus = *device.getBus();
    const std::uintptr_t base = device.getAddress();
    std::vector<u64> interrupts;
    tResolver primary([&] {
        interrupts.push_back(tPlatformClock::now());
        volatileWrite32(base, 0);
        return 2;
    });
    const u32 handle = bus.attachInterrupt(1, primary, nullptr, nullptr);
    tMemBlockReferenceBase block;
    block.allocate(100, tMemBlockReferenceBase::kReachable, 0, nullptr);
    board.setRing(block.getPhysicalAddress(0));

    tCollector collector(20);
    iDMAChannel* channel = bus.acquireDMAChannel(0, 2, nullptr);
    channel->setAttribute(0, 4, nullptr);
    channel->setEndpoint(&collector, nullptr);
    channel->registerObserver(kDMATransferComplete, collector, nullptr);
    channel->control(kDMAStart, nullptr);
    EXPECT_EQ(collector.done->wait(5000, nullptr), 1u);
    EXPECT_EQ(tPlatformClock::now(), 20 * kPeriod);
    EXPECT_EQ(channel->getTransferCount(nullptr), 20u);
    time.advance(5 * kPeriod);
    channel->control(kDMAStop, nullptr);
    time.advance(5 * kPeriod);
    bus.detachInterrupt(handle, nullptr);

    EXPECT_EQ(collector.done->wait(0, nullptr), 0u);  // one report for each start
    EXPECT_GE(collector.samples.size(), 24u);
    for (u32 i = 0; i < collector.samples.size(); ++i) {
        EXPECT_EQ(collector.samples[i], i);
        EXPECT_EQ(collector.times[i], (i + 1) * kPeriod);
    }
    for (const u64 at : interrupts)
        EXPECT_EQ(at % (10 * kPeriod), 0u);
    EXPECT_GE(interrupts.size(), 2u);
    for (u32 i = 0; i < 25; ++i)
        EXPECT_EQ(volatileRead32(reinterpret_cast<std::uintptr_t>(block.getPointer()) + 4 * i), i + 1);

    bus.releaseDMAChannel(channel, nullptr);
}

TEST(DMA, ABlockGoesOutOnceForEachStart) {
    nKvHostSim::tVirtualTime time(0);
    tSampler board;
    std::vector<u8> image(40);
    for (u32 i = 0; i < image.size(); ++i)
        image[i] = static_cast<u8>(i);
    tMemBlockReferenceBase block;
    block.allocate(40, 0, 0, nullptr);
    block.copy(image.data(), 40, nullptr);
    for (tSampler* behind : {&board, static_cast<tSampler*>(nullptr)}) {
        const tTestDevice device(behind);
        iDMAChannel* channel = device.getBus()->acquireDMAChannel(-1, 3, nullptr);
        tCollector observer(0);
        i32 code = 0;
        channel->control(kDMAStart, &code);
        EXPECT_EQ(code, kStatusObjectMissing);
        channel->registerObserver(kDMATransferComplete, observer, nullptr);
        channel->set(block, nullptr);
        for (u32 run = 0; run < 2; ++run) {
            channel->control(kDMAStart, nullptr);
            EXPECT_EQ(observer.done->wait(1, nullptr), 1u);
            EXPECT_EQ(channel->getTransferCount(nullptr), 40u);
            if (behind != nullptr) {
                EXPECT_EQ(board.takeEaten(), image);
            }
        }
        device.getBus()->releaseDMAChannel(channel, nullptr);
    }
}

TEST(DMA, ChannelsAreTakenOnceAndForgetOnRelease) {
    const tTestDevice device;
    iBus& bus = *device.getBus();
    iDMAChannel* second = bus.acquireDMAChannel(0, 1, nullptr);
    iDMAChannel* first = bus.acquireDMAChannel(-1, -2, nullptr);
    iDMAChannel* third = bus.acquireDMAChannel(-1, -2, nullptr);
    EXPECT_EQ(first->getAttribute(4, nullptr), 0u);
    EXPECT_EQ(third->getAttribute(4, nullptr), 2u);
    struct tCase {
        i32 engine, channel, code;
    };
    for (const tCase& c : {tCase{0, 1, kStatusHeldByOther},
                           {0, 8, kStatusInconsistent},
                           {0, -1, kStatusInconsistent},
                           {1, 3, kStatusInconsistent}}) {
        i32 code = 0;
        EXPECT_EQ(bus.acquireDMAChannel(c.engine, c.channel, &code), nullptr);
        EXPECT_EQ(code, c.code);
    }

    i32 code = 0;
    second->setEnumeratedAttribute(0x10001, 7, &code);
    EXPECT_EQ(second->getAttribute(0x10001, &code), 0u);
    second->setAttribute(0x10001, 9, &code);
    EXPECT_EQ(second->getAttribute(0x10001, &code), 9u);
    EXPECT_EQ(code, 0);
    second->setAttribute(0, 0, &code);
    EXPECT_EQ(code, kStatusInconsistent);
    for (iDMAChannel* channel : {first, second, third})
        bus.releaseDMAChannel(channel, nullptr);
    EXPECT_EQ(second->getAttribute(0x10001, nullptr), 0u);
}

}  // namespace
