/*
 * Fills the cells of a simulated EEPROM and decides when they can be seen or programmed. The
 * constructor puts the fixed items first, then what depends on the model, and then the two
 * coefficient areas. A window read gives the cells only after the opener and three local registers
 * have been set, and all ones otherwise. A write needs the key as well and starts a busy time.
 */
#include "simulation/tarsel/tTarselEEPROM.h"

#include "simulation/registerKeys.h"

namespace nSimulation {
namespace {

constexpr u32 kWindow = 0x400;  // offset of byte 0
constexpr u32 kWindowBase = 0x10300000;
constexpr u32 kWriteKey = 0xB3A6;
constexpr u64 kWriteTime = 2'000'000;

// An area has 16 bytes of head, 48 for each input and, from byte 208, 8 for each output. Four of
// each fill it: 16 + 4 * 48 = 208 and 208 + 4 * 8 = 240. A fifth input would run into the output
// coefficients.
constexpr u32 kOwnArea = 128, kExternalArea = 384, kAreaSize = 240;

// clang-format off
constexpr tEEPROMCells::tItem kItems[] = {
    {  2, 1, 1},                                  // layout format
    {  6, 2, 0x0004},                             // size, the one little-endian number
    { 16, 2, 80},            { 18, 2, 20},        // strings
    { 20, 2, kExternalArea}, { 22, 2, kAreaSize},
    { 24, 2, kOwnArea},      { 26, 2, kAreaSize},
    { 28, 2, 100},           { 30, 2, 10},        // user text
    { 32, 2, 64},            { 34, 2, 12},        // layout block
    { 36, 2, 640},           { 38, 2, 40},        // header words
    { 64, 4, 0x04010404},    { 68, 4, 0x02040000}, {72, 4, 0x00010204},
    {907, 1, 0x24},          {915, 1, 0x28},      // power-up marks
    {929, 1, 0xDE},          {957, 1, 0x72},
};
constexpr u32 kInputGains[] = {0x39A1999A, 0x3921999A, 0x388147AE, 0x380147AE};  // at 10, 5, 2, 1 V
// clang-format on

}  // namespace

tTarselEEPROM::tTarselEEPROM(const tModelRecord& model, u32 productID, tEEPROMCells& cells)
    : model_(model), bytes_(cells) {
    for (const auto& item : kItems)
        bytes_.put(item);
    bytes_.put({0, 2, productID & 0xFFFF});
    // Byte 70 lies within the four bytes that kItems puts at 68, so this has to follow the loop.
    bytes_.put({70, 1, model_.outputs});
    bytes_.putText(80, kFactoryPassword);
    bytes_.putText(90, kFactorySecondPassword);
    putArea(kOwnArea);
    putArea(kExternalArea);
    for (u32 word = 0; word < 10; ++word)
        bytes_.put({640 + 4 * word, 4, word + 1});
}

// Ideal coefficients, of 2020-01-01 at 25 degrees with a reference of 5 V.
void tTarselEEPROM::putArea(u32 address) {
    bytes_.put({address + 4, 4, kFactoryDate});
    // Coefficients are bit patterns of single-precision numbers: this one is 25, the temperature,
    // and the next is 5, the reference.
    bytes_.put({address + 8, 4, 0x41C80000});
    bytes_.put({address + 12, 4, 0x40A00000});
    for (u32 channel = 0; channel < model_.inputs; ++channel) {
        const u32 input = address + 16 + 48 * channel;
        bytes_.put({input + 4, 4, 0x3F800000});
        // For input 1 and range 2 of the area at 128, input is 192 and the gain goes to 192 + 16 +
        // 16 + 4 = 228.
        for (u32 range = 0; range < std::size(kInputGains); ++range)
            bytes_.put({input + 16 + 8 * range + 4, 4, kInputGains[range]});
    }
    for (u32 channel = 0; channel < model_.outputs; ++channel)
        bytes_.put({address + 208 + 8 * channel + 4, 4, 0x454AC5B4});
}

std::optional<u32> tTarselEEPROM::readLocal(u32 key) const {
    switch (key) {
        case r32(0xC0): return localC0_;
        case r32(0xC4): return localC4_;
        case r32(0xF4): return localF4_;
        case r32(0x314): return kWindowBase;
        default: return std::nullopt;
    }
}

bool tTarselEEPROM::writeLocal(u32 key, u32 value) {
    switch (key) {
        case r32(0xC0): localC0_ = value; return true;
        case r32(0xC4): localC4_ = value; return true;
        case r32(0xF4): localF4_ = value; return true;
        default: return false;
    }
}

bool tTarselEEPROM::isAnswering() const {
    // The local registers start as 0x80, 0 and 1, so each of them has to be written before the
    // window answers.
    return isOpen_ && localC0_ == 0 && localF4_ == 0 && localC4_ == (kWindowBase | 0x8A);
}

std::optional<u32> tTarselEEPROM::readWindow(u32 key) const {
    // The one 16-bit read of the window, low byte first: cells 0x00 and 0x04 give 0x0400.
    if (key == r16(kWindow + 6))
        return isAnswering() ? u32{bytes_[6]} | u32{bytes_[7]} << 8 : 0xFFFF;
    // An offset below the window wraps to a huge number, so one comparison rejects both sides. The
    // key test then rejects other widths.
    const u32 address = (key >> 8) - kWindow;
    if (address >= tEEPROMCells::kSize || key != r8(kWindow + address))
        return std::nullopt;
    return isAnswering() ? bytes_.read(address) : 0xFF;
}

bool tTarselEEPROM::writeWindow(u32 key, u32 value, u64 now) {
    const u32 address = (key >> 8) - kWindow;
    if (address >= tEEPROMCells::kSize || key != r8(kWindow + address))
        return false;
    // Without the right key or an answering window the byte is dropped, yet the access still
    // counts as known.
    if (isAnswering() && key_ == kWriteKey) {
        bytes_.program(address, static_cast<u8>(value));
        busyUntil_ = now + kWriteTime;
    }
    return true;
}

}  // namespace nSimulation
