#pragma once

#include "kvhostp/hostTypes.h"

// A block of zeroed memory that, if asked, boards can reach. Frees itself.
class tMemBlockReferenceBase {
  public:
    static constexpr u32 kReachable = 0x20;  // gives it a physical address; others serve the real library

    tMemBlockReferenceBase() = default;
    ~tMemBlockReferenceBase();
    tMemBlockReferenceBase(const tMemBlockReferenceBase&) = delete;
    tMemBlockReferenceBase& operator=(const tMemBlockReferenceBase&) = delete;

    void allocate(u32 size, u32 flags, u32 alignment, i32* code);  // frees what it held
    void free(i32* code);
    void* getPointer() const { return memory_; }
    u32 getSize() const { return size_; }
    u32 getPhysicalAddress(u32 offset) const;            // 0: out of reach of boards
    void copy(const void* source, u32 size, i32* code);  // fills from the start

  private:
    u8* memory_ = nullptr;
    u32 size_ = 0;
    u32 physicalAddress_ = 0;
};
