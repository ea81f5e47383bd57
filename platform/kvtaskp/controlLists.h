#pragma once

#include "kvtaskp/tSettingsManager.h"

// An expert's lists of control operations, each written as a table:
//     addControlSteps({stepsOf<&tTimingExpert::addCommitControlOperations>(timing_.get()),
//                      {subsystem_, kControlCommit},
//                      tControlStep{subsystem_, kControlStart}.onlyIf(startsAtOnce)}, adder, status);
namespace nKvExpert200 {

// A line of such a table. It borrows what it names.
class tControlStep {
  public:
    using tAdder = iControlProviderExpert::tAdder;
    using tAddSteps = void (*)(void* expert, tAdder& adder, nKvDiag100::tStatus2& status);

    // The line adds nothing while the block is not committed.
    tControlStep(const tSettingsManagerBase& primitive, u32 controlCode)
        : primitive_(&primitive), controlCode_(controlCode) {}
    tControlStep(void* expert, tAddSteps addSteps) : expert_(expert), addSteps_(addSteps) {}

    tControlStep onlyIf(bool condition) const { return condition ? *this : tControlStep(nullptr, nullptr); }

    void addTo(tAdder& adder, nKvDiag100::tStatus2& status) const {
        if (primitive_ != nullptr)
            primitive_->addToChangeList(controlCode_, adder, status);
        else if (expert_ != nullptr && status.code >= 0)
            addSteps_(expert_, adder, status);
    }

  private:
    const tSettingsManagerBase* primitive_ = nullptr;
    u32 controlCode_ = 0;
    void* expert_ = nullptr;
    tAddSteps addSteps_ = nullptr;
};

// The line for all that another expert adds with one of its operations; nothing for a null expert.
template <auto operation, class Expert>
tControlStep stepsOf(Expert* expert) {
    return {expert, [](void* self, tControlStep::tAdder& adder, nKvDiag100::tStatus2& status) {
                (static_cast<Expert*>(self)->*operation)(adder, status);
            }};
}

inline void addControlSteps(std::initializer_list<tControlStep> steps, tControlStep::tAdder& adder,
                            nKvDiag100::tStatus2& status) {
    for (const tControlStep& step : steps)
        step.addTo(adder, status);
}

}  // namespace nKvExpert200
