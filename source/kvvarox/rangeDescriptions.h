/*
 * Builds the reports that tell which value an attribute refused and what it would have accepted.
 */
#pragma once

#include "kvtaskp/tReport.h"

// Why a value was refused. More items may follow:
//     raise(status, kStatusValueOutOfRange, tContinuousRangeErrorDescription(volts, id, low,
//     high).channel(name));
namespace nSylR100::nKvUmbrel_1_0 {

template <class T>
class tContinuousRangeErrorDescription : public nKvExpert200::tReport {
  public:
    // T is deduced from the requested value alone and the limits convert to it, so an f64 of 12.5
    // may come with limits 0 and 10.
    tContinuousRangeErrorDescription(const T& requested, i32 attributeID, const std::type_identity_t<T>& low,
                                     const std::type_identity_t<T>& high) {
        outsideRange(attributeID, requested, low, high);
    }
};

template <class T>
class tDiscreteRangeErrorDescription : public nKvExpert200::tReport {
  public:
    // The list takes no part in deduction either, so an array or vector of T converts to the span.
    tDiscreteRangeErrorDescription(const T& requested, i32 attributeID,
                                   std::span<const std::type_identity_t<T>> allowed) {
        notInList(attributeID, requested, allowed);
    }
};

}  // namespace nSylR100::nKvUmbrel_1_0

namespace nSylX100 {
using nSylR100::nKvUmbrel_1_0::tContinuousRangeErrorDescription;
using nSylR100::nKvUmbrel_1_0::tDiscreteRangeErrorDescription;
}  // namespace nSylX100
