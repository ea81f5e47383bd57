#pragma once

namespace nKvDigX100 {

// Makes the device expert of this library known to the broker; may be called again.
void registerClasses();

}  // namespace nKvDigX100
