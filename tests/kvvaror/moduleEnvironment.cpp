#include <gtest/gtest.h>

#include "kvhostp/win32.h"
#include "package/moduleImage.h"

namespace {

// The module's classes as the framework finds them.
class tModule : public testing::Environment {
  public:
    void SetUp() override { module_ = loadModule(getModuleImage()); }
    void TearDown() override { unloadModule(module_); }

  private:
    void* module_ = nullptr;
};
const auto* const kModule = testing::AddGlobalTestEnvironment(new tModule);

}  // namespace
