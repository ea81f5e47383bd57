/*
 * Passes an object's values on to a buffer writer, counts them on the way and replaces the one
 * whose number was drawn. `spoil` runs the same write twice, first to learn the count and then to
 * damage one value below it, so the callback has to write equally many values both times. In about
 * one case of five the intact bytes are damaged directly instead.
 */
#pragma once

#include <string_view>
#include <vector>

#include "damagedInput/tDamage.h"
#include "kvbrokerp/broker.h"

namespace nTest {

// Writes one value wrong and leaves the stream readable, so that the damage gets past the reader.
class tDamagingWriter final : public nKvBroker100::iObjectWriter {
  public:
    // What `write` writes: mostly with one wrong value, else with damage anywhere.
    template <class Write>
    static std::vector<u8> spoil(tDamage& damage, Write write) {
        // No count gets as far as ~0, so this pass changes nothing.
        tDamagingWriter whole(damage, ~u64{0});
        write(whole);
        if (damage.oneIn(5))
            return damage.spoil(whole.getBytes());
        tDamagingWriter damaged(damage, damage.below(whole.count_));
        write(damaged);
        return damaged.getBytes();
    }

    void writeString(std::string_view value, i32* code) override { out_.writeString(cut(value), code); }
    void writeWideString(std::u16string_view value, i32* code) override {
        out_.writeWideString(cut(value), code);
    }
    void writeI16(i16 value, i32* code) override { out_.writeI16(change(value), code); }
    void writeU16(u16 value, i32* code) override { out_.writeU16(change(value), code); }
    void writeI32(i32 value, i32* code) override { out_.writeI32(change(value), code); }
    void writeU32(u32 value, i32* code) override { out_.writeU32(change(value), code); }
    void writeU64(u64 value, i32* code) override { out_.writeU64(change(value), code); }
    void writeF64(f64 value, i32* code) override {
        out_.writeF64(isVictim() ? damage_.pickReal() : value, code);
    }

  private:
    tDamagingWriter(tDamage& damage, u64 victim) : damage_(damage), victim_(victim) {}

    std::vector<u8> getBytes() const { return {out_.getBytes().begin(), out_.getBytes().end()}; }
    bool isVictim() { return count_++ == victim_; }
    template <class Whole>
    Whole change(Whole value) {
        // The way through i32 extends the sign: 0xFFFFFFFF becomes all ones in a u64 too. Narrow
        // types keep the low bits, so 0x10000 becomes 0 in a u16.
        return isVictim() ? static_cast<Whole>(static_cast<i32>(damage_.pickWord())) : value;
    }
    template <class Text>
    Text cut(Text text) {
        // The new length is 0 to the whole size, so an empty text is no special case.
        return isVictim() ? text.substr(0, damage_.below(text.size() + 1)) : text;
    }

    tDamage& damage_;
    const u64 victim_;
    u64 count_ = 0;
    nKvBroker100::tBufferObjectWriter out_;
};

}  // namespace nTest
