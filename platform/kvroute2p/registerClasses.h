#pragma once

namespace nKvRoute210 {

// Makes the library's classes known to the broker; may be called again.
void registerClasses();

}  // namespace nKvRoute210
