#pragma once

#include "kvvaror/calibration/qrt/tAORefactorSoftwareCalibrationLibrary.h"

// The measurements with which the codes of trims are searched. Each uses the channels and the range that are
// selected in the calibration library.
namespace nSylR100 {

class tLibraryReader : public iInputReader {
  protected:
    using tLibrary = tAORefactorSoftwareCalibrationLibrary;
    using tStatus2 = nKvDiag100::tStatus2;

    explicit tLibraryReader(tLibrary& library) : library_(library) {}

    tLibrary& library_;
};

// Measures the mean between two points, to trim offsets.
class tAORefactorInputReader final : public tLibraryReader {
  public:
    tAORefactorInputReader(tLibrary& library, i32 positive, i32 negative, u32 filter = 0)
        : tLibraryReader(library), positive_(positive), negative_(negative), filter_(filter) {}
    tReadings readMany(tStatus2& status) override {
        return library_.measure(positive_, negative_, status, filter_);
    }

  private:
    const i32 positive_, negative_;
    const u32 filter_;
};

// Measures how many codes one step of the reference select makes, by a line through many steps.
class tR745GainReader final : public tLibraryReader {
  public:
    tR745GainReader(tLibrary& library, u32 step, u32 points)
        : tLibraryReader(library), step_(step), points_(points) {}
    tReadings readMany(tStatus2& status) override { return library_.sweepReference(step_, points_, status); }

  private:
    const u32 step_, points_;
};

// Measures the same at only one step and at 0, and waits so many milliseconds before each.
class tR745_50GainReader final : public tLibraryReader {
  public:
    tR745_50GainReader(tLibrary& library, u32 code, u32 wait)
        : tLibraryReader(library), code_(code), wait_(wait) {}
    tReadings readMany(tStatus2& status) override;

  private:
    const u32 code_, wait_;
};

// Measures how far the volts of one code are from the ideal, by a PWM whose volts for each percent are known.
class tAORefactorCalPWMGainReader final : public tLibraryReader {
  public:
    tAORefactorCalPWMGainReader(tLibrary& library, const tDutySweep& duties, f64 amplitude, f64 idealWidth)
        : tLibraryReader(library), duties_(duties), amplitude_(amplitude), idealWidth_(idealWidth) {}
    tReadings readMany(tStatus2& status) override;

  private:
    const tDutySweep duties_;
    const f64 amplitude_, idealWidth_;
};

// Measures how far an output swings between a code and its negative.
class tAORefactorAOGainReader final : public tLibraryReader {
  public:
    tAORefactorAOGainReader(tLibrary& library, iAORuntimeManager& outputs, u32 output, i32 code)
        : tLibraryReader(library), outputs_(outputs), output_(output), code_(code) {}
    tReadings readMany(tStatus2& status) override;

  private:
    iAORuntimeManager& outputs_;
    const u32 output_;
    const i32 code_;
};

}  // namespace nSylR100
