#pragma once

#include "kvvarox/timing/tRefClkSubExpert.h"
#include "kvvarox/timing/timebaseSubExperts.h"

namespace nSylX100 {

// The sample clock of a hardware-timed task: its source, its timebase, and the divisor that gives the rate.
// A derived expert applies the model's defaults after initialize, and analyses in this order:
//
//     forgetCoercions, resolveReferenceClock, getTimebase().resolveMasterTimebase, compileTimebaseExport,
//     selectDivisorFromList, resolveTimebase, resolveSampleClockRate
//
// Until initialize has succeeded for a valid device the operations give kStatusObjectMissing.
class tTimingExpert : public virtual nKvExpert200::iTimingExpert {
  public:
    using tDivisorLimits = nSylRLP100::tLimits;

    // The terminal utilities outlive the expert.
    void initialize(iTaskFacade* task, iTerminalUtilities* terminals, const tGUID& device,
                    const nSylRLP100::tBoardDescriptor* board, tStatus2& status);

    iAttribute* queryAttribute(i32 id, tStatus2& status) override;
    void exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) override;
    virtual void addCommitControlOperations(tControlAdder& adder, tStatus2& status);
    virtual void addUncommitControlOperations(tControlAdder& adder, tStatus2& status);

    // Rate, divisor and sample-clock source go back to the user's values.
    void forgetCoercions(tStatus2& status);
    void resolveReferenceClock(tStatus2& status);
    void compileTimebaseExport(tStatus2& status);

    // Narrows `candidates`, at first empty for all of the board's timebase divisors, to those with which a
    // counter of these limits reaches the rate, or else to the nearest. Answers the fastest that is left.
    u32 selectDivisorFromList(f64k rate, tDivisorLimits limits, std::span<const u32>& candidates,
                              tStatus2& status);

    // Finds out whether the sample clock is external, routes the timebase and answers its rate. With
    // `forceInternal` the user's timebase counts even beside an external clock; `release` routes none.
    static constexpr bool kUnlessExternal = false, kRouted = false;
    f64k resolveTimebase(u32 defaultDivisor, const tName& destination, bool forceInternal, bool release,
                         tStatus2& status);

    // Routes the sample clock, and coerces divisor and rate to what the board achieves; `release` only gives
    // the route up. With `rate` given, an external clock's rate is checked too, and is 0 where nobody set it.
    // Answers the source attribute of an external clock, else null.
    const tAttribute<tName>* resolveSampleClockRate(tDivisorLimits limits, const tName& destination,
                                                    u32 (*round)(f64), bool release, f64k* rate,
                                                    tStatus2& status);

  protected:
    bool isReady(tStatus2& status) const;
    // These two need isReady.
    tTimebaseSubExpert& getTimebase() { return *timebase_; }
    tEdgeInvertableInputRouteExpert& getSampleClockRoute() { return *sampleClockRoute_; }
    bool isClockExternal() const { return isExternal_; }  // since resolveTimebase

    const nSylRLP100::tBoardDescriptor* board_ = nullptr;
    iTerminalUtilities* terminals_ = nullptr;
    tGUID device_;
    tRTGRouteSpecifierStrategyParamBlock routeParameters_;
    tAttribute<f64> rate_{kSampleClockRate};
    tAttribute<u32> divisor_{kSampleClockDivisor};

  private:
    void createExportRoute(iTaskFacade* task, tStatus2& status);
    void divideTimebase(tDivisorLimits limits, u32 (*round)(f64), tStatus2& status);
    void checkExternalRate(tStatus2& status);

    bool isInitialized_ = false;
    bool isExternal_ = false;
    std::unique_ptr<tRefClkSubExpert> referenceClock_;  // newer boards
    std::unique_ptr<tTimebaseSubExpert> timebase_;
    std::unique_ptr<tEdgeInvertableInputRouteExpert> sampleClockRoute_;
    std::unique_ptr<tOutputRouteExpert> exportRoute_;  // of the master timebase or the reference clock
    nTerminal::tText exportTerminal_;
};

}  // namespace nSylX100
