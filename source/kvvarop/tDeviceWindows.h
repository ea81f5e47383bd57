#pragma once

#include <memory>
#include <vector>

#include "kvhostp/iDeviceTree.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/registers/tVELT.h"

namespace nSylP100 {

// What the device objects of both generations build first: the device's bus, the window over the board's
// registers, and a register map for each channel of the DMA chip. Without the window it reports
// kStatusWindowMapFailed and keeps nothing.
class tDeviceWindows {
  public:
    tDeviceWindows(iDevice& node, const nSylRLP100::tBusRecord& record, nKvDiag100::tStatus2& status);
    ~tDeviceWindows();
    tDeviceWindows(const tDeviceWindows&) = delete;
    tDeviceWindows& operator=(const tDeviceWindows&) = delete;

    iBus* getBus() const { return bus_; }  // null when the bring-up has failed
    u32 getWindow() const { return window_; }
    nSylRLP100::tVELTChannel* getChannelMap(u32 channel) const;  // null: no such channel

  private:
    struct tChannel {
        u32 window;
        std::unique_ptr<nSylRLP100::tVELTChannel> map;
    };
    void open(const nSylRLP100::tBusRecord& record, nKvDiag100::tStatus2& status);
    void close();

    iDevice& node_;
    iBus* bus_ = nullptr;
    u32 window_ = 0;
    std::vector<tChannel> channels_;
};

}  // namespace nSylP100
