#include "kvvaror/eeprom/tBaseEEPROMSupervisor.h"

#include "kvvaror/eeprom/eepromProtocol.h"

namespace nSylR100 {

void tBaseEEPROMSupervisor::attach(nSylP100::tEEPROM& eeprom, tStatus2&) {
    eeprom.beginReservation();
}

void tBaseEEPROMSupervisor::detach(nSylP100::tEEPROM& eeprom, tStatus2& status) {
    eeprom.endReservation(status);
}

bool tBaseEEPROMSupervisor::controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                                       tStatus2& status) {
    if (const tEEPROMControl* const control = tEEPROMControl::find(code, status))
        control->serve(*getPrimitive(), in, out, status);
    return true;
}

}  // namespace nSylR100
