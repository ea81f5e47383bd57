#pragma once

#include <array>

#include "kvhostp/hostTypes.h"

namespace nSylP100 {

// The code by which the newer boards' select registers name a DMA channel. 0 selects none, and so does every
// channel that the table does not have: the index is 0xFFFFFFFF while no channel is linked.
constexpr u8 lookupSelectCode(u32 channel) {
    constexpr std::array<u8, 16> kCodes = {1, 2, 4, 8, 3, 5, 6, 7, 9, 10, 11, 12, 13, 14, 15, 0};
    return channel < kCodes.size() ? kCodes[channel] : 0;
}

}  // namespace nSylP100
