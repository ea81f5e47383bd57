/*
 * Gives a test one emulated board, its bus and shortcuts for register accesses. For input, a test
 * fills the scan list, arms a record, starts it, advances the clock and drains the FIFO with
 * takeSamples. The shortcuts go through the window that the test device supplies; further windows
 * from map are held in windows_ until the destructor unmaps them.
 */
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "kvhostp/iDMAChannel.h"
#include "kvhostp/tPlatformClock.h"
#include "kvhostp/volatileAccess.h"
#include "simulation/tBoard.h"
#include "support/tTestDevice.h"
#include "support/times.h"

namespace nSimulation {

// A running board on virtual time that moves only when the test lets it, reached by register accesses alone.
class tRig {
  public:
    explicit tRig(tModel model = tModel::kR754) : board(tBoard::create(model, 0x1234)) {}
    ~tRig() {
        for (const u32 window : windows_)
            bus->unmapWindow(window, nullptr);
        // Fails the test if it touched a register the board does not know.
        EXPECT_TRUE(board->takeUnknownAccesses().empty());
    }

    std::uintptr_t map(u32 selector0, u32 selector1) {
        windows_.push_back(bus->mapWindow(selector0, selector1, 0, 0, nullptr));
        return bus->getWindowAddress(windows_.back(), nullptr);
    }
    u8 read8(u32 offset) const { return volatileRead8(registers_ + offset); }
    u16 read16(u32 offset) const { return volatileRead16(registers_ + offset); }
    u32 read32(u32 offset) const { return volatileRead32(registers_ + offset); }
    void write8(u32 offset, u32 value) const { volatileWrite8(registers_ + offset, static_cast<u8>(value)); }
    void write16(u32 offset, u32 value) const {
        volatileWrite16(registers_ + offset, static_cast<u16>(value));
    }
    void write32(u32 offset, u32 value) const { volatileWrite32(registers_ + offset, value); }

    void setScanList(std::initializer_list<u32> channels, u32 range = 0) const {
        write32(0x418, 1);
        for (const u32 channel : channels) {
            write32(0x410, channel);
            write32(0x414, range);
        }
    }

    // A record that starts by hand with own sample clock: `first` ticks to the first scan, then `interval`.
    struct tRecord {
        u32 scans = 1;  // 0: continuous
        u32 interval = 2000;
        u32 first = 2000;
        u32 scansBefore = 0;  // the reference trigger; 0: none
        u32 scanSource = 0;
        u32 triggers = 0;  // 0x17E
        bool isOnce = true;
    };
    // Writes the counts less one, then loads, then arms; start comes after this. A count of 0
    // wraps to 0xFFFFFFFF, which does not matter for scans because bit 1 of 0x118 then makes the
    // record continuous.
    void arm(const tRecord& record) const {
        write16(0x118, u32{record.isOnce} | u32{record.scans == 0} << 1);
        write16(0x11A, 6 << 4 | u32{record.scansBefore != 0} << 13);
        write16(0x17C, record.scanSource);
        write16(0x17E, record.triggers);
        write32(0x11C, record.first - 1);
        write32(0x120, record.interval - 1);
        write32(0x124, record.scans - 1);
        write32(0x128, record.scansBefore - 1);
        write16(0x110, 1 << 5 | 1 << 9);   // load
        write16(0x110, 1 << 6 | 1 << 10);  // arm
    }
    void start() const { write16(0x108, 1); }
    void stop() const { write16(0x110, 1 << 13); }
    bool hasEnded() const { return (read16(0x104) >> 6 & 1) != 0; }

    // Everything in the FIFO, in order.
    std::vector<i32> takeSamples() const {
        std::vector<i32> samples;
        // The count is read once. Each word holds two samples, the earlier one above, and the
        // casts to i16 restore the sign: 0x0001FFFF gives 1 and -1.
        for (u32 words = read32(0x44C) >> 16; words > 0; --words) {
            const u32 word = read32(0x450);
            samples.push_back(static_cast<i16>(word >> 16));
            samples.push_back(static_cast<i16>(word));
        }
        // An odd sample is not in the word count; writing 1 brings it out in the upper half. Five
        // samples are two words and this one.
        if ((read32(0x44C) & 1) != 0) {
            write32(0x44C, 1);
            samples.push_back(static_cast<i16>(read32(0x450) >> 16));
        }
        return samples;
    }

    // Declaration order matters: device needs board, bus needs device, and time outlives them all.
    nKvHostSim::tVirtualTime time{0};
    const std::unique_ptr<tBoard> board;
    const tTestDevice device{board.get()};
    iBus* const bus = device.getBus();

  private:
    const std::uintptr_t registers_ = device.getAddress();
    std::vector<u32> windows_;  // besides that of the registers
};

}  // namespace nSimulation
