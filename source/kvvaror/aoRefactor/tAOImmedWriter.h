/*
 * Describes an output stream that gets its settings, DACs and timing through setters before the
 * first write, and the factory types that go with it.
 */
#pragma once

#include "kvtaskp/streams.h"
#include "kvvarop/aoRefactor/tAO_DACArray.h"
#include "kvvaror/aoRefactor/writerFactories.h"
#include "kvvaror/settings/aoSettings.h"

namespace nSylR100 {

class iAOImmedWriter : public nKvStream100::iOutputStream {
  public:
    virtual void setSettings(const tAOImmedWriterRecord& record) = 0;
    virtual void setMultiDAC(nSylP100::tAO_DACArray* dacs) = 0;
    virtual void setTiming(nSylP100::iAOTiming* timing) = 0;
};

// The stream of an output without a buffer: each value goes straight to its DAC.
class tAOImmedWriter final : public iAOImmedWriter {
  public:
    // The timeout and the reserved argument have no effect.
    u32 write(u32 samples, u32 timeout, const void* buffer, u32 reserved,
              nKvDiag100::tStatus2& status) override;
    u32 getSampleSizeInBytes() override;

    void setSettings(const tAOImmedWriterRecord& record) override { settings_ = record; }
    void setMultiDAC(nSylP100::tAO_DACArray* dacs) override { dacs_ = dacs; }
    void setTiming(nSylP100::iAOTiming* timing) override { timing_ = timing; }

  private:
    tAOImmedWriterRecord settings_;
    // Neither the DACs nor the timing is owned, so both must outlive the writes. The settings are
    // a copy.
    nSylP100::tAO_DACArray* dacs_ = nullptr;
    // May stay null as long as the settings ask for no software update.
    nSylP100::iAOTiming* timing_ = nullptr;
};

using iAOImmedWriterFactory = iAOWriterFactory<iAOImmedWriter>;
using tAOImmedWriterFactory = tAOWriterFactory<iAOImmedWriter, tAOImmedWriter>;

}  // namespace nSylR100
