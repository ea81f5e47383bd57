#pragma once

#include <optional>

#include "kvvarop/aoRefactor/tBaseAO_FIFO.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

// What the two output FIFOs of the older boards share. Wherever the samples wait, the timing-controller chip
// fetches them, tells of an underflow and asks for DMA, and the high-speed block has the list of channels.
// Both take two samples with each store.
class tQRT_AO_FIFO : public tBaseAO_FIFO {
  public:
    bool hasUnderflowed(nKvDiag100::tStatus2& status) final {
        return isSet(nKvQrt200::kHasAOUnderflowed, status);
    }
    bool hasError(nKvDiag100::tStatus2& status) final { return hasUnderflowed(status); }
    void acknowledgeErrors(nKvDiag100::tStatus2& status) final;
    void setRequestEnable(bool on, nKvDiag100::tStatus2& status) final;

    void uncommitFIFO(nKvDiag100::tStatus2& status) final;

  protected:
    tQRT_AO_FIFO(const nSylRLP100::tAOCapabilityRecord& outputs, const tSylvarRegisterMaps& maps,
                 std::unique_ptr<iInterruptSource> request, nKvDiag100::tStatus2& status);

    bool isSet(nKvQrt200::tField field, nKvDiag100::tStatus2& status) {
        return maps_.chip->readField(field, &status) != 0 && status.code >= 0;
    }
    void routeRequests(nKvDiag100::tStatus2& status);  // to the DMA channel, if there is one
    // `isPadded`: the last of an odd number of channels takes two samples.
    static constexpr bool kNotPadded = false;
    void listChannels(bool isPadded, nKvDiag100::tStatus2& status);

    // The samples of a run, from beginSamples on, may come in pieces of any length.
    void beginSamples();
    void storeSamples(std::uintptr_t data, const u16* samples, u32 count);
    // Stores these samples without any before or after them: a last single one fills both halves of its word.
    static void storeWords(std::uintptr_t data, const u16* samples, u32 count);

    const tSylvarRegisterMaps& maps_;
    const u32 channelCount_;  // of the board

  private:
    bool isRouted_ = false;
    u64 samplesToEnd_ = 0;
    std::optional<u16> waitingSample_;  // for the other half of its word
};

}  // namespace nSylP100
