#include "kvrtkit/tParameterBlockValidateHelper.h"

#include "kvvarorlp/statusHelpers.h"

namespace nKvRtkit100 {

void tParameterBlockValidateHelper::checkPresent(const nKvRt100::iControlParameterBlock* block,
                                                 nKvDiag100::tStatus2& status) {
    if (block == nullptr)
        raise(status, kStatusObjectMissing, {"tParameterBlockValidateHelper", nKvDiag100::tReportID{29}});
}

void tParameterBlockValidateHelper::checkReadStatus(i32 code, nKvDiag100::tStatus2& status) {
    if (code == kWarningBlockTooShort)
        raise(status, kStatusInconsistent, {"tParameterBlockValidateHelper", nKvDiag100::tReportID{47}});
    else if (code < 0)
        setCode(&status.code, code);
}

}  // namespace nKvRtkit100
