/*
 * Selects the DMA channel of the analog input by a forced and then synchronized register write,
 * and polls for a limited time until no conversion is active.
 */
#include "kvvarop/ai/tarsel/tTarselAIDataPath.h"

#include "kvvarop/lookupSelectCode.h"
#include "kvvarop/pollUntil.h"

using nKvDiag100::tStatus2;

namespace nSylP100 {

namespace nTarsel = nSylRLP100::nTarsel;

void tTarselAIDataPath::selectDMAChannel(u32 channel, tStatus2& status) {
    map_.writeField(nTarsel::kAIDMASelect, lookupSelectCode(channel), &status, nKvChip100::kForced);
    map_.synchronize(&status);
}

void tTarselAIDataPath::awaitConversion(u32 microseconds) {
    // A timeout or a read error ends in this local status, so the caller learns of neither.
    tStatus2 dropped;
    pollUntil([&] { return map_.readField(nTarsel::kConversionActive, &dropped) == 0; }, microseconds,
              kMicroseconds, dropped);
}

}  // namespace nSylP100
