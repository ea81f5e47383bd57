#pragma once

#include <functional>

#include "kvrtp/drivers.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

using tExportBody =
    std::function<void(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                       nKvDiag100::tStatus2& status)>;

// What every function that tools call with a device's name does around its own work: it finds the device in
// the hardware configuration and answers the final status code.
i32 runExport(const char* deviceName, const tExportBody& body);

}  // namespace nSylR100
