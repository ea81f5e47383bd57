#pragma once

#include "kvdiagp/status.h"
#include "tOptions.h"
#include "tReceiver.h"

using nKvDiag100::tStatus2;

// Acquires from the device with this name ("Dev1") for as long as the receiver wants scans.
void acquire(const std::string& device, const tOptions& options, tReceiver& receiver, tStatus2& status);
