#pragma once

#include "kvvaror/dio/tChangeDetectionPrim.h"
#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"

namespace nSylR100 {

// Change detection by the newer boards' ASIC.
class tPCITarselChangeDetectionPrim final : public tChangeDetectionPrim,
                                            private nKvRtkit100::iInterruptHandler,
                                            private nKvRtkit100::iSecondaryInterruptHandler {
  public:
    ~tPCITarselChangeDetectionPrim() override;

    void initialize(nSylRLP100::tTarselInterruptDispatcher& dispatcher, const nKvBroker100::tGUID& device,
                    std::span<const std::unique_ptr<nSylP100::tImmedDigLatchingPrim>> ports,
                    const nSylP100::tDeviceInfo& info, nKvDiag100::tStatus2& status);

  private:
    void attach(nKvDiag100::tStatus2& status) override;
    void detach(nKvDiag100::tStatus2& status) override;
    void setEdges(u32 rising, u32 falling, nKvDiag100::tStatus2& status) override;
    void enable(u32 lines, nKvDiag100::tStatus2& status) override;
    void disable(nKvDiag100::tStatus2& status) override;

    u32 handlePrimary() override;
    void handleSecondary() override { wakeReader(); }

    nSylRLP100::tTarselInterruptDispatcher* dispatcher_ = nullptr;
};

}  // namespace nSylR100
