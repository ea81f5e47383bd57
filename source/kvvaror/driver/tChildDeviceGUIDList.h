#pragma once

#include <vector>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"
#include "kvhostp/iDeviceTree.h"
#include "kvhostp/iSync.h"

namespace nSylR100 {

// The devices behind a board that run at the moment, by the events of the device tree. Clients ask for them
// in two steps: how many there are, then which.
class tChildDeviceGUIDList final : private nKvHost170::nDeviceEvents::iObserverDeviceStarted,
                                   private nKvHost170::nDeviceEvents::iObserverDeviceStopped {
  public:
    tChildDeviceGUIDList(iDevice& parent, nKvDiag100::tStatus2& status);
    ~tChildDeviceGUIDList() override;
    tChildDeviceGUIDList(const tChildDeviceGUIDList&) = delete;
    tChildDeviceGUIDList& operator=(const tChildDeviceGUIDList&) = delete;

    // Keeps the present list for writeGUIDs and answers its length.
    u32 snapshot(nKvDiag100::tStatus2& status);
    void writeGUIDs(nKvBroker100::iObjectWriter& writer, nKvDiag100::tStatus2& status);

  private:
    using tGUIDs = std::vector<nKvBroker100::tGUID>;

    u32 handleDeviceStarted(iDevice& device, i32* code) override;
    void handleDeviceStopped(iDevice& device, i32* code) override;
    bool isChild(const iDevice& device, i32* code) const;

    iDevice& parent_;
    iDeviceTree* const tree_;
    std::vector<nKvHost170::nDeviceEvents::tRegistration> registrations_;
    tSyncPointer lock_;  // guards both lists
    tGUIDs running_;
    tGUIDs reported_;
};

}  // namespace nSylR100
