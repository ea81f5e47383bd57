#include "kvrtp/registerClasses.h"

#include "kvhostp/tPermanent.h"
#include "kvrtp/deviceDescription.h"
#include "kvrtp/identifiers.h"
#include "kvrtp/resourcePools.h"
#include "kvrtp/scheduler.h"

namespace nKvRt100 {

void registerClasses() {
    static const tPermanent<std::array<nKvBroker100::tClassImplementation, 8>> rows{{{
        KV_CLASS(nKvRt100::tGUIDIdentifier),
        KV_CLASS(nKvRt100::tGeneralIdentifier),
        KV_CLASS(nKvRt100::tStringIdentifier),
        KV_CLASS(nKvRt100::tNumberIdentifier),
        KV_CLASS(nKvRt100::tMaskedIdentifier),
        KV_CLASS(nKvRt110::tStatus2DescriptionDeviceGUID),
        KV_CLASS(nKvSync100::tSchedulerActionSettings),
        KV_CLASS(nKvSync100::tSchedulerActionSupervisor),
    }}};
    nKvDiag100::tStatus2 status;
    tResourcePool::instance(status);  // now, so that no start of a device has to find memory for it
}

}  // namespace nKvRt100
