#pragma once

#include "kvrtp/drivers.h"
#include "kvvarop/qrt/tMemorySizes.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

using nSylP100::tMemorySizes;

// The sizes that the model has, unless its FPGA measures something else.
tMemorySizes getUsualMemorySizes(const nSylRLP100::tBoardDescriptor& descriptor);

// Reads the image files that the descriptor names and has the driver load them, one by one.
tMemorySizes downloadFPGAImages(nKvRt100::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                                nKvDiag100::tStatus2& status);

// Loads the two images that contain the FIFOs again. For a board that has both FIFOs in its FPGA and has been
// started before.
void reloadMainImages(nKvRt100::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                      nKvDiag100::tStatus2& status);

}  // namespace nSylR100
