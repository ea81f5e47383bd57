/*
 * Gives a test both ends of a board's digital lines: tasks that drive or read them, and the pins
 * themselves. makeLines builds a task with one channel, and makeTimed adds the clock, the transfer
 * mechanism and the length. The test then starts the task and moves it along with tick, edge by
 * edge, when PFI1 is the clock. The calls on tasks report into the status that the rig shares with
 * its base, so a test can make several calls and look at the outcome once.
 */
#pragma once

#include "support/handMade/digitalTasks.h"
#include "support/loadedModule.h"
#include "support/probes.h"
#include "support/tTaskRig.h"

namespace nTest {

using tValues = std::vector<f64>;

// The first board of each model that this holds for.
template <class Filter>
std::vector<std::string> listModels(Filter filter) {
    std::vector<std::string> models;
    for (const nSylRLP100::tBoardDescriptor* board : nAcquisition::getSimulatedBoards()) {
        // Four characters from the last R on, so a name that ends in "R754" gives "R754". A name
        // without an R would make substr throw.
        const std::string model(board->name.substr(board->name.rfind('R'), 4));
        if (filter(*board) && std::ranges::count(models, model) == 0)
            models.push_back(model);
    }
    return models;
}

inline std::string nameOfModel(const testing::TestParamInfo<std::string>& model) {
    return model.param;
}

// Digital tasks, and the board's pins from outside. PFI1 is a clock in the test's hand.
class tLineRig : public tTaskRig {
  public:
    using tTaskRig::tTaskRig;

    void addLines(tTask& to, const tName& name, std::u16string_view lines, i32 type) {
        to.createChannel(name, u"Dev1/" + std::u16string(lines), status);
        to.setAttribute(kChannelType, type, name, status);
    }
    // Its channel is called "lines".
    std::unique_ptr<tTask> makeLines(std::u16string_view lines, i32 type) {
        std::unique_ptr<tTask> made = makeTask();
        addLines(*made, u"lines", lines, type);
        return made;
    }
    // Outputs on lines 0 to 3, inputs on lines 4 to 7. Without a total it runs until the stop.
    std::unique_ptr<tTask> makeTimed(i32 type, i32 mechanism, u32 total, const tName& clock = u"PFI1") {
        const bool isOutput = type == kDigitalOutput;
        std::unique_ptr<tTask> made = makeLines(isOutput ? u"port0/line0:3" : u"port0/line4:7", type);
        made->setAttribute(kSampleTimingType, kSampleClock, status);
        made->setAttribute(kSampleClockSource, clock, status);
        made->setAttribute(isOutput ? kDOTransferMechanism : kDITransferMechanism, mechanism, status);
        if (total != 0) {
            made->setAttribute(kSampleMode, kFinite, status);
            made->setAttribute(kSamplesPerChannel, total, status);
        }
        // A buffered finite output gets a buffer of just its total. Programmed I/O is left without
        // a size, and expectEcho asks for the size to see in which order it must start and write.
        if (total != 0 && isOutput && mechanism != kProgrammedIO)
            made->setAttribute(kOutputBufferSize, total, status);
        return made;
    }

    tValues read(tTask& from, u32 samples = 1, u32 channels = 1, u32 timeout = kPatience) {
        tValues values(samples * channels);
        // The task counts samples per channel, the vector counts values. After a timeout or an
        // error the vector shrinks to what has come: 3 samples of 2 channels leave 6 values.
        values.resize(from.read(values.data(), samples, timeout, status) * channels);
        return values;
    }
    void write(tTask& to, const tValues& values, u32 channels = 1) {
        to.write(values.data(), static_cast<u32>(values.size()) / channels, kPatience, status);
    }

    u32 getLevels(tLines lines = tLines::kPort, u32 count = 8) { return getLineLevels(board, lines, count); }
    void setLevels(u32 levels, tLines lines = tLines::kPort, u32 count = 8) {
        setLineLevels(board, levels, lines, count);
    }
    void tick(u32 edges) { tickByHand(board, edges, 50); }

    // Takes the error away.
    void expectError(i32 code, const tItems& items, std::string_view text = {}) {
        EXPECT_EQ(status.code, code) << describe();
        EXPECT_EQ(getReportItems(), items) << describe();
        EXPECT_NE(describe().find(text), std::string::npos) << describe();
        takeCode();
    }
};

}  // namespace nTest
