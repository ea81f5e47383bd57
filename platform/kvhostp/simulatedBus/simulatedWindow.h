#pragma once

#include "kvhostp/hostTypes.h"

namespace nKvHostSim {

class tSimulatedBoard;

// Each window has a slot of this range of addresses, whose memory nobody touches and the system never
// provides.
constexpr u32 kSlotSize = 0x100000, kSlots = 256;
extern u8 windowRange[kSlots * kSlotSize];

#ifdef __linux__
// The test is one branch that goes the same way for a whole run.
[[gnu::always_inline]] inline bool isInWindow(std::uintptr_t address) {
    return address - reinterpret_cast<std::uintptr_t>(windowRange) < sizeof windowRange;
}
#else  // the driver's own target has real boards only
constexpr bool isInWindow(std::uintptr_t) {
    return false;
}
#endif

// What volatileRead and volatileWrite call for an address in a simulated window. Width is 8, 16 or 32.
// An address without a window behind it reads all ones, drops what is written, and is logged as a failure.
u32 readWindow(std::uintptr_t address, u32 width);
void writeWindow(std::uintptr_t address, u32 width, u32 value);

// Gives one space of a board an address while it lives. The bus does this for the spaces that it maps; a unit
// test may do it by hand, without a bus. Nobody may be inside an access when it goes.
class tSimulatedWindow {
  public:
    tSimulatedWindow(tSimulatedBoard& board, u32 space, i32* code);
    ~tSimulatedWindow();
    tSimulatedWindow(const tSimulatedWindow&) = delete;
    tSimulatedWindow& operator=(const tSimulatedWindow&) = delete;

    std::uintptr_t getAddress() const;  // of offset 0

  private:
    friend u32 readWindow(std::uintptr_t, u32);
    friend void writeWindow(std::uintptr_t, u32, u32);
    static const tSimulatedWindow* find(std::uintptr_t address, u32 width);
    static u32 access(std::uintptr_t address, u32 width, u32 value, bool isWrite);

    tSimulatedBoard& board_;
    const u32 space_;
    const u32 size_;
    u32 slot_ = 0;
};

}  // namespace nKvHostSim
