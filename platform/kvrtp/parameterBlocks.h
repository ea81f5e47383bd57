#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "kvdiagp/status.h"

namespace nKvRt100 {

// The memory in which a control carries its parameters. The typed operations work on a read position and a
// write position that both start at 0: packed, little-endian, a text as a u32 count and its units. A value
// that does not fit into the rest of the block moves nothing and gives the warning kWarningBlockTooShort.
class iControlParameterBlock {
  public:
    virtual ~iControlParameterBlock() = default;
    virtual u32 getSize() const = 0;
    virtual u8* getBufferPtr() = 0;

    void writeU8(u8 value, i32* code);
    void writeI16(i16 value, i32* code);
    void writeU32(u32 value, i32* code);
    void writeI32(i32 value, i32* code);
    void writeU64(u64 value, i32* code);
    void writeF64(f64 value, i32* code);
    void writeString(std::string_view text, i32* code);
    void writeWideString(std::u16string_view text, i32* code);
    void writeBytes(const void* source, u32 count, i32* code);

    u8 readU8(i32* code);
    u16 readU16(i32* code);
    i16 readI16(i32* code);
    u32 readU32(i32* code);
    i32 readI32(i32* code);
    u64 readU64(i32* code);
    f64 readF64(i32* code);
    std::string readString(i32* code);
    std::u16string readWideString(i32* code);
    void readBytes(void* target, u32 count, i32* code);

  private:
    u8* claim(u32& position, u64 bytes, i32* code);
    template <class T>
    void put(T value, i32* code);
    template <class T>
    T take(i32* code);
    template <class T>
    void putText(T text, i32* code);
    template <class T>
    T takeText(i32* code);

    u32 readPosition_ = 0;
    u32 writePosition_ = 0;
};

// Owns its memory, which is zeroed at first. Size 0 when there was none to be had.
class tFixedSizeControlParameterBlock : public iControlParameterBlock {
  public:
    tFixedSizeControlParameterBlock(u32 size, nKvDiag100::tStatus2& status);
    u32 getSize() const override;
    u8* getBufferPtr() override;

  private:
    std::unique_ptr<u8[]> memory_;
    u32 size_ = 0;
};

// Another view on the memory of a block, with positions of its own.
class tDelegatingControlParameterBlock : public iControlParameterBlock {
  public:
    explicit tDelegatingControlParameterBlock(iControlParameterBlock& block);
    u32 getSize() const override;
    u8* getBufferPtr() override;

  private:
    iControlParameterBlock& block_;
};

}  // namespace nKvRt100
