#include "kvvarox/channels/tPhysicalChannelSupplier.h"
#include "kvvarox/channels/tScalingChannelExpert.h"
#include "package/classRows.h"

tClassRows registerExpertClasses() {
    return tClassRows(new nKvBroker100::tClassImplementation[]{
        KV_ABSTRACT_CLASS(nSylX100::tChannelExpertScaler),
        KV_CLASS(nSylX100::tVaroPhysicalChannelSupplier),
        KV_CLASS(nSylX100::tPhysicalChannelSupplier),
        KV_ABSTRACT_CLASS(nSylX100::tScalingChannelExpert),
    });
}
