#pragma once

#include "kvbrokerp/broker.h"
#include "kvvarop/tDeviceWindows.h"
#include "kvvarop/tarsel/tTarselSylvarInterruptDispatcher.h"

namespace nSylP100 {

// The way to the hardware of a board with the newer ASIC: its windows, register maps and interrupts. The
// device object builds it first and deletes it last. After a failed bring-up only what stood before the
// failure is there.
class tTarselBus {
  public:
    static constexpr bool kWithoutDispatcher = false;
    tTarselBus(iDevice& node, const nSylRLP100::tBoardDescriptor& descriptor,
               const nKvBroker100::tGUID& deviceGUID, nKvDiag100::tStatus2& status,
               bool createsDispatcher = true);
    virtual ~tTarselBus();
    tTarselBus(const tTarselBus&) = delete;
    tTarselBus& operator=(const tTarselBus&) = delete;

    const tDeviceWindows& getWindows() const { return windows_; }
    iBus* getBus() const { return windows_.getBus(); }
    u32 getDeviceID() const { return deviceID_; }
    const nKvBroker100::tGUID& getDeviceGUID() const { return deviceGUID_; }
    nSylRLP100::nTarsel::tTarsel* getMap() const { return map_.get(); }
    nSylRLP100::tTarselInterruptDispatcher* getDispatcher() const { return dispatcher_.get(); }

  protected:
    // Quiets the ASIC and takes the interrupt away, while everything that it uses still stands.
    void shutDown();

    std::unique_ptr<nSylRLP100::tTarselInterruptDispatcher> dispatcher_;

  private:
    const u32 deviceID_;
    const nKvBroker100::tGUID deviceGUID_;
    tDeviceWindows windows_;
    std::unique_ptr<nSylRLP100::nTarsel::tTarsel> map_;
};

// The same for the Sylvar boards, which have registers of their own around the ASIC.
class tTarselSylvarBus final : public tTarselBus {
  public:
    tTarselSylvarBus(iDevice& node, const nSylRLP100::tBoardDescriptor& descriptor,
                     const nKvBroker100::tGUID& deviceGUID, nKvDiag100::tStatus2& status);
    ~tTarselSylvarBus() override;

    nSylRLP100::tTarselSylvar* getBoardMap() const { return boardMap_.get(); }

  private:
    std::unique_ptr<nSylRLP100::tTarselSylvar> boardMap_;
};

}  // namespace nSylP100
