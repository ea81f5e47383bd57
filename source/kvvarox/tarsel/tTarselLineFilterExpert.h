#pragma once

#include <deque>
#include <optional>

#include "kvvaror/settings/tarselSettings.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/tSettingsManager.h"
#include "kvvctrp/iFilterLineManager.h"

namespace nSylX100 {

// Turns what the counters of a task want into one glitch filter for each PFI and trigger line. A line keeps
// its last setting until another is requested.
class tTarselLineFilterExpert : public nKvVctR100::iFilterLineManager {
  public:
    void initialize(const tGUID& device, u32 blockCount, iTaskFacade* task,
                    nKvRoute220::iTerminalUtilities* terminalUtilities, tStatus2& status) override;
    void requestFilter(tAttribute<tName>& terminal, tAttribute<u32>& filterEnable, tAttributeBase& reserved1,
                       tAttribute<f64>& minimumPulseWidth, tAttributeBase& unsupported,
                       tAttributeBase& reserved2, tStatus2& status) override;
    void commit(tStatus2& status) override;
    void uncommit(tStatus2&) override {}

    void getCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void getStartControlOperations(tAdder&, tStatus2&) override {}
    void getStopControlOperations(tAdder&, tStatus2&) override {}
    void getUncommitControlOperations(tAdder& adder, tStatus2& status) override;

    // Line and group of a terminal of this device that has a filter.
    std::optional<nSylR100::lineFilterEntry> parseFilterLine(const tName& terminal, tStatus2& status);

  private:
    struct tRequest : nSylR100::lineFilterEntry {
        bool isLeftover = false;    // of an earlier compile, and so free to be replaced
        bool wasCommitted = false;  // a filter of this line was committed, whichever it was
    };

    nSylP100::tLineFilter findFilter(tAttribute<f64>& width, tStatus2& status) const;
    void record(const nSylR100::lineFilterEntry& wanted, tStatus2& status);
    void endCompile();

    tGUID device_;
    nKvRoute220::iTerminalUtilities* terminals_ = nullptr;
    const nSylRLP100::tLineFilterRecord* record_ = nullptr;  // null: no line has a filter
    std::deque<tSettingsManager<nSylR100::tTarselLineFilterSettings>> blocks_;
    std::vector<tRequest> requests_;
    std::vector<const tAttribute<tName>*> askers_;  // in this compile; told apart by address alone
};

}  // namespace nSylX100
