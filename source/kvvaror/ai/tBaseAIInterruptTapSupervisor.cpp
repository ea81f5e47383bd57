/*
 * Joins an interrupt tap to the FIFO and the task's buffer. link finds the two supervisors,
 * linkResource completes the destination and gives it to the tap, and the unlink steps take this
 * back in the opposite order.
 */
#include "kvvaror/ai/tBaseAIInterruptTapSupervisor.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::findSupervisor;

tBaseAIInterruptTapSupervisor::tBaseAIInterruptTapSupervisor() {
    reservers_.members = {&primitive_, &use_};
    linkers_.members = {&destination_};
}

void tBaseAIInterruptTapSupervisor::tDestinationLinker::link(nKvRt100::iPrimitiveSupervisorMap& map,
                                                             tStatus2& status) {
    buffer_ = findSupervisor<nKvBufR100::iBufferWriteablePrimitiveSupervisor>(
        map, settings_.bufferSupervisorID, status);
    fifo_ = findSupervisor<tBaseAIDeviceFIFOSupervisor>(map, settings_.fifoSupervisorID, status);
}

void tBaseAIInterruptTapSupervisor::tDestinationLinker::linkResource(tStatus2& status) {
    if (buffer_ == nullptr || fifo_ == nullptr || tap_ == nullptr)
        return raise(status, kStatusObjectMissing, {kAIInterruptTapTraits.unit});
    destination_.buffer = buffer_->getBufferWriteable(status);
    destination_.source.fifo = fifo_->getPrimitive(status);
    // The tap gets the destination only once both ends are filled in, because transfer uses the
    // buffer without a test.
    if (status.code >= 0)
        tap_->setDestination(&destination_);
}

void tBaseAIInterruptTapSupervisor::tDestinationLinker::unlinkResource(tStatus2&) {
    // The tap lets go of the destination before its pointers become null.
    if (tap_ != nullptr)
        tap_->setDestination(nullptr);
    destination_.source.fifo = nullptr;
    destination_.buffer = nullptr;
}

void tBaseAIInterruptTapSupervisor::tDestinationLinker::unlink(tStatus2&) {
    buffer_ = nullptr;
    fifo_ = nullptr;
}

}  // namespace nSylR100
