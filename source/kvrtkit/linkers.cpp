#include "kvrtkit/linkers.h"

#include "kvdiagp/steps.h"

namespace nKvRtkit100 {

using nKvDiag100::tStatus2;

void tMultiLinker::link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) {
    nKvDiag100::runInOrder(
        members.size(), status, [&](std::size_t i, tStatus2& given) { members[i]->link(map, given); },
        [&](std::size_t i, tStatus2& own) { members[i]->unlink(own); });
}

void tMultiLinker::linkResource(tStatus2& status) {
    nKvDiag100::runInOrder(
        members.size(), status, [&](std::size_t i, tStatus2& given) { members[i]->linkResource(given); },
        [&](std::size_t i, tStatus2& own) { members[i]->unlinkResource(own); });
}

void tMultiLinker::unlinkResource(tStatus2& status) {
    nKvDiag100::undoInReverse(members.size(), status,
                              [&](std::size_t i, tStatus2& own) { members[i]->unlinkResource(own); });
}

void tMultiLinker::unlink(tStatus2& status) {
    nKvDiag100::undoInReverse(members.size(), status,
                              [&](std::size_t i, tStatus2& own) { members[i]->unlink(own); });
}

}  // namespace nKvRtkit100
