#pragma once

#include "kvvarop/eeprom/tarsel/tTarselSylvarEEPROMContentMap.h"
#include "kvvarox/expertInterfaces.h"
#include "kvvarox/retrievers/calibrationDataRetrievers.h"

// The retrievers that read stored constants. They take a copy when they are initialised:
// kStatusNoStoredCalibration when the store has none, kStatusCalibrationFailed when it is too short for what
// it describes.
namespace nSylX100 {

// A newer board's calibration area behind the descriptor of its layout.
class tTarselSylvarCalibrationImage {
  public:
    // A second call gives kStatusNotSupported. A simulated device has no image.
    void initialize(const IkelmObjectEZPtr& device, const tBoardDescriptor& board, tStatus2& status);

    bool isSimulated() const { return isSimulated_; }
    const nSylRLP100::tCalRanges* getLimits() const;
    f64 read(const nSylP100::tCalibrationItem& item, tStatus2& status) const;

  private:
    const tBoardDescriptor* board_ = nullptr;
    bool isSimulated_ = false;
    nSylP100::tTarselSylvarEEPROMContentMap map_;
    std::vector<u8> area_;
};

// Volts are a range's line applied to the channel's cubic. An offset or gain outside its limits gives way to
// the nominal one, and the polynomial becomes a line: warning kWarningInputCalibrationInvalid.
class tTarselSylvarAICalibrationDataRetriever final : public iAICalibrationDataRetriever {
  public:
    void initialize(IkelmObjectEZPtr device, const tBoardDescriptor& board, tStatus2& status) override;
    void getCoefficients(std::vector<f64>& coefficients, const tScaledRange& range, u32 polynomialKind,
                         const tName& physicalChannel, tStatus2& status) override;

  private:
    tTarselSylvarCalibrationImage image_;
};

// The stored line leads from volts to codes. An offset or gain outside its limits gives way to the nominal
// one, with warning kWarningOutputCalibrationInvalid. A range that has no constants leaves that to getGain
// and getOffset.
class tTarselSylvarAOCalibrationDataRetriever final : public iAOCalibrationDataRetriever {
  public:
    void initialize(IkelmObjectEZPtr device, const tBoardDescriptor& board, tStatus2& status) override;
    f64 getOffset(tStatus2& status) override;
    f64 getGain(tStatus2& status) override;
    void getCoefficients(std::vector<f64>& coefficients, i32 rangeID, u32 channel, tStatus2& status) override;

  private:
    std::array<f64, 2> findLine(i32 rangeID, u32 channel, tStatus2& status) const;

    tTarselSylvarCalibrationImage image_;
    bool isUncalibratedRange_ = false;  // the one asked for last
};

// Gain and offset are 0 for a range that the boards do not have, and NaN while no constants are stored.
class tR753_R763AnalogTriggerCalibrationDataRetriever final : public iAnalogTriggerCalibrationDataRetriever {
  public:
    void initialize(IkelmObjectEZPtr device, const tBoardDescriptor& board, tStatus2& status) override;
    f64 getGain(const tScaledRange& range, u32 channel, u32 dac, tStatus2& status) override;
    f64 getOffset(const tScaledRange& range, u32 channel, u32 dac, tStatus2& status) override;

  private:
    struct tLine {
        f32 gain, offset;
    };
    tLine findLine(const tScaledRange& range, u32 channel, u32 dac, tStatus2& status) const;

    bool isSimulated_ = false;
    u32 channelCount_ = 0;
    std::vector<tLine> lines_;  // by range, then by channel; the upper DAC before the lower one
};

}  // namespace nSylX100
