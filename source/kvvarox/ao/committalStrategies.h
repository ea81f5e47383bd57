#pragma once

#include <optional>

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/expertBasics.h"

// The two attributes of an analog output that can change while it runs. Everything is borrowed.
namespace nSylX100 {

// Turns a new rate into a new divisor of the timebase that the compile has chosen.
class tUpdateRateCommittalStrategy final : public nKvExpert200::iAttributeCommittalStrategy {
  public:
    tUpdateRateCommittalStrategy(iTaskFacade& task, u32 timingPrimitiveID,
                                 const tAttribute<f64>& timebaseRate, nSylRLP100::tLimits divisorLimits,
                                 tAttribute<u32>& divisor);

    u32 commit(iAttribute& attribute, tStatus2& status) override;

  private:
    bool sendDivisor(u32 divisor, tStatus2& status);

    iTaskFacade& task_;
    const u32 primitiveID_;
    const tAttribute<f64>& timebaseRate_;
    const f64 lowestRate_, highestRate_;
    tAttribute<u32>& divisor_;  // the one that the board has
};

// Connects the reference of all the board's DACs to ground, and back.
class tGroundDACReferenceCommittalStrategy final : public nKvExpert200::iAttributeCommittalStrategy {
  public:
    // After this call the first commit is sent to the board, even if it repeats the last value.
    void configure(iTaskFacade* task, u32 dacPrimitiveID, bool isAllowed);

    u32 commit(iAttribute& attribute, tStatus2& status) override;

  private:
    iTaskFacade* task_ = nullptr;
    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
    bool isAllowed_ = false;
    std::optional<u32> lastApplied_;
};

void refuseGroundReference(tStatus2& status);  // kStatusGroundReferenceNotAllowed

}  // namespace nSylX100
