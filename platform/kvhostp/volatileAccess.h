#pragma once

#include "kvhostp/hostTypes.h"
#include "kvhostp/simulatedBus/simulatedWindow.h"

// The only access points to a register window. An address in a simulated window goes to the board behind it;
// every other one is a single load or store of exactly the width.

inline u8 volatileRead8(std::uintptr_t address) {
    if (nKvHostSim::isInWindow(address))
        return static_cast<u8>(nKvHostSim::readWindow(address, 8));
    return __atomic_load_n(reinterpret_cast<const volatile u8*>(address), __ATOMIC_ACQUIRE);
}

inline u16 volatileRead16(std::uintptr_t address) {
    if (nKvHostSim::isInWindow(address))
        return static_cast<u16>(nKvHostSim::readWindow(address, 16));
    return __atomic_load_n(reinterpret_cast<const volatile u16*>(address), __ATOMIC_ACQUIRE);
}

inline u32 volatileRead32(std::uintptr_t address) {
    if (nKvHostSim::isInWindow(address))
        return nKvHostSim::readWindow(address, 32);
    return __atomic_load_n(reinterpret_cast<const volatile u32*>(address), __ATOMIC_ACQUIRE);
}

inline void volatileWrite8(std::uintptr_t address, u8 value) {
    if (nKvHostSim::isInWindow(address))
        return nKvHostSim::writeWindow(address, 8, value);
    __atomic_store_n(reinterpret_cast<volatile u8*>(address), value, __ATOMIC_RELEASE);
}

inline void volatileWrite16(std::uintptr_t address, u16 value) {
    if (nKvHostSim::isInWindow(address))
        return nKvHostSim::writeWindow(address, 16, value);
    __atomic_store_n(reinterpret_cast<volatile u16*>(address), value, __ATOMIC_RELEASE);
}

inline void volatileWrite32(std::uintptr_t address, u32 value) {
    if (nKvHostSim::isInWindow(address))
        return nKvHostSim::writeWindow(address, 32, value);
    __atomic_store_n(reinterpret_cast<volatile u32*>(address), value, __ATOMIC_RELEASE);
}
