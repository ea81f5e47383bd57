#include <random>

#include "support/handMade/tAITask.h"

namespace nSylR100 {
namespace {

// Puts odd values into some members of a settings block.
class tDamage {
  public:
    template <class Value>
    void apply(Value& value) {
        if constexpr (std::is_arithmetic_v<Value> || std::is_enum_v<Value>)
            value = random_() % 50 == 0 ? static_cast<Value>(choose()) : value;
        else if constexpr (nKvBroker100::iFieldListed<Value>)
            Value::listFields(value)([&](auto&&... member) { (apply(member), ...); });
    }
    template <class Element>
    void apply(std::vector<Element>& list) {
        for (Element& element : list)
            apply(element);
    }
    template <class Member>
    void apply(nKvBroker100::tAsU64<Member>& field) {
        apply(field.member);
    }

  private:
    u32 choose() {
        constexpr u32 kOdd[] = {0, 1, 2, 3, 4, 31, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
        return random_() % 4 == 0 ? random_() : kOdd[random_() % std::size(kOdd)];
    }

    // Other values with each repetition under --gtest_shuffle.
    std::mt19937 random_{static_cast<u32>(testing::UnitTest::GetInstance()->random_seed())};
};

// Settings come from another computer. Whatever they say, a task runs or is refused, and the next one finds
// the board in order.
TEST(AnySettings, LeaveTheBoardInOrder) {
    tAIDevice device;
    tDamage damage;
    for (u32 round = 0; round < 400; ++round) {
        SCOPED_TRACE(round);
        const auto way = static_cast<tAITask::tWay>(round % 4);
        {
            tAITask task(way, 4, way == tAITask::kSinglePoint ? 0 : 100);
            damage.apply(task.frontEnd);
            damage.apply(task.engine);
            damage.apply(task.fifo);
            damage.apply(task.dmaTap);
            damage.apply(task.interruptTap);
            damage.apply(task.immediateTap);
            task.engine.divisor = 1;  // more samples in a scan than the reader has room for
            if (task.bringUp() >= 0 && task.commit() >= 0 && task.start() >= 0)
                task.read(10, 20);
            task.takeCode();
            task.stop();
            task.uncommit();
        }
        if (way != tAITask::kByDMA && way != tAITask::kByInterrupt)
            continue;
        tAITask task(way, 4, 100);
        device.simulated.board->setRamp(true);
        ASSERT_EQ(task.bringUp(), 0);
        ASSERT_EQ(task.commit(), 0);
        ASSERT_EQ(task.start(), 0);
        ASSERT_EQ(task.readRamp(100), 100u);
        ASSERT_EQ(task.stop(), 0);
    }
}

}  // namespace
}  // namespace nSylR100
