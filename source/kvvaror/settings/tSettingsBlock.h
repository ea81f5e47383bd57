#pragma once

#include "kvrtp/identifiers.h"
#include "kvrtp/tListedSettings.h"

namespace nSylR100 {

using nKvBroker100::appended;
using nKvBroker100::asU64;
using nKvBroker100::fields;
using nKvRt100::kNoPrimitiveID;
using nKvRt100::tBasePart;
using nKvRt100::tEntryCheck;

// A settings block of the module is a struct of public members with their defaults and the list of them.
template <class Block, tBasePart basePart = tBasePart::kLast,
          tEntryCheck entryCheck = tEntryCheck::kRefusesErrors>
class tSettingsBlock
    : public nKvRt100::tListedSettings<Block, nKvRt100::tPrimitiveSettings, basePart, entryCheck> {
  public:
    void setPrimitiveIdentifier(const nKvRt100::tGeneralIdentifier& identifier,
                                nKvDiag100::tStatus2& status) {
        if (status.code >= 0)
            static_cast<Block&>(*this).primitiveId = identifier;
    }
};

}  // namespace nSylR100
