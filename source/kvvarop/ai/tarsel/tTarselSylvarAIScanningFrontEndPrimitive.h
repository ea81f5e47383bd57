#pragma once

#include <span>

#include "kvvarop/ai/tBaseAIScanningFrontEndPrimitive.h"
#include "kvvarop/tSettleTime.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "kvvarorlp/registers/tTarselSylvar.h"

namespace nSylP100 {

// The inputs that a front end can see in place of its connector, and the selections by which a channel entry
// names them. An entry that sees the connector has a channel as its positive selection, and the number 8
// above it as its negative one.
struct tTarselInputs {
    struct tInternal {
        i32 positive, negative;
        u32 code;
    };
    static constexpr i32 kNone = -1;

    std::span<const tInternal> internal;
    i32 ownOutput = kNone;  // the analog output of the channel's own number
    bool hasIdleCode = false;

    static const tTarselInputs kStandard;  // PXIe-R754
    static const tTarselInputs kIsolated;  // PCI-R784
};

class tTarselSylvarAIScanningFrontEndPrimitive final : public tBaseAIScanningFrontEndPrimitive {
  public:
    tTarselSylvarAIScanningFrontEndPrimitive(const nSylRLP100::tAIRecord& record, const tTarselInputs& inputs,
                                             nSylRLP100::nTarsel::tTarsel& map,
                                             nSylRLP100::nTarsel::tTarselSylvar& board,
                                             nKvDiag100::tStatus2& status);

    void uncommit(nKvDiag100::tStatus2& status) override;

  private:
    // What the list selects. Every channel sees the same internal input, so the last entry decides.
    struct tSelection {
        bool isInternal = true;
        bool isOwnOutput = false;
        u32 code = 0;
    };

    void programChannels(nKvDiag100::tStatus2& status) override;
    void lookupConfigurationCode(const tAIChannelEntry& entry, tSelection& selection) const;
    void programChannel(const tAIChannelEntry& entry, nKvDiag100::tStatus2& status);
    void connect(const tSelection& selection, nKvDiag100::tStatus2& status);
    void returnToConnector(nKvDiag100::tStatus2& status);
    void leaveModes(nKvDiag100::tStatus2& status);
    void setIdleConfiguration(nKvDiag100::tStatus2& status);
    void enterMode(nSylRLP100::nTarsel::tBoardField mode, nKvDiag100::tStatus2& status);
    void waitForScanList(nKvDiag100::tStatus2& status);
    void waitForMode(nKvDiag100::tStatus2& status);

    const nSylRLP100::tAIFrontEndCaps& caps_;
    const tTarselInputs& inputs_;
    nSylRLP100::nTarsel::tTarsel& map_;
    nSylRLP100::nTarsel::tTarselSylvar& board_;
    std::vector<const nSylRLP100::tScaledRange*> ranges_;  // of each channel; null until the first list
    i64 inputCode_ = -1;                                   // -1: the connector, or not known
    tSettleTime settling_;
    const bool skipsSettling_;
};

}  // namespace nSylP100
