#pragma once

#include <optional>

#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"

namespace nSylR100 {

// Keeps tasks away from a board's routing while a client works on the board. A client that does this holds
// the EEPROM. A reset or removal ends both, and then the next holder may suspend routing again. So each
// client ends its own suspension, and nobody else's.
class tRoutingSuspension {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    // `eeprom` is the client's, and holds the EEPROM. All three must outlive this.
    tRoutingSuspension(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                       const tVaroEEPROMRuntimeManager& eeprom)
        : proxy_(proxy), descriptor_(descriptor), eeprom_(eeprom) {}

    // Suspensions nest. End only what has begun without an error.
    void begin(tStatus2& status);
    void end(tStatus2& status);

  private:
    void resume(tStatus2& status);

    nKvRt120::tDriverProxy& proxy_;
    const nSylRLP100::tBoardDescriptor& descriptor_;
    const tVaroEEPROMRuntimeManager& eeprom_;
    u32 count_ = 0;  // the driver does not count, and the first resume would end them all
    // The word that an older board's driver wants back when routing resumes. Its block is allocated when
    // routing is suspended, because resuming must not fail for want of memory.
    std::optional<nKvRt100::tFixedSizeControlParameterBlock> cookie_;
};

}  // namespace nSylR100
