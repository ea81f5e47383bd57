#pragma once

#include "kvvarop/serialLine/tBaseSerialCommand.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylP100 {

enum tCaldacType : u32 { kAD8522, kAD8800, kAD8804, kDAC8043, kMB88341 };

// One output of a small DAC on the serial line. It remembers nothing: every value is sent. A chip type that
// is none of the five gives kStatusNoSuchItem.
class tCaldac {
  public:
    tCaldac(tBaseSerialCommand& line, const nSylRLP100::tCaldacOutput& output)
        : line_(line), output_(output) {}

    u32 getItemSize() const;  // the bytes of its value in the EEPROM
    void write(u32 value, nKvDiag100::tStatus2& status) const;

  private:
    tBaseSerialCommand& line_;
    const nSylRLP100::tCaldacOutput output_;
};

}  // namespace nSylP100
