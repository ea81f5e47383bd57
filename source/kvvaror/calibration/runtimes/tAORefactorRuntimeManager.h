#pragma once

#include <map>

#include "kvvaror/calibration/runtimes/runtimeInterfaces.h"
#include "kvvaror/calibration/tPrivateRuntime.h"

namespace nSylR100 {

// Single codes to the outputs, each with a DAC and a writer of its own. An output that cannot be had ends the
// hold on the others too.
class tAORefactorRuntimeManager final : public iAORuntimeManager {
  public:
    explicit tAORefactorRuntimeManager(const tCalibrationTarget& target)
        : target_(target), runtime_(target.hostName) {}

    void configureChannel(const nSylP100::tAODACChannelRecord& record, tStatus2& status) override;
    void writeCode(u32 channel, i32 code, tStatus2& status) override;
    void release(tStatus2& status) override;

  private:
    struct tOutputIDs {
        u32 dac, writer;
    };

    const tCalibrationTarget target_;
    tPrivateRuntime runtime_;
    std::map<u32, tOutputIDs> outputs_;  // those that are committed
};

}  // namespace nSylR100
