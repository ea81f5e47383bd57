#pragma once

#include <cstdint>
#include <string_view>

#define KV_STATUS(name, number, sentence) inline constexpr std::int32_t name = number;
#include "kvhostp/status/statusTable.h"
#undef KV_STATUS

// What happened, in one sentence; empty for 0 and for a number that is no code.
std::string_view describeStatusCode(std::int32_t code);
