#include <cstdio>

#include "kvbrokerp/broker.h"

namespace nKvBroker100 {

std::string tGUID::toString() const {
    auto byte = [&](u32 word, u32 index) { return words[word] >> 8 * index & 0xFF; };
    std::array<char, 37> text;
    std::snprintf(text.data(), text.size(), "%08x-%04x-%04x-%02x%02x-%02x%02x%02x%02x%02x%02x", words[0],
                  words[1] & 0xFFFF, words[1] >> 16, byte(2, 0), byte(2, 1), byte(2, 2), byte(2, 3),
                  byte(3, 0), byte(3, 1), byte(3, 2), byte(3, 3));
    return text.data();
}

void tGUID::writeExternal(iObjectWriter& writer, i32* code) const {
    for (u32 word : words)
        writer.writeU32(word, code);
}

void tGUID::readExternal(iObjectReader& reader, i32* code) {
    if (hasFailed(code))
        return;
    i32 ownCode = 0;
    tGUID read;
    for (u32& word : read.words)
        word = reader.readU32(&ownCode);
    if (!hasFailed(&ownCode))
        *this = read;
    setCode(code, ownCode);
}

}  // namespace nKvBroker100
