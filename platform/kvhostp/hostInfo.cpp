#include "kvhostp/hostInfo.h"

#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <limits>
#include <utility>

#include "kvhostp/threading/tClock.h"

namespace {

__extension__ using i128 = __int128;

// `count` of these units are count x seconds / perSecond seconds.
struct tTimeUnit {
    u32 code;
    u32 perSecond;
    u32 seconds;
};
constexpr tTimeUnit kTimeUnits[] = {
    {kTimeNanoseconds, 1'000'000'000, 1},
    {kTimeMicroseconds, 1'000'000, 1},
    {kTimeMilliseconds, 1'000, 1},
    {kTimeSeconds, 1, 1},
    {kTimeMinutes, 1, 60},
    {kTimeHours, 1, 3600},
    {kTimeDays, 1, 86400},
};

const tTimeUnit* findUnit(u32 unitCode, i32* code) {
    for (const tTimeUnit& unit : kTimeUnits) {
        if (unit.code == unitCode)
            return &unit;
    }
    setCode(code, kStatusInconsistent);
    return nullptr;
}

i64 clamp(i128 value, i32* code) {
    using tLimits = std::numeric_limits<i64>;
    if (value >= tLimits::min() && value <= tLimits::max())
        return static_cast<i64>(value);
    setCode(code, kStatusValueExceeds32Bits);
    return value < 0 ? tLimits::min() : tLimits::max();
}

i128 divideDown(i128 value, i128 by) {
    return value / by - (value % by < 0 ? 1 : 0);
}

tHostTimeAbsolute makeTime(i64 seconds, u64 fraction) {
    const u64 whole = static_cast<u64>(seconds);
    return {{static_cast<u32>(fraction), static_cast<u32>(fraction >> 32), static_cast<u32>(whole),
             static_cast<u32>(whole >> 32)}};
}

thread_local std::string_view currentHost;

}  // namespace

tHostTimeAbsolute tHostTimeAbsolute::fromCount(i64 count, u32 unitCode, i32* code) {
    if (hasFailed(code))
        return {};
    const tTimeUnit* unit = findUnit(unitCode, code);
    if (unit == nullptr)
        return {};
    const i128 scaled = i128{count} * unit->seconds;
    const i128 seconds = divideDown(scaled, unit->perSecond);
    const i128 rest = scaled - seconds * unit->perSecond;
    return makeTime(clamp(seconds, code),
                    static_cast<u64>(((rest << 64) + unit->perSecond / 2) / unit->perSecond));
}

i64 tHostTimeAbsolute::toCount(u32 unitCode, i32* code) const {
    if (hasFailed(code))
        return 0;
    const tTimeUnit* unit = findUnit(unitCode, code);
    if (unit == nullptr)
        return 0;
    const i64 seconds = static_cast<i64>(u64{words[3]} << 32 | words[2]);
    const i128 fraction = i128{u64{words[1]} << 32 | words[0]} * unit->perSecond;
    const i128 whole = i128{seconds} * unit->perSecond + (fraction >> 64);
    i128 count = divideDown(whole, unit->seconds);
    const i128 rest = ((whole - count * unit->seconds) << 64) + static_cast<u64>(fraction);
    const i128 half = i128{unit->seconds} << 63;
    if (rest > half || (rest == half && count % 2 != 0))
        ++count;
    return clamp(count, code);
}

tHostTimeAbsolute tHostTimeAbsolute::getLater(const tHostTimeAbsolute& step, u32 steps) const {
    tHostTimeAbsolute later;
    u64 sum = 0;
    for (std::size_t i = 0; i < words.size(); ++i) {
        sum += words[i] + u64{step.words[i]} * steps;
        later.words[i] = static_cast<u32>(sum);
        sum >>= 32;
    }
    return later;
}

tHostTimeAbsolute tHostSysInfo::getTime() {
    constexpr u64 k1904To1970 = 2082844800;
    constexpr u64 kPerSecond = 1'000'000'000;
    const u64 time = nKvHostSim::tClock::getUnixTimeOfZero() + tPlatformClock::now();
    return makeTime(time / kPerSecond + k1904To1970,
                    static_cast<u64>((i128{time % kPerSecond} << 64) / kPerSecond));
}

u32 tHostSysInfo::getProcessID() {
    return getpid();
}

tHostGUID generateGUID(i32* code) {
    tHostGUID guid;
    static_assert(sizeof guid == 16);
    if (hasFailed(code))
        return guid;
    if (getentropy(&guid, sizeof guid) != 0) {
        setCode(code, kStatusNoMemory);
        return {};
    }
    guid.data3 = (guid.data3 & 0x0FFF) | 0x4000;
    guid.data4[0] = (guid.data4[0] & 0x3F) | 0x80;
    return guid;
}

void tHostVersion::toString(std::array<char, 16>& text) const {
    std::snprintf(text.data(), text.size(), "%u.%u.%u%c%u", packed >> 24, packed >> 20 & 0xF,
                  packed >> 16 & 0xF, "dabf"[packed >> 14 & 3], packed & 0x3FFF);
}

namespace nKvHostSim {

tHostScope::tHostScope(std::string_view hostName) : previous_(std::exchange(currentHost, hostName)) {}

tHostScope::~tHostScope() {
    currentHost = previous_;
}

std::string_view tHostScope::getCurrentHost() {
    return currentHost;
}

}  // namespace nKvHostSim
