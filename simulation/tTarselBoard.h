#pragma once

#include <vector>

#include "simulation/tAnalogTrigger.h"
#include "simulation/tBoard.h"
#include "simulation/tDMAChannelBlock.h"
#include "simulation/tTarselAIFIFO.h"
#include "simulation/tTarselChassisLink.h"
#include "simulation/tTarselClocks.h"
#include "simulation/tTarselCorrelatedIO.h"
#include "simulation/tTarselEEPROM.h"
#include "simulation/tTarselFrontEnd.h"
#include "simulation/tTarselOutputs.h"
#include "simulation/tTarselPort.h"
#include "simulation/tTarselRouting.h"
#include "simulation/tTimingCore.h"

namespace nSimulation {

// The newer boards: PXIe-R754 and PCI-R784.
class tTarselBoard : public tBoard {
  public:
    tTarselBoard(const tModelRecord& model, u32 productID);

    std::vector<tUpdate> takeUpdates() override;
    void clock(tClock clock, u32 ticks) override;
    std::vector<u8> takeDigitalOutput() override;
    void force(tFault fault) override;
    void hold(u32 offset, bool on) override;
    u8 getEEPROM(u32 address) override;
    void setEEPROM(u32 address, u8 value) override;
    void setChassisStatus(u8 status) override;
    void setReferenceClock(bool present) override;
    void coldStart() override {}  // no FPGA images here
    std::vector<u8> getImage(u32) override { return {}; }

  private:
    u64 advance(u64 now) override;
    bool isInterruptAsserted() const override;
    std::optional<u32> readRegister(u32 space, u32 offset, u32 width) override;
    bool writeRegister(u32 space, u32 offset, u32 width, u32 value) override;
    void onSource(u32 code, tEvent event) override;
    void onLine(u32 line, tEvent event) override;

    std::optional<u32> readBoard(u32 key);
    bool writeBoard(u32 key, u32 value);
    bool writeOwn(u32 key, u32 value);

    u64 getNext() const;
    void runNext();
    void runUntil(u64 end);
    void transfer();
    void transferInput();
    u64 getNextCall() const;
    bool isAwaitingLines() const;
    u64 getNextTransfer() const;
    // Select codes lead to more channels than the board has.
    bool isRingRunning() const {
        return inputChannel_ && *inputChannel_ < blocks_.size() && blocks_[*inputChannel_].isRunning();
    }

    tTarselAIFIFO inputFIFO_;
    tTarselFrontEnd frontEnd_;
    tTarselOutputs outputs_;
    tTimingCore timing_;
    tAnalogTrigger trigger_;
    tTarselRouting routing_;
    tTarselPort port_;
    tTarselCorrelatedIO correlatedIO_;
    tTarselClocks clocks_;
    tTarselChassisLink chassisLink_;
    tTarselEEPROM eeprom_;

    std::vector<tDMAChannelBlock> blocks_;
    std::optional<u32> inputChannel_;  // the DMA channel of the AI FIFO
    std::optional<u32> counterChannels_[2];
    u64 transferredAt_ = 0;  // analog input
    u64 promise_ = 0;        // the last answer of `advance`
};

}  // namespace nSimulation
