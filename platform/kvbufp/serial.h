#pragma once

#include "kvdiagp/status.h"

namespace nKvSerial100 {

template <class T>
class iReadable {
  public:
    virtual ~iReadable() = default;
    virtual u32 read(T* target, u32 count, nKvDiag100::tStatus2& status) = 0;  // the number read
    virtual u32 getReadableCount(nKvDiag100::tStatus2&) { return 0; }  // so many can be read without a wait
    virtual u32 getTotalCount(nKvDiag100::tStatus2&) { return 0; }     // 0: not known
    virtual void close(nKvDiag100::tStatus2&) {}
};

template <class T>
class iWriteable {
  public:
    virtual ~iWriteable() = default;
    virtual u32 write(const T* source, u32 count, nKvDiag100::tStatus2& status) = 0;  // the number written
    virtual u32 getWriteableCount(nKvDiag100::tStatus2&) { return 0; }                // 0: not known
    virtual void flush(nKvDiag100::tStatus2&) {}
    virtual bool isClosed(nKvDiag100::tStatus2&) { return false; }
    virtual void close(nKvDiag100::tStatus2&) {}
};

}  // namespace nKvSerial100
