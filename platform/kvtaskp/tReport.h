#pragma once

#include "kvdiagp/description.h"
#include "kvdiagp/reportItems.h"
#include "kvdiagp/statusHelpers.h"
#include "kvtaskp/typedAttributes.h"

namespace nKvExpert200 {

using enum nKvDiag100::tItemNumber;

// Whatever a report item can hold.
class tReportValue {
  public:
    tReportValue(i32 number);
    tReportValue(u32 number);
    tReportValue(u64 number);
    tReportValue(f64 number);
    tReportValue(std::u16string_view text);
    tReportValue(const char16_t* text) : tReportValue(std::u16string_view(text)) {}
    tReportValue(const std::u16string& text) : tReportValue(std::u16string_view(text)) {}
    tReportValue(const tName& text) : tReportValue(text.str()) {}
    tReportValue(const nKvBroker100::tGUID& device);
    // T: i32, u32, u64, f64, std::u16string, const char16_t*, tName.
    template <class T>
    tReportValue(std::span<const T> list);
    template <class T>
    tReportValue(const std::vector<T>& list) : tReportValue(std::span<const T>(list)) {}

  private:
    friend class tReport;
    std::unique_ptr<nKvDiag100::iVariantReportable> value_;  // null when there was no memory
};

// Says what an error is about, in the statement that raises it. If a part of the report fails, the report
// ends there, so that no value stands behind another attribute than its own.
//     raise(status, kCode, tReport().attribute(rate_).add(kItemMaximum, highest).newLine().device(guid));
class tReport : public nKvDiag100::tStatus2Description {
  public:
    using tStatus2Description::tStatus2Description;

    tReport& add(u32 item, const tReportValue& value);
    tReport& addID(u32 item, i32 attributeID);
    // An i32 as a value of the attribute's enumeration; anything else as `add` does.
    tReport& addValueOf(u32 item, i32 attributeID, const tReportValue& value);
    tReport& newLine();

    tReport& channel(const tName& name) { return add(kItemChannel, name); }
    tReport& device(const nKvBroker100::tGUID& guid) { return add(kItemDevice, guid); }

    // An attribute with a value, under either pair of numbers. A typed one gives its coerced value.
    tReport& attribute(i32 id) { return addID(kItemAttribute, id); }
    tReport& attribute(i32 id, const tReportValue& value);  // kItemAttribute, kItemValue
    tReport& property(i32 id, const tReportValue& value);   // kItemProperty, kItemValue
    template <class T>
    tReport& attribute(const tAttribute<T>& typed) {
        return attribute(typed.getID(), typed.getCoercedValue());
    }
    template <class T>
    tReport& property(const tAttribute<T>& typed) {
        return property(typed.getID(), typed.getCoercedValue());
    }

    // A refused value: the attribute, what was asked for and what would have been allowed.
    tReport& outsideRange(i32 id, const tReportValue& requested, const tReportValue& minimum,
                          const tReportValue& maximum);
    tReport& notInList(i32 id, const tReportValue& requested, const tReportValue& allowed);

  protected:
    nKvDiag100::tStatus2 building_;
};

// Makes an error name this channel, on a line of its own, unless it names one already.
void nameChannel(const tName& name, nKvDiag100::tStatus2& status);

}  // namespace nKvExpert200
