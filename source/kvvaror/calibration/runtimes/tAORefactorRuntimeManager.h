#pragma once

#include <vector>

#include "kvvaror/access/tPrivateRuntime.h"
#include "kvvaror/calibration/runtimes/runtimeInterfaces.h"

namespace nSylR100 {

// Writes single codes to the outputs. Each output has a DAC and a writer of its own. All are reserved before
// the first is touched.
class tAORefactorRuntimeManager final : public iAORuntimeManager {
  public:
    explicit tAORefactorRuntimeManager(const tCalibrationTarget& target)
        : target_(target), runtime_(target.hostName) {}

    void configureChannel(const nSylP100::tAODACChannelRecord& record, tStatus2& status) override;
    void writeCode(u32 channel, i32 code, tStatus2& status) override;
    void release(tStatus2& status) override;

  private:
    struct tOutput {
        u32 dac, writer;
        bool isCommitted = false;
    };

    void reserve(tStatus2& status);

    const tCalibrationTarget target_;
    tPrivateRuntime runtime_;
    std::vector<tOutput> outputs_;  // while the runtime exists
};

}  // namespace nSylR100
