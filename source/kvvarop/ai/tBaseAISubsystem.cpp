#include "kvvarop/ai/tBaseAISubsystem.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

// Without a tap this does nothing, and the samples stay in the FIFO.
template <void (tBaseAITap::*kOperation)(tStatus2&)>
void tBaseAISubsystem::callTap(tBaseAISubsystem& all, tStatus2& status) {
    if (all.activeTap_ != nullptr)
        (all.activeTap_->*kOperation)(status);
}

// clang-format off
const std::array<nKvDiag100::tStep<tBaseAISubsystem>, 6> tBaseAISubsystem::kCommit{{
    {callTap<&tBaseAITap::attach>,                                   callTap<&tBaseAITap::detach>},
    {[](auto& all, auto& status) { all.frontEnd->commit(status); },  [](auto& all, auto& status) { all.frontEnd->uncommit(status); }},
    {[](auto& all, auto& status) { all.engine->commit(status); },    [](auto& all, auto& status) { all.engine->uncommit(status); }},
    {[](auto& all, auto& status) { all.converter->commit(status); }, [](auto& all, auto& status) { all.converter->uncommit(status); }},
    {[](auto& all, auto& status) { all.fifo->commit(status); },      [](auto& all, auto& status) { all.fifo->uncommit(status); }},
    {callTap<&tBaseAITap::commit>,                                   callTap<&tBaseAITap::uncommit>},
}};

const std::array<nKvDiag100::tStep<tBaseAISubsystem>, 4> tBaseAISubsystem::kArm{{
    {callTap<&tBaseAITap::arm>,                                      callTap<&tBaseAITap::disarm>},
    {[](auto& all, auto& status) { all.fifo->arm(status); },         [](auto& all, auto& status) { all.fifo->disarm(status); }},
    {[](auto& all, auto& status) { all.converter->arm(status); },    [](auto& all, auto& status) { all.converter->disarm(status); }},
    {[](auto& all, auto& status) { all.engine->arm(status); },       [](auto& all, auto& status) { all.engine->disarm(status); }},
}};
// clang-format on

void tBaseAISubsystem::createTaps(const nKvBroker100::tGUID& device, const nSylRLP100::tAIRecord& record,
                                  const tDeviceWindows& windows, const tBaseAIImmediateDMATap::tPort& port,
                                  std::string_view lastSamplesUnit, tStatus2& status) {
    sampleClockWait = std::make_unique<tBaseAIWFNSCPrimitive>(*engine, *converter);
    immediateTap = std::make_unique<tBaseAIImmediateTap>(device, record, *frontEnd, *dataPath, *converter,
                                                         *engine, *fifo);
    singlePointTap = std::make_unique<tBaseAIImmediateDMATap>(device, windows, port, *dataPath, *frontEnd,
                                                              *converter, *engine, *fifo);
    interruptTap =
        std::make_unique<tBaseAIInterruptTap>(*dataPath, *converter, *engine, *fifo, lastSamplesUnit);
    dmaTap = std::make_unique<tBaseAIDMATap>(*dataPath, *frontEnd, *converter, *engine, *fifo, status);
}

// Ends a run that is still going on, before its primitives are deleted.
tBaseAISubsystem::~tBaseAISubsystem() {
    endRun();
}

void tBaseAISubsystem::endRun() {
    if (engine != nullptr && engine->isRunning())
        nSylRLP100::runDropped([this](tStatus2& own) { disarmAll(own); });
}

void tBaseAISubsystem::commitAll(tStatus2& status) {
    reportCounterDMA(kStatusCounter0UsesDMA, status);
    if (status.code < 0)
        return;
    endRun();
    activeTap_ = findReservedTap();
    nKvDiag100::runSteps<tBaseAISubsystem>(*this, kCommit, status);
    reportCounterDMA(kWarningCounter0UsesDMA, status);
}

void tBaseAISubsystem::armAll(tStatus2& status) {
    reportCounterDMA(kStatusCounter0UsesDMA, status);
    if (status.code < 0)
        return;
    activeTap_ = findReservedTap();   // a tap that has not been committed refuses to arm
    dataPath->awaitLastConversion();  // of a run that was stopped a moment ago
    frontEnd->prepareRun(status);
    fifo->clear(status);
    engine->reprogramIfNeeded(status);
    nKvDiag100::runSteps<tBaseAISubsystem>(*this, kArm, status);
    reportCounterDMA(kWarningCounter0UsesDMA, status);
}

void tBaseAISubsystem::finishRecord(tStatus2& status) {
    engine->handleRecordEnd(status);
    if (activeTap_ != nullptr && activeTap_ == immediateTap.get())
        immediateTap->stop(status);
    reportCounterDMA(kWarningCounter0UsesDMA, status);
}

void tBaseAISubsystem::disarmAll(tStatus2& status) {
    nKvDiag100::undoSteps<tBaseAISubsystem>(*this, kArm, status);
    reportCounterDMA(kWarningCounter0UsesDMA, status);
}

void tBaseAISubsystem::uncommitAll(tStatus2& status) {
    endRun();
    nKvDiag100::undoSteps<tBaseAISubsystem>(*this, kCommit, status);
    reportCounterDMA(kWarningCounter0UsesDMA, status);
}

tBaseAITap* tBaseAISubsystem::findReservedTap() const {
    for (tBaseAITap* tap : std::initializer_list<tBaseAITap*>{immediateTap.get(), singlePointTap.get(),
                                                              interruptTap.get(), dmaTap.get()}) {
        if (tap != nullptr && tap->getState() != tBaseAITap::kReleased)
            return tap;
    }
    return nullptr;
}

}  // namespace nSylP100
