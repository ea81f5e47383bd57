#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "kvrtp/drivers.h"
#include "kvrtp/resourcePools.h"
#include "support/handMade/tAITask.h"
#include "support/handMade/tAOTask.h"
#include "support/handMade/tAcquisition.h"
#include "support/loadedModule.h"
#include "support/tStatusHolder.h"
#include "support/times.h"

namespace nAcquisition {

using nKvHostSim::tRegisterAccess;

// One of each.
inline constexpr const char* kModels[] = {"PCI-R740", "PCI-R741", "PXI-R745", "PCI-R750", "PCI-R752",
                                          "PXI-R753", "PCI-R762", "PXI-R763", "PCI-R773"};

// A board that has started cold, in virtual time. At the end nothing may be left of what ran on it, and the
// board has known every access.
class tOlderRig : public tStatusHolder {
  public:
    explicit tOlderRig(std::string_view name);
    ~tOlderRig();

    // Switches the board off, changes something, and starts it again.
    void restart(const std::function<void()>& change);

    // All channels at the usual range, 1,000 scans at a rate that every model can do.
    tRequest makeRequest(tTransfer transfer = tTransfer::kDMA) const;
    // Leaves the task running, and the inputs counting from 0.
    i32 start(const tRequest& request);
    i32 startAgain();
    // How many of the scans that came go on where those before them ended.
    u32 readScans(u32 scans);
    i32 stop();

    // A task of hand-made blocks on this device, at 20,000 scans a second.
    std::unique_ptr<nSylR100::tAITask> makeTask(nSylR100::tAITask::tWay way, u32 channels, u32 scans) const;
    // An output of such blocks. Of a ring it takes a window as large as the other boards' FIFO.
    std::unique_ptr<nSylR100::tAOTask> makeOutput(nSylR100::tAOTask::tPlan plan, u32 fifoSize = 2048) const;

    i32 control(u32 code, nKvRt100::iControlParameterBlock* in = nullptr,
                nKvRt100::iControlParameterBlock* out = nullptr);
    i64 ask(u32 code);  // the word that it answers, or the error
    i32 tell(u32 code, i32 word);
    i32 runInitializer();
    i32 runInitializer(nKvRt120::tDriverProxy& proxy);
    i32 tryToReserve(std::string_view name);

    // The primitive of a pool, for as long as the driver keeps it.
    template <class Primitive>
    Primitive* find(std::string_view name, u32 number = 0) {
        return dynamic_cast<nKvRt120::iTypeSafeResource<Primitive*>&>(*findPool(name, number)).resource;
    }
    // The stores to one offset, or one address of the chip, since the log was last taken.
    std::vector<tRegisterAccess> takeStores(u32 offset);
    std::vector<u32> takeChipStores(u32 address);

    nKvHostSim::tVirtualTime time;
    const nSylRLP100::tBoardDescriptor& descriptor;
    tSimulatedDevice device;
    nSimulation::tBoard& board;
    const u32 lag;  // scans
    std::optional<tAcquisition> acquisition;
    u64 next = 0;  // the scan that a read is to find

  private:
    nKvRt100::iResourcePool* findPool(std::string_view name, u32 number = 0);

    tRequest request_;
};

}  // namespace nAcquisition
