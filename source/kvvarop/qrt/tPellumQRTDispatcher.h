#pragma once

#include "kvqrt2p/tInterruptDispatcher.h"
#include "kvvarorlp/registers/tPellum.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

// The levels of the FIFOs in the second FPGA, in the order of service. What these FIFOs lose, the chip tells:
// overflow and overrun are sources of its dispatcher, which serves them before any data.
enum tPellumSource : u32 { kPellumAIFIFO, kPellumAOFIFO, kPellumSourceCount };

// Shares the chip's pass-through 1 between the FPGA's FIFOs. Their enable bits stand in the FIFOs' control
// registers, so whoever else changes these does it in an atomic sequence.
class tPellumQRTDispatcher final : public nKvChip100::tTwoStageDispatcher<kPellumSourceCount>,
                                   private nKvRtkit100::iInterruptHandler,
                                   private nKvRtkit100::iSecondaryInterruptHandler {
  public:
    // `output` is null on a board without analog output.
    tPellumQRTDispatcher(nKvQrt200::tInterruptDispatcher& chip, nSylRLP100::tPellumInput& input,
                         nSylRLP100::tPellumOutput* output, nKvDiag100::tStatus2& status)
        : tTwoStageDispatcher(input.getBus(), status), chip_(chip), input_(input), output_(output) {}
    ~tPellumQRTDispatcher() override { shutDown(); }

    // At every level.
    bool isEnabled(u32 source) const;
    bool isAsserted(u32 source, nKvDiag100::tStatus2& status);
    void acknowledge(u32, nKvDiag100::tStatus2&) {}  // a level goes when its FIFO is served

  private:
    void connect(nKvDiag100::tStatus2& status) override;
    void disconnect(nKvDiag100::tStatus2& status) override;
    void switchSource(u32 source, bool on, nKvDiag100::tStatus2& status) override;
    u32 handlePrimary() override;
    void handleSecondary() override { runSecondaryStage(); }

    nKvQrt200::tInterruptDispatcher& chip_;
    nSylRLP100::tPellumInput& input_;
    nSylRLP100::tPellumOutput* const output_;
};

}  // namespace nSylP100
