#include "kvtaskp/tSettingsManager.h"

#include "kvdiagp/statusHelpers.h"

namespace nKvExpert200 {

using nKvDiag100::tStatus2;

namespace {

enum tEnvironmentKind : u32 { kUserModeSide = 1, kBoardSide = 2 };

nKvRt100::tEnvironmentID makeEnvironment(tEnvironmentKind kind) {
    nKvRt100::tEnvironmentID environment;
    environment.kind = kind;
    return environment;
}

}  // namespace

nKvRt100::tEnvironmentID getUserModeEnvironment() {
    return makeEnvironment(kUserModeSide);
}

nKvRt100::tEnvironmentID getBoardEnvironment() {
    return makeEnvironment(kBoardSide);
}

tSettingsManagerBase::~tSettingsManagerBase() {
    if (primitiveID_ != nKvRt100::kNoPrimitiveID)
        nKvDiag100::runDropped([this](tStatus2& own) { task_->releasePrimitiveID(primitiveID_, own); });
}

void tSettingsManagerBase::initialize(iTaskFacade* task, const nKvRt100::tEnvironmentID& environment,
                                      std::string_view supervisorClassName, tStatus2& status) {
    tryAllocate(&status.code, [&] {
        environment_ = environment;
        className_ = supervisorClassName;
    });
    if (status.code < 0)
        return;
    task_ = task;
    primitiveID_ = task->allocatePrimitiveID(status);
    getBlock().setRuntimePrimitiveID(primitiveID_, status);
}

// A block counts as committed after a failed add too, and the next update files it. If the task had no memory
// even for the class name, it does not know the id, and the block is added again.
void tSettingsManagerBase::commit(u32 linksChanged, tStatus2& status) {
    if (status.code < 0)
        return;
    if (task_ == nullptr)
        return raise(status, kStatusObjectMissing);
    tStatus2 update;
    if (isCommitted_)
        task_->updatePrimitiveSettings(getBlock(), environment_, linksChanged, update);
    if (!isCommitted_ || update.code == kStatusObjectMissing)
        task_->addPrimitiveSettings(getBlock(), className_, environment_, status);
    else
        status.mergeStatus(update);
    isCommitted_ = true;
}

void tSettingsManagerBase::uncommit(tStatus2& status) {
    if (status.code < 0 || !isCommitted_)
        return;
    task_->removePrimitiveSettings(primitiveID_, environment_, status);
    isCommitted_ = false;
}

void tSettingsManagerBase::addToChangeList(u32 controlCode, iControlProviderExpert::tAdder& adder,
                                           tStatus2& status) const {
    if (status.code >= 0 && isCommitted_)
        adder.addItem({primitiveID_, controlCode}, status);
}

void tSettingsManagerBase::updateDataTerminal(nKvScale200::tTerminal& terminal, u32 frameSize,
                                              nKvScale200::iStreamFlavor* flavor, tStatus2& status) const {
    terminal.setEnvironment(environment_, status);
    terminal.setRawDataWidth(frameSize, status);
    terminal.setPrimitiveID(primitiveID_, status);
    terminal.setStreamFlavor(flavor, status);
}

}  // namespace nKvExpert200
