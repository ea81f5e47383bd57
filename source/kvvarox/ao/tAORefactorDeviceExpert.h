#pragma once

#include "kvvarox/ao/tAOStreamSubExpert.h"

namespace nSylX100 {

// The analog output of one board in one task, for both generations. It has the channels and their DACs; the
// timing expert has clock and triggers, the stream sub-expert the way of the samples.
class tAORefactorDeviceExpert : public nKvExpert200::iDeviceExpert,
                                public nKvScale200::iTerminalProviderExpert,
                                public nKvExpert200::iControlProviderExpert,
                                private nKvExpert200::iAttributeRetrievalStrategy {
  public:
    void initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) override;
    void setParentExpert(iDeviceExpert* parent, tStatus2& status) override;
    void addChildExpert(iDeviceExpert*, tStatus2&) override {}  // it has nothing to tell them
    iChannelExpert* createChannel(const tName& name,
                                  const nKvExpert200::tPhysicalChannelConfigurationItr& physicalChannel,
                                  tStatus2& status) override;
    void disableChannel(const tName& name, tStatus2& status) override;

    tObject* queryExpertInterface(const nKvBroker100::tClass& interfaceClass, tStatus2& status) override;
    iAttribute* queryDeviceAttributePtr(i32 id, const tName& channelName, tStatus2& status) override;
    iAttribute* queryDeviceAttributePtr(i32 id, tStatus2& status) override;
    void exportDeviceAttributes(iObjectWriter& writer, tStatus2& status) override;

    // Without a channel none of these does anything.
    void analyzeChannels(tStatus2& status) override;
    void analyzeTiming(tStatus2&) override {}  // that needs the buffer's size, and is part of the compile
    void compile(tStatus2& status) override;

    void addCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addStartControlOperations(tAdder& adder, tStatus2& status) override;
    void addStopControlOperations(tAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addTerminals(nKvExpert200::iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                      tStatus2& status) override;

  private:
    using tNameList = tAttribute<std::vector<tName>>;

    // The DACs answer a control with a word for each channel. Reading `any` asks them, and lets `names` be
    // read once.
    struct tDACQuery {
        u32 controlCode;
        tAttribute<u32> any;
        tNameList names;
        std::optional<std::vector<tName>> found = {};
    };
    static constexpr u32 kFirstDACQuery = 259, kSecondDACQuery = 260;

    bool isReady(tStatus2& status) const;
    void identifyDevice(const IkelmObjectEZPtr& device, tStatus2& status);
    void applyDefaults(tStatus2& status);
    u32 findChannelNumber(const tName& name, const tName& physicalName, tStatus2& status) const;
    void compileDACs(const tAOTransferPlan& plan, u32 streamID, tStatus2& status);
    void addSteps(std::initializer_list<tControlStep> steps, tAdder& adder, tStatus2& status) const;
    void retrieveAttributeValue(iAttribute& attribute, tStatus2& status) override;
    void askDACs(tDACQuery& query, tStatus2& status);

    bool isInitialized_ = false;
    tAOBoard device_;
    iDeviceExpert* parent_ = nullptr;
    tAODeviceAttributes attributes_;
    tDACQuery queries_[2]{
        {kFirstDACQuery, tAttribute<u32>{kAOFirstDACQuery}, tNameList{kAOFirstDACQueryChannels}},
        {kSecondDACQuery, tAttribute<u32>{kAOSecondDACQuery}, tNameList{kAOSecondDACQueryChannels}}};
    tAttributeList attributeList_{{&attributes_.regenerationMode, &attributes_.bufferSize,
                                   &attributes_.onboardBufferSize, &attributes_.waitMode,
                                   &attributes_.sleepTime, &queries_[0].names, &queries_[0].any,
                                   &queries_[1].names, &queries_[1].any}};
    tAOSharedValues shared_;  // from the analysis to the compile

    // Each of these may use those above it, which are destroyed after it.
    std::unique_ptr<iTerminalUtilities> terminalUtilities_;
    std::unique_ptr<iAOCalibrationDataRetriever> retriever_;
    tAORefactorTimingExpert timing_;
    tSettingsManager<nSylR100::tAO_DACSettings> dacs_;
    tAOStreamSubExpert stream_;
    tGroundDACReferenceCommittalStrategy groundSwitch_;
    std::vector<std::unique_ptr<tAORefactorChannelExpert>> channels_;
};

// The name under which the boards' descriptors ask for it.
class tAODeviceExpert final : public tAORefactorDeviceExpert {};

}  // namespace nSylX100
