#pragma once

#include <new>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "kvbrokerp/externalFields.h"
#include "kvdiagp/status.h"

namespace nKvDiag100 {

// Turns what a report holds into words. A task has a translator that knows the names of devices.
class iReportableTranslator {
  public:
    virtual ~iReportableTranslator() = default;
    virtual std::u16string translateText(std::u16string_view text) const = 0;
    virtual std::u16string translateAttribute(i32 attributeID) const = 0;
    virtual std::u16string translateAttributeValue(i32 attributeID, i32 value) const = 0;
    virtual std::u16string translateDevice(const nKvBroker100::tGUID& device) const = 0;
    virtual std::u16string getSeparator() const = 0;
};

// A translator may also derive from this; without it an empty list gives an empty text.
class iReportableTranslatorForEmptyContainers {
  public:
    virtual ~iReportableTranslatorForEmptyContainers() = default;
    virtual std::u16string getEmptyContainerText() const = 0;
};

class tPlainReportableTranslator : public iReportableTranslator,
                                   public iReportableTranslatorForEmptyContainers {
  public:
    std::u16string translateText(std::u16string_view text) const override;
    std::u16string translateAttribute(i32 attributeID) const override;
    std::u16string translateAttributeValue(i32 attributeID, i32 value) const override;
    std::u16string translateDevice(const nKvBroker100::tGUID& device) const override;
    std::u16string getSeparator() const override;
    std::u16string getEmptyContainerText() const override;
};

// What an error can carry. A status keeps a copy of its own: by copyInto, else by clone.
class iStatus2Description : public virtual nKvBroker100::iCloneableExternalizable {
  public:
    virtual std::u16string toString(const iReportableTranslator& translator, tStatus2& status) const;
    virtual iStatus2Description* copyInto(void* place, std::size_t size) const noexcept;
    virtual const nKvBroker100::tGUID* getDeviceGUID() const noexcept;
};

// The body of copyInto for a description that is raised at interrupt level.
template <class D>
iStatus2Description* placeCopy(const D& source, void* place, std::size_t size) noexcept {
    static_assert(std::is_nothrow_copy_constructible_v<D> && alignof(D) <= 8);
    return sizeof(D) <= size ? ::new (place) D(source) : nullptr;
}

class iVariantReportable : public virtual nKvBroker100::iCloneableExternalizable {
  public:
    virtual bool isEqual(const iVariantReportable& other) const = 0;
    virtual std::u16string toString(const iReportableTranslator& translator, tStatus2& status) const = 0;
};

// Base of the values in a report. Two of them are equal when class and fields are.
template <class Value>
class tListedReportable : public nKvBroker100::tListedObject<Value, iVariantReportable> {
  public:
    bool isEqual(const iVariantReportable& other) const override {
        const auto* same = nKvBroker100::castTo<const Value>(&other);
        return same != nullptr && nKvBroker100::haveEqualFields(static_cast<const Value&>(*this), *same);
    }
};

// A list of values, mostly of one. T: i32, u32, u64, f64, std::string, std::u16string.
template <class T>
class tIntrinsicTypeReportable : public tListedReportable<tIntrinsicTypeReportable<T>> {
  public:
    tIntrinsicTypeReportable() = default;
    tIntrinsicTypeReportable(const T& value, tStatus2& status);
    tIntrinsicTypeReportable(std::vector<T> values, tStatus2& status);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.values_); }

    const std::vector<T>& getValues() const { return values_; }
    std::u16string toString(const iReportableTranslator& translator, tStatus2& status) const override;

  private:
    std::vector<T> values_;
};

class tGUIDReportable : public tListedReportable<tGUIDReportable> {
  public:
    tGUIDReportable() = default;
    explicit tGUIDReportable(const nKvBroker100::tGUID& guid);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.guid_); }

    const nKvBroker100::tGUID& getValue() const { return guid_; }
    std::u16string toString(const iReportableTranslator& translator, tStatus2& status) const override;

  private:
    nKvBroker100::tGUID guid_;
};

class tPropertyIDReportable : public tListedReportable<tPropertyIDReportable> {
  public:
    tPropertyIDReportable() = default;
    explicit tPropertyIDReportable(i32 attributeID);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.attributeID_); }

    i32 getValue() const { return attributeID_; }
    std::u16string toString(const iReportableTranslator& translator, tStatus2& status) const override;

  private:
    i32 attributeID_ = 0;
};

class tEnumPropertyReportable : public tListedReportable<tEnumPropertyReportable> {
  public:
    tEnumPropertyReportable() = default;
    tEnumPropertyReportable(i32 attributeID, i32 value);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.attributeID_, r.value_); }

    i32 getAttributeID() const { return attributeID_; }
    i32 getValue() const { return value_; }
    std::u16string toString(const iReportableTranslator& translator, tStatus2& status) const override;

  private:
    i32 attributeID_ = 0;
    i32 value_ = 0;
};

struct tReportItem {
    u32 number = 0;
    u32 line = 0;
    std::unique_ptr<iVariantReportable> value;
};

// A list of numbered report items. Copies of a descendant are plain tStatus2Descriptions, so a descendant
// adds no state of its own.
class tStatus2Description : public virtual iStatus2Description {
  public:
    explicit tStatus2Description(u32 header = 1) : header_(header) {}
    tStatus2Description(const tStatus2Description& other);
    tStatus2Description& operator=(const tStatus2Description& other);

    void addReportItem(u32 number, const iVariantReportable& value, tStatus2& status);
    void addNewLine(tStatus2& status);
    bool hasReportItem(u32 number) const;
    u32 getHeader() const { return header_; }
    const std::vector<tReportItem>& getReportItems() const { return items_; }
    // Null when there is none, or when it holds no R.
    template <class R>
    const R* findReportItem(u32 number, u32 occurrence = 0) const {
        for (const tReportItem& item : items_)
            if (item.number == number && occurrence-- == 0)
                return nKvBroker100::castTo<const R>(item.value.get());
        return nullptr;
    }

    std::u16string toString(const iReportableTranslator& translator, tStatus2& status) const override;
    const nKvBroker100::tGUID* getDeviceGUID() const noexcept override;
    nKvBroker100::tClass getClass(i32* code) const override;
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    u32 header_;
    u32 line_ = 0;
    std::vector<tReportItem> items_;
};

}  // namespace nKvDiag100
