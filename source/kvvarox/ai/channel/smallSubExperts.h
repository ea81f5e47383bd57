#pragma once

#include "kvvarop/ai/aiModes.h"
#include "kvvarox/ai/channel/tAIChannelContext.h"
#include "kvvarox/channels/tSharedValue.h"

// The parts of an analog-input channel that each turn a few attributes into one code of the front end.
namespace nSylX100 {

class tAICouplingSubExpert {
  public:
    void initialize(tVaroAttributeMap& attributes, tStatus2& status);
    i32 getCoupling() const { return coupling_.getCoercedValue(); }
    // kStatusInconsistent for a coupling that is neither AC nor DC.
    nSylP100::tAICoupling getCode(tStatus2& status) const;

  private:
    tAttributeEnum<tCoupling> coupling_{kAICoupling};
};

class tAIBridgeSubExpert {
  public:
    void initialize(tVaroAttributeMap& attributes, tStatus2& status);
    i32 getConfiguration() const { return configuration_.getUserValue(); }

  private:
    tAttributeEnum<tStrainGageBridgeType> gageType_{kAIStrainGageBridgeType};
    tAttributeEnum<tBridgeConfiguration> configuration_{kAIBridgeConfiguration};
    tAttribute<u32> attribute148_{kAIBridgeAttribute148};
    tAttributeEnum<tShuntCalSelect> shuntCal_{kAIShuntCalSelect};
    tAttribute<f64> attribute6124_{kAIBridgeAttribute6124};
};

class tAIFilterSubExpert {
  public:
    explicit tAIFilterSubExpert(const tAIChannelContext& context) : context_(context) {}
    void initialize(tVaroAttributeMap& attributes, tStatus2& status);

    bool isEnabled() const { return enable_.getCoercedValue() != 0; }
    // The first of the board's filters that is not below the cutoff, counted from 1; 0: none.
    u32 getIndex() const;
    // Channels behind one multiplexer share one filter: one that wants another gives kStatusChannelsDisagree.
    void checkShared(tSharedValue<u32>& enable, tStatus2& status) const;

  private:
    const tAIChannelContext& context_;
    tAttribute<u32> enable_{kAIFilterEnable};
    tAttribute<f64> cutoff_{kAIFilterCutoff};
};

class tAIResistanceSubExpert {
  public:
    void initialize(tVaroAttributeMap& attributes, tStatus2& status);
    // Gives kStatusValueOutOfRange for a configuration in which the board cannot make this measurement.
    i32 getCode(const nSylRLP100::tAIResistanceMode& mode, i32 measurementType, tStatus2& status) const;

  private:
    tAttributeEnum<tResistanceConfiguration> configuration_{kAIResistanceConfiguration};
};

}  // namespace nSylX100
