#include "kvrtkit/reservers.h"

#include "kvdiagp/steps.h"

namespace nKvRtkit100 {

using nKvDiag100::tStatus2;

void tMultiReserver::reserve(tStatus2& status) {
    nKvDiag100::runInOrder(
        members.size(), status, [this](std::size_t i, tStatus2& given) { members[i]->reserve(given); },
        [this](std::size_t i, tStatus2& own) { members[i]->release(own); });
}

void tMultiReserver::release(tStatus2& status) {
    nKvDiag100::undoInReverse(members.size(), status,
                              [this](std::size_t i, tStatus2& own) { members[i]->release(own); });
}

}  // namespace nKvRtkit100
