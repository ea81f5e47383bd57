#pragma once

#include <atomic>
#include <source_location>

#include "kvvarop/ai/tBaseAITimingControllerPrimitive.h"
#include "kvvarop/ai/taps/tBaseAITap.h"
#include "kvvarop/ai/taps/tLossWatch.h"

namespace nSylP100 {

// A tap that follows a run from arm to its end, and reports that end once: with an error when samples were
// lost, else after the last conversion.
class tBaseAIRunTap : public tBaseAITap,
                      public tBaseAIDeviceFIFO::iAIOverflowObserver,
                      public tBaseAIADC::iObserver,
                      public tBaseAITimingControllerPrimitive::iLastConvertObserver {
  protected:
    // Losses are reported under the name of `unit`.
    tBaseAIRunTap(std::string_view unit, tBaseAIADC& converter, tBaseAITimingControllerPrimitive& engine,
                  tBaseAIDeviceFIFO& fifo)
        : converter_(converter), engine_(engine), fifo_(fifo), unit_(unit) {}

    void onAttach(nKvDiag100::tStatus2& status) override;
    void onDetach(nKvDiag100::tStatus2& status) override;

    // ISR-safe. The first result after `expectEnd` is reported, later ones are dropped. An error stops the
    // engine at once.
    void expectEnd() {
        watch_.forget();
        hasEnded_ = false;
    }
    void expectNoEnd() { hasEnded_ = true; }
    bool hasEnded() const { return hasEnded_; }
    bool takeEnd() { return !hasEnded_.exchange(true); }  // true for one caller in a run
    void endRun(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status);
    // Ends the run with this error, which names the line of the call.
    void reportLoss(i32 code, nKvDiag100::tStatus2& status,
                    std::source_location place = std::source_location::current());
    virtual void reportEnd(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) = 0;

    // Called at interrupt level when samples have been lost. The report follows in the secondary stage.
    virtual void onLoss() {}

    // The last conversion of the record: onLastConvert comes in the primary stage, onRecordEnd in the
    // secondary stage.
    virtual void onLastConvert() {}
    virtual void onRecordEnd(nKvDiag100::tStatus2& status) = 0;

    tBaseAIADC& converter_;
    tBaseAITimingControllerPrimitive& engine_;
    tBaseAIDeviceFIFO& fifo_;
    tLossWatch watch_{converter_, fifo_};

  private:
    u32 notify(tBaseAIDeviceFIFO&, nKvDiag100::tStatus2&) override { return noteLoss(kStatusFIFOOverflow); }
    void deferredNotify(tBaseAIDeviceFIFO&, nKvDiag100::tStatus2& status) override {
        reportLoss(kStatusFIFOOverflow, status);
    }
    u32 notify(tBaseAIADC&, nKvDiag100::tStatus2&) override { return noteLoss(kStatusConverterOverrun); }
    void deferredNotify(tBaseAIADC&, nKvDiag100::tStatus2& status) override {
        reportLoss(kStatusConverterOverrun, status);
    }
    u32 notify(tBaseAITimingControllerPrimitive&, nKvDiag100::tStatus2&) override {
        onLastConvert();
        return 1;
    }
    void deferredNotify(tBaseAITimingControllerPrimitive&, nKvDiag100::tStatus2& status) override {
        onRecordEnd(status);
    }

    u32 noteLoss(i32 code);

    const std::string_view unit_;
    std::atomic<bool> hasEnded_ = true;
};

}  // namespace nSylP100
