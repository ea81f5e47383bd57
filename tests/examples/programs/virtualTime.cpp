// Linked to a program, this makes all its time virtual.
#include "kvhostp/tPlatformClock.h"

static const nKvHostSim::tVirtualTime virtualTime;
