#include "kvvaror/tVaro_GUIDIdentifier.h"
#include "package/classRows.h"

tClassRows registerDriverClasses() {
    return tClassRows(new nKvBroker100::tClassImplementation[]{
        KV_CLASS(nSylR100::tVaro_GUIDIdentifier),
    });
}
