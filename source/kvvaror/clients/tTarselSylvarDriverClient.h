#pragma once

#include "kvtaskp/experts.h"
#include "kvvaror/children/tChildDeviceDisabler.h"
#include "kvvaror/clients/tBaseDriverClient.h"

namespace nSylR100 {

// The client of a newer board. verifyDevice reserves the whole device and its children: while a task uses one
// of them, it gives kStatusHeldByOther.
class tTarselSylvarDriverClient final : public tBaseDriverClient,
                                        public nKvExpert200::iDigitalPowerupStatesAccessor {
  public:
    void initialize(nKvRt120::iDriverClientContext& context, tStatus2& status) override;
    nKvBroker100::tObject* queryInterface(const nKvBroker100::tClass& interfaceClass,
                                          tStatus2& status) override;
    void getPowerupExpertName(std::string& className, tStatus2& status) override;

  private:
    bool isIdentified(tStatus2& status) override;
    bool hasPowerupStates() const;

    std::unique_ptr<iChildDeviceDisabler> children_;  // from the first verification on
};

}  // namespace nSylR100
