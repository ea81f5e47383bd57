#pragma once

#include "kvrtp/drivers.h"
#include "kvvaror/access/driverControls.h"
#include "kvvarorlp/boards/boardDescriptor.h"

// What those who stand outside a driver ask it through its proxy.
namespace nSylR100 {

// Sends a control code that answers one word, and returns that; 0 with an error.
inline u32 askDriver(nKvRt120::tDriverProxy& proxy, tDriverControl code, nKvDiag100::tStatus2& status) {
    nKvRt100::tFixedSizeControlParameterBlock out(sizeof(u32), status);
    proxy.control(code, nullptr, &out, status);
    return out.readU32(&status.code);
}

// Null comes with an error.
inline const nSylRLP100::tBoardDescriptor* askBoardDescriptor(nKvRt120::tDriverProxy& proxy,
                                                              nKvDiag100::tStatus2& status) {
    return nSylRLP100::findBoardDescriptor(askDriver(proxy, kDriverGetProductID, status), status);
}

}  // namespace nSylR100
