#pragma once

namespace nKvBufR100 {

// Registers the library's creatable classes with the broker. A second call does nothing.
void registerClasses();

}  // namespace nKvBufR100
