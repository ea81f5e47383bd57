#pragma once

#include <optional>

#include "kvvaror/calibration/managers/tBaseVaroCalibrationManager.h"
#include "kvvaror/calibration/runtimes/smallRuntimeManagers.h"
#include "kvvaror/calibration/runtimes/tAIRuntimeManager.h"
#include "kvvaror/calibration/runtimes/tAORefactorRuntimeManager.h"
#include "kvvaror/children/tChildDeviceDisabler.h"
#include "kvvaror/eeprom/tRoutingSuspension.h"

namespace nSylR100 {

// A manager's handles on its board, which it lends to its calibrator.
struct tCalibrationRuntimes {
    explicit tCalibrationRuntimes(const tCalibrationTarget& target)
        : descriptor(*target.descriptor), inputs(target), outputs(target), source(target) {}

    const nSylRLP100::tBoardDescriptor& descriptor;
    tVaroEEPROMRuntimeManager eeprom;
    tAIRuntimeManager inputs;
    tAORefactorRuntimeManager outputs;
    tCalPWMRuntimeManager source;
};

// The calibration manager of a real board, on the board's own host. It runs the steps of a calibration, and
// keeps its time and temperature in the EEPROM. How the board is measured, and what else is stored, depends
// on the generation.
//
// Only one calibration of a board can run, because it holds the EEPROM; an external one does so from open to
// close. Results wait in the EEPROM's cache, and what has not been committed is dropped when the hold ends.
// So a calibration that fails or is cancelled stores nothing.
class tBoardCalibrationManager : public tBaseVaroCalibrationManager {
  public:
    ~tBoardCalibrationManager() override { cancelOpenCalibration(); }

    void openExternalCalibration(const std::u16string& password, std::uintptr_t& handle,
                                 tStatus2& status) final;
    void closeExternalCalibration(u32 action, std::uintptr_t& handle, tStatus2& status) final;
    // While an external calibration is open, these two give kStatusCalibrationAlreadyOpen.
    void selfCalibrate(tStatus2& status) final;
    void restoreExternalCalibration(tStatus2& status) final;

    void getCalibrationTime(tHostTimeAbsolute& time, u32 area, tStatus2& status) final;
    f64 getCalibrationTemperature(u32 area, tStatus2& status) final;
    void changePassword(const std::u16string& oldPassword, const std::u16string& newPassword,
                        tStatus2& status) final;
    void getUserInformation(std::u16string& text, tStatus2& status) final;
    void setUserInformation(const std::u16string& text, tStatus2& status) final;

  protected:
    struct tGeneration {
        std::string_view unit;  // that errors name
        u32 timeSize;           // bytes of a stored time
        bool writesAlone;  // nothing else may use the device, or its children, while the EEPROM is written
    };
    explicit tBoardCalibrationManager(const tGeneration& generation) : generation_(generation) {}

    // Measures the board, against this many volts at input 0 or else against its own reference, and writes
    // the constants to the EEPROM's cache. When it is called, the area is selected, inputs and outputs are
    // held and routing is suspended. Results out of bounds give kStatusCalibrationFailed.
    virtual void calibrate(std::optional<f64> referenceVolts, tStatus2& status) = 0;
    // Writes what is stored with the constants, except the time, to the EEPROM's cache.
    virtual void writeCircumstances(bool isAdjustment, tStatus2& status) = 0;
    // Converts the four bytes of a stored temperature, which are not 0.
    virtual f64 toDegrees(u32 stored, tStatus2& status) = 0;
    // Copies the external calibration's area onto the area in use. The EEPROM is open for writing.
    virtual void copyExternalArea(tStatus2& status) { runtimes_->eeprom.copyArea(status); }
    // Called when the area in use has new constants in the EEPROM itself.
    virtual void announceConstants(tStatus2& status) = 0;
    // Releases all runtimes but the EEPROM's, whatever the status holds.
    virtual void releaseRuntimes(tStatus2& status);
    // A manager that overrides releaseRuntimes calls this in its own destructor.
    void cancelOpenCalibration();

    std::unique_ptr<tCalibrationRuntimes> runtimes_;

  private:
    enum class tAdjustment { kNotAttempted, kFailed, kSucceeded };
    // What nobody else may use while the EEPROM is written. Each scope includes the next.
    enum tWriteScope { kWithChildren, kWholeDevice, kChipOnly };

    void initialize(nKvRt120::tDriverProxy& proxy, tStatus2& status) final;
    void adjustWithReference(f64 volts, tStatus2& status) final;

    void beginCalibration(tStatus2& status);
    void store(bool isAdjustment, tStatus2& status);
    void endCalibration(tStatus2& status);

    void writeTime(tStatus2& status);
    struct tBookEntry;
    u64 readBookEntry(const tBookEntry& entry, u32 size, u32 area, tStatus2& status);
    void checkPassword(const std::u16string& password, tReportID id, tStatus2& status);

    void holdEEPROM(u32 area, tStatus2& status);
    void releaseEEPROM(tStatus2& status);
    void withArea(u32 area, tStatus2& status, tJob<> job);
    void whileWritable(tWriteScope scope, tStatus2& status, tJob<> job);
    nKvDiag100::tOrigin at(tReportID id) const { return {generation_.unit, id}; }

    const tGeneration generation_;
    std::unique_ptr<nKvRt120::tDriverProxy> proxy_;
    std::unique_ptr<tRoutingSuspension> routing_;
    std::unique_ptr<iChildDeviceDisabler> children_;
    tAdjustment adjustment_ = tAdjustment::kNotAttempted;  // the last one of the open calibration
    bool isCalibrating_ = false;                           // between beginCalibration and its end
};

}  // namespace nSylR100
