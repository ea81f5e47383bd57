#include "kvvarop/qrt/tPellumQRTDispatcher.h"

#include <algorithm>

namespace nSylP100 {

using namespace nSylRLP100::nQRT;
using nKvDiag100::tStatus2;

void tPellumQRTDispatcher::connect(tStatus2& status) {
    chip_.attachHandler(nKvQrt200::kPassThru1, this, this, status);
}

void tPellumQRTDispatcher::disconnect(tStatus2& status) {
    chip_.disableSource(nKvQrt200::kPassThru1, status);
    chip_.detachHandler(nKvQrt200::kPassThru1, status);
}

void tPellumQRTDispatcher::switchSource(u32 source, bool on, tStatus2& status) {
    if (on)
        chip_.enableSource(nKvQrt200::kPassThru1, status);
    if (source == kPellumAIFIFO)
        input_.writeField(kEnableInputInterrupt, on, &status);
    else if (output_ != nullptr)
        output_->writeField(kEnableOutputInterrupt, on, &status);
    if (!isEnabled(kPellumAIFIFO) && !isEnabled(kPellumAOFIFO))
        chip_.disableSource(nKvQrt200::kPassThru1, status);
}

bool tPellumQRTDispatcher::isEnabled(u32 source) const {
    if (source == kPellumAIFIFO)
        return input_.getField(kEnableInputInterrupt, nullptr) != 0;
    return output_ != nullptr && output_->getField(kEnableOutputInterrupt, nullptr) != 0;
}

bool tPellumQRTDispatcher::isAsserted(u32 source, tStatus2& status) {
    if (status.code < 0)
        return false;
    if (source == kPellumAIFIFO)
        return input_.readField(kIsInputLevelReached, &status) != 0;
    return output_ != nullptr && output_->readField(kIsOutputLevelFree, &status) != 0;
}

u32 tPellumQRTDispatcher::handlePrimary() {
    constexpr u32 kHandled = 1;
    tStatus2 status;
    u32 most = 0;
    for (u32 source = 0; source < kPellumSourceCount; ++source) {
        if (!isEnabled(source) || !isAsserted(source, status))
            continue;
        if (!hasHandler(source))  // nobody waits for it, but it would hold the line up
            switchSource(source, false, status);
        most = std::max(most, hasHandler(source) ? callPrimary(source) : kHandled);
    }
    return most;
}

}  // namespace nSylP100
