/*
 * Declares the sample FIFO of an analog output on top of the register map. The state queries,
 * error handling, DMA setup and commit steps override tBaseAO_FIFO, so a user such as the timing
 * needs only the base class. The map is held by reference and must outlive the object, and errors
 * travel through the status passed to each call.
 */
#pragma once

#include "kvvarop/aoRefactor/tBaseAO_FIFO.h"
#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"

namespace nSylP100 {

// The output FIFO of the newer boards' ASIC.
class tTarselAORefactorFIFO final : public tBaseAO_FIFO {
  public:
    tTarselAORefactorFIFO(nSylRLP100::nTarsel::tTarsel& map,
                          nSylRLP100::tTarselInterruptDispatcher& dispatcher, nKvDiag100::tStatus2& status);

    u32 write(const u16* samples, u32 bytes, nKvDiag100::tStatus2& status) override;
    bool isEmpty(nKvDiag100::tStatus2& status) override;
    bool isFull(nKvDiag100::tStatus2& status) override;
    bool isAboveRequestLevel(nKvDiag100::tStatus2& status) override;
    bool isDataRequested(nKvDiag100::tStatus2& status) override;
    bool hasSamplesLeft(nKvDiag100::tStatus2& status) override;
    bool hasUnderflowed(nKvDiag100::tStatus2& status) override;
    bool hasError(nKvDiag100::tStatus2& status) override;
    void acknowledgeErrors(nKvDiag100::tStatus2& status) override;

    void clear(nKvDiag100::tStatus2& status) override;
    void clearAndPrime(nKvDiag100::tStatus2& status) override;
    void setRequestEnable(bool on, nKvDiag100::tStatus2& status) override;
    void setDMAChannel(u32 channel, nKvDiag100::tStatus2& status) override;

    void commitFIFO(nKvDiag100::tStatus2& status) override;
    void commitChannels(nKvDiag100::tStatus2& status) override;
    void uncommitFIFO(nKvDiag100::tStatus2& status) override;

  private:
    // The status is tested after the read, so an error from this read, or one that was there
    // before, gives false. False can thus mean "not set" or "not known", and only the status tells
    // them apart.
    bool isSet(const nSylRLP100::nTarsel::tField& field, nKvDiag100::tStatus2& status) {
        return map_.readField(field, &status) != 0 && status.code >= 0;
    }
    void routeRequests(u32 channel, nKvDiag100::tStatus2& status);

    nSylRLP100::nTarsel::tTarsel& map_;
    bool isRouted_ = false;
};

}  // namespace nSylP100
