/*
 * Settles which input the analog comparator uses and whether that gets in the way of other
 * triggers. On older boards analog and digital triggers compete for PFI0, so each claim is checked
 * against the one on record, which stands until resetClaims, and commit specifies two lock-out
 * routes. On newer boards a claim merely turns the source's name into a selector.
 */
#include "kvvarox/triggers/chipAnalogTriggerSubExperts.h"

namespace nSylX100 {

void tQRTAnalogTriggerSubExpert::initialize(iTaskFacade* task, iTerminalUtilities* terminals,
                                            const tGUID& device,
                                            iRouteSpecifierStrategyParamBlock* parameters, tStatus2& status) {
    iChipAnalogTriggerSubExpert::initialize(task, terminals, device, parameters, status);
    inputLockOut_.initialize(task, terminals, device, parameters, status);
    outputLockOut_.initialize(task, terminals, device, parameters, status);
}

void tQRTAnalogTriggerSubExpert::claimAnalogSource(const tName&, iTriggerAttributeDescriptionSetter& trigger,
                                                   tStatus2& status) {
    // The source's name does not matter, as getSourceSelector answers kComparePFI0 for any of
    // them.
    claimPFI0(tUse::kAnalog, trigger, status);
}

void tQRTAnalogTriggerSubExpert::claimDigitalSource(const tName& source,
                                                    iTriggerAttributeDescriptionSetter& trigger,
                                                    tStatus2& status) {
    // Digital triggers on other terminals leave PFI0 free and claim nothing.
    if (terminals_->namesSameTerminal(source, nTerminal::kPFI[0], *device_, status) != 0)
        claimPFI0(tUse::kDigital, trigger, status);
}

void tQRTAnalogTriggerSubExpert::claimPFI0(tUse use, iTriggerAttributeDescriptionSetter& trigger,
                                           tStatus2& status) {
    if (status.code < 0)
        return;
    // Triggers of the same use may share the pin, and the latest becomes the claimant. After two
    // digital claims an analog one fails, and the report describes the second digital trigger,
    // then the analog one. The claimant is kept by address, so it must live until resetClaims.
    if (claimant_ != nullptr && use != use_) {
        tReport report;
        for (iTriggerAttributeDescriptionSetter* const each : {claimant_, &trigger}) {
            each->describeTriggerType(report);
            each->describeSource(report);
        }
        return raise(status, kStatusPFI0UsedTwice, report);
    }
    claimant_ = &trigger;
    use_ = use;
}

void tQRTAnalogTriggerSubExpert::commit(tStatus2& status) {
    using namespace nTerminal;
    // This only specifies the routes; their control operations are collected through
    // getCommitControlOperations.
    inputLockOut_.specifyRoute(kPFI0InputLockOut, kAnalogComparisonEvent, kSignalUnchanged, status);
    outputLockOut_.specifyRoute(kPFI0OutputLockOut, kAISafeStartTrigger, kSignalUnchanged, status);
}

void tQRTAnalogTriggerSubExpert::uncommit(tStatus2& status) {
    inputLockOut_.releaseRoute(status);
    outputLockOut_.releaseRoute(status);
}

void tQRTAnalogTriggerSubExpert::getCommitControlOperations(tControlAdder& adder, tStatus2& status) {
    inputLockOut_.getCommitControlOperation(adder, status);
    outputLockOut_.getCommitControlOperation(adder, status);
}

void tQRTAnalogTriggerSubExpert::getUncommitControlOperations(tControlAdder& adder, tStatus2& status) {
    inputLockOut_.getUncommitControlOperation(adder, status);
    outputLockOut_.getUncommitControlOperation(adder, status);
}

void tTarselAnalogTriggerSubExpert::claimAnalogSource(const tName& source,
                                                      iTriggerAttributeDescriptionSetter&, tStatus2& status) {
    // A source that is neither of the two pins raises kStatusInconsistent and leaves the selector
    // as it was.
    if (terminals_->namesSameTerminal(source, nTerminal::kAPFI0, *device_, status) != 0)
        selector_ = kCompareAPFI0;
    else if (terminals_->namesSameTerminal(source, nTerminal::kAPFI1, *device_, status) != 0)
        selector_ = kCompareAPFI1;
    else
        raise(status, kStatusInconsistent);
}

}  // namespace nSylX100
