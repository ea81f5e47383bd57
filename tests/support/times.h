#pragma once

#include "kvhostp/hostTypes.h"

// The platform's clock counts nanoseconds.
inline constexpr u64 kMicrosecond = 1'000, kMillisecond = 1'000'000, kSecond = 1'000'000'000;
