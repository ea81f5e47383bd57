#include "kvvarop/aoRefactor/tAO_DACArray.h"

#include <utility>

#include "kvdiagp/steps.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

void tAO_DACArray::commit(tStatus2& status) {
    if (hasDACs(status))
        runInOrder(
            dacs.size(), status, [this](std::size_t i, tStatus2& given) { dacs[i]->commit(given); },
            [this](std::size_t i, tStatus2& own) { dacs[i]->uncommit(own); });
}

void tAO_DACArray::uncommit(tStatus2& status) {
    if (!hasDACs(status))
        return;
    for (iAO_DAC* const dac : dacs)
        runMerged(status, [dac](tStatus2& own) { dac->uncommit(own); });
    if (std::exchange(isGrounding_, false))
        runMerged(status, [this](tStatus2& own) { endGrounding(own); });
}

void tAO_DACArray::setGlobalControl(bool on, tStatus2& status) {
    if (hasDACs(status))
        dacs.front()->setGlobalControl(on, status);
    if (status.code >= 0)
        isGrounding_ = on;
}

// Ends the grounding, so that the next task can drive the pins. The outputs of this task stay at 0 V, and do
// not jump back to their last voltage.
void tAO_DACArray::endGrounding(tStatus2& status) {
    constexpr u16 kZero = 0;
    for (iAO_DAC* const dac : dacs)
        dac->writeValue(&kZero, status);
    setGlobalControl(false, status);
}

bool tAO_DACArray::hasDACs(tStatus2& status) const {
    if (dacs.empty())
        raise(status, kStatusObjectMissing);
    return !dacs.empty();
}

}  // namespace nSylP100
