/*
 * Joins the shared timed board with the parts that differ on the older boards: their FIFO,
 * outputs, digital I/O, front end, serial line and FPGA loader. The base class calls the private
 * overrides for register accesses, for interrupt forecasts and to bring the chip's inputs up to
 * date.
 */
#pragma once

#include "simulation/qrt/tFPGALoader.h"
#include "simulation/qrt/tQRTAIFIFO.h"
#include "simulation/qrt/tQRTCorrelatedIO.h"
#include "simulation/qrt/tQRTFrontEnd.h"
#include "simulation/qrt/tQRTOutputs.h"
#include "simulation/qrt/tSerialLine.h"
#include "simulation/qrt/tToggle.h"
#include "simulation/tTimedBoard.h"

namespace nSimulation {

// Picks the types from which tTimedBoard builds its members, such as inputFIFO_, outputs_ and
// correlatedIO_.
struct tQRTParts {
    using tInputFIFO = tQRTAIFIFO;
    using tAnalogOutputs = tQRTOutputs;
    using tDigitalIO = tQRTCorrelatedIO;
};
extern template class tTimedBoard<tQRTParts>;

// The older boards, R740 to R773. Address a of their timing chip is the newer boards' offset 0x100 + 2a.
class tQRTBoard final : public tTimedBoard<tQRTParts> {
  public:
    tQRTBoard(const tModelRecord& model, u32 productID);

    void hold(u32 offset, bool on) override;
    u8 getTrim(u32 line, u32 output) override;
    void coldStart() override;
    void setMemory(u32 bytes) override;
    std::vector<u8> getImage(u32 number) override;

  private:
    void onPresent() override;
    u64 getSamplesToInterrupt() const override;
    u64 getNextOwnInterrupt() const override;
    bool isInterruptAsserted() const override { return timing_.isLineUp() || isBlockLineUp(); }
    std::optional<u32> readRegister(u32 space, u32 offset, u32 width) override;
    bool writeRegister(u32 space, u32 offset, u32 width, u32 value) override;

    std::optional<u32> readBoard(u32 key);
    bool writeBoard(u32 key, u32 value);
    bool writeOwn(u32 key, u32 value);
    std::optional<u32> readChip(u32 address);
    bool writeChip(u32 address, u32 value);
    bool writeAsNewer(u32 key, u32 value);

    // These initialisers use members of the base class, which is built before them.
    tQRTFrontEnd frontEnd_{model_, scanList_, time_};
    tSerialLine serialLine_;
    tFPGALoader loader_{model_, time_};
    // Used by accesses to offset 0x02 until the next store to 0x00.
    u32 chipAddress_ = 0;
    std::array<u16, 0x80> chip_{};  // as stored
    tToggle convertOutput_;
    // Halves of one setting, stored separately.
    u32 pwmHigh_ = 0, pwmLow_ = 0;
};

}  // namespace nSimulation
