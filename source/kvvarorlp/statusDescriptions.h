#pragma once

#include "kvtaskp/tReport.h"
#include "kvvarorlp/values/textConversion.h"

namespace nSylR100::nKvUmbrel_1_0 {

// What an error of the runtime is about, item by item.
class tGenericStatusDescription : public nKvExpert200::tReport {
  public:
    void addGUIDReportItem(u32 number, const nKvBroker100::tGUID& guid) { add(number, guid); }
    void addWideStringReportItem(u32 number, const std::u16string& text) { add(number, text); }
    void addNarrowStringReportItem(u32 number, std::string_view text) {
        add(number, nSylRLP100::bytesToWideString(text, building_));
    }
};

// Attributes whose values do not go together. A typed one gives its coerced value.
class tConflictingAttributesStatusDescription : public nKvExpert200::tReport {
  public:
    tConflictingAttributesStatusDescription& addConflict(i32 id, const nKvExpert200::tReportValue& value) {
        attribute(id).addValueOf(nKvDiag100::kItemConflictingValue, id, value);
        return *this;
    }
    template <class T>
    tConflictingAttributesStatusDescription& addConflict(const nKvExpert200::tAttribute<T>& typed) {
        return addConflict(typed.getID(), typed.getCoercedValue());
    }
};

}  // namespace nSylR100::nKvUmbrel_1_0
