/*
 * Builds the table of class rows for the supervisors of analog input, analog output, digital
 * lines, change detection, EEPROM and calibration, together with the writers, factories and
 * interfaces that go with them. tModuleObjects calls the function for its first member, so these
 * rows are made before those of the other tables and given up last. Interfaces stand in the table
 * beside concrete classes, and the macro of a row tells the two apart. The function keeps no state
 * of its own: each call makes a new array.
 */
#include "kvvaror/ai/tBaseAIDMATapSupervisor.h"
#include "kvvaror/ai/tBaseAIImmediateTapSupervisor.h"
#include "kvvaror/ai/tBaseAIInterruptTapSupervisor.h"
#include "kvvaror/ai/tBaseAIWFNSCSupervisor.h"
#include "kvvaror/aoRefactor/writerSupervisors.h"
#include "kvvaror/calibration/qrt/tRefVoltageControllerSupervisor.h"
#include "kvvaror/calibration/runtimes/smallSupervisors.h"
#include "kvvaror/cdio/tCDIOImmedDigSupervisor.h"
#include "kvvaror/dio/pfiSupervisors.h"
#include "kvvaror/dio/tChangeDetectionSup.h"
#include "kvvaror/dio/tPCITarselChangeDetectionPrim.h"
#include "kvvaror/eeprom/tBaseEEPROMSupervisor.h"
#include "kvvaror/routables/iTarselRoutableRegistrar.h"
#include "kvvaror/supervisors/signalSupervisors.h"
#include "package/classRows.h"

tClassRows registerSupervisorClasses() {
    // The number 49 counts concrete and abstract rows together, 40 and 9. It has to change
    // whenever a row comes or goes, since the compiler refuses only a surplus of rows and not a
    // shortage.
    return tClassRows(new nKvBroker100::tClassImplementation[49]{
        // The prefix tBase does not mean abstract here: rows such as tBaseAIADCSupervisor take
        // KV_CLASS. The reverse holds for tChangeDetectionPrim, which takes KV_ABSTRACT_CLASS
        // without the i of an interface, while tPCITarselChangeDetectionPrim takes KV_CLASS. Check
        // the class itself before choosing the macro for a new row.
        KV_CLASS(nSylR100::tAIImmediateDMATapSupervisor),
        KV_CLASS(nSylR100::tBaseAIADCSupervisor),
        KV_CLASS(nSylR100::tBaseAIDeviceFIFOSupervisor),
        KV_CLASS(nSylR100::tBaseAIDMATapSupervisor),
        KV_CLASS(nSylR100::tBaseAIInterruptTapSupervisor),
        KV_CLASS(nSylR100::tBaseAIScanningFrontEndSupervisor),
        KV_CLASS(nSylR100::tBaseAISubsystemSupervisor),
        KV_CLASS(nSylR100::tBaseAITimingControllerSupervisor),
        KV_CLASS(nSylR100::tBaseAIWFNSCSupervisor),
        KV_ABSTRACT_CLASS(nSylR100::iAO_DACSupervisor),
        KV_ABSTRACT_CLASS(nSylR100::iAO_DMAWriterFactory),
        KV_ABSTRACT_CLASS(nSylR100::iAOImmedWriter),
        KV_ABSTRACT_CLASS(nSylR100::iAOImmedWriterFactory),
        KV_ABSTRACT_CLASS(nSylR100::iAOInterruptWriterFactory),
        KV_ABSTRACT_CLASS(nSylR100::iAOTimingSupervisor),
        KV_CLASS(nSylR100::tAO_DACSupervisor),
        KV_CLASS(nSylR100::tAO_DMAWriterFactory),
        KV_CLASS(nSylR100::tAO_DMAWriterSupervisor),
        KV_CLASS(nSylR100::tAOImmedWriter),
        KV_CLASS(nSylR100::tAOImmedWriterFactory),
        KV_CLASS(nSylR100::tAOImmedWriterSupervisor),
        KV_CLASS(nSylR100::tAOInterruptWriterFactory),
        KV_CLASS(nSylR100::tAOInterruptWriterSupervisor),
        KV_CLASS(nSylR100::tAOTimingSupervisor),
        KV_CLASS(nSylR100::tAOWaitForNextSampleClockSupervisor),
        KV_CLASS(nSylR100::tCalPWMSupervisor),
        KV_CLASS(nSylR100::tTemperatureSensorSupervisor),
        KV_ABSTRACT_CLASS(nSylR100::iCDIDMATapSupervisor),
        KV_CLASS(nSylR100::tBaseCDIDMATapSupervisor),
        KV_CLASS(nSylR100::tBaseCDIFIFOSupervisor),
        KV_CLASS(nSylR100::tBaseCDIImmediateTapSupervisor),
        KV_CLASS(nSylR100::tBaseCDIInterruptTapSupervisor),
        KV_CLASS(nSylR100::tBaseCDODMATapSupervisor),
        KV_CLASS(nSylR100::tBaseCDOFIFOSupervisor),
        KV_CLASS(nSylR100::tBaseCDOImmediateTapSupervisor),
        KV_CLASS(nSylR100::tBaseCDOInterruptTapSupervisor),
        KV_CLASS(nSylR100::tCDIOImmedDigSupervisor),
        KV_CLASS(nSylR100::tBaseEEPROMSupervisor),
        KV_CLASS(nSylR100::tRefVoltageControllerSupervisor),
        KV_CLASS(nSylR100::tTarselFREQOUTPrimitiveSupervisor),
        KV_ABSTRACT_CLASS(nSylR100::tChangeDetectionPrim),
        KV_CLASS(nSylR100::tChangeDetectionSup),
        KV_CLASS(nSylR100::tTarsel37PinDigSupervisor),
        KV_CLASS(nSylR100::tTarselFixedDirectionDigSupervisor),
        KV_CLASS(nSylR100::tTarselPFIDigSupervisor),
        KV_CLASS(nSylR100::tPCITarselChangeDetectionPrim),
        KV_CLASS(nSylR100::tTarselEEPROMSupervisor),
        KV_ABSTRACT_CLASS(nSylR100::iTarselRoutableRegistrar),
        KV_CLASS(nSylR100::tTarselSylvarAIImmediateTapSupervisor),
    });
}
