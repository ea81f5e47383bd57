/*
 * Checks how samples leave the input FIFO: by DMA to an endpoint, by interrupts, and by
 * single-point links that write straight into memory. The tests arm a record, advance virtual time
 * by a known amount and compare samples, positions or interrupt times. With the ramp on, a
 * sample's value is its place in the stream, so a loss shows as a gap. tServer and tRing answer
 * the bus's interrupts and note when they came.
 */
#include <cstring>

#include "kvhostp/tMemBlockReferenceBase.h"
#include "simulation/tStream.h"

namespace nSimulation {
namespace {

// Counts the ramp that came so far; -1: it has a gap.
class tRampCounter {
  public:
    i32 count(tStream& stream) {
        for (const i16 sample : stream.endpoint.take<i16>()) {
            // The ramp restarts at 0 after 32767; 400,000 samples wrap it 12 times.
            if (sample != (count_ & 0x7FFF))
                return -1;
            ++count_;
        }
        return count_;
    }

  private:
    i32 count_ = 0;
};

TEST(transfer, dmaEmptiesTheFIFOWhileNobodyLooks) {
    for (const u32 select : {1u, 4u}) {  // channels 0 and 2
        tRig rig;
        tStream stream(rig, select == 1 ? 0 : 2);
        tRampCounter ramp;
        rig.setScanList({0, 1, 2, 3});
        rig.board->setRamp(true);
        rig.write8(0x268, select);
        rig.arm({.scans = 100'000, .interval = 20, .first = 20});  // 1 MHz
        rig.start();
        // 100,000 scans at 1 us take 100 ms; 2 ms more let DMA bring the last of the 4 * 100,000
        // samples.
        rig.time.advance(102 * kMillisecond);
        EXPECT_EQ(ramp.count(stream), 400'000);
        EXPECT_EQ(rig.read32(0x468) & 0x200, 0u);
    }
}

TEST(transfer, aSelectCodeWithoutAChannelKeepsTheSamplesInTheFIFO) {
    tRig rig;
    rig.setScanList({0, 1});
    // 9 has bit 0 set, like the code 1 of channel 0, yet selects none, so a code counts as a
    // whole. takeSamples leaves the FIFO empty for the next one.
    for (const u32 select : {0u, 9u, 15u}) {
        rig.write8(0x268, select);
        rig.arm({});
        rig.start();
        rig.time.advance(kMillisecond);
        EXPECT_EQ(rig.takeSamples().size(), 2u) << select;
    }
}

TEST(transfer, aLateLookLosesNoSampleAndAFullChannelLeavesThemInTheFIFO) {
    tRig rig(tModel::kR784);
    tStream stream(rig, 0);
    tRampCounter ramp;
    rig.setScanList({0});
    rig.board->setRamp(true);
    rig.write8(0x268, 1);
    rig.write32(0x444, 100);
    rig.arm({.scans = 0, .interval = 200, .first = 200});  // 100 kHz
    rig.start();
    // 100 samples are only 50 words. The extra 5 us put the looks midway between scans 10 us
    // apart.
    rig.time.advance(kMillisecond + 5 * kMicrosecond);
    EXPECT_EQ(ramp.count(stream), 0) << "below the level of 100 words";
    rig.time.advance(kMillisecond);
    EXPECT_EQ(ramp.count(stream), 200);

    // 2 bytes let one sample through; the other 4,999 wait in about 2,500 words, below the FIFO's
    // 4095.
    stream.endpoint.room = 2;  // half a word
    rig.time.advance(50 * kMillisecond);
    EXPECT_EQ(ramp.count(stream), 201);
    EXPECT_EQ(rig.read32(0x468) & 0x200, 0u);
    stream.endpoint.room = ~u32{0};
    // No time passes here, so poll makes the channel notice the room.
    stream.poll();
    EXPECT_EQ(ramp.count(stream), 5'200);
    stream.endpoint.room = 0;
    rig.time.advance(100 * kMillisecond);
    EXPECT_EQ(rig.read32(0x468) & 0x200, 0x200u);
    EXPECT_EQ(rig.read32(0x44C) >> 16, 4095u);
}

// Serves the board's line as a driver does: every asserted source once, with its acknowledge.
class tServer : public iBusInterruptResolver {
  public:
    // handle_ is declared last, so all that resolve uses exists before the interrupt is attached.
    explicit tServer(tRig& rig) : rig_(rig), handle_(rig.bus->attachInterrupt(1, *this, nullptr, nullptr)) {}
    ~tServer() { rig_.bus->detachInterrupt(handle_, nullptr); }

    u32 resolve() override {
        times.push_back(tPlatformClock::now());
        const u16 status = rig_.read16(0x104);
        if ((status >> 6 & 1) != 0)
            rig_.write16(0x104, 0x100);
        if ((status >> 5 & 1) != 0)
            rig_.write16(0x104, 0x800);
        // Drains words while the level flag stands, which leaves 9 at a level of 10. words runs on
        // between calls: word 3 must be 0x00060007.
        for (; (rig_.read32(0x468) >> 8 & 1) != 0; ++words)
            isRamp &= rig_.read32(0x450) == (2 * words << 16 | (2 * words + 1));
        return 2;
    }
    std::vector<u64> times;
    u32 words = 0;
    bool isRamp = true;

  private:
    tRig& rig_;
    u32 handle_;
};

TEST(transfer, interruptsComeWhenTheirEventsDo) {
    tRig rig;
    tServer server(rig);
    rig.setScanList({0, 1});
    rig.board->setRamp(true);
    rig.write32(0x440, 10);
    rig.arm({.scans = 25, .interval = 200, .first = 200});  // 10 us
    rig.start();
    rig.time.advance(kMillisecond);
    EXPECT_TRUE(server.times.empty()) << "nothing is enabled";
    // Removes what the first record left, its end flag and its 25 words, so that the server meets
    // only the second record.
    rig.write16(0x104, 0x100);
    rig.takeSamples();
    rig.write32(0x44C, 1 << 4);
    rig.write32(0x44C, 0);

    rig.write16(0x176, 1 << 11);
    rig.write16(0x192, 1);                   // record end
    rig.write32(0x468, 1u << 31 | 1 << 24);  // FIFO data
    rig.arm({.scans = 25, .interval = 200, .first = 200});
    rig.start();
    const u64 start = tPlatformClock::now();
    rig.time.advance(kMillisecond);
    // 10 words: with the tenth scan, then with each one more, as the server leaves 9; the record's end is the
    // start of scan 25, 250 ns before its samples.
    ASSERT_EQ(server.times.size(), 17u);
    EXPECT_EQ(server.times[0], start + 100'250);
    EXPECT_EQ(server.times[1], start + 110'250);
    // Entries 0 to 14 are scans 10 to 24; entry 15 is the record's end and 16 the data of scan 25.
    EXPECT_EQ(server.times[15], start + 250'000);
    EXPECT_EQ(server.times[16], start + 250'250);
    EXPECT_EQ(server.words, 16u);
    EXPECT_TRUE(server.isRamp);
}

TEST(transfer, theSinglePointRingFollowsItsLinksAndWaitsAtItsEnd) {
    constexpr u32 kScans = 4, kChannels = 2, kHeader = 44, kBlock = 0x500 + 0x100 * 1;
    tRig rig(tModel::kR784);
    tMemBlockReferenceBase data, chain;
    data.allocate(kHeader + kScans * kChannels * 2, tMemBlockReferenceBase::kReachable, 8, nullptr);
    chain.allocate(kScans * 12, tMemBlockReferenceBase::kReachable, 8, nullptr);
    const u32 ring = data.getPhysicalAddress(0) + kHeader;
    // A link is a byte count, a target and the next link. Each moves one scan of 4 bytes, and the
    // modulo leads link 3 back to link 0.
    for (u32 scan = 0; scan < kScans; ++scan) {
        const u32 link[] = {kChannels * 2, ring + scan * kChannels * 2,
                            chain.getPhysicalAddress(0) + (scan + 1) % kScans * 12};
        std::memcpy(static_cast<u8*>(chain.getPointer()) + scan * 12, link, sizeof link);
    }
    const auto getSample = [&](u32 index) {
        return volatileRead16(reinterpret_cast<std::uintptr_t>(data.getPointer()) + kHeader + index * 2);
    };
    const std::uintptr_t block = rig.map(1, 2) + kBlock;

    volatileWrite32(block, 0x80000000);
    volatileWrite32(block + 0x0C, 1u << 31);
    // The last address the channel may write: ring + 14, the final sample, so four scans fit
    // before it must wait.
    volatileWrite32(block + 0x30, ring + kScans * kChannels * 2 - 2);
    volatileWrite32(block + 0x20, chain.getPhysicalAddress(0));
    volatileWrite32(block + 0x04, 1u << 31 | 1 << 24 | 1 << 19 | 1 << 16 | 5);
    EXPECT_EQ(volatileRead32(block + 0x04), 5u);
    rig.write8(0x268, 2);  // channel 1
    rig.write32(0x44C, 1 << 5);
    volatileWrite32(block, 1);
    EXPECT_EQ(volatileRead32(block + 0x10), ring);

    rig.setScanList({0, 1});
    rig.board->setRamp(true);
    rig.arm({.scans = 0, .interval = 20'000, .first = 20'000});  // 1 kHz
    rig.start();
    // 80 ticks are 4 us, time for the scan to be converted and moved.
    rig.time.advance(kMillisecond + 80 * kTick);
    EXPECT_EQ(volatileRead32(block + 0x10), ring + 4);
    EXPECT_EQ(volatileRead32(block + 0x3C), 1u << 19);
    volatileWrite32(block, 0x20);
    EXPECT_EQ(volatileRead32(block + 0x3C), 0u);
    EXPECT_EQ(getSample(1), 1);

    rig.time.advance(2 * kMillisecond);
    volatileWrite32(block + 0x30, ring + 2);  // the first scan is read: its place is free
    // Scans 4 and 5 come: samples 6 and 7 fill the last place, then 8 and 9 take the first, freed
    // above.
    rig.time.advance(2 * kMillisecond);
    EXPECT_EQ(volatileRead32(block + 0x10), ring + 4);
    EXPECT_EQ(getSample(0), 8);
    EXPECT_EQ(getSample(7), 7);
    EXPECT_EQ(volatileRead32(block + 0x3C) >> 27, 0u);
    rig.time.advance(kMillisecond);
    EXPECT_EQ(volatileRead32(block + 0x3C) >> 27, 1u) << "a scan came and found no place";
    EXPECT_EQ(getSample(2), 2);
    // Samples 10 and 11 wait here, one to a word, until the next write frees their place.
    EXPECT_EQ(rig.read32(0x44C) >> 16, 2u);
    volatileWrite32(block + 0x30, ring + 6);
    EXPECT_EQ(volatileRead32(block + 0x10), ring + 8);
    EXPECT_EQ(getSample(2), 10);
    volatileWrite32(block, 4);
}

// When the ring tells of each of three scans of one channel, at 1 kHz.
std::vector<u64> runRing(const nKvHostSim::tImperfections& limits) {
    // The link's interrupt is the only one enabled.
    struct tRing : iBusInterruptResolver {
        u32 resolve() override {
            if ((volatileRead32(block + 0x3C) >> 19 & 1) == 0)
                return 0;
            // Clears the link's flag, so that the next call sees only a new scan.
            volatileWrite32(block, 0x20);
            times.push_back(tPlatformClock::now());
            return 2;
        }
        std::uintptr_t block = 0;
        std::vector<u64> times;
    };
    tRig rig(tModel::kR784);
    rig.board->setImperfections(limits);
    tMemBlockReferenceBase memory;
    memory.allocate(64, tMemBlockReferenceBase::kReachable, 8, nullptr);
    const u32 address = memory.getPhysicalAddress(0);
    // One link of one sample that leads back to itself, so each scan overwrites the last.
    const u32 link[] = {2, address + 32, address};
    std::memcpy(memory.getPointer(), link, sizeof link);
    tRing ring;
    ring.block = rig.map(1, 2) + 0x500;
    const u32 handle = rig.bus->attachInterrupt(1, ring, nullptr, nullptr);
    volatileWrite32(ring.block + 0x20, address);
    volatileWrite32(ring.block + 0x04, 1u << 31 | 1 << 19);
    volatileWrite32(ring.block, 1);
    rig.write8(0x268, 1);
    rig.write32(0x44C, 1 << 5);
    rig.setScanList({0});
    rig.arm({.scans = 3, .interval = 20'000, .first = 20'000});
    rig.start();
    rig.time.advance(10 * kMillisecond);
    rig.bus->detachInterrupt(handle, nullptr);
    // memory is destroyed before rig, so the channel stops first.
    volatileWrite32(ring.block, 4);
    return ring.times;
}

TEST(transfer, aRingInterruptComesWithEachScan) {
    // Each rig's clock begins at 0: 20,000 ticks make 1 ms, and the sample lands 4 us later.
    const std::vector<u64> exact{1'004'000, 2'004'000, 3'004'000};
    EXPECT_EQ(runRing({}), exact);
    const std::vector<u64> late = runRing({.pointDelay = 50 * kMicrosecond});
    ASSERT_EQ(late.size(), exact.size());
    EXPECT_NE(late, exact);
    // Centre and tolerance of 25 us each allow 0 to 50 us of delay, up to the whole pointDelay.
    for (std::size_t scan = 0; scan < exact.size(); ++scan)
        EXPECT_NEAR(late[scan], exact[scan] + 25 * kMicrosecond, 25 * kMicrosecond);
}

}  // namespace
}  // namespace nSimulation
