/*
 * Declares the serial line that drives clock, data and select through register fields; the public
 * operations are built from the private helpers, so that the pacing of edges lies in one place.
 */
#pragma once

#include "kvvarop/serialLine/tBaseSerialCommand.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"

namespace nSylP100 {

// The serial line on the board's two registers. It starts with everything low and nothing selected.
class tGenericSerialCommand final : public tBaseSerialCommand {
  public:
    tGenericSerialCommand(nSylRLP100::tQRT_Sylvar& map, tStatus2& status);

    void selectEEPROM(tStatus2& status) override;
    void deselectEEPROM(tStatus2& status) override;
    // A line from 5 on sets an error and leaves the selection as it is.
    void selectDevice(u32 deviceLine, tStatus2& status) override;
    void deselectDevices(tStatus2& status) override;
    void setClockHigh(u32 delay, tStatus2& status) override;
    void setClockLow(u32 delay, tStatus2& status) override;

    void writeBitsMSBFirst(u32 bitCount, u16 word, u32 delay, tStatus2& status) override;
    void writeBitsLSBFirst(u32 bitCount, u16 word, u32 delay, tStatus2& status) override;
    void writeBytes(const u8* bytes, u32 bitCount, u32 delay, tStatus2& status) override;
    void writeBytesReversed(const u8* bytes, u32 bitCount, u32 delay, tStatus2& status) override;

    // Leaves the clock high after the last bit, unlike the readers of single bits.
    u16 readBits(u32 bitCount, tStatus2& status) override;
    bool readBitAfterClock(u32 delay, tStatus2& status) override;
    bool readBitBeforeClock(u32 delay, tStatus2& status) override;

  private:
    using tField = nSylRLP100::nQRT::tBoardField;

    // Does not wait for the board, whereas makeEdge synchronizes and then pauses.
    void store(tField field, u32 value, tStatus2& status);
    void makeEdge(tField field, u32 value, u32 delay, tStatus2& status);
    void offerBit(bool bit, u32 delay, tStatus2& status);
    bool sample(tField field, tStatus2& status);

    // Not owned; the map has to outlive this object.
    nSylRLP100::tQRT_Sylvar& map_;
};

}  // namespace nSylP100
