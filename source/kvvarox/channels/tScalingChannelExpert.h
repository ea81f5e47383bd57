#pragma once

#include "kvvarox/channels/tChannelExpert.h"
#include "kvvarox/tRange.h"

namespace nSylX100 {

using nKvExpert200::iChannelExpertScaler;

// Joins one expert's transform to those of its chain. Forward is from the board towards the user.
class tChannelExpertScaler : public iChannelExpertScaler {
  public:
    f64 scale(f64 value, u32 context, u32 kind, u32 clamp, u32* reversed, tStatus2& status) final;

    virtual f64 scaleForward(f64 value, u32 context, u32 clamp, u32* reversed, tStatus2& status) = 0;
    virtual f64 scaleReverse(f64 value, u32 context, u32 clamp, u32* reversed, tStatus2& status) = 0;

    // The nearest scaler towards the user, or null. It is looked for once, when the chain is complete.
    iChannelExpertScaler* getChildScaler(tStatus2& status);

  protected:
    void attachParentScaler(iChannelExpert* parent, tStatus2& status);
    virtual iChannelExpertScaler* resolveChildScaler(tStatus2& status) = 0;

  private:
    iChannelExpertScaler* parentScaler_ = nullptr;
    bool isChildResolved_ = false;
    iChannelExpertScaler* childScaler_ = nullptr;
};

// A channel expert whose values pass through a scale.
class tScalingChannelExpert : public tChannelExpert, public tChannelExpertScaler {
  public:
    // Inputs and outputs name their custom scale by different attributes.
    enum class tDirection { kOutput, kInput };

    tScalingChannelExpert() = default;
    tScalingChannelExpert(const tName& name, iTaskFacade* task, iChannelExpert* parent, tStatus2& status);
    void initialize(const tName& name, iTaskFacade* task, iChannelExpert* parent, tStatus2& status) override;

    // Refuses a limit whose user value lies outside the device's range, in the user's units:
    // kStatusValueOutOfRange, or what verifyScaledLimits has to say. Under a scale that reverses the range
    // the report is about `otherID`, unless that is 0. An input's scale that makes one point of the range is
    // kStatusScaleIsFlat.
    void coerceScaledLimits(const tAttribute<f64>& limit, const tRange& deviceRange, i32 otherID,
                            tDirection direction, tStatus2& status);

    // Explains a value that the device refuses although it lies within the scaled range:
    // kStatusLimitOutsideScaledRange under a custom scale, else kStatusScaleOutsideDeviceRange or
    // kStatusLimitsOutsideScale. Any other value leaves the status alone. `taskChannel` is the user's end of
    // the chain.
    static void verifyScaledLimits(const tAttribute<f64>& attribute, f64 requested, const tRange& scaledRange,
                                   iChannelExpert* taskChannel, const tRange& deviceRange, bool isReversed,
                                   tDirection direction, tStatus2& status);

    // The user's end of this channel's chain; null comes with an error.
    iChannelExpert* findTaskChannel(tStatus2& status) const;

  protected:
    tObject* queryOwnInterface(const nKvBroker100::tClass& interfaceClass, tStatus2& status) override;
    iChannelExpertScaler* resolveChildScaler(tStatus2& status) override;
};

}  // namespace nSylX100
