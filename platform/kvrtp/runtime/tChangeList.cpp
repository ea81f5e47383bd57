#include "kvrtp/runtime/tChangeList.h"

#include "kvdiagp/statusHelpers.h"

namespace nKvRt100 {

tEnvironmentID::tEnvironmentID(u32 kind, std::string_view hostName, nKvDiag100::tStatus2& status)
    : kind(kind) {
    tryAllocate(&status.code, [&] { this->hostName = hostName; });
}

std::unique_ptr<iRuntimeSpecificationChangeList> tRuntimeSpecificationChangeListFactory::createChangeList(
    nKvDiag100::tStatus2& status) {
    std::unique_ptr<iRuntimeSpecificationChangeList> list;
    tryAllocate(&status.code, [&] { list = std::make_unique<nKvRt110::tChangeList>(); });
    return list;
}

void tRuntimeSpecificationChangeListFactory::destroyChangeList(
    std::unique_ptr<iRuntimeSpecificationChangeList>, nKvDiag100::tStatus2&) {}

}  // namespace nKvRt100

namespace nKvRt110 {

using nKvRt100::iPrimitiveSettings;
using nKvRt100::tEnvironmentID;

void tChangeList::addPrimitive(const iPrimitiveSettings& settings, std::string_view supervisorClassName,
                               const tEnvironmentID&, nKvDiag100::tStatus2& status) {
    append(tChange::kAdd, settings, supervisorClassName, 0, status);
}

void tChangeList::updatePrimitive(const iPrimitiveSettings& settings, const tEnvironmentID&, u32 linksChanged,
                                  nKvDiag100::tStatus2& status) {
    append(tChange::kUpdate, settings, {}, linksChanged, status);
}

void tChangeList::removePrimitive(u32 primitiveID, const tEnvironmentID&, nKvDiag100::tStatus2& status) {
    nKvDiag100::tStatus2 own;
    tryAllocate(&own.code,
                [&] { changes_.push_back({tChange::kRemove, primitiveID, nullptr, std::string()}); });
    status.mergeStatus(own);
}

void tChangeList::clear(nKvDiag100::tStatus2&) {
    changes_.clear();
}

void tChangeList::append(tChange::tKind kind, const iPrimitiveSettings& settings, std::string_view className,
                         u32 linksChanged, nKvDiag100::tStatus2& status) {
    if (status.code < 0)
        return;
    const u32 primitiveID = settings.getRuntimePrimitiveID(status);
    if (primitiveID == nKvRt100::kNoPrimitiveID) {
        raise(status, kStatusInconsistent);
        return;
    }
    auto copy = nKvBroker100::takeAs<iPrimitiveSettings>(settings.clone(&status.code), &status.code);
    tryAllocate(&status.code, [&] {
        changes_.push_back({kind, primitiveID, std::move(copy), std::string(className), linksChanged});
    });
}

}  // namespace nKvRt110
