/*
 * Copies a value from one holder to another when the types match exactly, whether the source is a
 * tValue or a tAnyValue. Nothing is converted: an i32 does not go into a tValue<u32>.
 */
#include "kvtaskp/values.h"

#include "kvdiagp/statusHelpers.h"

namespace nKvValue100 {

using nKvDiag100::tStatus2;

namespace {

using tNameList = std::vector<nKvTaskS100::tCaseInsensitiveWString>;

template <class T>
const T* findContent(const iValue& source) {
    if (const auto* typed = dynamic_cast<const tValue<T>*>(&source))
        return &typed->value;
    const auto* any = dynamic_cast<const tAnyValue*>(&source);
    return any != nullptr ? any->get<T>() : nullptr;
}

// The copy comes first, so that a lack of memory leaves the target alone.
template <class... Types, class Target>
void assignOneOf(Target& target, const iValue& source, tStatus2& status) {
    // Answers whether the type matched, not whether the copy succeeded, so a lack of memory is not
    // reported as kStatusWrongClass as well. The fold below stops at the first match.
    const auto take = [&](const auto* content) {
        if (content != nullptr)
            tryAllocate(&status.code, [&] { target = std::decay_t<decltype(*content)>(*content); });
        return content != nullptr;
    };
    if (!(take(findContent<Types>(source)) || ...))
        raise(status, kStatusWrongClass);
}

}  // namespace

template <class T>
void tValue<T>::assign(const iValue& source, tStatus2& status) {
    assignOneOf<T>(value, source, status);
}

void tAnyValue::assign(const iValue& source, tStatus2& status) {
    // The empty state is not among these types, so an empty tAnyValue as source gives
    // kStatusWrongClass and does not clear the target.
    assignOneOf<u32, i32, f64, std::vector<i32>, std::vector<f64>, tNameList>(content_, source, status);
}

template class tValue<u32>;
template class tValue<i32>;
template class tValue<f64>;
template class tValue<std::vector<i32>>;
template class tValue<std::vector<f64>>;
template class tValue<tNameList>;

}  // namespace nKvValue100
