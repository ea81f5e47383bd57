/*
 * Registers the description class and its nine report value classes, so that objects of these
 * classes can be created while a stream is read.
 */
#include "kvdiagp/registerClasses.h"

#include "kvdiagp/description.h"
#include "kvhostp/tPermanent.h"

namespace nKvDiag100 {

void registerClasses() {
    // A local static is built once, on the first call, so repeated calls add nothing. The array
    // length must follow the rows: 1 description, 6 lists and 3 single values make 10.
    static const tPermanent<std::array<nKvBroker100::tClassImplementation, 10>> rows{{{
        KV_CLASS(nKvDiag100::tStatus2Description),
        KV_CLASS(nKvDiag100::tIntrinsicTypeReportable<i32>),
        KV_CLASS(nKvDiag100::tIntrinsicTypeReportable<u32>),
        KV_CLASS(nKvDiag100::tIntrinsicTypeReportable<u64>),
        KV_CLASS(nKvDiag100::tIntrinsicTypeReportable<f64>),
        KV_CLASS(nKvDiag100::tIntrinsicTypeReportable<std::string>),
        KV_CLASS(nKvDiag100::tIntrinsicTypeReportable<std::u16string>),
        KV_CLASS(nKvDiag100::tGUIDReportable),
        KV_CLASS(nKvDiag100::tPropertyIDReportable),
        KV_CLASS(nKvDiag100::tEnumPropertyReportable),
    }}};
}

}  // namespace nKvDiag100
