#pragma once

#include <gtest/gtest.h>

#include "kvhostp/win32.h"
#include "package/moduleImage.h"
#include "support/allocations.h"

namespace nTest {

// A program that includes this has the module's classes as the framework finds them. Whatever its tests do,
// nothing may ask for memory at interrupt level.
class tLoadedModule : public testing::Environment {
  public:
    void SetUp() override { module_ = loadModule(getModuleImage()); }
    void TearDown() override {
        unloadModule(module_);
        EXPECT_EQ(countAllocationsAtInterruptLevel(), 0u);
    }

  private:
    void* module_ = nullptr;
};

inline const auto* const kLoadedModule = testing::AddGlobalTestEnvironment(new tLoadedModule);

}  // namespace nTest
