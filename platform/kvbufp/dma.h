#pragma once

#include <vector>

#include "kvbufp/buffers.h"
#include "kvbufp/serial.h"
#include "kvbufp/settingMacro.h"
#include "kvhostp/iDMAChannel.h"

class iBus;
class iDevice;

namespace nKvBufD100 {

using nKvBroker100::fields;

// ---- The DMA channels of a board

// Lends the channels of a device's bus. Its destructor gives back the bus and all channels that are still
// lent.
class tHostDMAReservationStrategy {
  public:
    tHostDMAReservationStrategy(u32 deviceID, nKvDiag100::tStatus2& status);
    ~tHostDMAReservationStrategy();
    tHostDMAReservationStrategy(const tHostDMAReservationStrategy&) = delete;
    tHostDMAReservationStrategy& operator=(const tHostDMAReservationStrategy&) = delete;

    iDMAChannel* reserveChannel(nKvDiag100::tStatus2& status);
    void releaseChannel(iDMAChannel* channel, nKvDiag100::tStatus2& status);

  private:
    iDevice* device_ = nullptr;
    iBus* bus_ = nullptr;
    std::vector<iDMAChannel*> lent_;
};

// Where the DMA taps find the channels of a board, from any thread. A driver registers its board before it
// offers any pool to tasks, and unregisters it when all its pools are withdrawn. The strategy must live until
// then.
class tDeviceRegistrar {
  public:
    static void registerDevice(const nKvBroker100::tGUID& device, tHostDMAReservationStrategy* strategy,
                               nKvDiag100::tStatus2& status);
    static void unregisterDevice(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
    static iDMAChannel* reserveChannel(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
    static void releaseChannel(const nKvBroker100::tGUID& device, iDMAChannel* channel,
                               nKvDiag100::tStatus2& status);
};

// How a channel is to move its data. The two kinds of attributes are numbered separately; setting one again
// replaces it.
class tDMAConfigParamBlock {
  public:
    void set(u32 attribute, u32 value, nKvDiag100::tStatus2& status);
    void setEnumerated(u32 attribute, u32 value, nKvDiag100::tStatus2& status);
    void applyTo(iDMAChannel& channel, i32* code) const;  // in the order in which they were set first

    static auto listFields(auto& r) { return fields(r.entries_); }

  private:
    struct tEntry {
        u32 isEnumerated = 0, attribute = 0, value = 0;
        static auto listFields(auto& r) { return fields(r.isEnumerated, r.attribute, r.value); }
    };
    void store(const tEntry& entry, nKvDiag100::tStatus2& status);

    std::vector<tEntry> entries_;
};

// Attributes of a channel that this library reads or that its users set.
inline constexpr u32 kDMABytesPerCount = 0;     // of the channel's transfer count
inline constexpr u32 kDMABytesPerTransfer = 2;  // what the board moves together: 1, 2 or 4
// A simulated board does without these attributes, but a real one needs them. They tell whether an input's
// FIFO is in the large memory of an FPGA or a small one on the chip, and when an output's FIFO asks for data.
inline constexpr u32 kDMAAttribute3 = 3, kDMAAttribute3Value = 4;
inline constexpr u32 kDMAInputFIFOKind = 0x10001, kDMAFromLargeMemory = 0x10004, kDMAFromSmallFIFO = 0x10005;
inline constexpr u32 kDMAOutputRequest = 0x10003, kDMAKeepFIFOFilled = 0x1000C, kDMAOneSampleAhead = 0x1000D;

class tDMATapPrimitiveSettings
    : public nKvBufR100::tListedSettings<tDMATapPrimitiveSettings, nKvRt100::tPrimitiveSettings> {
    KV_SETTING(nKvBroker100::tGUID, DeviceGUID, {})
    KV_SETTING(tDMAConfigParamBlock, DMAConfiguration, {})

  public:
    static auto listFields(auto& r) { return fields(r.DeviceGUID_, r.DMAConfiguration_); }
    const char* getSupervisorClassName() const { return "nKvBufD100::tDMATapPrimitiveSupervisor"; }
};

// Holds a DMA channel of its board from reserveResource to releaseResource. In between the channel is one
// object, and observers that others register on it stay.
class iDMAChannelSupervisor : public virtual nKvBroker100::tObject {
  public:
    virtual iDMAChannel* getDMAChannel(nKvDiag100::tStatus2& status) = 0;
    virtual u32 getDMAChannelNumber(nKvDiag100::tStatus2& status) = 0;  // 0xFFFFFFFF without a channel
};

// ---- The transfer between a channel and a stream

// Told once per run, on the library's notice thread, when the total of a finite transfer has moved.
class iCoordinatorDataMovementCompleteObserver {
  public:
    virtual ~iCoordinatorDataMovementCompleteObserver() = default;
    virtual void onDataMovementComplete(nKvDiag100::tStatus2& status) = 0;
};

// Stands between a DMA channel and a stream buffer. Readable and observer last through any number of runs;
// null clears them.
class iDMATransferCoordinator {
  public:
    virtual ~iDMATransferCoordinator() = default;
    // Callable from tasks, worker threads and the secondary stage. Reads the rest of an unfinished input
    // through the readable.
    virtual void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) = 0;
    virtual void setDeviceFIFOReadable(nKvSerial100::iReadable<u8>* readable,
                                       nKvDiag100::tStatus2& status) = 0;
    virtual void registerDataMovementCompleteObserver(iCoordinatorDataMovementCompleteObserver* observer,
                                                      nKvDiag100::tStatus2& status) = 0;
    // From now on the application reads an input only as far as the watcher has found no loss, and a loss
    // ends the run. Null removes the watcher and waits for a look that is under way; set it once no more
    // samples arrive.
    virtual void setLossWatcher(nKvBufR100::iLossWatcher*, nKvDiag100::tStatus2&) {}
    // Has a finite output send its last aggregate once more after its total, in whole transfer units.
    virtual void setSpareAggregate(bool, nKvDiag100::tStatus2&) {}
    // Tells that the board has converted a whole record and lost nothing. Samples for which the buffer has no
    // room may wait on the board for a reader, but the end of the run is posted now.
    virtual void announceEnd() {}
    // ISR-safe. Whether the total of this run has moved, which is so before the observer is told.
    virtual bool isComplete() const { return false; }
    // The bytes that this run still lacks. Without a total there is always more to come.
    virtual u64 countMissing() { return ~u64{0}; }
    // How many aggregates of this run an output's board has got or could get at once.
    virtual u64 countSupplied() { return 0; }
};

class iDMATransferCoordinatorSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    virtual iDMATransferCoordinator* getTransferCoordinator(nKvDiag100::tStatus2& status) = 0;
};

class tDMATransferCoordinatorPrimitiveSettingsEx
    : public nKvBufR100::tListedSettings<tDMATransferCoordinatorPrimitiveSettingsEx,
                                         nKvRt100::tPrimitiveSettings> {
    // clang-format off
    KV_SETTING(u32,                 KernelModeStreamPrimitiveID,            nKvRt100::kNoPrimitiveID)
    KV_SETTING(u32,                 DMATapPrimitiveID,                      nKvRt100::kNoPrimitiveID)
    KV_SETTING(nKvBroker100::tGUID, DeviceGUID,                             {})  // for the real library alone
    KV_SETTING(u32,                 SampleAggregateSizeInBytes,             1)
    KV_SETTING(u64,                 TotalSampleAggregatesToTransfer,        0)   // 0: without a total
    KV_SETTING(u32,                 IsContinuous,                           0)   // 1: without a total
    KV_SETTING(u32,                 IsOverTransferAllowed,                  0)   // 1: drops what comes after the total
    KV_SETTING(u32,                 PageLockedBufferSizeInSampleAggregates, 0)   // likewise, as all that follow
    KV_SETTING(u32,                 TransferThreshold,                      0)
    KV_SETTING(u32,                 BufferCoordinator,                      0)
    KV_SETTING(u32,                 IsTransferredEventEnabled,              0)
    KV_SETTING(u32,                 IsCompleteEventEnabled,                 0)
    KV_SETTING(u32,                 IsErrorEventObserved,                   0)
    KV_SETTING(u32,                 IsPauseEventObserved,                   0)
    // clang-format on

  public:
    static auto listFields(auto& r) {
        return fields(r.KernelModeStreamPrimitiveID_, r.DMATapPrimitiveID_, r.DeviceGUID_,
                      r.SampleAggregateSizeInBytes_, r.TotalSampleAggregatesToTransfer_, r.IsContinuous_,
                      r.IsOverTransferAllowed_, r.PageLockedBufferSizeInSampleAggregates_,
                      r.TransferThreshold_, r.BufferCoordinator_, r.IsTransferredEventEnabled_,
                      r.IsCompleteEventEnabled_, r.IsErrorEventObserved_, r.IsPauseEventObserved_);
    }
    const char* getSupervisorClassName() const {
        return "nKvBufD100::tDMATransferCoordinatorPrimitiveSupervisor";
    }
};

}  // namespace nKvBufD100
