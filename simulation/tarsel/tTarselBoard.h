/*
 * Fits the shared timed board with this family's FIFO, outputs and digital I/O, and overrides its
 * hooks for register access, interrupts and held bits.
 */
#pragma once

#include "simulation/tTimedBoard.h"
#include "simulation/tarsel/tTarselAIFIFO.h"
#include "simulation/tarsel/tTarselCorrelatedIO.h"
#include "simulation/tarsel/tTarselEEPROM.h"
#include "simulation/tarsel/tTarselFrontEnd.h"
#include "simulation/tarsel/tTarselOutputs.h"

namespace nSimulation {

struct tTarselParts {
    using tInputFIFO = tTarselAIFIFO;
    using tAnalogOutputs = tTarselOutputs;
    using tDigitalIO = tTarselCorrelatedIO;
};
// Keeps files that include this header from instantiating the base again; tTarselBoard.cpp holds
// the one instantiation.
extern template class tTimedBoard<tTarselParts>;

// The newer boards: PXIe-R754 and PCI-R784.
class tTarselBoard final : public tTimedBoard<tTarselParts> {
  public:
    tTarselBoard(const tModelRecord& model, u32 productID);

    void hold(u32 offset, bool on) override;

  private:
    u64 getSamplesToInterrupt() const override { return inputFIFO_.getSamplesToInterrupt(); }
    bool isInterruptAsserted() const override;
    std::optional<u32> readRegister(u32 space, u32 offset, u32 width) override;
    bool writeRegister(u32 space, u32 offset, u32 width, u32 value) override;

    std::optional<u32> readBoard(u32 key);
    bool writeBoard(u32 key, u32 value);
    bool writeOwn(u32 key, u32 value);

    // This member and the next take references to members of the base class, which is constructed
    // before them and destroyed after them.
    tTarselFrontEnd frontEnd_{scanList_, time_};
    tTarselEEPROM eeprom_;
};

}  // namespace nSimulation
