#pragma once

#include <optional>

#include "kvvaror/calibration/qrt/inputReaders.h"

namespace nSylR100 {

struct tCalibrationRuntimes;

// Trims one older model, and writes the codes to the EEPROM's cache, in the area that is selected. Its caller
// holds inputs and outputs and has stopped the loading of stored trims. What cannot be trimmed gives
// kStatusCalibrationFailed.
class tSylvarBoardCalibrator : public virtual nKvBroker100::tObject {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;
    using tScaledRange = nSylRLP100::tScaledRange;

  public:
    // Both are borrowed.
    void initialize(tCalibrationRuntimes& runtimes, iCaldacRuntimeManager& caldacs);
    // Both calibrate against the board's own reference: the first takes its stored value, the second compares
    // it with so many volts at input 0.
    void selfCalibrate(tStatus2& status) { run(std::nullopt, status); }
    void externalCalibrate(f64 volts, tStatus2& status) { run(volts, status); }

  protected:
    // Of each measurement: the divisor of the sample clock, and the samples of each channel.
    tSylvarBoardCalibrator(u32 divisor, u32 samples) : burst_{.divisor = divisor, .samples = samples} {}

    // The board's own reference, in volts.
    virtual f64 readReference(tStatus2& status) = 0;
    virtual f64 measureReference(f64 knownVolts, tStatus2& status) = 0;
    virtual void writeReference(f64 volts, tStatus2& status) = 0;
    virtual void calibrateInputs(f64 referenceVolts, tStatus2& status) = 0;
    virtual void calibrateOutputs(tStatus2&) {}
    // Called at the end, whatever the status holds.
    virtual void finish(tStatus2&) {}

    // The trims of some channels that serve one range.
    struct tTrims {
        u32 section;
        std::span<const u32> channels;
        const tScaledRange& range;
    };
    // A coarse trim and the fine one behind it, where the board has that.
    struct tTrimPair {
        u32 coarse, fine;
    };
    static constexpr tTrimPair kGainTrims{nSylP100::kGainTrim, nSylP100::kFineGainTrim};
    static constexpr tTrimPair kOffsetTrims{nSylP100::kOffsetTrim, nSylP100::kFineOffsetTrim};

    // These inputs are measured from now on.
    tTrims selectInputs(const tScaledRange& range, std::span<const u32> channels);
    std::span<const u32> getInputs() const { return inputs_; }
    std::span<const u32> getFirstInput() const { return getInputs().first(1); }
    // The ideal value, for samples as they arrive.
    f64 getCodesPerVolt(const tScaledRange& range) const;
    // The volts of one code, measured with a known voltage at input 0.
    f64 measureCodeWidth(const tScaledRange& range, f64 knownVolts, tStatus2& status);

    bool hasTrim(u32 kind, u32 section) const;
    void setTrim(const tTrims& trims, u32 kind, u8 code, tStatus2& status);
    void centerTrims(const tTrims& trims, tStatus2& status);
    // Sets the trims to the codes that have been found for them.
    void loadTrims(const tTrims& trims, tStatus2& status);
    std::vector<u8> search(const tTrims& trims, u32 kind, iInputReader& reader, f64 target, tStatus2& status);
    void store(const tTrims& trims, u32 kind, std::span<const u8> codes, tStatus2& status);
    void searchAndStore(const tTrims& trims, tTrimPair pair, iInputReader& reader, f64 target,
                        tStatus2& status);
    void trimInputOffsets(const tTrims& trims, tStatus2& status);

    tAIMeasurement burst_;
    tCalibrationRuntimes* runtimes_ = nullptr;
    iCaldacRuntimeManager* caldacs_ = nullptr;
    std::optional<tAORefactorSoftwareCalibrationLibrary> library_;

  private:
    void run(std::optional<f64> knownVolts, tStatus2& status);

    std::vector<u32> inputs_;  // 0, 1, ...
};

}  // namespace nSylR100
