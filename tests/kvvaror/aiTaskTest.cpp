/*
 * Loads the module image for the whole test program and puts one buffered acquisition task through
 * its life twice, by DMA and by interrupt. The reservation spans both runs while each run has its
 * own commit and uncommit, so the second run shows that the first has left the task usable.
 */
#include "tAITask.h"

namespace nSylR100 {
namespace {

using tEvents = std::vector<std::pair<u32, i32>>;

// The module's classes as the framework finds them.
class tModule : public testing::Environment {
  public:
    void SetUp() override { module_ = loadModule(getModuleImage()); }
    void TearDown() override { unloadModule(module_); }

  private:
    void* module_ = nullptr;
};
// GoogleTest owns the environment from here on and deletes it itself.
const auto* const kModule = testing::AddGlobalTestEnvironment(new tModule);

class BufferedTask : public testing::TestWithParam<tAITask::tWay> {
  protected:
    tAIDevice device;
    tAITask task{GetParam()};
};

TEST_P(BufferedTask, RunsFromItsSettings) {
    ASSERT_EQ(task.apply(), 0);
    ASSERT_EQ(task.reserve(), 0);
    EXPECT_EQ(task.runtime->getState(task.status), 4);
    for (int run = 0; run < 2; ++run) {
        ASSERT_EQ(task.commit(), 0);
        task.next = 0;
        ASSERT_EQ(task.start(), 0);
        EXPECT_EQ(task.readRamp(10'000), 10'000u);
        EXPECT_EQ(task.takeCode(), 0);
        EXPECT_EQ(task.stop(), 0);
        // The list is compared whole, so a second done event fails as surely as a missing one.
        EXPECT_EQ(task.takeEvents(), (tEvents{{nKvRt110::kActionDone, 0}}));
        EXPECT_EQ(task.uncommit(), 0);
    }
    EXPECT_EQ(task.unreserve(), 0);
}

INSTANTIATE_TEST_SUITE_P(Ways, BufferedTask, testing::Values(tAITask::kByDMA, tAITask::kByInterrupt));

}  // namespace
}  // namespace nSylR100
