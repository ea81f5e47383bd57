#include "kvvaror/version.h"
#include "package/classRows.h"

tClassRows registerServiceClasses() {
    return tClassRows(new nKvBroker100::tClassImplementation[]{
        KV_CLASS(nSylR100::tNetworkVersion),
    });
}
