#pragma once

#include "kvvaror/settings/aiSettings.h"
#include "kvvarox/routes/routeSpecifierStrategy.h"
#include "kvvarox/tSettingsManager.h"
#include "kvvarox/triggers/iTriggerAttributeDescriptionSetter.h"
#include "kvvarox/triggers/tThresholdConverter.h"

namespace nSylX100 {

using nSylP100::tComparatorMode;
using nSylP100::tComparatorSource;
using enum nSylP100::tComparatorMode;
using enum nSylP100::tComparatorSource;
using enum nSylP100::tComparatorCoupling;

// The board has one comparator, on whose setting all analog triggers of a task must agree. A timing analysis
// begins with resetClaims, lets the triggers claim, and ends with commit.
class tAnalogTriggerSubExpert {
  public:
    using tClaimant = iTriggerAttributeDescriptionSetter;

    tAnalogTriggerSubExpert() = default;
    tAnalogTriggerSubExpert(const tAnalogTriggerSubExpert&) = delete;
    tAnalogTriggerSubExpert& operator=(const tAnalogTriggerSubExpert&) = delete;

    void initialize(iTaskFacade* task, IkelmObjectEZPtr configuration, iTerminalUtilities* terminals,
                    const tGUID& device, iRouteSpecifierStrategyParamBlock* parameters,
                    const nSylRLP100::tBoardDescriptor& board, tStatus2& status);
    bool isDisabled() const { return record_ == nullptr; }  // the board has no analog trigger
    // Whether it is one of this board's external inputs for the comparator.
    bool isSourceAllowed(const tName& source) const;

    void resetClaims();
    // `channel` is null unless the source is a channel of the task. Returns the signal, which the claim of a
    // level or a window needs.
    const tAnalogTriggerSourceInfo& claimSource(tAttribute<tName>& source, tAttribute<i32>& coupling,
                                                const tAnalogTriggerSourceInfo* channel, tClaimant& trigger,
                                                tStatus2& status);
    void claimLevel(tActiveLevel condition, tAttribute<f64>& level, tAttribute<f64>& hysteresis,
                    const tAnalogTriggerSourceInfo& signal, tClaimant& trigger, tStatus2& status);
    // The comparator is true inside the window.
    void claimWindow(tAttribute<f64>& top, tAttribute<f64>& bottom, const tAnalogTriggerSourceInfo& signal,
                     tClaimant& trigger, tStatus2& status);
    void claimDigitalSource(const tName& source, tClaimant& trigger, tStatus2& status);
    // Files what was claimed, or withdraws the block when nothing was.
    void commit(tStatus2& status);

    void getCommitControlOperations(tControlAdder& adder, tStatus2& status);
    void getUncommitControlOperations(tControlAdder& adder, tStatus2& status);

  private:
    struct tClaims {
        tClaimedSetting<bool> isWindow;
        tClaimedSetting<tName> source;
        tClaimedSetting<i32> coupling;
        tClaimedSetting<std::pair<f64, f64>> sourceRange;
        tClaimedSetting<bool> isAbove, isWindowExchanged;
        tClaimedSetting<u16> levelCode, hysteresisCode, upperCode, lowerCode;
        // What follows from them.
        u32 sourceSelector = kCompareChannel, channelIndex = 0;
        bool hasHysteresis = false;
    };

    bool isUsable(tStatus2& status) const;
    void takeExternalSource(tAttribute<tName>& source, tClaimant& trigger, tStatus2& status);
    static constexpr bool kLevel = false, kWindow = true;
    void claimKind(bool isWindow, const tAnalogTriggerSourceInfo& signal, tClaimant& trigger,
                   tStatus2& status);
    void fillSettings(nSylR100::tAnalogTriggerSettings& settings) const;

    tGUID device_;
    iTerminalUtilities* terminals_ = nullptr;
    const nSylRLP100::tAnalogTriggerRecord* record_ = nullptr;
    tSettingsManager<nSylR100::tAnalogTriggerSettings> block_;
    tAnalogTriggerSourceInfo externalInput_;
    std::unique_ptr<iChipAnalogTriggerSubExpert> chip_;
    std::unique_ptr<iAnalogTriggerCalibrationDataRetriever> retriever_;
    tClaims claims_;
};

}  // namespace nSylX100
