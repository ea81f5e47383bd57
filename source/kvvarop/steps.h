#pragma once

#include <cstddef>
#include <span>

#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

// What is done in several steps is undone by the same list, last step first.
template <class Owner>
struct tStep {
    void (*run)(Owner&, nKvDiag100::tStatus2&);
    void (*undo)(Owner&, nKvDiag100::tStatus2&);
};

// Takes back the first `count` steps, each with a status of its own; the first error of them is merged into
// `status`.
template <class Owner>
void unwindFrom(std::size_t count, Owner& owner, std::span<const tStep<Owner>> steps,
                nKvDiag100::tStatus2& status) {
    while (count > 0) {
        --count;
        nSylRLP100::runMerged(status, [&](nKvDiag100::tStatus2& own) { steps[count].undo(owner, own); });
    }
}

// Runs all steps or, after an error, none.
template <class Owner>
void runSteps(Owner& owner, std::span<const tStep<Owner>> steps, nKvDiag100::tStatus2& status) {
    for (std::size_t done = 0; done < steps.size() && status.code >= 0; ++done) {
        steps[done].run(owner, status);
        if (status.code < 0) {
            nKvDiag100::tStatus2 dropped;
            unwindFrom(done, owner, steps, dropped);
        }
    }
}

}  // namespace nSylP100
