#pragma once

#include <span>
#include <stdexcept>
#include <string>

#include "acquisition/tRequest.h"
#include "kvvarorlp/boards/boardDescriptor.h"

// Something can't be done as it was asked; the text says why, in one line.
struct tMisuse : std::runtime_error {
    using runtime_error::runtime_error;
};

struct tOptions {
    const nSylRLP100::tBoardDescriptor* board = nullptr;
    nAcquisition::tRequest request = {};
    std::string csvPath = {};  // empty: none; "-": standard output
    bool wantsHelp = false;
};

// Throws tMisuse for what is no option and for what the board can't do.
tOptions parseOptions(std::span<const char* const> arguments);
std::string getHelp();
