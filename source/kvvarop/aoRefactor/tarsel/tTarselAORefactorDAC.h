/*
 * Keeps the record of one output between setSettings and commit, while codes and the ground switch
 * go to the hardware at once. The register map and the ground requests are held by reference, so
 * both must outlive the object.
 */
#pragma once

#include "kvvarop/aoRefactor/aoInterfaces.h"
#include "kvvarop/aoRefactor/tGroundRequests.h"
#include "kvvarorlp/registers/tTarsel.h"

namespace nSylP100 {

// One analog output of the newer boards' ASIC. It comes up at 0 V.
class tTarselAORefactorDAC final : public iAO_DAC {
  public:
    tTarselAORefactorDAC(nSylRLP100::nTarsel::tTarsel& map, u32 channel, bool hasReferenceDivider,
                         tGroundRequests& groundRequests, nKvDiag100::tStatus2& status);

    void setSettings(const tAODACChannelRecord& record, nKvDiag100::tStatus2& status) override;
    void commit(nKvDiag100::tStatus2& status) override;
    void uncommit(nKvDiag100::tStatus2& status) override;
    // Reads exactly one code, and answers 1 when it was written or 0 after an error.
    u32 writeValue(const u16* code, nKvDiag100::tStatus2& status) override;
    void setGlobalControl(bool on, nKvDiag100::tStatus2& status) override;

  private:
    void programChannel(nKvDiag100::tStatus2& status);
    u32 translateReference(nKvDiag100::tStatus2& status) const;
    u32 translateOffset(nKvDiag100::tStatus2& status) const;
    u32 translateSignal(i32 source, i32 refusal, nKvDiag100::tStatus2& status) const;

    nSylRLP100::nTarsel::tTarsel& map_;
    const u32 channel_;
    const bool hasReferenceDivider_;
    // Shared with the board's other outputs: the switch stays on while one of them still asks.
    tGroundRequests& groundRequests_;
    tAODACChannelRecord settings_;
};

}  // namespace nSylP100
