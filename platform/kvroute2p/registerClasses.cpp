/*
 * Makes the two route classes known to the broker through a function-local static, which is built
 * on the first call only.
 */
#include "kvroute2p/registerClasses.h"

#include "kvhostp/tPermanent.h"
#include "kvroute2p/tRouteSupervisor.h"

namespace nKvRoute210 {

void registerClasses() {
    static const tPermanent<std::array<nKvBroker100::tClassImplementation, 2>> rows{{{
        KV_CLASS(nKvRoute210::tRouteSettings),
        KV_CLASS(nKvRoute210::tRouteSupervisor),
    }}};
}

}  // namespace nKvRoute210
