#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "kvhostp/simulatedBus/tSimulatedBoard.h"
#include "simulation/blocks/analog/tAnalogModel.h"
#include "simulation/blocks/tEEPROMCells.h"
#include "simulation/blocks/tSettlingBit.h"
#include "simulation/blocks/tSignals.h"

namespace nSimulation {

enum class tClock { kAI, kAO, kDI, kDO };  // sample clocks
enum class tFault {
    kAIOverflow,
    kAIOverrun,
    kAOUnderflow,
    kAOFurtherError,
    kDIOverflow,
    kDIOverrun,
    kDOUnderflow,
    kDOOverrun
};

// A simulated board as a test holds it: the driver sees registers, the test sees volts, pins and faults.
class tBoard : public nKvHostSim::tSimulatedBoard, protected iSourceUser {
  public:
    static std::unique_ptr<tBoard> create(tModel model, u32 productID);

    // 0 V at first; a `tBench` lets its inputs count the scans instead. Channel 8 is PFI0 as analog trigger
    // input, which the older boards with outputs have.
    void setInput(u32 channel, f64 volts);
    // The function may look at the board (`get...`, `take...`), which is then as it is at that time; it may
    // not change the board. It runs on whatever thread looks at the board.
    void setInput(u32 channel, std::function<f64(u64 time)> volts);
    void setInputError(u32 channel, f64 gain, f64 offset);  // relative, and in codes
    void setRangeError(u32 channel, f64 rangeEnd, f64 gain,
                       f64 offset);                          // added to these in that range alone
    void setBow(u32 channel, f64 codes);                     // the converter's bend
    void setOutputError(u32 channel, f64 gain, f64 offset);  // relative, and in codes
    void setSourceErrors(f64 reference, f64 pwm);            // relative
    void setRamp(bool on);    // the k-th sample since the FIFO was emptied is k mod 2^(bits - 1)
    void setDither(bool on);  // rounds so that averages show fractions of a code
    f64 getOutput(u32 channel);
    virtual std::vector<tUpdate> takeUpdates() = 0;  // since the last call: what its clocks have put out
    void setTemperature(f64 celsius);                // 25 at first

    void setLine(tLines lines, u32 line, bool level);                // low at first
    bool getLine(tLines lines, u32 line);                            // what the pin has
    u64 takePulses(tLines lines, u32 line);                          // pulses on the line since the last call
    void connect(tLines from, u32 fromLine, tLines to, u32 toLine);  // the second pin follows the first alone
    // A steady clock on a line, by its period in nanoseconds (0: none). It gives no pulses, so it serves only
    // as reference clock, or as master timebase (older boards, trigger line 7); sample clocks then follow it.
    void setLineClock(tLines lines, u32 line, u64 period);
    u64 getLineClock(tLines lines, u32 line);
    virtual void clock(tClock clock, u32 ticks) = 0;  // by hand
    virtual std::vector<u8> takeDigitalOutput() = 0;  // what correlated output has put out
    virtual u64 takeDigitalOutputGaps() = 0;  // how often clocks have passed without one before the next
    // What correlated input takes in place of the port's levels; the function as for `setInput`.
    virtual void setDigitalInput(std::function<u8(u8 levels)> sample) = 0;

    virtual void force(tFault fault) = 0;
    // The bus is busy from now on for so many nanoseconds, and DMA moves nothing. A later call replaces this.
    virtual void stallDMA(u64 duration) = 0;
    virtual void hold(u32 offset, bool on) = 0;  // keeps a settling bit from settling
    u8 getEEPROM(u32 address);
    void setEEPROM(u32 address, u8 value);
    void misreadEEPROM(u32 address, u8 bits);  // the next read of this byte has these bits wrong
    // The chip programs so many more bytes; the next becomes 0xFF, then it stays busy and drops writes until
    // it is mended.
    void breakEEPROM(u32 bytes);
    void mendEEPROM();
    virtual void setChassisStatus(u8 status) = 0;
    virtual void setReferenceClock(bool present) = 0;  // true at first

    // Older boards; the newer ones have none of this.
    virtual u8 getTrim(u32 /*line*/, u32 /*output*/) { return 0; }
    virtual void coldStart() {}  // forgets the FPGA images
    virtual void setMemory(u32 /*bytes*/) {
    }  // of the FPGA's FIFOs, before the start: a power of two, at most the model's
    virtual std::vector<u8> getImage(u32 /*number*/) { return {}; }  // the downloaded images, in order from 0

    std::vector<nKvHostSim::tRegisterAccess> takeUnknownAccesses();

  protected:
    explicit tBoard(const tModelRecord& model);

    u32 read(u32 space, u32 offset, u32 width) final;
    void write(u32 space, u32 offset, u32 width, u32 value) final;

    // What a register does; nothing and false for an access that the board does not know.
    virtual std::optional<u32> readRegister(u32 space, u32 offset, u32 width) = 0;
    virtual bool writeRegister(u32 space, u32 offset, u32 width, u32 value) = 0;

    const tModelRecord& model_;
    const tBoardTime time_{chance_, now_};
    tAnalogModel analog_;
    tSignals signals_;
    tEEPROMCells eepromCells_{time_};
    u64 now_ = 0;  // up to here everything has happened

  private:
    std::vector<nKvHostSim::tRegisterAccess> unknown_;
};

}  // namespace nSimulation
