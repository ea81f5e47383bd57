#include "kvtaskp/attributes.h"

#include "kvtaskp/tReport.h"

namespace nKvExpert200 {

namespace {

using nKvBroker100::iObjectReader;
using nKvBroker100::iObjectWriter;

// clang-format off
void putValue(iObjectWriter& writer, i32 value, i32* code)          { writer.writeI32(value, code); }
void putValue(iObjectWriter& writer, u32 value, i32* code)          { writer.writeU32(value, code); }
void putValue(iObjectWriter& writer, u64 value, i32* code)          { writer.writeU64(value, code); }
void putValue(iObjectWriter& writer, f64 value, i32* code)          { writer.writeF64(value, code); }
void putValue(iObjectWriter& writer, const tName& value, i32* code) { writer.writeWideString(value.str(), code); }

void takeValue(iObjectReader& reader, i32& value, i32* code)   { value = reader.readI32(code); }
void takeValue(iObjectReader& reader, u32& value, i32* code)   { value = reader.readU32(code); }
void takeValue(iObjectReader& reader, u64& value, i32* code)   { value = reader.readU64(code); }
void takeValue(iObjectReader& reader, f64& value, i32* code)   { value = reader.readF64(code); }
void takeValue(iObjectReader& reader, tName& value, i32* code) { value = reader.readWideString(code); }
// clang-format on

template <class T>
void putValue(iObjectWriter& writer, const std::vector<T>& list, i32* code) {
    writer.writeU32(static_cast<u32>(list.size()), code);
    for (const T& value : list)
        putValue(writer, value, code);
}

template <class T>
void takeValue(iObjectReader& reader, std::vector<T>& list, i32* code) {
    const u32 count = nKvBroker100::readCount(reader, code);
    tryAllocate(code, [&] { list.resize(count); });
    for (T& value : list)
        takeValue(reader, value, code);
}

}  // namespace

template <class T>
void tAttributeSerializationStrategy::write(iObjectWriter& writer, const T& value, i32* code) {
    putValue(writer, value, code);
}

template <class T>
T tAttributeSerializationStrategy::read(iObjectReader& reader, i32* code) {
    T value{};
    takeValue(reader, value, code);
    return value;
}

#define KV_STREAMED_VALUE(T)                                                                 \
    template void tAttributeSerializationStrategy::write<T>(iObjectWriter&, const T&, i32*); \
    template T tAttributeSerializationStrategy::read<T>(iObjectReader&, i32*);
KV_ATTRIBUTE_VALUE_TYPES(KV_STREAMED_VALUE)
#undef KV_STREAMED_VALUE

void reportRefusedChange(i32 attributeID, nKvDiag100::tStatus2& status) {
    raise(status, kStatusNotWhileRunning, tReport().attribute(attributeID));
}

}  // namespace nKvExpert200
