#include "kvrtp/parameterBlocks.h"

#include <cstring>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostMemory.h"

namespace nKvRt100 {

// The next bytes behind the position, which moves past them; null when the block is too short.
u8* iControlParameterBlock::claim(u32& position, u64 bytes, i32* code) {
    if (hasFailed(code))
        return nullptr;
    if (position + bytes > getSize()) {
        setCode(code, kWarningBlockTooShort);
        return nullptr;
    }
    u8* const place = getBufferPtr() + position;
    position += static_cast<u32>(bytes);
    return place;
}

template <class T>
void iControlParameterBlock::put(T value, i32* code) {
    if (u8* const place = claim(writePosition_, sizeof value, code))
        std::memcpy(place, &value, sizeof value);
}

template <class T>
T iControlParameterBlock::take(i32* code) {
    T value{};
    if (const u8* const place = claim(readPosition_, sizeof value, code))
        std::memcpy(&value, place, sizeof value);
    return value;
}

template <class T>
void iControlParameterBlock::putText(T text, i32* code) {
    const u64 bytes = text.size() * sizeof text[0];
    if (u8* const place = claim(writePosition_, sizeof(u32) + bytes, code)) {
        const u32 count = static_cast<u32>(text.size());
        std::memcpy(place, &count, sizeof count);
        if (count != 0)
            std::memcpy(place + sizeof count, text.data(), bytes);
    }
}

template <class T>
T iControlParameterBlock::takeText(i32* code) {
    const u32 start = readPosition_;
    T text;
    const u8* const length = claim(readPosition_, sizeof(u32), code);
    if (length == nullptr)
        return text;
    u32 count = 0;
    std::memcpy(&count, length, sizeof count);
    const u8* const units = claim(readPosition_, u64{count} * sizeof text[0], code);
    if (units == nullptr || !tryAllocate(code, [&] { text.resize(count); }))
        readPosition_ = start;
    else if (count != 0)
        std::memcpy(text.data(), units, count * sizeof text[0]);
    return text;
}

// clang-format off
void iControlParameterBlock::writeU8 (u8 value,  i32* code) { put(value, code); }
void iControlParameterBlock::writeI16(i16 value, i32* code) { put(value, code); }
void iControlParameterBlock::writeU32(u32 value, i32* code) { put(value, code); }
void iControlParameterBlock::writeI32(i32 value, i32* code) { put(value, code); }
void iControlParameterBlock::writeU64(u64 value, i32* code) { put(value, code); }
void iControlParameterBlock::writeF64(f64 value, i32* code) { put(value, code); }
void iControlParameterBlock::writeString(std::string_view text, i32* code) { putText(text, code); }
void iControlParameterBlock::writeWideString(std::u16string_view text, i32* code) { putText(text, code); }

u8  iControlParameterBlock::readU8 (i32* code) { return take<u8>(code); }
u16 iControlParameterBlock::readU16(i32* code) { return take<u16>(code); }
i16 iControlParameterBlock::readI16(i32* code) { return take<i16>(code); }
u32 iControlParameterBlock::readU32(i32* code) { return take<u32>(code); }
i32 iControlParameterBlock::readI32(i32* code) { return take<i32>(code); }
u64 iControlParameterBlock::readU64(i32* code) { return take<u64>(code); }
f64 iControlParameterBlock::readF64(i32* code) { return take<f64>(code); }
std::string    iControlParameterBlock::readString(i32* code)     { return takeText<std::string>(code); }
std::u16string iControlParameterBlock::readWideString(i32* code) { return takeText<std::u16string>(code); }
// clang-format on

void iControlParameterBlock::writeBytes(const void* source, u32 count, i32* code) {
    u8* const place = claim(writePosition_, count, code);
    if (place != nullptr && count != 0)
        std::memcpy(place, source, count);
}

void iControlParameterBlock::readBytes(void* target, u32 count, i32* code) {
    const u8* const place = claim(readPosition_, count, code);
    if (place != nullptr && count != 0)
        std::memcpy(target, place, count);
}

tFixedSizeControlParameterBlock::tFixedSizeControlParameterBlock(u32 size, nKvDiag100::tStatus2& status) {
    i32 code = 0;
    if (tryAllocate(&code, [&] { memory_ = std::make_unique<u8[]>(size); }))
        size_ = size;
    raise(status, code);
}

u32 tFixedSizeControlParameterBlock::getSize() const {
    return size_;
}

u8* tFixedSizeControlParameterBlock::getBufferPtr() {
    return memory_.get();
}

tDelegatingControlParameterBlock::tDelegatingControlParameterBlock(iControlParameterBlock& block)
    : block_(block) {}

u32 tDelegatingControlParameterBlock::getSize() const {
    return block_.getSize();
}

u8* tDelegatingControlParameterBlock::getBufferPtr() {
    return block_.getBufferPtr();
}

}  // namespace nKvRt100
