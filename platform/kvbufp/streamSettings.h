#pragma once

#include "kvbufp/buffers.h"
#include "kvbufp/settingMacro.h"

// The settings blocks of buffered streams. An aggregate is one sample of every channel of the stream.
namespace nKvBufR100 {

using nKvBuf100::tBehavior;

class tBufferStreamUserModeSettings
    : public tListedSettings<tBufferStreamUserModeSettings, nKvRt100::tPrimitiveSettings> {
    // clang-format off
    KV_SETTING(u32,         KernelPrimitiveID,                nKvRt100::kNoPrimitiveID)  // owner of the buffer
    KV_SETTING(u32,         MainBufferSizeInSampleAggregates, 0)
    KV_SETTING(u32,         SampleAggregateSizeInBytes,       1)
    KV_SETTING(u32,         AccessorDeployment,               1)                // for the real library alone, like the next
    KV_SETTING(std::string, BufferUpdaterDispatcherName,      {})
    KV_SETTING(tBehavior,   Behavior,                         tBehavior::wait)  // of reads and writes
    KV_SETTING(u32,         SleepTime,                        1)                // milliseconds
    KV_SETTING(u32,         IsEventMessagingEnabled,          1)                // tells of the end of a run
    // clang-format on

  public:
    static auto listFields(auto& r) {
        return fields(r.KernelPrimitiveID_, r.MainBufferSizeInSampleAggregates_,
                      r.SampleAggregateSizeInBytes_, r.AccessorDeployment_, r.BufferUpdaterDispatcherName_,
                      r.Behavior_, r.SleepTime_, r.IsEventMessagingEnabled_);
    }
};

class tBufferInputStreamUserModeSettings
    : public tListedSettings<tBufferInputStreamUserModeSettings, tBufferStreamUserModeSettings> {
    // clang-format off
    KV_SETTING(u32, MirrorBufferSizeInSampleAggregates,  0)  // for the real library alone
    KV_SETTING(u32, IsContinuous,                        0)  // 1: without a total
    KV_SETTING(u32, IsOverwritingInMainBufferAllowed,    0)
    KV_SETTING(u32, PreReferenceTriggerSampleAggregates, 0)  // not 0: the last aggregates before the end are the record
    KV_SETTING(u64, TotalSampleAggregatesToAcquire,      0)  // 0: without a total
    KV_SETTING(f64, SampleAggregatesPerSecond,           0)  // for time stamps
    // clang-format on

  public:
    static auto listFields(auto& r) {
        return fields(r.MirrorBufferSizeInSampleAggregates_, r.IsContinuous_,
                      r.IsOverwritingInMainBufferAllowed_, r.PreReferenceTriggerSampleAggregates_,
                      r.TotalSampleAggregatesToAcquire_, r.SampleAggregatesPerSecond_);
    }
    const char* getSupervisorClassName() const { return "nKvBufR100::tBufferInputStreamUserModeSupervisor"; }
};

class tBufferOutputStreamUserModeSettings
    : public tListedSettings<tBufferOutputStreamUserModeSettings, tBufferStreamUserModeSettings> {
    // clang-format off
    KV_SETTING(u32, IsRegenerationFromMainBufferAllowed,       0)
    KV_SETTING(u32, UseOnlyOnboardMemory,                      0)  // the board repeats the whole buffer
    KV_SETTING(u32, DeviceFIFOTransferRequestConditionInBytes, 0)  // for the real library alone
    KV_SETTING(u32, SampleAggregatesProducedPrimitiveID,       nKvRt100::kNoPrimitiveID)  // primitive that counts them
    KV_SETTING(u32, SampleAggregatesProducedControlCode,       0)                         // control code that reads it
    // clang-format on

  public:
    static auto listFields(auto& r) {
        return fields(r.IsRegenerationFromMainBufferAllowed_, r.UseOnlyOnboardMemory_,
                      r.DeviceFIFOTransferRequestConditionInBytes_, r.SampleAggregatesProducedPrimitiveID_,
                      r.SampleAggregatesProducedControlCode_);
    }
    const char* getSupervisorClassName() const { return "nKvBufR100::tBufferOutputStreamUserModeSupervisor"; }
};

template <class Block>
class tBufferStreamKernelModeSettings : public tListedSettings<Block, nKvRt100::tPrimitiveSettings> {
    KV_SETTING(u32, AccessorDeployment, 1)  // for the real library alone, like the next
    KV_SETTING(std::string, BufferUpdaterDispatcherName, {})

  public:
    static auto listFields(auto& r) { return fields(r.AccessorDeployment_, r.BufferUpdaterDispatcherName_); }
};

class tBufferInputStreamKernelModeSettings
    : public tBufferStreamKernelModeSettings<tBufferInputStreamKernelModeSettings> {
  public:
    const char* getSupervisorClassName() const {
        return "nKvBufR100::tBufferInputStreamKernelModeSupervisor";
    }
};

class tBufferOutputStreamKernelModeSettings
    : public tBufferStreamKernelModeSettings<tBufferOutputStreamKernelModeSettings> {
  public:
    const char* getSupervisorClassName() const {
        return "nKvBufR100::tBufferOutputStreamKernelModeSupervisor";
    }
};

}  // namespace nKvBufR100
