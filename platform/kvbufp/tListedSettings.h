/*
 * Gives a settings block its cloning, writing and reading from one list of its fields, so that the
 * three cannot drift apart. The block passes itself as a template argument, and the casts below
 * rely on that. KV_SETTING adds a field with setter and getter and leaves the class in its private
 * section.
 */
#pragma once

#include "kvbrokerp/externalFields.h"
#include "kvrtp/supervisors.h"

namespace nKvBufR100 {

using nKvBroker100::fields;

// A settings block that lists its fields; they travel in this order, the base behind them.
template <class Block, class Base>
class tListedSettings : public Base {
  public:
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override {
        // Copies the whole block, not just this base part.
        return nKvBroker100::copyObject(static_cast<const Block&>(*this), code);
    }
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override {
        // The order of the field list is the stored format: moving a field changes what
        // readExternal expects.
        nKvBroker100::writeFields(static_cast<const Block&>(*this), writer, code);
        Base::writeExternal(writer, code);
    }
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override {
        i32 own = 0;
        // A caller may pass no code. The local one still records a failure, which the test below
        // needs.
        if (code == nullptr)
            code = &own;
        nKvBroker100::readFields(static_cast<Block&>(*this), reader, code);
        // After a failed read the position in the stream is unknown, so the base must not read on
        // from it.
        if (!hasFailed(code))
            Base::readExternal(reader, code);
    }
};

}  // namespace nKvBufR100

// A field with its first value: its setter stores only on a clean status.
#define KV_SETTING(type, name, initial)                        \
  public:                                                      \
    void set##name(type value, nKvDiag100::tStatus2& status) { \
        if (status.code >= 0)                                  \
            name##_ = std::move(value);                        \
    }                                                          \
    const type& get##name() const {                            \
        return name##_;                                        \
    }                                                          \
                                                               \
  private:                                                     \
    type name##_ = initial;
