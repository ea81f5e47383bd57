#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/routes/routeExperts.h"

namespace nSylX100 {

// What the PLL of a newer board is locked to, and at which rate that runs.
class tRefClkSubExpert {
  public:
    tRefClkSubExpert(iTaskFacade* task, iTerminalUtilities* terminals, const tGUID& device,
                     const nSylRLP100::tTimebaseRecord& record, tStatus2& status);

    iAttribute* getAttributePtr(i32 id, tStatus2& status);
    void exportAttributes(iObjectWriter& writer, tStatus2& status);

    // Checks the rate against the source, and routes both.
    void resolve(tStatus2& status);
    // The terminal that selects this rate; empty when there is none.
    std::u16string_view findTerminalForRate(f64 rate, const tStatus2& status) const;

    // The commit and the uncommit operations. The PLL locks when its source is routed, so the rate comes
    // first.
    void attach(tControlAdder& adder, tStatus2& status);
    void detach(tControlAdder& adder, tStatus2& status);

  private:
    void resolveRate(const tName& source, tStatus2& status);

    iTerminalUtilities* const terminals_;
    const tGUID device_;
    const nSylRLP100::tTimebaseRecord& record_;
    const tRTGRouteSpecifierStrategyParamBlock routeParameters_{};
    tAttribute<f64> rate_{kReferenceClockRate};
    tRouteExpert rateRoute_;
    tInputRouteExpert sourceRoute_;
};

}  // namespace nSylX100
