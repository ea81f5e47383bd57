#pragma once

#include "kvtaskp/scaling.h"
#include "kvvaror/settings/aoSettings.h"
#include "kvvarox/ao/tDACRangeSubExpert.h"
#include "kvvarox/channels/tSharedValue.h"
#include "kvvarox/retrievers/calibrationDataRetrievers.h"
#include "kvvarox/tAttributeList.h"

namespace nSylX100 {

// What all outputs of a task must agree on.
struct tAOSharedValues {
    tSharedValue<i32> mechanism, condition;
    tSharedValue<u32> option6287, allowsGrounding, onlyOnboard;
};

// One analog output: its attributes, the record of its DAC, and the way of a value from volts to a code.
class tAORefactorChannelExpert final : public tScalingChannelExpert,
                                       public nKvScale200::iOutputProviderExpert {
  public:
    tAORefactorChannelExpert() = default;  // of no board: it can't be verified
    // Device and retriever outlive it. It starts with the shared values of `firstChannel`, which may be null.
    tAORefactorChannelExpert(const tAOBoard& device, iAOCalibrationDataRetriever& retriever,
                             const tName& name, const tName& physicalName, u32 number, iChannelExpert* parent,
                             const tAORefactorChannelExpert* firstChannel, tStatus2& status);

    iAttribute* queryChannelAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override;
    void exportChannelAttributes(iObjectWriter& writer, tStatus2& status) override;
    nKvScale200::iOutputExpression* getScaledOutputExpression(u32& count, tStatus2& status) override;
    // Convert between codes and volts, without calibration.
    f64 scaleForward(f64 value, u32, u32, u32*, tStatus2& status) override;
    f64 scaleReverse(f64 value, u32, u32, u32*, tStatus2& status) override;

    u32 getNumber() const { return number_; }
    bool isGrounding() const { return isGrounded_.getCoercedValue() != 0; }  // all outputs of the board

    // ---- A compile, in this order

    void verifyChannel(tStatus2& status);
    // Gives kStatusChannelsDisagree for the first value that differs from those of the channels before it.
    void joinSharedValues(tAOSharedValues& shared, tStatus2& status) const;
    void attachGroundSwitch(nKvExpert200::iAttributeCommittalStrategy& strategy, tStatus2& status);
    nSylR100::tAO_DACChannelRecord getDACChannelRecord(nSylP100::tDACUpdateMode updateMode) const;
    void configureOutputScaling(u32 streamPrimitiveID, u32 byteOffset, tStatus2& status);
    void setTransferValues(i32 mechanism, i32 condition, tStatus2& status);  // those in use

  private:
    tObject* queryOwnInterface(const nKvBroker100::tClass& interfaceClass, tStatus2& status) override;
    void verifyRange(tStatus2& status);
    f64 getCodesPerVolt(tStatus2& status) const;
    f64 getHighestVoltage(tStatus2& status) const;

    const tAOBoard* const device_ = nullptr;
    iAOCalibrationDataRetriever* const retriever_ = nullptr;
    const u32 number_ = 0;

    tDACRangeSubExpert range_{device_, number_};
    tAttributeEnum<tDataTransferActiveTransferMode> mechanism_{kAOTransferMechanism};
    tAttributeEnum<tOutputDataTransferCondition> condition_{kAOTransferCondition};
    tAttribute<u32> onlyOnboard_{kAOOnlyOnboardMemory};
    tAttribute<u32> option6287_{kAOChannelAttribute6287};  // for programmed I/O only
    tAttribute<u32> option307_{kAOChannelAttribute307};    // goes to the DAC
    tAttribute<u32> allowsGrounding_{kAOAllowGroundReference};
    tAttribute<u32> isGrounded_{kAOGroundReference};
    tAttributeEnum<tTerminalConfiguration> terminalConfiguration_{kAOTerminalConfiguration};
    tAttributeEnum<tChannelType> channelType_{kChannelType};
    tAttributeEnum<tUsageTypeAO> outputType_{kAOOutputType};
    tAttributeEnum<tVoltageUnits> voltageUnits_{kAOVoltageUnits};
    tAttributeEnum<tCurrentUnits> currentUnits_{kAOCurrentUnits};
    tAttributeEnum<tResolutionType> resolutionUnits_{kAOResolutionUnits};
    tAttribute<f64> resolution_{kAOResolution};
    tAttribute<tName> attribute6438_{kChannelAttribute6438};
    tAttribute<tName> physicalChannel_{kPhysicalChannel};
    tAttribute<std::vector<f64>> coefficients_{kAOOutputCoefficients};
    // clang-format off
    tAttributeList attributes_{
        {&onlyOnboard_, &option307_, &range_.rangeHigh, &range_.rangeLow, &terminalConfiguration_, &channelType_,
         &outputType_, &voltageUnits_, &range_.maximum, &range_.minimum, &currentUnits_, &mechanism_, &condition_,
         &option6287_, &range_.reference.terminal, &range_.reference.selection, &range_.reference.value,
         &allowsGrounding_, &range_.offset.terminal, &range_.offset.selection, &range_.offset.value, &isGrounded_,
         &attribute6438_, &resolutionUnits_},
        {&coefficients_, &physicalChannel_, &resolution_}};
    // clang-format on
    bool showsOffset_ = true;

    // The steps from volts to a code, in the order in which a value passes them.
    nKvScale200::tOutputLimitVerifyingExpression limitCheck_;
    nKvScale200::tOutputLinearScaleExpression calibrationLine_, codeLine_;
    nKvScale200::tOutputDataSpecification layout_;
};

}  // namespace nSylX100
