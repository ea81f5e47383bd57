/*
 * Checks that each interrupt source raises the line at the exact nanosecond, with no register
 * access to help it along. Every case gets a new rig and a tFirstInterrupt, starts its block
 * through the helpers, enables its events and lets 20 ms pass in one step. The resolver notes the
 * time and switches the interrupts off, so the noted time is that of the first one. Later cases
 * chain blocks through line PFI1, where one block's event is the other's clock or gate.
 */
#include <functional>

#include "simulation/tRig.h"

namespace nSimulation {
namespace {

// Notes when the line first comes up, and switches every group off.
class tFirstInterrupt : public iBusInterruptResolver {
  public:
    // The rig is kept by reference and used by the destructor, so it must outlive this object;
    // declaring it first ensures that.
    explicit tFirstInterrupt(const tRig& rig)
        : rig_(rig), handle_(rig.bus->attachInterrupt(1, *this, nullptr, nullptr)) {}
    ~tFirstInterrupt() { rig_.bus->detachInterrupt(handle_, nullptr); }

    u32 resolve() override {
        time = tPlatformClock::now();
        // With the groups off, later events can't overwrite the time. It stays 0 if no interrupt
        // comes.
        rig_.write16(0x176, 0);
        rig_.write32(0x468, 1 << 23);
        rig_.write8(0x088, 0);
        rig_.write32(0x24C, ~0u);
        return 2;
    }
    u64 time = 0;

