#pragma once

#include <optional>

#include "kvvarox/ai/channel/tAIChannelContext.h"

namespace nSylX100 {

using nSylRLP100::tExcitationRecord;

// Picks one of the excitations that the board offers a channel: a source of its own, an external one, or
// none.
class tAIExcitationSubExpert {
  public:
    explicit tAIExcitationSubExpert(const tAIChannelContext& context) : context_(context) {}
    void initialize(tVaroAttributeMap& attributes, tStatus2& status);

    // Starts from the user's values each time; kStatusValueOutOfRange for a source, kind or value that is not
    // offered. Without excitation nothing is proportional to it.
    tRatiometricScaling verify(const tAIChannelKeys& keys, tStatus2& status);
    const tExcitationRecord& getChosen() const { return chosen_; }
    // `first` takes the first channel's choice. Where the channels share one source, another is
    // kStatusExcitationsDisagree.
    void checkShared(std::optional<tExcitationRecord>& first, tStatus2& status) const;

  private:
    using tRecords = std::vector<tExcitationRecord>;

    tRecords collectAllowedRecords(const tAIChannelKeys& keys, tStatus2& status) const;
    f64 choose(const tRecords& allowed, tStatus2& status);
    f64 chooseInternal(const tRecords& allowed, f64 value, i16 unit, tStatus2& status);
    void reportAllowedSources(const tRecords& allowed, tStatus2& status) const;
    void reportAllowedKinds(const tRecords& allowed, tStatus2& status) const;
    void reportAllowedValues(const tRecords& allowed, i16 unit, tStatus2& status) const;

    const tAIChannelContext& context_;
    tAttributeEnum<tExcitationSource> source_{kAIExcitationSource};
    tAttribute<f64> value_{kAIExcitationValue};
    tAttribute<f64> valueForScaling_{kAIExcitationValueForScaling};
    tAttributeEnum<tExcitationVoltageOrCurrent> kind_{kAIExcitationVoltageOrCurrent};
    tAttributeEnum<tExcitationDCorAC> dcOrAC_{kAIExcitationDCorAC};
    tAttribute<u32> attribute6140_{kAIExcitationAttribute6140};
    tExcitationRecord chosen_;
};

}  // namespace nSylX100
