#pragma once

#include <gtest/gtest.h>

#include <optional>
#include <string_view>

#include "kvdiagp/status.h"
#include "support/allocations.h"

namespace nTest {

// The status of `step` when one of its allocations is refused; nothing when it needs no more than `granted`,
// and then it must have succeeded.
template <class Step>
std::optional<nKvDiag100::tStatus2> refuse(u64 granted, Step step) {
    nKvDiag100::tStatus2 status;
    {
        const tRefusedAllocation refusal(granted);
        step(status);
        if (refusal.hasHappened())
            return status;
    }
    EXPECT_GE(status.code, 0);
    return std::nullopt;
}

// Refuses each allocation of a call in turn; the call answers its code. `check` comes after each try.
template <class Call, class Check>
void expectEachRefusalTold(Call call, Check check) {
    bool wasRefused = true;
    for (u64 granted = 0; wasRefused && !testing::Test::HasFailure(); ++granted) {
        SCOPED_TRACE(testing::Message() << "after " << granted);
        i32 code = 0;
        {
            const tRefusedAllocation refusal(granted);
            code = call();
            wasRefused = refusal.hasHappened();
        }
        EXPECT_EQ(code, wasRefused ? kStatusNoMemory : 0);
        check();
    }
}

// A worker thread, which is made with its board, has a code of its own for its two events and its lock.
inline testing::AssertionResult isLackOfMemory(const nKvDiag100::tStatus2& status) {
    const bool isOfWorker = std::string_view(status.getFile()) == "tSingleActionOnceSignallableThread" &&
                            (status.getLine() == 69 || status.getLine() == 83 || status.getLine() == 92);
    return testing::AssertionResult(status.code == (isOfWorker ? kStatusInconsistent : kStatusNoMemory))
           << status.code << " from " << status.getFile() << ':' << status.getLine();
}

}  // namespace nTest
