#pragma once

#include "kvhostp/hostTypes.h"

namespace nTest {

// What the tests' operator new has given to any thread and has not got back.
i64 countHeldBlocks();

}  // namespace nTest
