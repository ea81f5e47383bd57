#pragma once

#include "kvvarop/aoRefactor/qrt/tQRT_AO_FIFO.h"

namespace nSylP100 {

// The output FIFO in the high-speed block, on boards without the second FPGA. The timing-controller chip has
// its flags.
class tHSAODoubleWideFIFO final : public tQRT_AO_FIFO {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    tHSAODoubleWideFIFO(const nSylRLP100::tAOCapabilityRecord& outputs, const tSylvarRegisterMaps& maps,
                        tStatus2& status);

    u32 write(const u16* samples, u32 bytes, tStatus2& status) override;
    bool isEmpty(tStatus2& status) override { return isSet(nKvQrt200::kIsAOFIFOEmpty, status); }
    bool isFull(tStatus2& status) override { return isSet(nKvQrt200::kIsAOFIFOFull, status); }
    bool isAboveRequestLevel(tStatus2& status) override {
        return isSet(nKvQrt200::kIsAOFIFOAboveHalf, status);
    }
    bool isDataRequested(tStatus2& status) override { return isSet(nKvQrt200::kIsAOFIFORequesting, status); }
    bool hasSamplesLeft(tStatus2& status) override;

    void clear(tStatus2& status) override;
    void clearAndPrime(tStatus2& status) override;

    void commitFIFO(tStatus2& status) override;
    void commitChannels(tStatus2& status) override;

  private:
    void empty(tStatus2& status);  // with the ports of the block held

    std::optional<u32> paddedScan_;  // the samples of a scan, when each is to fill whole words
};

}  // namespace nSylP100
