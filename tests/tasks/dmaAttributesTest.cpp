// What the DMA channels are told. A simulated board moves its data whatever most of it is, a real one does
// not.
#include <cstdio>
#include <map>

#include "kvhostp/simulatedBus/tDMAChannel.h"
#include "support/tCalibrationRig.h"
#include "support/tUseTest.h"

namespace nTest {
namespace {

using nKvHostSim::tDMAChannel;

// Writes down each attribute that a channel is given, such as "2=4 ", all in hexadecimal numbers and the
// enumerated ones in brackets.
class tDMAJournal {
  public:
    tDMAJournal() {
        text_.clear();
        tDMAChannel::witness = [](bool isEnumerated, u32 attribute, u32 value) {
            char entry[32];
            std::snprintf(entry, sizeof entry, isEnumerated ? "[%x=%x] " : "%x=%x ", attribute, value);
            text_ += entry;
        };
    }
    ~tDMAJournal() { tDMAChannel::witness = nullptr; }
    tDMAJournal(const tDMAJournal&) = delete;
    tDMAJournal& operator=(const tDMAJournal&) = delete;

    const std::string& getText() const { return text_; }

  private:
    static inline std::string text_;
};

struct DMAAttributes : tUseTest {};
INSTANTIATE_TEST_SUITE_P(, DMAAttributes, testing::ValuesIn(kUses), testing::PrintToStringParamName());

TEST_P(DMAAttributes, OfATask) {
    static const std::map<std::string, std::string> kTold{
        {"InputByDMAR754", "[10001=10005] 2=4 3=4 0=4 "},  // from a small FIFO
        {"InputByDMAR752", "[10001=10004] 2=4 3=4 0=4 "},  // from a large memory
        {"OutputByDMAR754", "[10003=1000c] 3=4 2=2 0=2 "},
        {"OutputByDMAR745", "[10003=1000c] 3=4 2=4 0=2 "},
        {"LinesInByDMAR754", "2=1 3=4 0=1 "},
        {"LinesOutByDMAR745", "2=1 3=4 0=1 [10004=1000f] "},
    };
    describeAnew();
    const tDMAJournal journal;
    task->commit(status);
    const auto told = kTold.find(testing::PrintToString(use));
    EXPECT_EQ(journal.getText(), told != kTold.end() ? told->second : "");
}

TEST(DMAAttributesOfABoard, WhenItsFPGAsAreLoaded) {
    const std::string first = "0=2 1=2 10001=0 [10002=10007] [10001=10006] [10017=10040] ";
    const std::string second = first + "[10002=1000b] ";  // is paced by the board
    const tDMAJournal journal;
    const tTaskRig rig("R753");
    EXPECT_EQ(journal.getText(), first + second + second);
}

TEST(DMAAttributesOfABoard, WhenItCalibratesItself) {
    const std::string told = "0=1 [0=0] [10001=10005] 2=4 3=4 ";
    tCalibrationRig rig({tModel::kR754});
    rig.restart();
    const tDMAJournal journal;
    EXPECT_EQ(rig.selfCalibrate(), 0);
    EXPECT_EQ(journal.getText().substr(0, told.size()), told);
}

}  // namespace
}  // namespace nTest
