#include "kvvaror/calibration/runtimes/tAORefactorRuntimeManager.h"

#include "kvtaskp/streams.h"
#include "kvvaror/settings/aoSettings.h"

namespace nSylR100 {

namespace {

tAO_DACSettings describeDAC(const tCalibrationTarget& target, const nSylP100::tAODACChannelRecord& record,
                            nKvDiag100::tStatus2& status) {
    tAO_DACSettings dac;
    tryAllocate(&status.code,
                [&] { dac.channels.push_back({record, {target.deviceGUID, "AODAC", record.channel}}); });
    return dac;
}

}  // namespace

void tAORefactorRuntimeManager::reserve(tStatus2& status) {
    const nSylRLP100::tAOCapabilityRecord* const record = target_.descriptor->aoRecord;
    if (status.code < 0 || record == nullptr || runtime_.exists())
        return;
    tryAllocate(&status.code, [&] {
        for (u32 channel = 0; channel < record->channelCount; ++channel) {
            tAO_DACSettings dac = describeDAC(target_, {.channel = channel}, status);
            tAOImmedWriterSettings writer;
            outputs_.push_back(
                {runtime_.takePrimitiveID(dac, status), runtime_.takePrimitiveID(writer, status)});
            writer.factoryClassName = "nSylR100::tAOImmedWriterFactory";
            writer.stride = sizeof(u16);
            writer.dacSupervisorID = outputs_.back().dac;
            runtime_.add(dac, record->classNames->dac, status);
            runtime_.add(writer, record->classNames->immediateWriter, status);
        }
    });
    runtime_.reserve(status);
    replaceError(status, kStatusResourceGone, kStatusNotInThisMode);
    undoOnError(status, [this](tStatus2& own) { release(own); });
}

void tAORefactorRuntimeManager::configureChannel(const nSylP100::tAODACChannelRecord& record,
                                                 tStatus2& status) {
    reserve(status);
    if (record.channel >= outputs_.size())
        raise(status, kStatusInconsistent);
    tAO_DACSettings dac = describeDAC(target_, record, status);
    if (status.code < 0)
        return;
    tOutput& output = outputs_[record.channel];
    dac.setRuntimePrimitiveID(output.dac, status);
    if (output.isCommitted) {
        runtime_.control(output.dac, nKvRt100::kControlUncommit, nullptr, nullptr, status);
        runtime_.update(dac, status);
        return runtime_.control(output.dac, nKvRt100::kControlCommit, nullptr, nullptr, status);
    }
    runtime_.update(dac, status);
    runtime_.commit(output.dac, status);
    output.isCommitted = status.code >= 0;
}

void tAORefactorRuntimeManager::writeCode(u32 channel, i32 code, tStatus2& status) {
    if (channel >= outputs_.size() || !outputs_[channel].isCommitted)
        raise(status, kStatusInconsistent);
    nKvRt110::iRuntime* const runtime = runtime_.get(status);
    if (runtime == nullptr)
        return;
    nKvRt100::iPrimitiveSupervisor* const supervisor =
        runtime->beginStreamUse(outputs_[channel].writer, status);
    if (supervisor == nullptr)
        return raise(status, kStatusObjectMissing);
    const u16 sample = static_cast<u16>(code);
    auto* const writer = nKvBroker100::castTo<nKvStream100::iOutputStreamPrimitiveSupervisor>(supervisor);
    if (writer == nullptr)
        raise(status, kStatusWrongClass);
    else if (nKvStream100::iOutputStream* const stream = writer->getOutputStream(status))
        stream->write(1, 0, &sample, 0, status);
    runtime->endStreamUse(outputs_[channel].writer, status);
}

void tAORefactorRuntimeManager::release(tStatus2& status) {
    runtime_.release(status);
    outputs_.clear();
}

}  // namespace nSylR100
