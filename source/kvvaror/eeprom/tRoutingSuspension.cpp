#include "kvvaror/eeprom/tRoutingSuspension.h"

#include "kvvaror/access/driverQueries.h"

namespace nSylR100 {

// A reset that came after the client had taken the EEPROM, but before it suspended routing, has not ended the
// suspension. Somebody else may have the EEPROM by now and rely on routing being suspended, so it resumes
// only when nobody has the EEPROM.
void tRoutingSuspension::begin(tStatus2& status) {
    if (count_ == 0) {
        cookie_.emplace(u32{sizeof(u32)}, status);
        cookie_->writeU32(askDriver(proxy_, kDriverReserveRouting, status), &status.code);
        if (status.code >= 0 && !eeprom_.holdsEEPROM()) {
            nKvDiag100::runDropped([this](tStatus2& own) {
                withEEPROMWhenFree(proxy_, descriptor_, own, [&](auto&) { resume(own); });
            });
            raise(status, kStatusCancelled);
        }
    }
    count_ += status.code >= 0;
}

void tRoutingSuspension::end(tStatus2& status) {
    if (--count_ == 0 && eeprom_.holdsEEPROM())
        resume(status);
}

void tRoutingSuspension::resume(tStatus2& status) {
    proxy_.control(kDriverReleaseRouting, &*cookie_, nullptr, status);
}

}  // namespace nSylR100
