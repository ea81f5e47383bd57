#include "kvvarop/tDeadline.h"

namespace nSylP100 {

void tDeadline::setTimeout(u32 timeout, u32 unit, i32* code) {
    if (hasFailed(code))
        return;
    mode_ = timeout == 0 ? tMode::atOnce : timeout == kNever ? tMode::never : tMode::finite;
    if (mode_ == tMode::finite) {
        tTimeLimit::reset();
        arm(timeout, unit, code);
    }
}

void tDeadline::reset() {
    if (mode_ == tMode::finite)
        tTimeLimit::reset();
}

void tDeadline::startIfFinite(i32* code) {
    if (mode_ == tMode::finite)
        start(code);
}

bool tDeadline::isExpired(i32* code) const {
    return mode_ == tMode::atOnce || (mode_ == tMode::finite && isLimitReached(code));
}

u32 tDeadline::waitTimeout(i32* code) const {
    if (mode_ != tMode::finite)
        return mode_ == tMode::atOnce ? 0 : kNever;
    const u64 left = remaining(kMilliseconds, code);
    return left < kNever ? static_cast<u32>(left) : kNever;
}

}  // namespace nSylP100
