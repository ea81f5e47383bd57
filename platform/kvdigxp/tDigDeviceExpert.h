#pragma once

#include "kvdigxp/tDigStreamBuilder.h"
#include "kvdigxp/tImmedDigSettingsBuilder.h"

namespace nKvDigX100 {

// Configures the static lines of a device. A plain port runs on it as it stands; for others a driver derives
// from it and has it create parts of its own. Nothing is ever put on top of digital lines, so it has neither
// parent nor children.
class tDigDeviceExpert : public nKvExpert200::iDeviceExpert, public nKvExpert200::iAttributeProvider {
  public:
    void initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) override;
    void setParentExpert(iDeviceExpert*, tStatus2&) override {}
    void addChildExpert(iDeviceExpert*, tStatus2&) override {}

    nKvExpert200::iChannelExpert* createChannel(
        const tName& name, const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
        tStatus2& status) override;
    void disableChannel(const tName& name, tStatus2& status) override;

    void analyzeChannels(tStatus2&) override {}
    void analyzeTiming(tStatus2&) override {}
    void compile(tStatus2& status) override;

    tObject* queryExpertInterface(const nKvBroker100::tClass& wanted, tStatus2& status) override;
    iAttribute* queryDeviceAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryDeviceAttributePtr(i32, tStatus2&) override { return nullptr; }
    iAttribute* getAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* getAttributePtr(i32, tStatus2&) override { return nullptr; }
    void exportDeviceAttributes(nKvBroker100::iObjectWriter&, tStatus2&) override {}

  protected:
    virtual std::unique_ptr<tDigDeviceCapabilities> _createDeviceCapabilities(tStatus2& status);
    virtual std::unique_ptr<tLineTree> _createLineTree(tStatus2& status);
    virtual std::unique_ptr<tChannelGroup> _createChannelGroup(tStatus2& status);
    virtual std::unique_ptr<tDigChannelExpert> _createChannelExpert(tStatus2& status);
    virtual std::unique_ptr<tImmedDigSettingsBuilder> _createImmedSettingsBuilder(tStatus2& status);
    virtual std::unique_ptr<iDigStreamBuilder> _createStreamBuilder(tStatus2& status);
    // The compile of a derived class calls this, to refuse outputs on lines that cannot drive. Here every
    // line will do.
    virtual void _verifyLines(tStatus2&) {}

    // A compile calls beginCompile, then the channel group's compile, then finishCompile. Between the first
    // and the last a derived class may also add a control provider and change the stream builder.
    // beginCompile is false after an error.
    bool beginCompile(tStatus2& status);
    void finishCompile(tStatus2& status);
    // The present stream builder stays when the new one cannot be initialised.
    void replaceStreamBuilder(std::unique_ptr<iDigStreamBuilder> builder, tStatus2& status);

    iTaskFacade* taskFacade = nullptr;
    u32 compiled = 0;  // 1 from the first compile on
    tDigControlProviderExpert controlProviderExpert;
    std::unique_ptr<tDigDeviceCapabilities> capabilities;
    std::unique_ptr<tLineTree> lineTree;
    tChannelGroup::tChannelExperts channelExperts;  // in order of creation
    std::unique_ptr<tChannelGroup> channelGroup;
    std::unique_ptr<tImmedDigSettingsBuilder> immedSettingsBuilder;
    std::unique_ptr<iDigStreamBuilder> streamBuilder;

  private:
    bool isReady(tStatus2& status) const;
};

}  // namespace nKvDigX100
