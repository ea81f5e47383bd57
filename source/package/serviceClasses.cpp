#include "kvvaror/clients/tDriverClient.h"
#include "kvvaror/clients/tTarselSylvarDriverClient.h"
#include "kvvaror/driver/tDriverInitializer.h"
#include "kvvaror/driver/tTarselSylvarDriverInitializer.h"
#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"
#include "kvvaror/version.h"
#include "package/classRows.h"

tClassRows registerServiceClasses() {
    return tClassRows(new nKvBroker100::tClassImplementation[]{
        KV_CLASS(nSylR100::tVaroEEPROMRuntimeManager),
        KV_CLASS(nSylR100::tTarselSylvarDriverClient),
        KV_CLASS(nSylR100::tTarselSylvarDriverInitializer),
        KV_CLASS(nSylR100::tDriverClient),
        KV_CLASS(nSylR100::tDriverInitializer),
        KV_CLASS(nSylR100::tNetworkVersion),
    });
}
