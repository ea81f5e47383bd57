#pragma once

#include <variant>
#include <vector>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"
#include "kvtaskp/attributeId.h"
#include "kvtaskp/caseInsensitiveString.h"

// What a device says about itself, and the values in which it says it.
namespace nKvValue100 {

class iValue {
  public:
    virtual ~iValue() = default;
    // After an error the value is as it was.
    virtual void assign(const iValue& source, nKvDiag100::tStatus2& status) = 0;
};

// T is one of the types of a tAnyValue. A source that holds another type gives kStatusWrongClass.
template <class T>
class tValue : public iValue {
  public:
    tValue() = default;
    explicit tValue(T value) : value(std::move(value)) {}
    void assign(const iValue& source, nKvDiag100::tStatus2& status) override;

    T value{};
};

// For callers that don't know the type of what they ask for.
class tAnyValue : public iValue {
  public:
    void assign(const iValue& source, nKvDiag100::tStatus2& status) override;
    bool isEmpty() const { return content_.index() == 0; }
    template <class T>
    const T* get() const {  // null for another type
        return std::get_if<T>(&content_);
    }

  private:
    std::variant<std::monostate, u32, i32, f64, std::vector<i32>, std::vector<f64>,
                 std::vector<nKvTaskS100::tCaseInsensitiveWString>>
        content_;
};

extern template class tValue<u32>;
extern template class tValue<i32>;
extern template class tValue<f64>;
extern template class tValue<std::vector<i32>>;
extern template class tValue<std::vector<f64>>;
extern template class tValue<std::vector<nKvTaskS100::tCaseInsensitiveWString>>;

}  // namespace nKvValue100

namespace nKvDevCaps100 {

// An empty channel name asks about the device. What the device does not support gives
// kStatusAttributeNotSupported and leaves the value as it was.
class iDeviceAttributes : public virtual nKvBroker100::tObject {
  public:
    virtual void getDeviceAttribute(const nKvTaskA100::tAttributeID& id,
                                    const nKvTaskS100::tCaseInsensitiveWString& channel,
                                    nKvValue100::iValue& value, nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvDevCaps100
