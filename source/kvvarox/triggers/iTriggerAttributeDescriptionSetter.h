#pragma once

#include "kvvarox/expertBasics.h"

namespace nSylX100 {

// How a trigger tells an error's description what it asked for. Each operation adds one attribute with its
// value, or nothing when the trigger's type has no use for that attribute.
class iTriggerAttributeDescriptionSetter {
  public:
    using tDescribe = void (iTriggerAttributeDescriptionSetter::*)(tReport& report);

    virtual ~iTriggerAttributeDescriptionSetter() = default;
    virtual void describeTriggerType(tReport& report) = 0;
    virtual void describeSource(tReport& report) = 0;
    virtual void describeCondition(tReport& report) = 0;
    virtual void describeLevel(tReport& report) = 0;
    virtual void describeHysteresis(tReport& report) = 0;
    virtual void describeWindowCondition(tReport& report) = 0;
    virtual void describeWindowTop(tReport& report) = 0;
    virtual void describeWindowBottom(tReport& report) = 0;
    virtual void describeSourceRange(tReport& report) = 0;
    virtual void describeCoupling(tReport& report) = 0;
};

// A setting of the one analog-trigger circuit. The first trigger that needs it decides, the others must
// agree.
template <class T>
class tClaimedSetting {
  public:
    void claim(const T& value, iTriggerAttributeDescriptionSetter& claimant,
               iTriggerAttributeDescriptionSetter::tDescribe describe, tStatus2& status) {
        if (claimant_ == nullptr) {
            if (tryAllocate(&status.code, [&] { value_ = value; }))
                claimant_ = &claimant;
        } else if (value != value_ && status.code >= 0) {
            tReport report;
            (claimant.*describe)(report);
            (claimant_->*describe)(report);
            raise(status, kStatusTriggersDisagree, report);
        }
    }

    bool isClaimed() const { return claimant_ != nullptr; }
    const T& get() const { return value_; }

  private:
    iTriggerAttributeDescriptionSetter* claimant_ = nullptr;
    T value_{};
};

}  // namespace nSylX100
