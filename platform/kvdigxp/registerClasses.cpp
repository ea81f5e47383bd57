#include "kvdigxp/registerClasses.h"

#include "kvdigxp/tDigDeviceExpert.h"
#include "kvhostp/tPermanent.h"

namespace nKvDigX100 {

void registerClasses() {
    static const tPermanent<nKvBroker100::tClassImplementation> row{KV_CLASS(nKvDigX100::tDigDeviceExpert)};
}

}  // namespace nKvDigX100
