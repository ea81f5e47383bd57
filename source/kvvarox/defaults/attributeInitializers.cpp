/*
 * Gives attributes their defaults and allowed values, one call for each attribute. The public
 * functions only choose the attribute type and pass on to one template, which finds the attribute,
 * checks its type, sets the default and then attaches the range, stopping at the first error.
 * Since errors are kept in the status, a long run of calls can be written without checks between
 * them.
 */
#include "kvvarox/defaults/attributeInitializers.h"

namespace nSylX100 {

namespace {

// Null is no sign of failure: an id that is not held gives null with a good status, while a wrong
// type or a failed default still answers the attribute that was found. Callers have to tell these
// apart by the status.
template <class Attribute, class Default, class... Range>
iAttribute* initializeAttribute(iAttributeProvider& provider, i32 id, Default value, tStatus2& status,
                                const Range&... range) {
    iAttribute* found = status.code < 0 ? nullptr : provider.getAttributePtr(id, status);
    if (found == nullptr)
        return nullptr;
    auto* attribute = castTo<Attribute>(found);
    if (attribute == nullptr)
        raise(status, kStatusWrongClass);
    // The braces let one line serve all types: a number or text becomes the value itself, a vector
    // gets it as its single element, and a conversion that could lose digits, such as f64 to u32,
    // does not compile.
    tryAllocate(&status.code, [&] { attribute->setDefault(typename Attribute::tValueType{value}, status); });
    // The pack holds no range or one. Its address is passed on, and as the range comes by
    // reference all the way, that is the address of the caller's own object.
    if (status.code >= 0)
        (attribute->attachRange(&range, status), ...);
    return found;
}

}  // namespace

iAttribute* initU64Attribute(iAttributeProvider& provider, i32 id, u64 value, tStatus2& status) {
    return initializeAttribute<tAttribute<u64>>(provider, id, value, status);
}

iAttribute* initI32Attribute(iAttributeProvider& provider, i32 id, i32 value, tStatus2& status) {
    // Tries unsigned first and falls back to signed. An id that is not held ends in the fallback,
    // which answers null.
    if (status.code >= 0 && castTo<tAttribute<u32>>(provider.getAttributePtr(id, status)))
        return initializeAttribute<tAttribute<u32>>(provider, id, static_cast<u32>(value), status);
    return initializeAttribute<tAttribute<i32>>(provider, id, value, status);
}

iAttribute* initF64Attribute(iAttributeProvider& provider, i32 id, f64 value, tStatus2& status) {
    return initializeAttribute<tAttribute<f64>>(provider, id, value, status);
}

iAttribute* initU32AttributeWithContinuousRange(iAttributeProvider& provider, i32 id, u32 value,
                                                const tContinuousRangeFlyweight<u32>& range,
                                                tStatus2& status) {
    return initializeAttribute<tAttribute<u32>>(provider, id, value, status, range);
}

iAttribute* initF64AttributeWithContinuousRange(iAttributeProvider& provider, i32 id, f64 value,
                                                const tContinuousRangeFlyweight<f64>& range,
                                                tStatus2& status) {
    return initializeAttribute<tAttribute<f64>>(provider, id, value, status, range);
}

// Unlike initI32Attribute this one makes no attempt at unsigned: a u32 attribute gives
// kStatusWrongClass.
iAttribute* initI32AttributeWithDiscreteRange(iAttributeProvider& provider, i32 id, i32 value,
                                              const tDiscreteRangeFlyweight<i32>& range, tStatus2& status) {
    return initializeAttribute<tAttribute<i32>>(provider, id, value, status, range);
}

iAttribute* initU32AttributeWithDiscreteRange(iAttributeProvider& provider, i32 id, u32 value,
                                              const tDiscreteRangeFlyweight<u32>& range, tStatus2& status) {
    return initializeAttribute<tAttribute<u32>>(provider, id, value, status, range);
}

iAttribute* initF64AttributeWithDiscreteRange(iAttributeProvider& provider, i32 id, f64 value,
                                              const tDiscreteRangeFlyweight<f64>& range, tStatus2& status) {
    return initializeAttribute<tAttribute<f64>>(provider, id, value, status, range);
}

iAttribute* initStringAttribute(iAttributeProvider& provider, i32 id, const char16_t* value,
                                tStatus2& status) {
    return initializeAttribute<tAttribute<tName>>(provider, id, value, status);
}

// The allowed texts stay plain character pointers although the attribute holds a tName, so they
// can be constants built at compile time.
iAttribute* initStringAttributeWithDiscreteRange(iAttributeProvider& provider, i32 id, const char16_t* value,
                                                 const tDiscreteRangeFlyweight<const char16_t*>& range,
                                                 tStatus2& status) {
    return initializeAttribute<tAttribute<tName>>(provider, id, value, status, range);
}

// Asks for the channel name type, so an ordinary string attribute under this id is refused.
iAttribute* initChannelNameAttribute(iAttributeProvider& provider, i32 id, const char16_t* value,
                                     tStatus2& status) {
    return initializeAttribute<nKvExpert200::tChannelNameAttribute>(provider, id, value, status);
}

// The text is not split: u"a,b" would become one element, not two.
iAttribute* initStringListAttribute(iAttributeProvider& provider, i32 id, const char16_t* value,
                                    tStatus2& status) {
    return initializeAttribute<tAttribute<std::vector<tName>>>(provider, id, value, status);
}

}  // namespace nSylX100
