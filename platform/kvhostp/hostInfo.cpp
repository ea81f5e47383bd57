#include "kvhostp/hostInfo.h"

#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <limits>
#include <utility>

#include "kvhostp/threading/tClock.h"

namespace {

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

// a x b + c, or the nearest value that there is.
i64 multiplyAndAdd(i64 a, i64 b, i64 c, i32* code) {
    i64 result = 0;
    if (!__builtin_mul_overflow(a, b, &result) && !__builtin_add_overflow(result, c, &result))
        return result;
    setCode(code, kStatusValueExceeds32Bits);
    return a < 0 ? std::numeric_limits<i64>::min() : std::numeric_limits<i64>::max();
}

i64 divideDown(i64 value, i64 by) {
    return value / by - (value % by < 0 ? 1 : 0);
}

// Part / whole, which is below 1, in units of 2^-64.
u64 getFraction(u32 part, u32 whole) {
    const u64 high = (u64{part} << 32) / whole, rest = (u64{part} << 32) % whole;
    return high << 32 | ((rest << 32) + whole / 2) / whole;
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
    const i64 scaled = multiplyAndAdd(count, unit->seconds, 0, code);
    const i64 seconds = divideDown(scaled, unit->perSecond);
    return makeTime(seconds,
                    getFraction(static_cast<u32>(scaled - seconds * unit->perSecond), unit->perSecond));
}

i64 tHostTimeAbsolute::toCount(u32 unitCode, i32* code) const {
    if (hasFailed(code))
        return 0;
    const tTimeUnit* unit = findUnit(unitCode, code);
    if (unit == nullptr)
        return 0;
    const u64 low = u64{words[0]} * unit->perSecond;
    const u64 high = u64{words[1]} * unit->perSecond + (low >> 32);
    i64 seconds = static_cast<i64>(u64{words[3]} << 32 | words[2]);
    i64 partOfSecond = static_cast<i64>(high >> 32);
    if (seconds < 0) {  // both get the same sign, so that the product exceeds only what the sum does
        ++seconds;
        partOfSecond -= unit->perSecond;
    }
    i32 excess = 0;
    const i64 whole = multiplyAndAdd(seconds, unit->perSecond, partOfSecond, &excess);
    if (excess != 0) {
        setCode(code, excess);
        return whole;
    }
    const i64 count = divideDown(whole, unit->seconds);
    // The rest is (whole - count x unit) + fraction x 2^-64. Twice that against the unit tells how to round.
    const u64 fraction = high << 32 | (low & 0xFFFFFFFF);
    const u64 twice = 2 * static_cast<u64>(whole - count * unit->seconds) + (fraction >> 63);
    const bool isPastHalf = twice > unit->seconds || (twice == unit->seconds && fraction << 1 != 0);
    const bool isUneven = twice == unit->seconds && count % 2 != 0;
    return multiplyAndAdd(count, 1, isPastHalf || isUneven ? 1 : 0, code);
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
    constexpr u32 kPerSecond = 1'000'000'000;
    const u64 time = nKvHostSim::tClock::getUnixTimeOfZero() + tPlatformClock::now();
    return makeTime(time / kPerSecond + k1904To1970,
                    getFraction(static_cast<u32>(time % kPerSecond), kPerSecond));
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
