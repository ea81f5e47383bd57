#pragma once

#include "kvvarop/ai/taps/iAIDataPath.h"
#include "kvvarop/ai/taps/tBaseAIRunTap.h"

namespace nSylP100 {

// This tap moves the samples itself: a block at each data interrupt, and the rest when the record has ended.
class tBaseAIInterruptTap final : public tBaseAIRunTap, private tBaseAIDeviceFIFO::iAIFIFOObserver {
  public:
    static constexpr std::string_view kUnit = "tBaseAIInterruptTap";

    // Where the samples go. Both operations are called at interrupt level too.
    class iDestination {
      public:
        virtual ~iDestination() = default;
        // Takes so many bytes out of the FIFO and answers how many it took.
        virtual u32 transfer(u32 bytes, nKvDiag100::tStatus2& status) = 0;
        virtual void reportEnd(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) = 0;
    };

    // Samples that are refused at the end of a record are reported under the name of `lastSamplesUnit`.
    tBaseAIInterruptTap(iAIDataPath& path, tBaseAIADC& converter, tBaseAITimingControllerPrimitive& engine,
                        tBaseAIDeviceFIFO& fifo, std::string_view lastSamplesUnit = kUnit)
        : tBaseAIRunTap(kUnit, converter, engine, fifo), path_(path), lastSamplesUnit_(lastSamplesUnit) {}
    ~tBaseAIInterruptTap() override { unwind(); }

    // Set while the tap is linked, before it is armed.
    void setDestination(iDestination* destination) { destination_ = destination; }

  private:
    void onAttach(nKvDiag100::tStatus2& status) override;
    void onArm(nKvDiag100::tStatus2& status) override;
    void onDetach(nKvDiag100::tStatus2& status) override;
    void notifyData(tBaseAIDeviceFIFO& fifo, nKvDiag100::tStatus2& status) override;
    void onLastConvert() override;
    void onRecordEnd(nKvDiag100::tStatus2& status) override;
    void reportEnd(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) override;
    static constexpr bool kInRun = false, kAtEnd = true;
    void move(bool isAtEnd, nKvDiag100::tStatus2& result);

    iAIDataPath& path_;
    const std::string_view lastSamplesUnit_;
    iDestination* destination_ = nullptr;
    u32 takenSinceLook_ = 0;  // samples, since the last look that found no loss
};

}  // namespace nSylP100
