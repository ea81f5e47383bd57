#pragma once

#include <span>
#include <stdexcept>
#include <string>

#include "kvhostp/hostTypes.h"

namespace nSylRLP100 {
struct tBoardDescriptor;
}

// Something can't be done as it was asked; the text says why, in one line.
struct tMisuse : std::runtime_error {
    using runtime_error::runtime_error;
};

struct tOptions {
    const nSylRLP100::tBoardDescriptor* board = nullptr;
    u32 channels = 0;  // ai0 and those that follow it
    f64 rate = 0;      // scans per second
    u32 scans = 0;
    bool usesInterrupts = false;
    bool isRaw = false;        // codes in place of volts
    std::string csvPath = {};  // empty: none; "-": standard output
    bool wantsHelp = false;
};

// Throws tMisuse for what is no option and for what the board can't do.
tOptions parseOptions(std::span<const char* const> arguments);
std::string getHelp();
