#pragma once

#include "kvrtp/parameterBlocks.h"

namespace nKvRtkit100 {

// Checks the parameter blocks of a supervisor's own control codes.
struct tParameterBlockValidateHelper {
    static void checkPresent(const nKvRt100::iControlParameterBlock* block, nKvDiag100::tStatus2& status);
    // After the values have been read or written: whether they had room in the block.
    static void checkReadStatus(i32 code, nKvDiag100::tStatus2& status);
};

}  // namespace nKvRtkit100
