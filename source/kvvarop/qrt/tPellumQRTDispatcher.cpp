/*
 * Maps the two FIFO sources to the enable and level fields of the input and output registers. The
 * base class asks isEnabled() before isAsserted() when it serves an interrupt. With a null output
 * that source is never enabled or asserted, and writeEnable() ignores it.
 */
#include "kvvarop/qrt/tPellumQRTDispatcher.h"

namespace nSylP100 {

using namespace nSylRLP100::nQRT;
using nKvDiag100::tStatus2;

void tPellumQRTDispatcher::writeEnable(u32 source, bool on, tStatus2& status) {
    if (source == kPellumAIFIFO)
        input_.writeField(kEnableInputInterrupt, on, &status);
    else if (output_ != nullptr)
        output_->writeField(kEnableOutputInterrupt, on, &status);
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

}  // namespace nSylP100
