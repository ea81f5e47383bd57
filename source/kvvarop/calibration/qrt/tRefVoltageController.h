#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "kvvarop/eeprom/tEEPROM.h"
#include "kvvarop/serialLine/tBaseSerialCommand.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylP100 {

// Puts the stored trims of an older board's inputs, or of its outputs, into their caldacs. Tasks call it when
// they commit, and calibration may call it at the same time.
class tRefVoltageController {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    enum tLoadingState : u32 { kLoadingEnabled = 0, kLoadingDisabled = 1 };

    tRefVoltageController(const nSylRLP100::tBoardDescriptor& descriptor, tBaseSerialCommand& line,
                          tEEPROM& eeprom, u32 section, tStatus2& status);

    // Does nothing when the channel has this range and mode already, or while loading is disabled. Mode 1 and
    // 2 are the filters of an input, behind which its offset differs.
    void applyCalibration(u32 area, u32 channel, const nSylRLP100::tScaledRange* range, u32 qualifier,
                          u32 mode, tStatus2& status);

    // Also forgets what is loaded. So enabling brings the stored trims back, even if caldacs were set by hand
    // while loading was enabled.
    void setLoadingState(u32 state, tStatus2& status);
    // Changes whenever setLoadingState is called. Who calls applyCalibration only for new settings must call
    // it again then.
    u32 getLoadingEpoch() const { return epoch_; }

    // kStatusNoSuchItem for a caldac that the board does not have.
    void writeCaldac(u32 kind, u32 channel, u32 value, tStatus2& status);

  private:
    struct tLoaded {
        nSylRLP100::tScaledRange range;
        u32 mode;
    };

    u8 readModeShift(u32 area, tCalibrationItem item, u32 mode, tStatus2& status);

    tBaseSerialCommand& line_;
    tEEPROM& eeprom_;
    const u32 section_;
    nSylRLP100::tCaldacMap caldacs_;

    tRecursiveLock lock_;                         // taken before the EEPROM's lock
    std::vector<std::optional<tLoaded>> loaded_;  // by channel
    bool isLoadingDisabled_ = false;
    std::atomic<u32> epoch_ = 0;
};

}  // namespace nSylP100
