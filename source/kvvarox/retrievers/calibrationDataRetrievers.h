#pragma once

#include <optional>

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/expertBasics.h"

// Where the experts get the polynomials between codes and volts. A board's calibration record names its
// retrievers; they read what the driver has copied from the EEPROM into the store, never the board.
namespace nSylX100 {

using nSylRLP100::tBoardDescriptor;
using nSylRLP100::tScaledRange;

// One serves all inputs of a device.
class iAICalibrationDataRetriever : public virtual nKvBroker100::tObject {
  public:
    enum tPolynomialKind : u32 { kUnfiltered = 1, kFiltered = 2 };

    virtual void initialize(IkelmObjectEZPtr device, const tBoardDescriptor& board, tStatus2& status) = 0;
    // Appends the polynomial from a raw value to volts, lowest order first.
    virtual void getCoefficients(std::vector<f64>& coefficients, const tScaledRange& range,
                                 u32 polynomialKind, const tName& physicalChannel, tStatus2& status) = 0;

    // Called before each getCoefficients with the channel's line without calibration. `isUsersOffset` tells
    // whether the user has moved it.
    void setNominalLine(f64 gain, f64 offset, bool isUsersOffset) {
        gain_ = gain;
        offset_ = offset;
        isUsersOffset_ = isUsersOffset;
    }

  protected:
    f64 gain_ = 0, offset_ = 0;
    bool isUsersOffset_ = false;
};

// One serves all outputs of a device. A value passes the polynomial, then the line of gain and offset; ask
// for a channel's line right after its polynomial.
class iAOCalibrationDataRetriever : public virtual nKvBroker100::tObject {
  public:
    virtual void initialize(IkelmObjectEZPtr device, const tBoardDescriptor& board, tStatus2& status) = 0;
    virtual f64 getOffset(tStatus2& status) = 0;
    virtual f64 getGain(tStatus2& status) = 0;
    // Appends offset and gain. The range is named by the code of its reference source.
    virtual void getCoefficients(std::vector<f64>& coefficients, i32 rangeID, u32 channel,
                                 tStatus2& status) = 0;

    // Called before each getCoefficients, with the channel's line from volts to codes without calibration,
    // and with the volts by which its DAC is offset.
    void setCoefficientPair(f64 gain, f64 offset) {
        gain_ = gain;
        offset_ = offset;
    }
    void setReference(f64 volts) { reference_ = volts; }

  protected:
    f64 gain_ = 0, offset_ = 0, reference_ = 0;
};

// For boards that are trimmed in hardware: both answer the line that they were given.
class tDummyAICalibrationDataRetriever final : public iAICalibrationDataRetriever {
  public:
    void initialize(IkelmObjectEZPtr, const tBoardDescriptor&, tStatus2&) override {}
    void getCoefficients(std::vector<f64>& coefficients, const tScaledRange& range, u32 polynomialKind,
                         const tName& physicalChannel, tStatus2& status) override;
};

class tDummyAOCalibrationDataRetriever final : public iAOCalibrationDataRetriever {
  public:
    void initialize(IkelmObjectEZPtr, const tBoardDescriptor&, tStatus2&) override {}
    f64 getOffset(tStatus2& status) override { return status.code >= 0 ? offset_ : 0; }
    f64 getGain(tStatus2& status) override { return status.code >= 0 ? gain_ : 0; }
    void getCoefficients(std::vector<f64>& coefficients, i32 rangeID, u32 channel, tStatus2& status) override;
};

struct tChannelNumber {
    u32 number;
    u32 paddedWidth;  // the number of digits when there are leading zeros, else 0
};

// The digits at the end of a name. None when there are none or too many; a name of digits only is
// kStatusInconsistent.
std::optional<tChannelNumber> channelNumberFromName(std::u16string_view name, tStatus2& status);

}  // namespace nSylX100
