#pragma once

namespace nKvDigR100 {

// Makes the settings blocks and supervisors of this library known to the broker; may be called again.
void registerClasses();

}  // namespace nKvDigR100
