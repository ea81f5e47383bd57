#pragma once

#include "kvvaror/access/tPrivateRuntime.h"
#include "kvvaror/calibration/runtimes/runtimeInterfaces.h"

namespace nSylR100 {

// Finite acquisitions that software starts, through a board's whole input path: by DMA where it has that.
class tAIRuntimeManager final : public iAIRuntimeManager {
  public:
    explicit tAIRuntimeManager(const tCalibrationTarget& target);
    ~tAIRuntimeManager() override;

    void reserve(tStatus2& status) override;
    void configure(const tAIMeasurement& measurement, std::span<const u32> channels,
                   tStatus2& status) override;
    tInterleavedSamples read(tStatus2& status) override;  // kStatusWrongState before a configure
    void release(tStatus2& status) override;

  private:
    struct tBlocks;

    void file(tStatus2& status);
    void fileProxy(tStatus2& status);
    void fetch(tStatus2& status);

    const tCalibrationTarget target_;
    const nSylRLP100::tAIRecord& inputs_;
    tPrivateRuntime runtime_;
    std::unique_ptr<tBlocks> blocks_;  // while the runtime exists
    u32 scans_ = 0;                    // of a burst; 0: none is configured
    std::vector<u8> buffer_;           // only ever grows
    tInterleavedSamples samples_;      // those in `buffer_`
};

}  // namespace nSylR100
