#pragma once

#include "kvcondp/protocol.h"
#include "kvvarop/ai/tAIChannelEntry.h"
#include "kvvarox/ai/channel/tAIChannelContext.h"
#include "kvvarox/channels/tSharedValue.h"

namespace nSylX100 {

// What the front end connects to the two sides of its amplifier.
struct tInputSelections {
    i32 positive = nSylRLP100::kPointNone;
    i32 negative = nSylRLP100::kPointNone;
    u32 converter = 0;  // 0 where the channels share one
};

// Which input a channel reads, how it is wired and what it measures.
class tAITerminalSubExpert : public nKvExpert200::iAttributeCommittalStrategy {
  public:
    explicit tAITerminalSubExpert(const tAIChannelContext& context) : context_(context) {}
    void initialize(tVaroAttributeMap& attributes,
                    const nKvExpert200::tPhysicalChannelConfiguration& configuration, tStatus2& status);
    void setScanningProtocol(const nKvCond100::iSynchronousScanningProtocol* protocol) {
        protocol_ = protocol;
    }

    // Takes over the physical channel that the user has named; kStatusUnknownAttribute on a board where that
    // is fixed.
    void verify(tStatus2& status);
    void checkShared(tSharedValue<tName>& inputSource,
                     tStatus2& status) const;   // kStatusInputSourcesDisagree
    bool sharesSource(tStatus2& status) const;  // with other inputs, by the board's construction
    bool sameTerminal(const tAITerminalSubExpert& other) const;

    const tName& getPhysicalChannelName() const { return name_; }  // "ai0"
    i32 getMeasurementType() const { return measurementType_.getCoercedValue(); }
    tMeasurementMode measurementMode() const;
    u32 measurementKey(tStatus2& status) const;
    u32 terminalConfigurationKey(tStatus2& status) const;
    const tPhysicalChannelEntry* physicalChannelEntry(
        tStatus2& status) const;  // null with kStatusNoSuchChannel
    // None for a channel that an accessory scans.
    tInputSelections inputSelections(tStatus2& status) const { return selectInputs(name_, status); }

    // Switches a running task to another physical channel.
    u32 commit(iAttribute& attribute, tStatus2& status) override;

  private:
    const tPhysicalChannelEntry* findFrontEndRecord(const tName& name, tStatus2& status) const;
    tInputSelections selectInputs(const tName& name, tStatus2& status) const;
    i32 selectNegativeInput(const tPhysicalChannelEntry& input) const;
    const nSylRLP100::tInputSource* findInputSourceOverride(tStatus2& status) const;
    tName getRequestedName(tStatus2& status) const;

    const tAIChannelContext& context_;
    tAttributeEnum<tTerminalConfiguration> configuration_{kAITerminalConfiguration};
    tAttribute<tName> inputSource_{kAIInputSource};
    tAttribute<tName> physicalChannel_{kPhysicalChannel};
    tAttributeEnum<tUsageTypeAI> measurementType_{kAIMeasurementType};
    tName firstName_;  // the physical channel on which the channel was created
    tName name_;
    tName deviceIdentifier_;
    const nKvCond100::iSynchronousScanningProtocol* protocol_ = nullptr;
};

}  // namespace nSylX100
