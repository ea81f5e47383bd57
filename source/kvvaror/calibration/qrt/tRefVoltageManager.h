#pragma once

#include "kvvarop/eeprom/eepromItems.h"
#include "kvvaror/access/tPrivateRuntime.h"
#include "kvvaror/calibration/calibrationBasics.h"

namespace nSylR100 {

inline constexpr u32 kControlDisableLoading = 350;
inline constexpr u32 kControlEnableLoading = 352;
inline constexpr u32 kControlWriteCaldac = 354;  // in: kind, channel, value

// One trimming DAC of an older board.
struct tTrim {
    u32 kind, section, channel;
};

class iCaldacRuntimeManager {
  public:
    virtual ~iCaldacRuntimeManager() = default;
    // Gives kStatusNoSuchItem for a trim that the board does not have.
    virtual void write(const tTrim& trim, u32 value, nKvDiag100::tStatus2& status) = 0;
};

// Reaches the controllers that load a board's stored trims, those of inputs and outputs together. Unlike the
// other managers it must be reserved before it is used; what it sets outlasts its release.
class tRefVoltageManager final : public iCaldacRuntimeManager {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    explicit tRefVoltageManager(const tCalibrationTarget& target)
        : target_(target), runtime_(target.hostName) {}

    void reserve(tStatus2& status);
    bool isReserved() const { return runtime_.exists(); }
    void release(tStatus2& status);  // whatever the status holds

    void write(const tTrim& trim, u32 value, tStatus2& status) override;

    // A controller that the board lacks is skipped.
    void disableAILoading(tStatus2& status) { tell(inputsID_, kControlDisableLoading, status); }
    void disableLoading(tStatus2& status);
    void enableLoading(tStatus2& status);

  private:
    u32 addController(std::string_view pool, tStatus2& status);
    void tell(u32 primitiveID, u32 code, tStatus2& status);

    const tCalibrationTarget target_;
    tPrivateRuntime runtime_;
    u32 inputsID_ = nKvRt100::kNoPrimitiveID, outputsID_ = nKvRt100::kNoPrimitiveID;
};

}  // namespace nSylR100
