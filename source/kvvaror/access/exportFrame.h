#pragma once

#include "kvrtp/drivers.h"
#include "kvvaror/tJob.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

using tExportBody = tJob<nKvRt120::tDriverProxy&, const nSylRLP100::tBoardDescriptor&, nKvDiag100::tStatus2&>;

// What every function that tools call with a device's name does around its own work: it finds the device in
// the hardware configuration and answers the final status code.
i32 runExport(const char* deviceName, const tExportBody& body);

}  // namespace nSylR100
