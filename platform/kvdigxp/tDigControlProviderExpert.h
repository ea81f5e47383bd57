#pragma once

#include "kvtaskp/experts.h"

namespace nKvDigX100 {

using nKvDiag100::tStatus2;

// In which steps of a task a registered expert takes part.
inline constexpr u32 kWithCommit = 1, kWithStart = 1;

// Where the parts of a device expert say, in each compile, that they have control operations. They are
// borrowed until the next reset.
class iDigControlProviderExpert : public virtual nKvBroker100::tObject {
  public:
    virtual void resetControlProviders(tStatus2& status) = 0;
    // `withCommit`: it is asked at commit and uncommit; `withStart`: at start and stop.
    virtual void registerControlProvider(nKvExpert200::iControlProviderExpert* provider, u32 withCommit,
                                         u32 withStart, tStatus2& status) = 0;
};

// The way up goes in the order of registration, the way down in reverse. That makes it routes, static lines,
// stream: the first write to the lines of a correlated port goes through the FIFO that the stream fills next.
class tDigControlProviderExpert : public iDigControlProviderExpert,
                                  public nKvExpert200::iControlProviderExpert {
  public:
    void resetControlProviders(tStatus2& status) override;
    void registerControlProvider(iControlProviderExpert* provider, u32 withCommit, u32 withStart,
                                 tStatus2& status) override;

    void addCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addStartControlOperations(tAdder& adder, tStatus2& status) override;
    void addStopControlOperations(tAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override;

  private:
    std::vector<iControlProviderExpert*> committing_, starting_;
};

}  // namespace nKvDigX100
