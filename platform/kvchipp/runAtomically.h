#pragma once

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/iBus.h"

namespace nKvChip100 {

using nKvDiag100::tStatus2;

// Runs a register sequence that neither the primary stage nor another such sequence can interrupt. Does
// nothing on an error in the status.
template <class Sequence>
void runAtomically(iBus* bus, tStatus2* status, Sequence&& sequence) {
    struct tOperation final : iBusAtomicOperation {
        Sequence& sequence;
        tStatus2* status;

        tOperation(Sequence& sequence, tStatus2* status) : sequence(sequence), status(status) {}
        i32 execute() override {
            sequence();
            return status != nullptr ? status->code : 0;
        }
    };
    if (bus == nullptr) {
        raise(status, kStatusWindowMapFailed);
        return;
    }
    tOperation operation(sequence, status);
    bus->runAtomically(operation, codeOf(status));
}

template <class Sequence>
void runAtomically(iBus* bus, tStatus2& status, Sequence&& sequence) {
    runAtomically(bus, &status, sequence);
}

}  // namespace nKvChip100
