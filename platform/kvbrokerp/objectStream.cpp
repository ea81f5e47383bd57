#include <algorithm>
#include <bit>
#include <concepts>
#include <type_traits>

#include "kvbrokerp/broker.h"

namespace nKvBroker100 {

namespace {

enum tOperation : u8 {
    kString = 1,
    kWideString = 2,
    kI16 = 5,
    kU16 = 6,
    kI32 = 7,
    kU32 = 8,
    kU64 = 10,
    kF64 = 12,
};

template <std::integral T>
u8* store(T value, u8* place) {
    auto bits = static_cast<std::make_unsigned_t<T>>(value);
    for (std::size_t i = 0; i < sizeof(T); ++i)
        *place++ = static_cast<u8>(bits >> 8 * i);
    return place;
}

template <std::integral T>
T load(const u8* place) {
    std::make_unsigned_t<T> bits = 0;
    for (std::size_t i = 0; i < sizeof(T); ++i)
        bits = static_cast<std::make_unsigned_t<T>>(bits | static_cast<u64>(place[i]) << 8 * i);
    return static_cast<T>(bits);
}

}  // namespace

// Makes room for a value and writes its operation number. Answers the place for the value, or null.
u8* tBufferObjectWriter::append(u8 operation, std::size_t size, i32* code) {
    if (hasFailed(code))
        return nullptr;
    if (failure_ == 0) {
        std::size_t needed = 1 + size;
        if (isFixed_)
            failure_ = needed <= place_.size() - length_ ? 0 : kStatusInconsistent;
        else
            tryAllocate(&failure_, [&] { grown_.resize(length_ + needed); });
    }
    if (failure_ != 0) {
        setCode(code, failure_);
        return nullptr;
    }
    u8* place = (isFixed_ ? place_.data() : grown_.data()) + length_;
    *place = operation;
    length_ += 1 + size;
    return place + 1;
}

template <class T>
void tBufferObjectWriter::put(u8 operation, T value, i32* code) {
    if (u8* place = append(operation, sizeof(T), code))
        store(value, place);
}

template <class Text>
void tBufferObjectWriter::putText(u8 operation, Text text, i32* code) {
    // A length beyond 32 bits could not be read back.
    if (text.size() > 0xFFFFFFFF && failure_ == 0 && !hasFailed(code))
        failure_ = kStatusInconsistent;
    u8* place = append(operation, sizeof(u32) + text.size() * sizeof(text[0]), code);
    if (place == nullptr)
        return;
    place = store(static_cast<u32>(text.size()), place);
    for (auto unit : text)
        place = store(unit, place);
}

void tBufferObjectWriter::writeString(std::string_view value, i32* code) {
    putText(kString, value, code);
}
void tBufferObjectWriter::writeWideString(std::u16string_view value, i32* code) {
    putText(kWideString, value, code);
}
void tBufferObjectWriter::writeI16(i16 value, i32* code) {
    put(kI16, value, code);
}
void tBufferObjectWriter::writeU16(u16 value, i32* code) {
    put(kU16, value, code);
}
void tBufferObjectWriter::writeI32(i32 value, i32* code) {
    put(kI32, value, code);
}
void tBufferObjectWriter::writeU32(u32 value, i32* code) {
    put(kU32, value, code);
}
void tBufferObjectWriter::writeU64(u64 value, i32* code) {
    put(kU64, value, code);
}
void tBufferObjectWriter::writeF64(f64 value, i32* code) {
    put(kF64, std::bit_cast<u64>(value), code);
}

// Whether the next value is of this kind and has this many bytes.
bool tBufferObjectReader::expect(u8 operation, std::size_t size, i32* code) {
    if (hasFailed(code))
        return false;
    if (failure_ == 0 && (getNextOperation() != operation || left_.size() - 1 < size))
        failure_ = kStatusInconsistent;
    setCode(code, failure_);
    return failure_ == 0;
}

template <class T>
T tBufferObjectReader::take(u8 operation, i32* code) {
    if (!expect(operation, sizeof(T), code))
        return 0;
    T value = load<T>(&left_[1]);
    left_ = left_.subspan(1 + sizeof(T));
    return value;
}

template <class Text>
Text tBufferObjectReader::takeText(u8 operation, i32* code) {
    using tUnit = typename Text::value_type;
    Text text;
    if (!expect(operation, sizeof(u32), code))
        return text;
    std::size_t length = load<u32>(&left_[1]);
    std::span<const u8> units = left_.subspan(1 + sizeof(u32));
    if (length > units.size() / sizeof(tUnit))
        failure_ = kStatusInconsistent;
    else
        tryAllocate(&failure_, [&] { text.resize(length); });
    if (failure_ != 0) {
        setCode(code, failure_);
        return text;
    }
    for (std::size_t i = 0; i < length; ++i)
        text[i] = load<tUnit>(&units[i * sizeof(tUnit)]);
    left_ = units.subspan(length * sizeof(tUnit));
    return text;
}

std::string tBufferObjectReader::readString(i32* code) {
    return takeText<std::string>(kString, code);
}
std::u16string tBufferObjectReader::readWideString(i32* code) {
    return takeText<std::u16string>(kWideString, code);
}
i16 tBufferObjectReader::readI16(i32* code) {
    return take<i16>(kI16, code);
}
u16 tBufferObjectReader::readU16(i32* code) {
    return take<u16>(kU16, code);
}
i32 tBufferObjectReader::readI32(i32* code) {
    return take<i32>(kI32, code);
}
u32 tBufferObjectReader::readU32(i32* code) {
    return take<u32>(kU32, code);
}
u64 tBufferObjectReader::readU64(i32* code) {
    return take<u64>(kU64, code);
}
f64 tBufferObjectReader::readF64(i32* code) {
    return std::bit_cast<f64>(take<u64>(kF64, code));
}

u32 readCount(iObjectReader& reader, i32* code) {
    u32 count = reader.readU32(code);
    if (hasFailed(code) || count <= reader.getBytesLeft())
        return count;
    setCode(code, kStatusNoMemory);
    return 0;
}

void writeObject(iObjectWriter& writer, const iExternalizable* object, i32* code) {
    if (hasFailed(code))
        return;
    std::string name;
    if (object != nullptr) {
        if (!tryAllocate(code, [&] { name = object->getTObjectClass().getName(); }))
            return;
        if (name.empty())
            return setCode(code, kStatusObjectMissing);
    }
    writer.writeString(name, code);
    if (object != nullptr)
        object->writeExternal(writer, code);
}

std::unique_ptr<tObject> readObject(iObjectReader& reader, const tClass& wanted, i32* code) {
    if (hasFailed(code))
        return nullptr;
    i32 ownCode = 0;
    std::unique_ptr<tObject> object;
    std::string name = reader.readString(&ownCode);
    if (!name.empty())
        object = tClass::forName(name, &ownCode).newInstance(&ownCode);
    if (object != nullptr) {
        auto* readable = castTo<iExternalizable>(object.get());
        if (readable != nullptr && wanted.isInstance(object.get()))
            readable->readExternal(reader, &ownCode);
        else
            ownCode = kStatusWrongClass;
    }
    if (hasFailed(&ownCode))
        object.reset();
    setCode(code, ownCode);
    return object;
}

}  // namespace nKvBroker100
