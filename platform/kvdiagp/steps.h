#pragma once

#include <cstddef>
#include <span>

#include "kvdiagp/statusHelpers.h"

namespace nKvDiag100 {

// What is done in several steps is undone by the same list, last step first.
template <class Owner>
struct tStep {
    void (*run)(Owner&, tStatus2&);
    void (*undo)(Owner&, tStatus2&);
};

// Takes back the first `count` steps, last step first, each with a status of its own; the first error of them
// is merged into `status`.
template <class Undo>
void undoInReverse(std::size_t count, tStatus2& status, Undo undo) {
    while (count > 0) {
        --count;
        runMerged(status, [&](tStatus2& own) { undo(count, own); });
    }
}

// Does all steps or, after an error, none. The step that fails takes itself back.
template <class Run, class Undo>
void runInOrder(std::size_t count, tStatus2& status, Run run, Undo undo) {
    for (std::size_t done = 0; done < count && status.code >= 0; ++done) {
        run(done, status);
        undoOnError(status, [&](tStatus2& own) { undoInReverse(done, own, undo); });
    }
}

template <class Owner>
void undoSteps(Owner& owner, std::span<const tStep<Owner>> steps, tStatus2& status) {
    undoInReverse(steps.size(), status,
                  [&](std::size_t step, tStatus2& own) { steps[step].undo(owner, own); });
}

template <class Owner>
void runSteps(Owner& owner, std::span<const tStep<Owner>> steps, tStatus2& status) {
    runInOrder(
        steps.size(), status, [&](std::size_t step, tStatus2& given) { steps[step].run(owner, given); },
        [&](std::size_t step, tStatus2& own) { steps[step].undo(owner, own); });
}

}  // namespace nKvDiag100
