#include "kvvaror/ai/tBaseAIImmediateTapSupervisor.h"
#include "kvvaror/driver/tDriver.h"
#include "kvvaror/driver/tTarselSylvarDriver.h"
#include "kvvaror/eeprom/tBaseEEPROMSupervisor.h"
#include "kvvaror/pools/tVaro_GUIDIdentifier.h"
#include "kvvaror/routables/tRoutableRegistrar.h"
#include "kvvaror/routables/tTarselRoutableRegistrar.h"
#include "kvvaror/supervisors/signalSupervisors.h"
#include "package/classRows.h"

// The primitives' namespace in class names that stored tasks hold.
namespace nKvVaroP = nSylP100;

tClassRows registerDriverClasses() {
    return tClassRows(new nKvBroker100::tClassImplementation[16]{
        KV_CLASS(nSylR100::tTarselSylvarDriver),
        KV_CLASS(nSylR100::tTarselSylvarPCI37PinRoutableRegistrar),
        KV_CLASS(nSylR100::tTarselSylvarPXI37PinRoutableRegistrar),
        KV_CLASS(nSylR100::tPCIeTarselSylvarRoutableRegistrar),
        KV_CLASS(nSylR100::tPXIeTarselSylvarRoutableRegistrar),
        KV_CLASS(nSylR100::tTarselLineFilterSupervisor),
        KV_CLASS(nSylR100::tQRTEEPROMSupervisor),
        KV_CLASS(nSylR100::tAIImmediateTapSupervisor),
        KV_ABSTRACT_CLASS(nSylR100::iRoutableRegistrar),
        KV_CLASS(nSylR100::tDriver),
        KV_CLASS(nSylR100::tBaseAIImmediateTapSupervisor<nKvVaroP::tBaseAIImmediateDMATap>),
        KV_CLASS(nSylR100::tBaseAIImmediateTapSupervisor<nKvVaroP::tBaseAIImmediateTap>),
        KV_CLASS(nSylR100::tPCIRoutableRegistrar),
        KV_CLASS(nSylR100::tPXIRoutableRegistrar),
        KV_CLASS(nSylR100::tBaseAnalogTriggerSupervisor),
        KV_CLASS(nSylR100::tVaro_GUIDIdentifier),
    });
}
