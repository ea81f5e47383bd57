#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/routes/routeExperts.h"
#include "kvvarox/tRange.h"

namespace nSylX100 {

// Decides what the sample clock divides: the master timebase over one of the board's divisors, or a terminal.
// The board's timebase record names the class. Its operations need an initialize that succeeded.
class tTimebaseSubExpert : public virtual nKvBroker100::tObject {
  public:
    // What the task needs of the timebase.
    enum tUse { kDividedForSampleClock, kBesideExternalClock, kUnused };

    virtual void initialize(iTaskFacade* task, iTerminalUtilities* terminals, const tGUID& device,
                            const nSylRLP100::tTimebaseRecord& record,
                            const iRouteSpecifierStrategyParamBlock* parameters, tStatus2& status);
    virtual iAttribute* queryAttribute(i32 id, tStatus2& status);
    virtual void exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) = 0;

    virtual void resolveMasterTimebase(tStatus2& status) = 0;
    virtual f64k getMasterTimebaseRate(tStatus2& status) const = 0;
    virtual f64k estimateSampleClockTimebaseRate(tStatus2& status) const;  // before resolve

    // Checks source and rate against each other and routes the timebase. `defaultDivisor` counts where the
    // user has left the choice to the driver.
    virtual void resolve(u32 defaultDivisor, const tName& destination, tUse use, tStatus2& status);
    f64k getSampleClockTimebaseRate(tStatus2& status) const;
    tAttribute<f64>& getRateAttribute() { return rate_; }

    virtual void addCommitControlOperations(tControlAdder& adder, tStatus2& status);
    virtual void addUncommitControlOperations(tControlAdder& adder, tStatus2& status);

  protected:
    // Each coerces its attributes and answers the terminal that is routed.
    virtual tName chooseMasterTimebase(tStatus2& status) = 0;
    virtual tName chooseNamedTimebase(u32 divisor, tStatus2& status) = 0;
    virtual tName chooseOnboardTimebase(u32 defaultDivisor, tStatus2& status) = 0;

    u32 findDivisorOfSource(tStatus2& status) const;  // 0: it names no internal timebase
    // Finds the name for a divisor, in a list that follows the order of the record's divisors. Empty for any
    // other divisor.
    std::u16string_view findName(std::span<const std::u16string_view> names, u32 divisor) const;
    void settleNamedRate(u32 divisor, tStatus2& status);
    template <class T>
    void reportAgainstSource(i32 code, const tAttribute<T>& attribute, tStatus2& status) const;

    const nSylRLP100::tTimebaseRecord* record_ = nullptr;
    tAttribute<f64> rate_{kSampleClockTimebaseRate};
    bool isRateKnown_ = false;
    std::unique_ptr<tEdgeInvertableInputRouteExpert> route_;

  private:
    iTerminalUtilities* terminals_ = nullptr;
    tGUID device_;
};

// Newer boards: the master timebase is fixed.
class tFixedFreqTimebaseSubExpert final : public tTimebaseSubExpert {
  public:
    void exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) override;
    void resolveMasterTimebase(tStatus2&) override {}
    f64k getMasterTimebaseRate(tStatus2& status) const override;

  private:
    tName chooseMasterTimebase(tStatus2& status) override;
    tName chooseNamedTimebase(u32 divisor, tStatus2& status) override;
    tName chooseOnboardTimebase(u32 defaultDivisor, tStatus2& status) override;
};

// Older boards: the master timebase has a source and a rate, and its divisor is an attribute.
class tMasterTimebaseSubExpert final : public tTimebaseSubExpert {
  public:
    void initialize(iTaskFacade* task, iTerminalUtilities* terminals, const tGUID& device,
                    const nSylRLP100::tTimebaseRecord& record,
                    const iRouteSpecifierStrategyParamBlock* parameters, tStatus2& status) override;
    iAttribute* queryAttribute(i32 id, tStatus2& status) override;
    void exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) override;

    void resolveMasterTimebase(tStatus2& status) override;
    f64k getMasterTimebaseRate(tStatus2& status) const override;
    f64k estimateSampleClockTimebaseRate(tStatus2& status) const override;
    void resolve(u32 defaultDivisor, const tName& destination, tUse use, tStatus2& status) override;

    void addCommitControlOperations(tControlAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tControlAdder& adder, tStatus2& status) override;

  private:
    tName chooseMasterTimebase(tStatus2& status) override;
    tName chooseNamedTimebase(u32 divisor, tStatus2& status) override;
    tName chooseOnboardTimebase(u32 defaultDivisor, tStatus2& status) override;

    tAttribute<f64> masterRate_{kMasterTimebaseRate};
    bool isMasterRateKnown_ = false;
    std::unique_ptr<tInputRouteExpert> masterRoute_;
    tAttribute<u32> divisor_{kSampleClockTimebaseDivisor};
};

}  // namespace nSylX100
