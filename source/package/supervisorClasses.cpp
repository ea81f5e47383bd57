#include "kvvaror/routables/iTarselRoutableRegistrar.h"
#include "kvvaror/supervisors/signalSupervisors.h"
#include "kvvaror/supervisors/tBaseAIDMATapSupervisor.h"
#include "kvvaror/supervisors/tBaseAIImmediateTapSupervisor.h"
#include "kvvaror/supervisors/tBaseAIInterruptTapSupervisor.h"
#include "kvvaror/supervisors/tBaseAIWFNSCSupervisor.h"
#include "package/classRows.h"

tClassRows registerSupervisorClasses() {
    return tClassRows(new nKvBroker100::tClassImplementation[]{
        KV_CLASS(nSylR100::tAIImmediateDMATapSupervisor),
        KV_CLASS(nSylR100::tBaseAIADCSupervisor),
        KV_CLASS(nSylR100::tBaseAIDeviceFIFOSupervisor),
        KV_CLASS(nSylR100::tBaseAIDMATapSupervisor),
        KV_CLASS(nSylR100::tBaseAIInterruptTapSupervisor),
        KV_CLASS(nSylR100::tBaseAIScanningFrontEndSupervisor),
        KV_CLASS(nSylR100::tBaseAISubsystemSupervisor),
        KV_CLASS(nSylR100::tBaseAITimingControllerSupervisor),
        KV_CLASS(nSylR100::tBaseAIWFNSCSupervisor),
        KV_CLASS(nSylR100::tTarselFREQOUTPrimitiveSupervisor),
        KV_ABSTRACT_CLASS(nSylR100::iTarselRoutableRegistrar),
        KV_CLASS(nSylR100::tTarselSylvarAIImmediateTapSupervisor),
    });
}
