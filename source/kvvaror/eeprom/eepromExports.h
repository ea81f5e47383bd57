#pragma once

#include "kvhostp/hostTypes.h"

// For manufacturing and service tools: the EEPROM of a device ("Dev1"), byte by byte as it is stored. Each
// call reserves it, does its job, lets go, and answers a status code. What a write stores counts from the
// device's next start.
extern "C" {
i32 readEEPROM(const char* deviceName, u32 address, u8* value);
i32 readEEPROM_MultiByte(const char* deviceName, u32 address, u8* bytes, u32 count);
i32 writeEEPROM(const char* deviceName, u32 address, u8 value);
// Addresses count modulo 2^16. When one of them is refused, no byte is written.
i32 writeEEPROM_MultiByte(const char* deviceName, u32 address, const u8* bytes, u32 count);
i32 setEEPROM(const char* deviceName, u32 address, const u8* value);
}
