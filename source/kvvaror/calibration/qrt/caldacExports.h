#pragma once

#include "kvhostp/hostTypes.h"

// For manufacturing and service tools: the trimming DACs of an older board ("Dev1"), by hand. Each call
// answers a status code.
extern "C" {
// Section 0 the inputs, 1 the outputs; role 0 to 3: coarse and fine gain, coarse and fine offset. A trim that
// the board does not have gives kStatusNoSuchItem.
i32 writeCaldac(const char* deviceName, u32 section, u32 channel, u32 role, u32 value);
// After disableCaldacLoading input tasks leave the trims alone, until enableCaldacLoading or a new start of
// the board. Output tasks go on loading theirs. enableCaldacLoading also takes back what writeCaldac has set:
// an input has its stored trims again at its task's next start, an output when its task is reserved anew.
i32 disableCaldacLoading(const char* deviceName);
i32 enableCaldacLoading(const char* deviceName);
// Starts the board again, so that what its EEPROM holds now counts. kStatusHeldByOther while it is in use,
// kStatusNotSupported for a newer board. A start that fails gives its error, as does every use of the board
// until one succeeds.
i32 refreshDevice(const char* deviceName);
}
