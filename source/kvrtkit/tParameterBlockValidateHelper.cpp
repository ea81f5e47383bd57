#include "kvrtkit/tParameterBlockValidateHelper.h"

#include "kvvarorlp/statusHelpers.h"

namespace nKvRtkit100 {

namespace {

constexpr char kUnit[] = "tParameterBlockValidateHelper";
constexpr i32 kBlockTooShort = 88800;

}  // namespace

void tParameterBlockValidateHelper::checkPresent(const nKvRt100::iControlParameterBlock* block,
                                                 nKvDiag100::tStatus2& status) {
    if (block == nullptr)
        nSylRLP100::raise(status, nSylRLP100::kStatusObjectMissing, kUnit, 29);
}

void tParameterBlockValidateHelper::checkAccess(i32 code, nKvDiag100::tStatus2& status) {
    if (code == kBlockTooShort)
        nSylRLP100::raise(status, nSylRLP100::kStatusValueOutsideTable, kUnit, 47);
    else if (code < 0)
        setCode(&status.code, code);
}

}  // namespace nKvRtkit100
