#pragma once

#include <gtest/gtest.h>

#include <set>
#include <sstream>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/iDeviceTree.h"
#include "kvhostp/iThread.h"
#include "kvtaskp_task/task.h"
#include "kvvaror/settings/aiSettings.h"
#include "kvvarox/channels/tScalingChannelExpert.h"
#include "support/items.h"
#include "support/loadedModule.h"
#include "support/probes.h"
#include "support/tWitnessedTask.h"
#include "support/times.h"

namespace nTest {

using namespace nKvAttributes;
using namespace nKvExpert200;
using nKvDiag100::tStatus2;
using nSimulation::tLines;
using tNames = std::vector<tName>;
using tTexts = std::set<std::string>;

// What `tTimedTask::verify` answers for an error whose report has these items:
//     report(kStatusRateTooHigh, attribute(kSampleClockRate, 80'000), item(kItemMaximum, 50'000))
template <class... Items>
std::string report(i32 code, const Items&... items) {
    return (std::to_string(code) + ... + items);
}
// An attribute's id, a value of its enumeration, a number or a text.
template <class Value>
std::string item(u32 number, const Value& value) {
    std::ostringstream out;
    out.precision(12);
    out << ' ' << number << '=' << (std::is_enum_v<Value> ? "#" : "") << value;
    return out.str();
}
template <class Value>
std::string attribute(i32 id, const Value& value) {
    return item(kItemAttribute, id) + item(kItemValue, value);
}
template <class Value>
std::string conflict(i32 id, const Value& value) {
    return item(kItemAttribute, id) + item(kItemConflictingValue, value);
}

// A task of 100 scans at 10 kHz on "level" (ai0) and ai1 of Dev1, with short words for its use. It may
// have a pause trigger on every model.
class tTimedTask {
  public:
    tTimedTask();

    template <class Id, class Value>
    tTimedTask& set(Id id, const Value& value) {
        tStatus2 status;
        task.setAttribute(id, value, status);
        EXPECT_EQ(status.code, 0) << "attribute " << i32{id};
        return *this;
    }
    template <class Id>
    tTimedTask& reset(Id id) {
        task.resetAttribute(id, {}, setUp_);
        return *this;
    }
    template <class Id>
    auto get(Id id) {
        return task.getAttribute(id, {}, setUp_);
    }
    // Puts a scale on "level", whose range stays 10 V.
    void scaleLevel(f64 unitsPerVolt);
    i32 run(void (tTask::*operation)(tStatus2&));
    // The code and its report items, without the device's, as `report` writes them; "0" when all is well.
    std::string verify();

    // What the last verify has filed. Routes are "source>destination", with "~" when inverted.
    tTexts getRoutes() const;
    template <class Block>
    const Block* findBlock() const {
        for (const nKvRt100::iPrimitiveSettings* block : task.getFiledSettings())
            if (const auto* const wanted = dynamic_cast<const Block*>(block))
                return wanted;
        return nullptr;
    }

  private:
    tStatus2 setUp_;
    std::unique_ptr<nSylX100::tScalingChannelExpert> scale_;

  public:
    tTask task{u"", setUp_};
};

// Dev1 as any model, with its topography, ideal constants and no driver: enough to verify a task.
class tPaperDevice {
  public:
    explicit tPaperDevice(const nSylRLP100::tBoardDescriptor& board);
    explicit tPaperDevice(std::string_view model);  // "R740"; on PCI where there is such a board
    ~tPaperDevice();

    static constexpr nKvBroker100::tGUID kGUID{{9, 9, 9, 9}};
};

// Dev1 as the simulated R754 or R784, with a task on it and the times of its scans.
class tOnBoard : public testing::Test {
  protected:
    enum tModel : u32 { kR754, kR784 };

    explicit tOnBoard(tModel model);
    ~tOnBoard() override;

    // Since the last call, after 5 ms more.
    std::vector<u64> takeScans();
    std::size_t countScans() { return takeScans().size(); }
    void setLine(tLines lines, u32 line, bool level) { board.setLine(lines, line, level); }
    void pulse(tLines lines, u32 line);
    void acquire();  // a whole record
    // What was last written to this register; -1: nothing.

    const nKvHostSim::tVirtualTime time;
    const tModel model;
    tStatus2 status;
    nAcquisition::tSimulatedDevice device;
    nSimulation::tBoard& board = device.getBoard();
    std::optional<tTimedTask> task;

  private:
    std::vector<u64> scanTimes_ = std::vector<u64>(100'000);
    std::atomic<std::size_t> scanCount_ = 0;
    std::size_t scansTaken_ = 0;
};

struct OnR754 : tOnBoard {
    OnR754() : tOnBoard(kR754) {}
};
struct OnR784 : tOnBoard {
    OnR784() : tOnBoard(kR784) {}
};
struct OnBothBoards : tOnBoard, testing::WithParamInterface<u32> {
    OnBothBoards() : tOnBoard(tModel(GetParam())) {}
};

}  // namespace nTest
