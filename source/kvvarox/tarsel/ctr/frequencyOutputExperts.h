#pragma once

#include "kvvaror/settings/tarselSettings.h"
#include "kvvarox/channels/tChannelExpert.h"
#include "kvvarox/tSettingsManager.h"
#include "kvvarox/tarsel/ctr/tTarselCtrAttributeManager.h"

// The frequency output of the newer boards: a square wave, one of two timebases divided by 1 to 16. The
// attributes of all three experts stand in the device expert's manager.
namespace nSylX100 {

// The timing expert is only a view on the attribute manager. Without a manager it has no attributes.
class tTarselFREQOUTTimingExpert : public nKvExpert200::iTimingExpert {
  public:
    void initialize(tTarselCtrAttributeManager* manager) { manager_ = manager; }
    iAttribute* queryAttribute(i32 id, tStatus2& status) override;
    void exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) override;

  private:
    tTarselCtrAttributeManager* manager_ = nullptr;
};

class tTarselFREQOUTChannelExpert final : public tChannelExpert {
  public:
    tTarselFREQOUTChannelExpert(iTaskFacade* task, const tName& name,
                                const tPhysicalChannelConfiguration& physicalChannel, iChannelExpert* parent,
                                tTarselCtrAttributeManager& manager,
                                const nSylRLP100::tBoardDescriptor& board, tStatus2& status);

    // Rounds the frequency up to the next one that the board can make.
    void compile(tStatus2& status);
    const tSettingsManagerBase& getOutput() const { return output_; }
    void addControlOperation(u32 code, nKvExpert200::iControlProviderExpert::tAdder& adder, tStatus2& status);

    iAttribute* queryChannelAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override;
    void exportChannelAttributes(iObjectWriter& writer, tStatus2& status) override;

  private:
    tObject* queryOwnInterface(const nKvBroker100::tClass&, tStatus2&) override { return nullptr; }

    tTarselCtrAttributeManager& manager_;
    const tGUID device_;
    const f64 masterTimebaseRate_;
    tSettingsManager<nSylR100::tTarselFREQOUTPrimitiveSettings> output_;
};

// The device has one channel. Without it there is nothing to compile or control.
class tTarselFREQOUTDeviceExpert : public nKvExpert200::iDeviceExpert,
                                   public nKvExpert200::iControlProviderExpert {
  public:
    void initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) override;
    void setParentExpert(iDeviceExpert* parent, tStatus2& status) override;
    void addChildExpert(iDeviceExpert*, tStatus2&) override {}

    iChannelExpert* createChannel(const tName& name,
                                  const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
                                  tStatus2& status) override;
    void disableChannel(const tName& name, tStatus2& status) override;

    tObject* queryExpertInterface(const nKvBroker100::tClass& wanted, tStatus2& status) override;
    iAttribute* queryDeviceAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryDeviceAttributePtr(i32, tStatus2&) override { return nullptr; }
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override {}

    void analyzeChannels(tStatus2&) override {}
    void analyzeTiming(tStatus2&) override {}
    void compile(tStatus2& status) override;

    void addCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addStartControlOperations(tAdder& adder, tStatus2& status) override;
    void addStopControlOperations(tAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override;

  private:
    iTaskFacade* task_ = nullptr;
    iDeviceExpert* parent_ = nullptr;
    const nSylRLP100::tBoardDescriptor* board_ = nullptr;  // null until it is initialised
    tTarselCtrAttributeManager manager_;
    tTarselFREQOUTTimingExpert timing_;
    std::unique_ptr<tTarselFREQOUTChannelExpert> channel_;
};

}  // namespace nSylX100
