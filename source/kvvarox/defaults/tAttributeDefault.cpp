#include "kvvarox/defaults/tAttributeDefault.h"

namespace nSylX100 {

iAttribute* tAttributeDefault::apply(iAttributeProvider& provider, tStatus2& status) const {
    const auto plain = [&]<class T>(iAttribute* (*initialize)(iAttributeProvider&, i32, T, tStatus2&)) {
        return initialize(provider, id_, std::get<T>(value_), status);
    };
    const auto ranged = [&]<class T, class Range>(
                            iAttribute* (*initialize)(iAttributeProvider&, i32, T, const Range&, tStatus2&)) {
        return initialize(provider, id_, std::get<T>(value_), std::get<Range>(allowed_), status);
    };
    switch (kind_) {
        case tKind::kU64: return plain(initU64Attribute);
        case tKind::kI32: return plain(initI32Attribute);
        case tKind::kU32Continuous: return ranged(initU32AttributeWithContinuousRange);
        case tKind::kF64Continuous: return ranged(initF64AttributeWithContinuousRange);
        case tKind::kI32Discrete: return ranged(initI32AttributeWithDiscreteRange);
        case tKind::kU32Discrete: return ranged(initU32AttributeWithDiscreteRange);
        case tKind::kF64Discrete: return ranged(initF64AttributeWithDiscreteRange);
        case tKind::kString: return plain(initStringAttribute);
        case tKind::kStringDiscrete: return ranged(initStringAttributeWithDiscreteRange);
        case tKind::kChannelName: return plain(initChannelNameAttribute);
        case tKind::kStringList: return plain(initStringListAttribute);
    }
    return nullptr;
}

const tAttributeDefault& tDefaultsSetter::resolve(const tAttributeDefault& row) const {
    const tAttributeDefault* holding = &row;
    for (const tDefaultRows rows : differences)
        for (const tAttributeDefault& other : rows)
            if (other.getID() == row.getID())
                holding = &other;
    return *holding;
}

void tDefaultsSetter::operator()(iAttributeProvider& provider, tStatus2& status) const {
    for (const tDefaultRows rows : lists)
        for (const tAttributeDefault& row : rows)
            resolve(row).apply(provider, status);
}

}  // namespace nSylX100
