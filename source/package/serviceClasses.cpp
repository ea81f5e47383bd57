/*
 * Builds the table of class rows for the calibration, capability, EEPROM, driver and remote child
 * classes and returns it as a tClassRows. tModuleObjects calls the function while it is being made
 * and keeps the result as a member, so the table stays with that object. Each row comes from one
 * of two macros, KV_CLASS or KV_ABSTRACT_CLASS, applied to the full class name, so the headers
 * here have to declare each class that a row names.
 */
#include "kvvaror/calibration/managers/remoting.h"
#include "kvvaror/calibration/managers/tSimulatedCalibrationManager.h"
#include "kvvaror/calibration/qrt/pwmCalibrators.h"
#include "kvvaror/calibration/qrt/referenceSelectCalibrators.h"
#include "kvvaror/calibration/qrt/tSylvarCalibrationManager.h"
#include "kvvaror/calibration/runtimes/thermometers.h"
#include "kvvaror/calibration/tarsel/tTarselCalibrationManager.h"
#include "kvvaror/capabilities/tAttributeReflector.h"
#include "kvvaror/capabilities/tPwrupXDeviceCapabilities.h"
#include "kvvaror/children/tRemoteChildDeviceDisabler.h"
#include "kvvaror/clients/tDriverClient.h"
#include "kvvaror/clients/tTarselSylvarDriverClient.h"
#include "kvvaror/driver/tDriverInitializer.h"
#include "kvvaror/driver/tTarselSylvarDriverInitializer.h"
#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"
#include "kvvaror/version.h"
#include "package/classRows.h"

tClassRows registerServiceClasses() {
    // The bound is written by hand and has to follow the rows. A 31st row against a bound of 30
    // does not compile, but with only 29 rows the last element would be left without a class. The
    // pointer that goes to tClassRows carries no length.
    return tClassRows(new nKvBroker100::tClassImplementation[30]{
        // A name's prefix does not tell which macro its row needs: tSylvarBoardCalibrator takes
        // KV_ABSTRACT_CLASS just as iTarselBoardCalibrator does.
        KV_CLASS(nSylR100::tVaroEEPROMRuntimeManager),
        KV_CLASS(nSylR100::tSimulatedCalibrationManager),
        KV_CLASS(nSylR100::tAD7814CalibrationTemperature),
        KV_CLASS(nSylR100::tDS1620CalibrationTemperature),
        KV_CLASS(nSylR100::tLM50CalibrationTemperature),
        KV_ABSTRACT_CLASS(nSylR100::tBaseVaroCalibrationManager),
        KV_ABSTRACT_CLASS(nSylR100::iTarselBoardCalibrator),
        KV_CLASS(nSylR100::tTarselBoardCalibrator),
        KV_CLASS(nSylR100::tTarselCalibrationManager),
        KV_CLASS(nSylR100::tIsolatedTarselSylvarBoardCalibrator),
        KV_CLASS(nSylR100::tTarselSylvarBoardCalibrator),
        KV_CLASS(nSylR100::tTarselSylvarDriverClient),
        KV_CLASS(nSylR100::tTarselSylvarDriverInitializer),
        KV_CLASS(nSylR100::tR745BoardCalibrator),
        KV_CLASS(nSylR100::tR750BoardCalibrator),
        KV_CLASS(nSylR100::tR753_R763BoardCalibrator),
        KV_CLASS(nSylR100::tR773Calibrator),
        KV_CLASS(nSylR100::tR7xxNoPellumBoardCalibrator),
        KV_ABSTRACT_CLASS(nSylR100::tSylvarBoardCalibrator),
        KV_CLASS(nSylR100::tDriverClient),
        KV_CLASS(nSylR100::tDriverInitializer),
        KV_CLASS(nSylR100::tSylvarCalibrationManager),
        KV_CLASS(nSylR100::tAttributeReflector),
        KV_CLASS(nSylR100::tNetworkVersion),
        KV_CLASS(nSylR100::tPwrupXDeviceCapabilities),
        KV_CLASS(nSylR100::tRemoteChildDeviceDisablerSettings),
        KV_CLASS(nSylR100::tRemoteChildDeviceDisablerSupervisor),
        KV_CLASS(nSylR100::tRemotingCalibrationManager),
        KV_CLASS(nSylR100::tRemotingCalibrationManagerSettings),
        KV_CLASS(nSylR100::tRemotingCalibrationManagerSupervisor),
    });
}
