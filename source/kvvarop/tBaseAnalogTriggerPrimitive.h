#pragma once

#include "kvdiagp/statusHelpers.h"
#include "kvvarop/comparatorModes.h"

namespace nSylP100 {

// The analog trigger: a comparator with two thresholds. Settings are in force from the next commit.
class tBaseAnalogTriggerPrimitive {
  public:
    virtual ~tBaseAnalogTriggerPrimitive() = default;

    virtual void commit(nKvDiag100::tStatus2& status) = 0;
    virtual void uncommit(nKvDiag100::tStatus2& status) = 0;
    virtual void arm(nKvDiag100::tStatus2&) {}

    void setSource(u32 source, nKvDiag100::tStatus2& status) { change(source_, source, status); }
    void setMode(u32 mode, nKvDiag100::tStatus2& status) { change(mode_, mode, status); }
    void setLevel0(u16 code, nKvDiag100::tStatus2& status) { change(level0_, code, status); }
    void setLevel1(u16 code, nKvDiag100::tStatus2& status) { change(level1_, code, status); }
    void setChannel(u32 channel, nKvDiag100::tStatus2& status) { change(channel_, channel, status); }
    void setOption(u32 option, nKvDiag100::tStatus2& status) { change(option_, option, status); }

  protected:
    // Destructors call this, so that no comparator runs on without its primitive.
    void cancel() {
        if (isCommitted_)
            nKvDiag100::runDropped([this](nKvDiag100::tStatus2& own) { uncommit(own); });
    }

    bool isCommitted_ = false;
    u32 source_ = 0;  // what is compared: a tComparatorSource
    u32 mode_ = 0;    // when it triggers: a tComparatorMode
    u16 level0_ = 0;  // threshold codes
    u16 level1_ = 0;
    u32 channel_ = 0;  // the analog input, where that is the source
    u32 option_ = 0;   // for a board register of the older boards

  private:
    template <class T>
    static void change(T& setting, T value, nKvDiag100::tStatus2& status) {
        if (status.code >= 0)
            setting = value;
    }
};

}  // namespace nSylP100
