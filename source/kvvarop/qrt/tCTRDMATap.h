#pragma once

#include "kvqrtrp/tQRTCounter.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"

namespace nSylP100 {

// Leads the stored counts of the chip's two counters to DMA channels. A counter that does so takes the
// request line of the analog input (counter 0) or output (counter 1).
class tCTRDMATap final : public nKvQrtR100::iQRTCounterDMATap {
  public:
    // `hasSelector`: a board register has to be told that the request is a counter's.
    tCTRDMATap(nSylRLP100::tQRT_Sylvar& board, bool hasSelector) : board_(board), hasSelector_(hasSelector) {}

    // A counter that the chip does not have changes nothing.
    void enable(u32 counter, u32 dmaChannel, u32 useSelector, nKvDiag100::tStatus2& status) override;
    void disable(u32 counter, nKvDiag100::tStatus2* status) override;
    bool isEnabled(u32 counter) const { return counter < isEnabled_.size() && isEnabled_[counter]; }
    bool hasOutputRequestLine() const { return isEnabled(1); }

  private:
    nSylRLP100::tQRT_Sylvar& board_;
    const bool hasSelector_;
    std::array<std::atomic<bool>, 2> isEnabled_{};
};

}  // namespace nSylP100
