#pragma once

#include "kvvarop/qrt/tPassThroughDispatcher.h"
#include "kvvarorlp/registers/tPellum.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

// The levels of the FIFOs in the second FPGA, in the order of service. Losses are not among them: the
// timing-controller chip reports overflow and overrun, and its dispatcher serves these before any data.
enum tPellumSource : u32 { kPellumAIFIFO, kPellumAOFIFO, kPellumSourceCount };

// Shares the chip's pass-through 1 between the FPGA's FIFOs. Their enable bits stand in the FIFOs' control
// registers, so whoever else changes these does it in an atomic sequence.
class tPellumQRTDispatcher final : public tPassThroughDispatcher<kPellumSourceCount> {
  public:
    // `output` is null on a board without analog output.
    tPellumQRTDispatcher(nKvQrt200::tInterruptDispatcher& chip, nSylRLP100::tPellumInput& input,
                         nSylRLP100::tPellumOutput* output, nKvDiag100::tStatus2& status)
        : tPassThroughDispatcher(chip, nKvQrt200::kPassThru1, status), input_(input), output_(output) {}
    ~tPellumQRTDispatcher() override { shutDown(); }

    bool isEnabled(u32 source) const override;
    bool isAsserted(u32 source, nKvDiag100::tStatus2& status) override;

  private:
    void writeEnable(u32 source, bool on, nKvDiag100::tStatus2& status) override;

    nSylRLP100::tPellumInput& input_;
    nSylRLP100::tPellumOutput* const output_;
};

}  // namespace nSylP100
