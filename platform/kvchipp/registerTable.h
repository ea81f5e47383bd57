#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <initializer_list>
#include <type_traits>

#include "kvhostp/hostTypes.h"

// The columns of a chip's register table. tRegisterMap reads the table and does what it says.
namespace nKvChip100 {

enum class tAccess : u8 {
    kWrite,      // shadowed, stored by a flush
    kWindowed,   // as kWrite, but behind the chip's address port and data port; the offset is the address
    kDirect,     // no shadow: each write is stored at once
    kRead,       // shadowed, refreshed from the window
    kReadWrite,  // shadowed, refreshed and stored
    kReadOnce,   // no shadow: each read answers the window's value
    kSetOnly,    // a shadow that is never stored
    kNeverRead,  // a shadow that is never refreshed
    kUnused,     // holds its place among the ids
};

enum class tReset : u8 {
    kLeave,
    kStore,    // store the value, then mark dirty
    kSet,      // shadow the value and mark dirty; nothing is stored
    kClear,    // shadow 0, not dirty
    kRefresh,  // read the window
};

constexpr u32 kNoOffset = 0xFFFF;
constexpr u32 kKeepAll = 0xFFFFFFFF;
constexpr u32 kKeepNone = 0;

// After a store the shadow keeps the bits of `keep`; the others act once. A row with a count stands for that
// many registers, each with the next id and `step` bytes further on.
template <class Register>
struct tRegisterRow {
    Register id{};
    u16 offset = kNoOffset;
    u8 width = 32;
    tAccess access = tAccess::kUnused;
    u32 keep = kKeepAll;
    u8 group = 0;
    tReset reset = tReset::kLeave;
    u32 resetValue = 0;
    u16 count = 1;
    u16 step = 0;
};

constexpr u32 widthMask(u32 width) {
    return width >= 32 ? 0xFFFFFFFFu : (1u << width) - 1;
}

template <class Register>
struct tRegisterField {
    Register id;
    u8 low;
    u8 width;

    constexpr u32 mask() const { return widthMask(width) << low; }
    constexpr u32 place(u32 value) const { return value << low & mask(); }
    constexpr u32 extract(u32 registerValue) const { return registerValue >> low & widthMask(width); }
};

template <class Register>
concept tRegisterEnum = std::is_enum_v<Register> && !std::is_convertible_v<Register, int>;

// Element n of a register array, and the same field of element n. The namespace of a register enum needs
// `using nKvChip100::operator+;`.
template <tRegisterEnum Register, std::integral Index>
constexpr Register operator+(Register first, Index n) {
    return static_cast<Register>(static_cast<u32>(first) + static_cast<u32>(n));
}

template <class Register, std::integral Index>
constexpr tRegisterField<Register> operator+(tRegisterField<Register> field, Index n) {
    return {field.id + n, field.low, field.width};
}

// A field that can be reached by number. A row stands for `count` fields side by side, with ascending
// numbers. Field 0 is always the whole register and has no row.
template <class Register>
struct tNumberedField {
    Register id;
    u8 first;
    u8 count;
    u8 low;
    u8 width;
    bool isReachable = true;  // false: only the mask and shift look-ups know it
};

// Ids that name a register and one of its fields in one word, as route data carries them.
struct tCompositeID {
    u32 id;
    u32 field;

    explicit constexpr tCompositeID(u32 word)
        : id(word & 0x1FFFFFF), field(word >> 27 | (word >> 26 & 1) << 5 | (word >> 25 & 1) << 6) {}

    template <class Register>
    static constexpr u32 make(Register id, u32 field) {
        return static_cast<u32>(id) | (field & 0x1F) << 27 | (field >> 5 & 1) << 26 | (field >> 6 & 1) << 25;
    }
};

class tRegisterGroupSet {
  public:
    constexpr tRegisterGroupSet() = default;
    constexpr tRegisterGroupSet(u32 group) { select(group); }
    constexpr tRegisterGroupSet(std::initializer_list<u32> groups) {
        for (u32 group : groups)
            select(group);
    }

    // Group 0 is no group.
    constexpr void select(u32 group) { flags_ |= 1u << group & ~1u; }
    constexpr bool contains(u32 group) const { return (flags_ >> group & 1) != 0; }
    constexpr bool operator==(const tRegisterGroupSet&) const = default;

  private:
    u32 flags_ = 0;
};

// One row per register, in the order of the ids.
template <std::size_t Count, class Register, std::size_t Rows>
constexpr std::array<tRegisterRow<Register>, Count> expandRows(const tRegisterRow<Register> (&rows)[Rows]) {
    std::array<tRegisterRow<Register>, Count> table{};
    std::size_t next = 0;
    for (tRegisterRow<Register> row : rows) {
        for (u32 n = 0; n < row.count; ++n) {
            if (static_cast<std::size_t>(row.id) + n != next)
                throw "the rows are not in the order of the ids";
            table[next] = row;
            table[next].id = row.id + n;
            if (row.offset != kNoOffset)
                table[next].offset = static_cast<u16>(row.offset + n * row.step);
            ++next;
        }
    }
    if (next != Count)
        throw "a register has no row";
    return table;
}

}  // namespace nKvChip100
