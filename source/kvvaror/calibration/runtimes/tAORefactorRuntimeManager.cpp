#include "kvvaror/calibration/runtimes/tAORefactorRuntimeManager.h"

#include "kvtaskp/streams.h"
#include "kvvaror/settings/aoSettings.h"

namespace nSylR100 {

void tAORefactorRuntimeManager::configureChannel(const nSylP100::tAODACChannelRecord& record,
                                                 tStatus2& status) {
    const nSylRLP100::tAOCapabilityRecord* const outputs = target_.descriptor->aoRecord;
    if (outputs == nullptr || record.channel >= outputs->channelCount)
        raise(status, kStatusInconsistent);
    tAO_DACSettings dac;
    tAOImmedWriterSettings writer;
    if (!tryAllocate(&status.code, [&] {
            dac.channels.push_back({record, {target_.deviceGUID, "AODAC", record.channel}});
            writer.factoryClassName = "nSylR100::tAOImmedWriterFactory";
        }))
        return;

    if (const auto known = outputs_.find(record.channel); known != outputs_.end()) {
        dac.setRuntimePrimitiveID(known->second.dac, status);
        runtime_.control(known->second.dac, nKvRt100::kControlUncommit, nullptr, nullptr, status);
        runtime_.update(dac, status);
        return runtime_.control(known->second.dac, nKvRt100::kControlCommit, nullptr, nullptr, status);
    }
    const tOutputIDs ids{runtime_.takePrimitiveID(dac, status), runtime_.takePrimitiveID(writer, status)};
    writer.stride = sizeof(u16);
    writer.dacSupervisorID = ids.dac;
    runtime_.add(dac, outputs->classNames->dac, status);
    runtime_.add(writer, outputs->classNames->immediateWriter, status);
    runtime_.reserve(status);
    replaceError(status, kStatusResourceGone, kStatusNotInThisMode);
    runtime_.commit(ids.dac, status);
    tryAllocate(&status.code, [&] { outputs_.emplace(record.channel, ids); });
    undoOnError(status, [this](tStatus2& own) { release(own); });
}

void tAORefactorRuntimeManager::writeCode(u32 channel, i32 code, tStatus2& status) {
    const auto output = outputs_.find(channel);
    if (output == outputs_.end())
        raise(status, kStatusInconsistent);
    nKvRt110::iRuntime* const runtime = runtime_.get(status);
    if (runtime == nullptr)
        return;
    nKvRt100::iPrimitiveSupervisor* const supervisor = runtime->beginStreamUse(output->second.writer, status);
    if (supervisor == nullptr)
        return raise(status, kStatusObjectMissing);
    const u16 sample = static_cast<u16>(code);
    auto* const writer = nKvBroker100::castTo<nKvStream100::iOutputStreamPrimitiveSupervisor>(supervisor);
    if (writer == nullptr)
        raise(status, kStatusWrongClass);
    else if (nKvStream100::iOutputStream* const stream = writer->getOutputStream(status))
        stream->write(1, 0, &sample, 0, status);
    runtime->endStreamUse(output->second.writer, status);
}

void tAORefactorRuntimeManager::release(tStatus2& status) {
    runtime_.release(status);
    outputs_.clear();
}

}  // namespace nSylR100