  private:
    const tRig& rig_;
    u32 handle_;
};

// Sets up 20 updates, one every 100 us. No sample is fetched beforehand, so with 7 samples the
// seventh update empties the FIFO at 700 us and the eighth finds nothing at 800 us.
void startOutput(const tRig& rig, u32 samples) {
    for (; samples > 0; --samples)
        rig.write32(0x0A4, 0);
    rig.write8(0x0C2, 0);
    rig.write16(0x19C, 1 << 10);
    rig.write32(0x150, 2'000 - 1);  // 100 us
    rig.write32(0x160, 10 - 1);
    rig.write32(0x158, 2 - 1);
    rig.write16(0x112, 1 << 5 | 1 << 7 | 1 << 9);
    rig.write16(0x112, 1 << 6 | 1 << 8 | 1 << 10);
    rig.write16(0x10A, 1);
}

void startScans(const tRig& rig, const tRig::tRecord& record) {
    rig.arm(record);
    rig.start();
}

// Scans every 100 us, whose starts PFI1 carries to the other blocks.
void startScansOnPFI1(const tRig& rig) {
    // Puts the scan start on PFI1, and the next write makes that line an output.
    rig.write16(0x1D0, 7 << 5);
    rig.write16(0x172, 1 << 1);
    startScans(rig, {.scans = 0});
}
constexpr u32 kPFI1 = 2;  // as a source

void startCounter(const tRig& rig, u32 load, u32 command) {
    // 80'000 ticks of 80 MHz, which is 1 ms.
    rig.write32(load, 79'999);
    rig.write16(command, 1 << 2);
    rig.write16(command, 1);
}

TEST(interrupts, everyEnabledEventRaisesTheLineAtItsTimeWithoutAnAccess) {
    // Cases with both enables at 0 switch their interrupt on in start. A scan of one channel ends
    // 250 ns after it starts; for the overrun, the second scan comes at 5'200 ns, before the first
    // is over at 5'250.
    const struct {
        const char* name;
        u32 enableA, enableB;
        std::function<void(const tRig&)> start;
        u64 time;
    } cases[] = {
        {"scan start", 1 << 3, 0, [](const tRig& rig) { startScans(rig, {}); }, 100'000},
        {"scan end", 1 << 4, 0, [](const tRig& rig) { startScans(rig, {}); }, 100'250},
        {"record end", 1, 0, [](const tRig& rig) { startScans(rig, {.scans = 50}); }, 5'000'000},
        {"overrun", 1 << 5, 0,
         [](const tRig& rig) { startScans(rig, {.scans = 0, .interval = 4, .first = 100}); }, 5'200},
        {"FIFO data", 0, 0,
         [](const tRig& rig) {
             // The request comes at the end of the tenth scan, as a word of the FIFO holds two
             // samples.
             rig.write32(0x440, 5);
             rig.write32(0x468, 1u << 31 | 1 << 24);
             startScans(rig, {.scans = 0});
         },
         1'000'250},
        {"FIFO overflow", 0, 0,
         [](const tRig& rig) {
             // With a scan every microsecond, 8'191 words are full after 16'382 samples, and the
             // next one overflows.
             rig.write32(0x468, 1u << 31 | 1 << 25);
             startScans(rig, {.scans = 0, .interval = 20, .first = 20});
         },
         (2 * 8'191 + 1) * 1'000 + 250},
        {"output update", 0, 1 << 2, [](const tRig& rig) { startOutput(rig, 30); }, 100'000},
        {"output buffers done", 0, 1, [](const tRig& rig) { startOutput(rig, 30); }, 2'000'000},
        {"output underflow", 0, 1 << 5, [](const tRig& rig) { startOutput(rig, 7); }, 800'000},
        {"output request", 0, 1 << 8, [](const tRig& rig) { startOutput(rig, 7); }, 700'000},
        {"counter 0", 1 << 6, 0, [](const tRig& rig) { startCounter(rig, 0x138, 0x10C); }, kMillisecond},
        {"counter 1", 0, 1 << 9, [](const tRig& rig) { startCounter(rig, 0x140, 0x10E); }, kMillisecond},
        {"correlated input", 0, 0,
         [](const tRig& rig) {
             rig.write8(0x088, 1);
             rig.write32(0x228, 32);
             rig.write32(0x224, 8 | 0x1000);
             startScans(rig, {.scans = 0});
         },
         100'000},
        // Blocks that follow another one.
        {"output update by scans", 0, 1 << 2,
         [](const tRig& rig) {
             // The output is armed before the scans start, so that it sees their first pulse.
             rig.write16(0x14C, kPFI1 << 11);
             startOutput(rig, 30);
             startScansOnPFI1(rig);
         },
         100'000},
        {"counter of scans", 1 << 6, 0,
         [](const tRig& rig) {
             rig.write16(0x148, kPFI1 << 2);
             // Counting down from 3 takes four scans to end, hence 400 us.
             rig.write32(0x138, 3);
             rig.write16(0x10C, 1 << 2);
             rig.write16(0x10C, 1);
             startScansOnPFI1(rig);
         },
         400'000},
        {"count stored by a scan", 0, 0,
         [](const tRig& rig) {
             rig.write16(0x148, kPFI1 << 7);
             rig.write16(0x134, 1);
             rig.write16(0x1B8, 5);
             rig.write16(0x10C, 1);
             startScansOnPFI1(rig);
         },
         100'000},
        {"change by a scan", 0, 0,
         [](const tRig& rig) {
             rig.write32(0x240, 1 << 9);
             rig.write32(0x248, 1 << 9);
             startScansOnPFI1(rig);
         },
         100'000},
        {"change behind a filter", 0, 0,
         [](const tRig& rig) {
             // The line rises at time 0, but the change counts only once the level has lasted 2.56
             // ms.
             rig.write32(0x0B0, 3);
             rig.write32(0x240, 1 << 8);
             rig.write32(0x248, 1 << 8);
             rig.board->setLine(tLines::kPFI, 0, true);
         },
         2'560'000},
        {"scan by an output update", 1 << 3, 0,
         [](const tRig& rig) {
             // Here PFI1 carries the output updates instead, and the scans take it as their
             // source. They are armed first, to catch the first update.
             rig.write16(0x1D0, 2 << 5);
             rig.write16(0x172, 1 << 1);
             startScans(rig, {.scans = 0, .scanSource = kPFI1});
             startOutput(rig, 30);
         },
         100'000},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        tRig rig;
        tFirstInterrupt line(rig);
        rig.setScanList({0});
        c.start(rig);
        rig.write16(0x192, c.enableA);  // not before: an empty FIFO asks for samples
        rig.write16(0x196, c.enableB);
        rig.write16(0x176, 1 << 11 | 1 << 15);
        // Long enough for the latest event, the FIFO overflow at about 16.4 ms.
        rig.time.advance(20 * kMillisecond);
        EXPECT_EQ(line.time, c.time);
    }
}

}  // namespace
}  // namespace nSimulation
