#pragma once

#include "kvvaror/cdio/tCDIOImmedDigSupervisor.h"
#include "kvvaror/driver/commonResources.h"

// The resources of correlated digital I/O, for a board whose device has the subsystem as its member `cdio`.
namespace nSylR100 {

template <class Board>
u32 oneWithCDIO(const Board& board) {
    return board.device->cdio != nullptr;
}

template <auto kPrimitive, class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolCDIO(Board& board, u32, nKvDiag100::tStatus2& status) {
    return makePool((*board.device->cdio.*kPrimitive).get(), status);
}

template <class Board>
std::unique_ptr<nKvRt100::iResourcePool> poolRedirector(Board& board, u32, nKvDiag100::tStatus2& status) {
    return tryMake<tInfiniteResourcePool<nSylP100::iImmedDigWriteRedirector*>>(
        &status.code, board.device->cdio->writeRedirector.get());
}

// clang-format off
template <class Board>
constexpr tResourceRow<Board> kCDIOResources[] = {
    {"CDIDMATap",                  0, oneWithCDIO, poolCDIO<&nSylP100::tBaseCDIOSubsystem::cdiDMATap>},
    {"CDIFIFO",                    0, oneWithCDIO, poolCDIO<&nSylP100::tBaseCDIOSubsystem::cdiFIFO>},
    {"CDIInterruptTap",            0, oneWithCDIO, poolCDIO<&nSylP100::tBaseCDIOSubsystem::cdiInterruptTap>},
    {"CDIImmediateTap",            0, oneWithCDIO, poolCDIO<&nSylP100::tBaseCDIOSubsystem::cdiImmediateTap>},
    {"CDODMATap",                  0, oneWithCDIO, poolCDIO<&nSylP100::tBaseCDIOSubsystem::cdoDMATap>},
    {"CDOFIFO",                    0, oneWithCDIO, poolCDIO<&nSylP100::tBaseCDIOSubsystem::cdoFIFO>},
    {"CDOInterruptTap",            0, oneWithCDIO, poolCDIO<&nSylP100::tBaseCDIOSubsystem::cdoInterruptTap>},
    {"CDOImmediateTap",            0, oneWithCDIO, poolCDIO<&nSylP100::tBaseCDIOSubsystem::cdoImmediateTap>},
    {kImmedDigWriteRedirectorName, 0, oneWithCDIO, poolRedirector},
};
// clang-format on

}  // namespace nSylR100
