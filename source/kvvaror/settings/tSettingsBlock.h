#pragma once

#include "kvbrokerp/externalFields.h"
#include "kvrtp/identifiers.h"
#include "kvrtp/supervisors.h"

namespace nSylR100 {

using nKvBroker100::appended;
using nKvBroker100::asU64;
using nKvBroker100::fields;
using nKvRt100::kNoPrimitiveID;

enum class tBasePart { kFirst, kLast };
enum class tEntryCheck { kRefusesErrors, kNone };

// A settings block is a struct of public members with their defaults, and lists them in the order in which
// they travel from the configuration to the runtime. This base makes a broker object of it. `basePart` says
// where the primitive's id travels; a block without an entry check hands an error on entry on to its members.
template <class Block, tBasePart basePart = tBasePart::kLast,
          tEntryCheck entryCheck = tEntryCheck::kRefusesErrors>
class tSettingsBlock : public nKvRt100::tPrimitiveSettings {
  public:
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override {
        return nKvBroker100::cloneObject(block(), code);
    }

    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override {
        if (entryCheck == tEntryCheck::kRefusesErrors && hasFailed(code))
            return;
        if (basePart == tBasePart::kFirst)
            tPrimitiveSettings::writeExternal(writer, code);
        nKvBroker100::writeFields(block(), writer, code);
        if (basePart == tBasePart::kLast)
            tPrimitiveSettings::writeExternal(writer, code);
    }

    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override {
        i32 own = 0;
        if (code == nullptr)
            code = &own;
        if (hasFailed(code))
            return;
        if (basePart == tBasePart::kFirst)
            tPrimitiveSettings::readExternal(reader, code);
        nKvBroker100::readFields(block(), reader, code);
        if (basePart == tBasePart::kLast && !hasFailed(code))
            tPrimitiveSettings::readExternal(reader, code);
    }

    void setPrimitiveIdentifier(const nKvRt100::tGeneralIdentifier& identifier,
                                nKvDiag100::tStatus2& status) {
        if (status.code >= 0)
            block().primitiveId = identifier;
    }

  private:
    Block& block() { return static_cast<Block&>(*this); }
    const Block& block() const { return static_cast<const Block&>(*this); }
};

}  // namespace nSylR100
