#pragma once

#include "kvvaror/eeprom/tVaroEEPROMRuntimeManager.h"

// Experts never ask a board for its calibration constants: these loaders copy them from its EEPROM into the
// configuration store. A store that has no place for them gives kStatusNoStoredCalibration; after any error
// it keeps what it had.
namespace nSylR100 {

// Serves newer boards, at their start and after a calibration. It stores the layout descriptor, then the
// self-calibration area with zeros for its fixed items and its floats in host byte order.
struct tTarselSylvarCalKelmLoader {
    // The caller has reserved the EEPROM. An empty host name means this machine.
    static void loadCalibrationData(const nKvBroker100::tGUID& deviceGUID, std::string_view hostName,
                                    tVaroEEPROMRuntimeManager& eeprom, nKvDiag100::tStatus2& status);
};

// Serves older boards, at their start. It stores the sizes of their memories in bytes and, where a real board
// has them, the coefficients of its analog trigger by range and channel.
void loadCalibrationConstants(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                              u32 aiMemory, u32 aoMemory, bool isSimulated, nKvDiag100::tStatus2& status);

}  // namespace nSylR100
