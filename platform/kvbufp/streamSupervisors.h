/*
 * Joins the two sides of a buffered stream: a board side that owns the sample buffer, and an
 * application side that describes each run to that buffer, begins it and tells the task of its
 * end. Both sides are driven by the steps and controls that tBufferSupervisor passes on. The
 * application side holds a plain pointer to the buffer, null at first, and hands itself out as an
 * input or output stream. The end of a run is told on the notice thread, so a stop has to wait for
 * it.
 */
#pragma once

#include "kvbufp/streamSettings.h"
#include "kvbufp/tBufferSupervisor.h"
#include "kvbufp/tStreamBuffer.h"
#include "kvrtp/softwareActions.h"
#include "kvtaskp/streams.h"

namespace nKvBufR100 {

// ---- The board's side of a stream

class tStreamBufferOwner : public virtual nKvBroker100::tObject {
  public:
    // The buffer is a part of the supervisor, so a reference or pointer to it is valid no longer
    // than the supervisor lives.
    tStreamBuffer& getBuffer() { return buffer_; }

  private:
    tStreamBuffer buffer_;
};

class tBufferInputStreamKernelModeSupervisor final
    : public tBufferSupervisor<tBufferInputStreamKernelModeSettings>,
      public iBufferWriteablePrimitiveSupervisor,
      public tStreamBufferOwner {
  public:
    // Gives the buffer itself, not a copy. On a status that has already failed the result is null
    // and the status stays as it is.
    iBufferWriteable* getBufferWriteable(nKvDiag100::tStatus2& status) override {
        return status.code >= 0 ? &getBuffer() : nullptr;
    }
};

class tBufferOutputStreamKernelModeSupervisor final
    : public tBufferSupervisor<tBufferOutputStreamKernelModeSettings>,
      public iBufferReadablePrimitiveSupervisor<u8>,
      public tStreamBufferOwner {
  public:
    iBufferReadable<u8>* getBufferReadable(nKvDiag100::tStatus2& status) override {
        return status.code >= 0 ? &getBuffer() : nullptr;
    }
};

// ---- The application's side

// Describes each run to the buffer, begins it, and tells the task of its end.
template <class Settings, class BoardSide>
class tUserModeSupervisor : public tBufferSupervisor<Settings>, private tNotice {
  public:
    // The base version deploys the settings and ignores the runtime, so a class that needs
    // `runtime_` has to override this step.
    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* runtime,
                    nKvDiag100::tStatus2& status) override;
    // In the base these steps do nothing. What link, reserveResource or linkResource takes here
    // must be given back in unlink, releaseResource or unlinkResource.
    void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) override;
    void reserveResource(nKvDiag100::tStatus2& status) override;
    void linkResource(nKvDiag100::tStatus2& status) override;
    void unlinkResource(nKvDiag100::tStatus2& status) override;
    void releaseResource(nKvDiag100::tStatus2& status) override;
    void unlink(nKvDiag100::tStatus2& status) override;
    // The base ignores this request and acts in commitCancel. Here it can meet another thread that
    // is changing `buffer_`, so it needs `bufferMutex_`.
    void requestCancel(nKvDiag100::tStatus2& status) override;

  protected:
    using tBufferSupervisor<Settings>::settings_;

    virtual void describe(tStreamRun& run) const = 0;  // what depends on the direction
    void start(nKvDiag100::tStatus2& status) override;
    // The end is told before the stop returns: whoever then clears the events sees none of this run again.
    void stop() override {
        // The order matters: waitUntilTold hurries a notice that is already posted, but one posted
        // after the wait could still reach the task when the stop has returned.
        endRun();
        waitUntilTold();
    }
    bool isLinked(nKvDiag100::tStatus2& status) const;

    nKvRt100::iRuntimeFacade* runtime_ = nullptr;
    // Not owned. Derived classes test it for null before use, as getSampleSizeInBytes does.
    tStreamBuffer* buffer_ = nullptr;

  private:
    // Private, yet the base's control() and cancel() still reach both by virtual dispatch.
    void commit(nKvDiag100::tStatus2& status) override;
    void uncommit() override;

    void endRun();
    // Runs on the notice thread, so what it uses must stay valid until waitUntilTold has returned.
    void tell() override;
    tStreamRun getRun();

    nKvRt110::iSoftwareActionStreamWritable* events_ = nullptr;
    bool areEventsRegistered_ = false;
    BoardSide* boardSide_ = nullptr;
    std::mutex bufferMutex_;  // guards `buffer_` against a cancel, which comes at any time
};

// Keeps including files from instantiating the members that are not inline. Another pair of
// settings and board side needs its own explicit instantiation in one source file.
extern template class tUserModeSupervisor<tBufferInputStreamUserModeSettings,
                                          tBufferInputStreamKernelModeSupervisor>;
extern template class tUserModeSupervisor<tBufferOutputStreamUserModeSettings,
                                          tBufferOutputStreamKernelModeSupervisor>;

class tBufferInputStreamUserModeSupervisor final
    : public tUserModeSupervisor<tBufferInputStreamUserModeSettings, tBufferInputStreamKernelModeSupervisor>,
      public nKvStream100::iInputStreamPrimitiveSupervisor,
      private nKvStream100::iInputStream {
  public:
    // The stream interface is a private base, so outside code gets it through this call and not by
    // conversion.
    nKvStream100::iInputStream* getInputStream(nKvDiag100::tStatus2& status) override;

  private:
    void describe(tStreamRun& run) const override;
    u32 read(u32 samples, u32 timeout, void* buffer, const u8* mask, nKvStream100::iTimingListener* listener,
             nKvDiag100::tStatus2& status) override;
    u32 getAvailableSamples(nKvDiag100::tStatus2& status) override;
    // There is no status to report through, so a missing buffer shows as a size of 0.
    u32 getSampleSizeInBytes() override { return buffer_ != nullptr ? buffer_->getAggregateSize() : 0; }
};

class tBufferOutputStreamUserModeSupervisor final
    : public tUserModeSupervisor<tBufferOutputStreamUserModeSettings,
                                 tBufferOutputStreamKernelModeSupervisor>,
      public nKvStream100::iOutputStreamPrimitiveSupervisor,
      private nKvStream100::iOutputStream {
  public:
    nKvStream100::iOutputStream* getOutputStream(nKvDiag100::tStatus2& status) override;
    // How many aggregates the board has put out. The settings name the primitive that counts them.
    u64 getSampleAggregatesProduced(nKvDiag100::tStatus2& status);

  private:
    void describe(tStreamRun& run) const override;
    void start(nKvDiag100::tStatus2& status) override;
    void stop() override;
    // Replaces the base's stop followed by uncommit, so this override has to see to both.
    void cancel() override;
    u32 write(u32 samples, u32 timeout, const void* buffer, u32 reserved,
              nKvDiag100::tStatus2& status) override;
    u32 continueWrite(u32 samples, u32 timeout, const void* buffer, nKvDiag100::tStatus2& status) override;
    u32 getAvailableSpace(nKvDiag100::tStatus2& status) override;
    u32 getSampleSizeInBytes() override { return buffer_ != nullptr ? buffer_->getAggregateSize() : 0; }
};

}  // namespace nKvBufR100
