#pragma once

#include <span>

#include "kvdiagp/status.h"

namespace nSylP100 {

// An EEPROM chip and the cache before it; bytes travel in the order in which they are stored. A transfer that
// is refused moves nothing. A byte that was written cached stays uncommitted until the chip has taken it, so
// a commit that failed can be made again.
class iBaseEEPROM {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    virtual ~iBaseEEPROM() = default;

    virtual void openForRead(tStatus2& status) = 0;
    virtual void openForWrite(tStatus2& status) = 0;
    virtual void close(tStatus2& status) = 0;  // whatever the status holds

    virtual void readDirect(u32 address, std::span<u8> bytes, tStatus2& status) = 0;
    virtual void writeDirect(u32 address, std::span<const u8> bytes, tStatus2& status) = 0;
    virtual void readCached(u32 address, std::span<u8> bytes, tStatus2& status) = 0;
    virtual void writeCached(u32 address, std::span<const u8> bytes, tStatus2& status) = 0;
    virtual void commit(tStatus2& status) = 0;
    virtual void invalidateCache(tStatus2& status) = 0;

    // Leaves the chip closed and without uncommitted bytes, in whatever state it was and whatever the status
    // holds.
    virtual void abandon(tStatus2& status) = 0;
};

}  // namespace nSylP100
