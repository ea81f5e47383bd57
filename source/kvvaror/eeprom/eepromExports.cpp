#include "kvvaror/eeprom/eepromExports.h"

#include "kvvaror/access/exportFrame.h"
#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"

namespace {

using nKvDiag100::tStatus2;
using nSylR100::tVaroEEPROMRuntimeManager;

i32 runEEPROMExport(const char* deviceName, bool hasBuffer,
                    nSylR100::tJob<tVaroEEPROMRuntimeManager&, tStatus2&> job) {
    if (!hasBuffer)
        return kStatusObjectMissing;
    return nSylR100::runExport(deviceName, [&](auto& proxy, const auto& descriptor, tStatus2& status) {
        nSylR100::withEEPROM(proxy, descriptor, status, [&](tVaroEEPROMRuntimeManager& eeprom) {
            job(eeprom, status);
            eeprom.close(status);
        });
    });
}

}  // namespace

i32 readEEPROM(const char* deviceName, u32 address, u8* value) {
    return readEEPROM_MultiByte(deviceName, address, value, 1);
}

i32 readEEPROM_MultiByte(const char* deviceName, u32 address, u8* bytes, u32 count) {
    return runEEPROMExport(deviceName, bytes != nullptr || count == 0, [&](auto& eeprom, tStatus2& status) {
        eeprom.openForRead(status);
        eeprom.readBytes(bytes, address, count, status);
    });
}

i32 writeEEPROM(const char* deviceName, u32 address, u8 value) {
    constexpr bool kHasBuffer = true;
    return runEEPROMExport(deviceName, kHasBuffer, [&](auto& eeprom, tStatus2& status) {
        eeprom.openForWrite(status);
        eeprom.writeBytesDirect(address, value, status);
    });
}

i32 writeEEPROM_MultiByte(const char* deviceName, u32 address, const u8* bytes, u32 count) {
    return runEEPROMExport(deviceName, bytes != nullptr || count == 0, [&](auto& eeprom, tStatus2& status) {
        eeprom.openForWrite(status);
        for (u32 index = 0; index < count && status.code >= 0; ++index)
            eeprom.writeByteCached(static_cast<u16>(address + index), bytes[index], status);
        eeprom.commit(status);
    });
}

i32 setEEPROM(const char* deviceName, u32 address, const u8* value) {
    return runEEPROMExport(deviceName, value != nullptr, [&](auto& eeprom, tStatus2& status) {
        eeprom.openForWrite(status);
        eeprom.writeByteCached(address, *value, status);
        eeprom.commit(status);
    });
}
