#pragma once

#include <memory>

#include "kvbrokerp/broker.h"

// Classes that are registered while the rows live. Each group is one table in a file of its own; the order of
// groups and rows is that of tests/package/classNames.h.
using tClassRows = std::unique_ptr<nKvBroker100::tClassImplementation[]>;

tClassRows registerSupervisorClasses();
tClassRows registerDriverClasses();
tClassRows registerAccessoryRangeClasses();
tClassRows registerServiceClasses();
tClassRows registerExpertClasses();
tClassRows registerTopographyClasses();
tClassRows registerSettingsClasses();
tClassRows registerTriggerSettingsClasses();
