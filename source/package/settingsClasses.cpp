/*
 * Builds two tables of class rows for settings classes, a large one for input, output,
 * calibration, digital and EEPROM settings and a separate one for the analog trigger.
 * tModuleObjects calls both functions, the large table first, and holds each result in a member of
 * its own. The two share no state.
 */
#include "kvvaror/settings/aiSettings.h"
#include "kvvaror/settings/aoSettings.h"
#include "kvvaror/settings/calibrationSettings.h"
#include "kvvaror/settings/cdioSettings.h"
#include "kvvaror/settings/tTarselLineFilterIdentifier.h"
#include "kvvaror/settings/tarselSettings.h"
#include "package/classRows.h"

tClassRows registerSettingsClasses() {
    // The bound of 31 has to be kept equal to the number of rows: one row too many stops the
    // build, one too few leaves an element that names no class.
    return tClassRows(new nKvBroker100::tClassImplementation[31]{
        KV_CLASS(nSylR100::tAIADCSettings),
        KV_CLASS(nSylR100::tAIDeviceFIFOSettings),
        KV_CLASS(nSylR100::tAIDMATapSettings),
        KV_CLASS(nSylR100::tAIImmediateTapSettings),
        KV_CLASS(nSylR100::tAIInterruptTapSettings),
        KV_CLASS(nSylR100::tAIScanningFrontEndSettings),
        KV_CLASS(nSylR100::tAISubsystemSettings),
        KV_CLASS(nSylR100::tAITimingControllerSettings),
        KV_CLASS(nSylR100::tAIWFNSCSettings),
        KV_CLASS(nSylR100::tAO_DACSettings),
        KV_CLASS(nSylR100::tAO_DMAWriterSettings),
        KV_CLASS(nSylR100::tAOImmedWriterSettings),
        KV_CLASS(nSylR100::tAOInterruptWriterSettings),
        KV_CLASS(nSylR100::tAORefactorTimingSettings),
        KV_CLASS(nSylR100::tAOWaitForNextSampleClockSettings),
        KV_CLASS(nSylR100::tCalPWMSettings),
        KV_CLASS(nSylR100::tTemperatureSensorSettings),
        KV_CLASS(nSylR100::tCDIDMATapSettings),
        KV_CLASS(nSylR100::tCDIFIFOSettings),
        KV_CLASS(nSylR100::tCDIImmediateTapSettings),
        KV_CLASS(nSylR100::tCDIInterruptTapSettings),
        KV_CLASS(nSylR100::tCDODMATapSettings),
        KV_CLASS(nSylR100::tCDOFIFOSettings),
        KV_CLASS(nSylR100::tCDOImmediateTapSettings),
        KV_CLASS(nSylR100::tCDOInterruptTapSettings),
        KV_CLASS(nSylR100::tEEPROMSettings),
        KV_CLASS(nSylR100::tRefVoltageControllerSettings),
        KV_CLASS(nSylR100::tTarselFREQOUTPrimitiveSettings),
        KV_CLASS(nSylR100::tChangeDetectionSettings),
        KV_CLASS(nSylR100::tTarselLineFilterIdentifier),
        KV_CLASS(nSylR100::tTarselLineFilterSettings),
    });
}

tClassRows registerTriggerSettingsClasses() {
    // Even a single row is made with new[], so tClassRows gets the same kind of pointer here as
    // from the other register functions. A plain new would need another way of freeing.
    return tClassRows(new nKvBroker100::tClassImplementation[1]{
        KV_CLASS(nSylR100::tAnalogTriggerSettings),
    });
}
