#pragma once

#include "kvbufp/buffers.h"
#include "kvvaror/aoRefactor/tBaseAOBufferedWriter.h"
#include "kvvaror/aoRefactor/writerFactories.h"
#include "kvvaror/settings/aoSettings.h"

namespace nSylR100 {

// Copies the samples of an output from the task's buffer into the FIFO: before the start, and whenever the
// FIFO asks for more. When it cannot, it gives up refilling; the run ends when the FIFO has run empty.
class tAOInterruptWriter final : public tBaseAOBufferedWriter,
                                 public nSylP100::iAO_FIFO::iAO_FIFOHandler,
                                 private nKvSerial100::iWriteable<u8> {
  public:
    explicit tAOInterruptWriter(nKvDiag100::tStatus2& status)
        : tBaseAOBufferedWriter("tAOInterruptWriter", status) {}

    void setSettings(const tAOInterruptWriterRecord& record) { settings_ = record; }  // from the next arm on
    void setSource(nKvBufR100::iBufferReadable<u8>* source);

    void arm(nKvDiag100::tStatus2& status);
    void start(nKvDiag100::tStatus2& status);

    u32 onDataRequest() override;

  private:
    void attach(nKvDiag100::tStatus2& status) override;
    void detach(nKvDiag100::tStatus2& status) override { timing_->getFIFO().detachFIFOHandler(status); }
    void haltRefill() override;
    tSupply getSupply() override { return isDataDue() ? tSupply::kTooLittle : tSupply::kExact; }
    void reportEnd(const nKvDiag100::tStatus2& finalStatus, nKvDiag100::tStatus2& status) override {
        source_->reportEnd(finalStatus, status);
    }

    u32 write(const u8* samples, u32 bytes, nKvDiag100::tStatus2& status) override;

    bool isDataDue() const;
    u32 cutToRest(u32 bytes) const;
    u32 transfer(u32 bytes, nKvDiag100::tStatus2& status);
    u32 chooseStep(nSylP100::iAO_FIFO& fifo, nKvDiag100::tStatus2& status) const;

    tAOInterruptWriterRecord settings_, run_;
    nKvBufR100::iBufferReadable<u8>* source_ = nullptr;
    u64 bytesWritten_ = 0;  // since the arm; changed only by the request handler while requests are on
};

using iAOInterruptWriterFactory = iAOWriterFactory<tAOInterruptWriter>;
using tAOInterruptWriterFactory = tAOWriterFactory<tAOInterruptWriter>;

}  // namespace nSylR100
