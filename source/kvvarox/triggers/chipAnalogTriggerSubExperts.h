#pragma once

#include "kvvarox/routes/routeExperts.h"
#include "kvvarox/triggers/tAnalogTriggerSubExpert.h"

namespace nSylX100 {

// Older boards: the comparator's output takes the place of PFI0, and its external input is that pin. While
// the analog trigger is committed, two lock-out routes keep all other routes off it.
class tQRTAnalogTriggerSubExpert final : public iChipAnalogTriggerSubExpert {
  public:
    void initialize(iTaskFacade* task, iTerminalUtilities* terminals, const tGUID& device,
                    iRouteSpecifierStrategyParamBlock* parameters, tStatus2& status) override;
    void claimAnalogSource(const tName& source, iTriggerAttributeDescriptionSetter& trigger,
                           tStatus2& status) override;
    void claimDigitalSource(const tName& source, iTriggerAttributeDescriptionSetter& trigger,
                            tStatus2& status) override;
    u32 getSourceSelector(tStatus2&) override { return kComparePFI0; }
    void commit(tStatus2& status) override;
    void uncommit(tStatus2& status) override;
    void resetClaims(tStatus2&) override { claimant_ = nullptr; }
    void getCommitControlOperations(tControlAdder& adder, tStatus2& status) override;
    void getUncommitControlOperations(tControlAdder& adder, tStatus2& status) override;

  private:
    enum class tUse { kDigital, kAnalog };
    void claimPFI0(tUse use, iTriggerAttributeDescriptionSetter& trigger, tStatus2& status);

    tRouteExpert inputLockOut_, outputLockOut_;
    iTriggerAttributeDescriptionSetter* claimant_ = nullptr;  // null while PFI0 is free
    tUse use_ = tUse::kDigital;
};

// Newer boards: the external inputs have pins of their own.
class tTarselAnalogTriggerSubExpert final : public iChipAnalogTriggerSubExpert {
  public:
    void claimAnalogSource(const tName& source, iTriggerAttributeDescriptionSetter& trigger,
                           tStatus2& status) override;
    void claimDigitalSource(const tName&, iTriggerAttributeDescriptionSetter&, tStatus2&) override {}
    u32 getSourceSelector(tStatus2&) override { return selector_; }
    void commit(tStatus2&) override {}
    void uncommit(tStatus2&) override {}
    void resetClaims(tStatus2&) override {}
    void getCommitControlOperations(tControlAdder&, tStatus2&) override {}
    void getUncommitControlOperations(tControlAdder&, tStatus2&) override {}

  private:
    tComparatorSource selector_ = kCompareChannel;
};

}  // namespace nSylX100
