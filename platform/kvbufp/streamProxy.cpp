/*
 * Connects a reader to a stream of another task through a process-wide table of common names. A
 * dispatcher enters its source stream while its resources are linked, and a proxy looks the name
 * up at each request. One mutex guards the table.
 */
#include "kvbufp/streamProxy.h"

#include <map>
#include <mutex>

#include "kvhostp/tPermanent.h"
#include "kvrtp/findSupervisor.h"

namespace nKvBufR100 {

namespace {

struct tOffer {
    // Marks whose entry it is, so that a dispatcher refused for a taken name does not remove the
    // holder's entry.
    const tStreamDispatcherSupervisor* dispatcher;
    nKvStream100::iInputStream* stream;
};

std::mutex offersMutex;
tPermanent<std::map<std::string, tOffer>> offers;

}  // namespace

void tStreamDispatcherSupervisor::link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) {
    source_ = nKvRt100::findSupervisor<nKvStream100::iInputStreamPrimitiveSupervisor>(
        map, settings_.getStreamPrimitiveID(), status);
}

void tStreamDispatcherSupervisor::linkResource(nKvDiag100::tStatus2& status) {
    if (source_ == nullptr)
        return raise(status, kStatusObjectMissing);
    // The stream is fetched before the lock is taken: the source may itself be a proxy, whose
    // getInputStream locks the same non-recursive mutex.
    const tOffer offer{this, source_->getInputStream(status)};
    const std::lock_guard lock(offersMutex);
    tryAllocate(&status.code, [&] {
        // emplace leaves an existing entry as it is and answers false.
        if (!offers->emplace(settings_.getCommonName(), offer).second)
            raise(status, kStatusHeldByOther);
    });
}

void tStreamDispatcherSupervisor::unlinkResource(nKvDiag100::tStatus2&) {
    const std::lock_guard lock(offersMutex);
    std::erase_if(*offers, [this](const auto& named) { return named.second.dispatcher == this; });
}

nKvStream100::iInputStream* tStreamProxySupervisor::getInputStream(nKvDiag100::tStatus2& status) {
    const std::lock_guard lock(offersMutex);
    const auto found = offers->find(settings_.getCommonName());
    if (found == offers->end())
        raise(status, kStatusObjectMissing);
    // A failed lookup has made status negative, so the end iterator is not dereferenced.
    return status.code >= 0 ? found->second.stream : nullptr;
}

}  // namespace nKvBufR100
