#include "kvdigxp/registerClasses.h"

#include "kvdigxp/tDigDeviceExpert.h"

namespace nKvDigX100 {

void registerClasses() {
    static const nKvBroker100::tClassImplementation rows[]{KV_CLASS(nKvDigX100::tDigDeviceExpert)};
}

}  // namespace nKvDigX100
