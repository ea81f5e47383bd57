/*
 * Brings up the module's class tables and shared objects through member initializers alone, so
 * making one tModuleObjects runs eight register functions, and the order of the declarations is
 * the order of the calls. If a member throws while it is made, those before it are unmade again in
 * reverse.
 */
#pragma once

#include "kvrtkit/driverParameters.h"
#include "kvvaror/configurationStore.h"
#include "kvvaror/hardwareConfiguration.h"
#include "kvvaror/topographies/tTopography.h"
#include "kvvaror/version.h"
#include "kvvarorlp/tModuleWide.h"
#include "package/classRows.h"

// Everything that stands from the load of the module to its unload, made in this order and unmade in reverse.
struct tModuleObjects {
    template <class T>
    using tModuleWide = nSylRLP100::tModuleWide<T>;

    tClassRows supervisorClasses = registerSupervisorClasses();
    tClassRows driverClasses = registerDriverClasses();
    tClassRows accessoryRangeClasses = registerAccessoryRangeClasses();
    tClassRows serviceClasses = registerServiceClasses();
    tModuleWide<nSylR100::tNetworkVersion> networkVersion;  // what the driver clients hand out
    tClassRows expertClasses = registerExpertClasses();
    tModuleWide<nSylR100::tSharedTopographies> topographies;
    tClassRows topographyClasses = registerTopographyClasses();
    tClassRows settingsClasses = registerSettingsClasses();
    tClassRows triggerSettingsClasses = registerTriggerSettingsClasses();
    nKvRtkit100::tFileDriverParametersDataProvider parameterFiles{"/kvvexa.ini", "/kv-rt.ini"};
    // Takes parameterFiles as its argument, so it has to stay below that member; above it, it
    // would be given an object that is not yet made.
    tModuleWide<nKvRtkit100::tGlobalDriverParametersImpl> driverParameters{parameterFiles};
    tModuleWide<nSylR100::tConfigurationStoreLibraries> configurationStore;
    tModuleWide<nSylR100::tHardwareConfiguration> hardwareConfiguration;
};
