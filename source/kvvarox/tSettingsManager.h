#pragma once

#include "kvtaskp/controlLists.h"
#include "kvtaskp/tSettingsManager.h"
#include "kvvarox/expertBasics.h"

// The module's experts file their blocks and list their controls as those of the libraries do.
namespace nSylX100 {

using nKvExpert200::addControlSteps;
using nKvExpert200::getBoardEnvironment;
using nKvExpert200::getUserModeEnvironment;
using nKvExpert200::stepsOf;
using nKvExpert200::tControlStep;
using nKvExpert200::tSettingsManager;
using nKvExpert200::tSettingsManagerBase;

}  // namespace nSylX100
