#pragma once

#include "kvdiagp/description.h"
#include "kvvarorlp/values/textConversion.h"

namespace nSylR100::nKvUmbrel_1_0 {

// What an error is about, item by item. Whatever fails while it is built only makes it shorter.
class tGenericStatusDescription : public nKvDiag100::tStatus2Description {
  public:
    using tStatus2Description::tStatus2Description;

    void addGUIDReportItem(u32 number, const nKvBroker100::tGUID& device) {
        addReportItem(number, nKvDiag100::tGUIDReportable(device), building_);
    }
    void addWideStringReportItem(u32 number, const std::u16string& text) { addValue(number, text); }
    void addNarrowStringReportItem(u32 number, std::string_view text) {
        addValue(number, nSylRLP100::bytesToWideString(text, building_));
    }

  protected:
    template <class T>
    void addValue(u32 number, const T& value) {
        addReportItem(number, nKvDiag100::tIntrinsicTypeReportable<T>(value, building_), building_);
    }

    nKvDiag100::tStatus2 building_;
};

// Attributes whose values do not go together. A value is one of an enumeration, a number or a text.
class tConflictingAttributesStatusDescription : public tGenericStatusDescription {
  public:
    void addConflict(i32 attributeID, i32 value) {
        addAttribute(attributeID);
        addReportItem(kValue, nKvDiag100::tEnumPropertyReportable(attributeID, value), building_);
    }
    void addConflict(i32 attributeID, u32 value) { addAttribute(attributeID), addValue(kValue, value); }
    void addConflict(i32 attributeID, f64 value) { addAttribute(attributeID), addValue(kValue, value); }
    void addConflict(i32 attributeID, const std::u16string& value) {
        addAttribute(attributeID), addValue(kValue, value);
    }

  private:
    static constexpr u32 kAttribute = 43, kValue = 25;

    void addAttribute(i32 attributeID) {
        addReportItem(kAttribute, nKvDiag100::tPropertyIDReportable(attributeID), building_);
    }
};

}  // namespace nSylR100::nKvUmbrel_1_0
