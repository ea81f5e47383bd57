#pragma once

#include "kvbrokerp/externalFields.h"
#include "kvrtp/supervisors.h"

namespace nKvRt100 {

enum class tBasePart { kFirst, kLast };
enum class tEntryCheck { kRefusesErrors, kNone };

// A settings block that lists its fields in the order in which they travel. `basePart` says whether the
// fields of the base travel first or last. Without an entry check a block writes its members even after an
// error, and each of them refuses for itself.
template <class Block, class Base = tPrimitiveSettings, tBasePart basePart = tBasePart::kLast,
          tEntryCheck entryCheck = tEntryCheck::kRefusesErrors>
class tListedSettings : public Base {
  public:
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override {
        return nKvBroker100::copyObject<Block, nKvBroker100::iCloneable>(static_cast<const Block&>(*this),
                                                                         code);
    }

    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override {
        if (entryCheck == tEntryCheck::kRefusesErrors && hasFailed(code))
            return;
        if (basePart == tBasePart::kFirst)
            Base::writeExternal(writer, code);
        nKvBroker100::writeFields(static_cast<const Block&>(*this), writer, code);
        if (basePart == tBasePart::kLast)
            Base::writeExternal(writer, code);
    }

    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override {
        i32 own = 0;
        if (code == nullptr)
            code = &own;
        if (hasFailed(code))
            return;
        if (basePart == tBasePart::kFirst)
            Base::readExternal(reader, code);
        nKvBroker100::readFields(static_cast<Block&>(*this), reader, code);
        if (basePart == tBasePart::kLast && !hasFailed(code))
            Base::readExternal(reader, code);
    }
};

}  // namespace nKvRt100
