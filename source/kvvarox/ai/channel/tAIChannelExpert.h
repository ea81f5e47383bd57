#pragma once

#include "kvtaskp/scaling.h"
#include "kvvarox/ai/channel/smallSubExperts.h"
#include "kvvarox/ai/channel/tAIExcitationSubExpert.h"
#include "kvvarox/ai/channel/tAIIntervalSubExpert.h"
#include "kvvarox/ai/channel/tAIWiringSubExpert.h"
#include "kvvarox/channels/tAnalogTriggerSourceInfo.h"
#include "kvvarox/retrievers/calibrationDataRetrievers.h"

namespace nSylX100 {

inline constexpr char16_t kExternalInputSource[] = u"_external_channel";

// What all inputs of a device must agree on. The values hold when no channel takes part.
struct tAISharedValues {
    tSharedValue<i32> mechanism{kProgrammedIO};
    tSharedValue<u32> memoryOnly;
    tSharedValue<i32> condition{kFIFONotEmpty};
    tSharedValue<u32> threshold;     // on boards with a programmable one
    tSharedValue<u32> filterEnable;  // on multiplexed boards
    tSharedValue<tName> inputSource{kExternalInputSource};
    tSharedValue<tName> switchedSource;  // of the inputs behind one switch, whose sources are always compared
    std::optional<tExcitationRecord> excitation;
};

// How the samples leave the board, as the device has resolved it.
struct tAITransferValues {
    i32 mechanism;
    u32 memoryOnly;
    i32 condition;
    u32 threshold;
};

// One analog input of a task: its attributes and those of its sub-experts, its entry in the front end's list,
// and the expression that makes volts of its samples. Every error names the channel.
class tAIChannelExpert final : public tScalingChannelExpert,
                               public virtual nKvScale200::iInputProviderExpert {
  public:
    static constexpr u32 kEveryScanCode = 2;  // the auto-zero mode of an entry

    // What the channels of one device have in common. All is borrowed; the handler may be null.
    struct tDevice {
        iTaskFacade* task;
        iCommittedAttributeChangeHandler* changeHandler;
        const tBoardDescriptor& board;
        iAICalibrationDataRetriever& retriever;
        bool isSimulated;
    };

    tAIChannelExpert() = default;  // on no board: it has no attributes and scales nothing
    // A later channel takes the transfer values that the device's first one has at this moment.
    tAIChannelExpert(const tDevice& device, const tName& name,
                     const tPhysicalChannelConfiguration& physicalChannel, iChannelExpert* parent,
                     const tAIChannelExpert* firstChannel, tStatus2& status);
    ~tAIChannelExpert() override;

    // Attributes of what this board or this measurement does not have are left to the parent.
    using tScalingChannelExpert::queryChannelAttributePtr;
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override;
    void exportChannelAttributes(iObjectWriter& writer, tStatus2& status) override;

    // Convert between codes and volts, without calibration. Volts outside the range give
    // kStatusValueOutOfRange unless they are clamped.
    f64 scaleForward(f64 value, u32 context, u32 clamp, u32* reversed, tStatus2& status) override;
    f64 scaleReverse(f64 value, u32 context, u32 clamp, u32* reversed, tStatus2& status) override;
    // Null for a channel that gives no sample.
    nKvScale200::iInputExpression* getScaledInputExpression(u32& changed, tStatus2& status) override;

    // ---- A compile, in this order

    void beginCompile(tStatus2& status);  // back to what the user has asked for
    nSylP100::tAIChannelEntry compileChannel(tAISharedValues& shared, tStatus2& status);
    tAnalogTriggerSourceInfo getTriggerSource(tStatus2& status);
    u32 getRawSampleWidth(bool isBuffered, i32 mechanism,
                          tStatus2& status);  // bytes; kept for the expression
    void setTransferValues(const tAITransferValues& values, tStatus2& status);
    // The channel's sample stands at `byteOffset` in a scan of this stream, which moves on behind it.
    void buildInputExpression(u32 streamPrimitiveID, u32& byteOffset, tStatus2& status);
    void storeExpertValue8552(f64k value, tStatus2& status);

    // ---- For the digitizer

    const tName& getPhysicalChannelName() const { return terminal_.getPhysicalChannelName(); }
    i32 getCoupling() const { return coupling_.getCoupling(); }
    // Whether both can share one entry of the front end's list.
    bool isCompatibleWith(const tAIChannelExpert& other) const;
    // The protocols exist once an accessory has asked for them.
    nKvCond100::iSynchronousScanningProtocol* getScanningProtocol() const { return scanning_.get(); }
    bool isScanned() const { return scanning_ != nullptr && scanning_->isScanned(); }
    f64 getTrackTime() const { return trackHold_ != nullptr ? trackHold_->getTrackTime() : 0; }
    f64 getHoldTime() const { return trackHold_ != nullptr ? trackHold_->getHoldTime() : 0; }
    bool isSkipped() const { return isSkipped_; }  // it gives no sample

    void setNameRegistry(nKvExpert200::iChannelNameRegistry* registry) { nameRegistry_ = registry; }

  private:
    // All that the input expression is made of.
    struct tConversion {
        std::vector<f64> coefficients;
        std::optional<f64> factor;
        u32 streamPrimitiveID = nKvRt100::kNoPrimitiveID;
        u32 byteOffset = 0;
        u32 format = 0;

        bool operator==(const tConversion&) const = default;
    };

    tObject* queryOwnInterface(const nKvBroker100::tClass& interfaceClass, tStatus2& status) override;
    void applyDefaults(tStatus2& status);
    bool isAvailable(i32 id) const;
    bool measuresBridge() const;
    bool measuresResistance() const;
    tAIWiringSubExpert* ensureWiringSubExpert(tStatus2& status);

    tAIChannelKeys computeGainAndOffset(tStatus2& status);
    f64 getVoltsPerCode() const;
    f64 clampOrFail(f64 volts, bool clamps, tStatus2& status) const;
    u32 getAutoZeroCode(tStatus2& status);
    void checkSharedSettings(tAISharedValues& shared, tStatus2& status) const;
    void checkThreshold(tSharedValue<u32>& threshold, tStatus2& status) const;
    u32 getDataFormat() const;
    void updateExpression(u32 streamPrimitiveID, u32 byteOffset, tStatus2& status);

    tAIChannelContext context_;
    iAICalibrationDataRetriever* retriever_ = nullptr;
    nKvExpert200::iChannelNameRegistry* nameRegistry_ = nullptr;
    tVaroAttributeMap attributes_;
    tAITerminalSubExpert terminal_{context_};
    tAICouplingSubExpert coupling_;
    tAIResistanceSubExpert resistance_;
    tAIBridgeSubExpert bridge_;
    tAIFilterSubExpert filter_{context_};
    tAIExcitationSubExpert excitation_{context_};
    tAIIntervalSubExpert interval_{context_};
    std::unique_ptr<tAIWiringSubExpert> wiring_;
    std::unique_ptr<nKvCond100::tSynchronousScanningProtocol> scanning_;
    std::unique_ptr<nKvCond100::tTrackHoldProtocol> trackHold_;

    tAttributeEnum<tAutoZeroType> autoZero_{kAIAutoZeroMode};
    tAttribute<f64> userOffset_{kAIUserOffset};
    tAttribute<tName> registryKey_{kAINameRegistryKey};
    tAttributeEnum<tDataTransferActiveTransferMode> mechanism_{kAITransferMechanism};
    tAttributeEnum<tInputDataTransferCondition> condition_{kAITransferCondition};
    tAttribute<u32> threshold_{kAITransferThreshold};
    tAttribute<u32> memoryOnly_{kAIMemoryOnly};
    tAttribute<u32> crossChannelCheck_{kAICrossChannelCheck};
    tAttribute<std::vector<f64>> coefficients_{kAICalibrationCoefficients};
    tAttribute<u32> attribute104_{kAIChannelAttribute104};
    tAttribute<f64> attribute8552_{kAIChannelAttribute8552};
    // These are only held, answered and exported.
    tAttribute<tName> cjcChannel_{kAICJCChannelName};
    tAttribute<tName> sensorInitializer_{kAISensorInitializer};
    tAttributeEnum<tCJCCapability> cjcCapability_{kAICJCCapability};
    tAttributeEnum<tChannelType> channelType_{kChannelType};
    tAttributeEnum<tAINativeUnits> nativeUnits_{kAINativeUnits};
    tAttributeEnum<tDataJustification> justification_{kAIDataJustification};
    tAttribute<tName> attribute6438_{kChannelAttribute6438};
    tAttribute<f64> attribute6168_{kAIChannelAttribute6168};
    tAttribute<i32> kind_{kAIChannelKind};
    tAttribute<u32> attribute6392_{kAIChannelAttribute6392};
    tAttribute<u32> attribute8922_{kAIChannelAttribute8922};
    tAttribute<u32> attribute9048_{kAIChannelAttribute9048};

    bool isSkipped_ = false;
    u32 rawSampleWidth_ = 0;
    tConversion conversion_;
    bool isExpressionChanged_ = true;
    nKvScale200::tInputDataSpecification sample_;
    nKvScale200::tInputPolynomialScaleExpression polynomial_;
    nKvScale200::tInputLinearScaleExpression ratio_;
    nKvScale200::iInputExpression* expression_ = nullptr;  // one of the last two
};

}  // namespace nSylX100
