/*
 * Declares the supervisor through which one controller is committed, switched between loading
 * states and given single trim codes. Commit and uncommit are described by a table, while the
 * codes particular to this controller are handled in controlOwn().
 */
#pragma once

#include "kvvarop/calibration/qrt/tRefVoltageController.h"
#include "kvvaror/settings/calibrationSettings.h"
#include "kvvaror/supervisors/tPlainSupervisor.h"

namespace nSylR100 {

inline constexpr tPlainControl<nSylP100::tRefVoltageController> kRefVoltageControls[] = {
    {nKvRt100::kControlCommit, {}, kPlainCommitted},
    {nKvRt100::kControlUncommit, {}, kPlainResourceLinked},
};
inline constexpr tPlainTraits<nSylP100::tRefVoltageController> kRefVoltageTraits{
    .unit = "tRefVoltageControllerSupervisor", .controls = kRefVoltageControls};

// The board's end of tRefVoltageManager, for one controller.
class tRefVoltageControllerSupervisor final
    : public tPlainSupervisor<nSylP100::tRefVoltageController, tRefVoltageControllerSettings,
                              kRefVoltageTraits> {
  private:
    // Returns false for a code that is not its own. Only the control that writes a trim reads
    // `in`; the others may come without a block.
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;
    void writeCaldac(iControlParameterBlock* in, tStatus2& status);
};

}  // namespace nSylR100
