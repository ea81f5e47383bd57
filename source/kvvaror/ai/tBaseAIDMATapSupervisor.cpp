/*
 * Ties a DMA tap to its reservation, channel, coordinator and events, and gives the coordinator a
 * reader for what is left in the FIFO. The remainder linker works in two stages: link finds the
 * supervisors by ID, and linkResource takes their objects and hands the reader over. The two
 * unlink steps undo this in the opposite order.
 */
#include "kvvaror/ai/tBaseAIDMATapSupervisor.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nSylRLP100::runMerged;

tBaseAIDMATapSupervisor::tBaseAIDMATapSupervisor() {
    // The primitive stands before use_, because tTapReserver::reserve calls through the tap
    // pointer without a test for null. events_ takes part in reserving as well as in linking, so
    // it is in both lists.
    reservers_.members = {&primitive_, &events_, &use_};
    linkers_.members = {&channel_, &coordinator_, &events_, &remainder_};
}

void tBaseAIDMATapSupervisor::acceptSettings() {
    // A stream flag of 1 with an override of 0 gives true; an override of 1 turns it to false
    // whatever the flag is.
    events_.want(settings_.streamFlag != 0 && settings_.streamOverride == 0, events_.kNoErrorEvents);
}

void tBaseAIDMATapSupervisor::wakeWaiting(tBaseAIDMATap& tap, tStatus2& status) {
    // The comparison is strict: in the resource-linked state itself the worker is left alone.
    if (tracker_.getState() > nKvRtkit100::kSupStateResourceLinked)
        tap.stopWorker(status);
}

// ---- The last samples

void tBaseAIDMATapSupervisor::tRemainderLinker::link(nKvRt100::iPrimitiveSupervisorMap& map,
                                                     tStatus2& status) {
    fifo_ = nKvRt100::findSupervisor<tBaseAIDeviceFIFOSupervisor>(map, settings_.fifoSupervisorID, status);
    coordinator_ = nKvRt100::findSupervisor<nKvBufD100::iDMATransferCoordinatorSupervisor>(
        map, settings_.transferCoordinatorSupervisorID, status);
}

void tBaseAIDMATapSupervisor::tRemainderLinker::linkResource(tStatus2& status) {
    if (fifo_ == nullptr || coordinator_ == nullptr)
        return raise(status, kStatusObjectMissing, {kAIDMATapTraits.unit});
    nKvBufD100::iDMATransferCoordinator* const coordinator = coordinator_->getTransferCoordinator(status);
    nKvSerial100::iReadable<u8>* const readable = chooseReadable(status);
    // The coordinator is used only if fetching it and choosing the reader both went without an
    // error.
    if (status.code >= 0)
        coordinator->setDeviceFIFOReadable(readable, status);
}

// Called when resources are linked and not earlier, because only then is the FIFO reserved.
nKvSerial100::iReadable<u8>* tBaseAIDMATapSupervisor::tRemainderLinker::chooseReadable(tStatus2& status) {
    readable_.fifo = fifo_->getPrimitive(status);
    // With an error the returned reader does not matter, because linkResource checks the status
    // before it hands it over.
    if (status.code < 0 || settings_.readsRemainder != 0)
        return &readable_;
    const bool isHeld =
        readable_.fifo->getDataInterruptCondition(status) == nSylP100::tAIFIFOCondition::kHeld;
    // A held condition gives the coordinator no reader at all, the same as after unlinking.
    // Otherwise it gets a reader whose read returns 0.
    return isHeld ? nullptr : &nothing_;
}

void tBaseAIDMATapSupervisor::tRemainderLinker::unlinkResource(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) {
        if (auto* const coordinator =
                coordinator_ != nullptr ? coordinator_->getTransferCoordinator(own) : nullptr)
            coordinator->setDeviceFIFOReadable(nullptr, own);
    });
    // Cleared after the coordinator has been told to drop the reader, since the reader uses this
    // pointer without a test.
    readable_.fifo = nullptr;
}

void tBaseAIDMATapSupervisor::tRemainderLinker::unlink(tStatus2&) {
    fifo_ = nullptr;
    coordinator_ = nullptr;
}

}  // namespace nSylR100
