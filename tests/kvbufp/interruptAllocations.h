#pragma once

#include <atomic>

#include "kvhostp/hostTypes.h"

// How often a thread of this program has asked for memory at interrupt level.
extern std::atomic<u32> interruptAllocations;
