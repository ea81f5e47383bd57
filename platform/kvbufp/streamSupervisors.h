#pragma once

#include "kvbufp/streamSettings.h"
#include "kvbufp/tBufferSupervisor.h"
#include "kvbufp/tStreamBuffer.h"
#include "kvrtp/softwareActions.h"
#include "kvtaskp/streams.h"

namespace nKvBufR100 {

// The board's side of an input stream: owns the buffer.
class tBufferInputStreamKernelModeSupervisor final
    : public tBufferSupervisor<tBufferInputStreamKernelModeSettings>,
      public iBufferWriteablePrimitiveSupervisor {
  public:
    iBufferWriteable* getBufferWriteable(nKvDiag100::tStatus2& status) override {
        return status.code >= 0 ? &buffer_ : nullptr;
    }
    tStreamBuffer& getBuffer() { return buffer_; }

  private:
    tStreamBuffer buffer_;
};

// The application's side of an input stream: says what a run is to be, begins it, reads, and tells of its
// end.
class tBufferInputStreamUserModeSupervisor final
    : public tBufferSupervisor<tBufferInputStreamUserModeSettings>,
      public nKvStream100::iInputStreamPrimitiveSupervisor,
      private nKvStream100::iInputStream,
      private tNotice {
  public:
    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* runtime,
                    nKvDiag100::tStatus2& status) override;
    void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) override;
    void reserveResource(nKvDiag100::tStatus2& status) override;
    void linkResource(nKvDiag100::tStatus2& status) override;
    void unlinkResource(nKvDiag100::tStatus2& status) override;
    void releaseResource(nKvDiag100::tStatus2& status) override;
    void unlink(nKvDiag100::tStatus2& status) override;
    void requestCancel(nKvDiag100::tStatus2& status) override;
    nKvStream100::iInputStream* getInputStream(nKvDiag100::tStatus2& status) override;

  private:
    void commit(nKvDiag100::tStatus2& status) override;
    void start(nKvDiag100::tStatus2& status) override;
    void stop() override;
    void uncommit() override;

    u32 read(u32 samples, u32 timeout, void* buffer, const u8* mask, nKvStream100::iTimingListener* listener,
             nKvDiag100::tStatus2& status) override;
    u32 getAvailableSamples(nKvDiag100::tStatus2& status) override;

    void tell() override;
    tInputRun getRun();
    bool isLinked(nKvDiag100::tStatus2& status) const;

    nKvRt110::iSoftwareActionStreamWritable* events_ = nullptr;
    bool areEventsRegistered_ = false;
    tBufferInputStreamKernelModeSupervisor* boardSide_ = nullptr;
    std::mutex bufferMutex_;  // a cancel comes at any time
    tStreamBuffer* buffer_ = nullptr;
};

}  // namespace nKvBufR100
