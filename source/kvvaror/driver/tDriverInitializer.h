#pragma once

#include "kvrtp/drivers.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

// Brings an older board up, also one that is up and idle: FPGA images, resources, stored calibration. A start
// that fails is no error here: the driver keeps what went wrong, and tells it to everybody who wants the
// board. An error tells that somebody else has the board, or took it meanwhile.
class tDriverInitializer final : public nKvRt100::iDriverInitializer {
  public:
    void initialize(nKvRt100::tDriverProxy& proxy, nKvDiag100::tStatus2& status) override;
    // The same for a caller that waits for the board. It also gets the error of a failed start.
    static void bringUp(nKvRt100::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                        nKvDiag100::tStatus2& status);
};

}  // namespace nSylR100
