#pragma once

#include "package/classRows.h"

// Everything that stands from the load of the module to its unload, made in this order and unmade in reverse.
struct tModuleObjects {
    tClassRows driverClasses = registerDriverClasses();
    tClassRows settingsClasses = registerSettingsClasses();
    tClassRows triggerSettingsClasses = registerTriggerSettingsClasses();
};
