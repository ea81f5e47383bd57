/*
 * Runs analog input tasks on a simulated board and compares the codes they read, the registers
 * they store to and the time their commits take. A test makes a rig and a task, changes the task's
 * channel list or FIFO settings, and takes it through bring-up, commit, start, read, stop and
 * uncommit; changes are made before the next bring-up. The rig holds the board with its log of
 * stores, the task its own status. Trims and driver parameters are put in place during a restart.
 */
#include <fstream>

#include "kvhostp/hostFile.h"
#include "kvvarop/calibration/iReferenceVoltage.h"
#include "kvvarop/calibration/qrt/tRefVoltageController.h"
#include "kvvarop/eeprom/qrt/contentMaps.h"
#include "tOlderRig.h"

namespace nAcquisition {
namespace {

using nSylR100::tAITask;

// Runs a short record and answers its first scan; nothing after an error, which stays in the task.
std::vector<u16> readFirstScan(tAITask& task) {
    i32 code = task.bringUp();
    code = code != 0 ? code : task.commit();
    code = code != 0 ? code : task.start();
    // The read is called after a failure too, so the code has to be in the task's status first;
    // the refusal tests then find no samples and fetch the code with takeCode.
    task.status.code = code;
    std::vector<u16> samples = task.read(task.scans);
    samples.resize(std::min<std::size_t>(samples.size(), task.channels));
    if (code == 0) {
        EXPECT_EQ(task.stop(), 0);
        EXPECT_EQ(task.uncommit(), 0);
    }
    return samples;
}

TEST(FrontEnd, SeesAnInternalSourceWhateverTheConnectorHas) {
    // On the PCI-R750 the next test reads 16384 for an input of 5.0, which is 3276.8 per unit: 1.0
    // at the connector gives 3277, and a reference of 16384 stands for 5.0.
    const struct {
        const char* board;
        u16 reference, connector;
    } cases[] = {{"PCI-R740", 1024, 205},
                 {"PCI-R745", 1024, 205},
                 {"PCI-R750", 16384, 3277},
                 {"PCI-R753", 16384, 3277},
                 {"PCI-R773", 29491, 6554}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.board);
        tOlderRig rig(row.board);
        if (rig.descriptor.aoRecord != nullptr)  // their reference is set by a code: 200 is all of it
            rig.find<nSylP100::iReferenceVoltage>("CalibrationPWM")->setValue(200, rig.status);
        const auto task = rig.makeTask(tAITask::kByInterrupt, 2, 10);
        for (const u32 channel : {0, 1})
            rig.board.setInput(channel, 1.0);
        const std::vector<nSylP100::tAIChannelEntry> connector = task->frontEnd.channels;
        for (nSylP100::tAIChannelEntry& entry : task->frontEnd.channels) {
            entry.positiveInput = nSylRLP100::kPointReference;
            entry.negativeInput = nSylRLP100::kPointGround;
        }
        EXPECT_EQ(readFirstScan(*task), std::vector<u16>(2, row.reference));
        task->frontEnd.channels = connector;
        EXPECT_EQ(readFirstScan(*task), std::vector<u16>(2, row.connector));
    }
}

TEST(FrontEnd, LoadsTheStoredTrimsOnceAndAgainWhenTheyWereSetByHand) {
    tOlderRig rig("PCI-R750");
    const u32 address =
        nSylP100::createQRTContentMap(rig.descriptor, rig.status)
            ->getCalibrationItem({nSylP100::kOffsetTrim, nSylP100::kInputSection, 1, nSylRLP100::k10V, 0},
                                 rig.status)
            .address;
    // Only channel 1 gets a changed byte, so channels 0 and 2 show what an untouched one reads.
    // 178 here and the 78 written by hand below lie 50 on either side of 128, and their codes 10
    // on either side of 16384.
    rig.restart([&] { rig.board.setEEPROM(address, 178); });
    for (const u32 channel : {0, 1, 2})
        rig.board.setInput(channel, 5.0);
    const auto task = rig.makeTask(tAITask::kByDMA, 3, 10);
    EXPECT_EQ(readFirstScan(*task), (std::vector<u16>{16384, 16394, 16384}));

    rig.board.setLogging(true);
    task->describe(2, 10);
    const std::vector<u16> trimmed{16384, 16394};
    EXPECT_EQ(readFirstScan(*task), trimmed);
    EXPECT_EQ(rig.takeStores(0x0D).size(), 0u);

    auto& trims = *rig.find<nSylP100::tRefVoltageController>("AIRefVoltageController");
    // With loading on, the run would put the stored trim back over the value written by hand, as
    // it does after the enabling below.
    trims.setLoadingState(trims.kLoadingDisabled, rig.status);
    trims.writeCaldac(nSylP100::kOffsetTrim, 1, 78, rig.status);
    EXPECT_EQ(readFirstScan(*task), (std::vector<u16>{16384, 16374}));
    trims.setLoadingState(trims.kLoadingEnabled, rig.status);
    EXPECT_EQ(readFirstScan(*task), trimmed);
}

// From the list's last entry to the end of the commit.
u64 timeCommit(tOlderRig& rig, tAITask& task) {
    EXPECT_EQ(task.bringUp(), 0);
    rig.board.setLogging(true);
    EXPECT_EQ(task.commit(), 0);
    // back() needs at least one such store, so the log is switched on before the commit. The clock
    // is read before the uncommit, whose time must not count.
    const u64 waited = tPlatformClock::now() - rig.takeStores(0x10).back().time;
    EXPECT_EQ(task.uncommit(), 0);
    return waited;
}

TEST(FrontEnd, WaitsForItsRelaysOnlyWhenTheyMove) {
    tOlderRig rig("PCI-R750");
    const auto task = rig.makeTask(tAITask::kByDMA, 2, 10);
    // A reference into the task's own list: each change below is seen by the next bring-up, and is
    // judged against the relays as the commit before left them. From k50V to k20V none has to
    // move.
    nSylP100::tAIChannelEntry& entry = task->frontEnd.channels[1];
    EXPECT_LT(timeCommit(rig, *task), kMillisecond);
    entry.range = nSylRLP100::k50V;
    EXPECT_GE(timeCommit(rig, *task), 2 * kMillisecond);
    entry.range = nSylRLP100::k20V;
    EXPECT_LT(timeCommit(rig, *task), kMillisecond);
    entry.coupling = nSylP100::kAICoupledAC;
    EXPECT_GE(timeCommit(rig, *task), 2 * kMillisecond);
}

TEST(FrontEnd, WaitsForANewFilterAsLongAsTheDriversParametersSay) {
    for (const u32 spins : {0, 1}) {
        SCOPED_TRACE(spins);
        tOlderRig rig("PCI-R750");
        rig.restart([&] {
            // The stream is a temporary, closed at the end of this statement, so the file is
            // complete before the restart goes on.
            std::ofstream(toHostPath("/kvvexa.ini"))
                << "[sylrp]\nMicrosecondFilterDelay = 7000\nLegacyOldAcqStyleTimerEnable = " << spins;
        });
        const auto task = rig.makeTask(tAITask::kByDMA, 2, 10);
        EXPECT_LT(timeCommit(rig, *task), kMillisecond);
        task->frontEnd.channels[1].filter = 1;
        // Whole division: anything from 7 ms to just under 8 ms passes. The range changed next
        // leaves the filter alone, so the 7 ms are not spent again.
        EXPECT_EQ(timeCommit(rig, *task) / kMillisecond, 7u);
        task->frontEnd.channels[1].range = nSylRLP100::k5V;
        EXPECT_LT(timeCommit(rig, *task), kMillisecond);
    }
}

TEST(FrontEnd, TakesNoTrimsFromAnAreaThatLiesOnTheOther) {
    tOlderRig rig("PCI-R753");
    rig.restart([&] { rig.board.setEEPROM(25, 64 + 128); });
    const auto task = rig.makeTask(tAITask::kByDMA, 2, 10);
    EXPECT_TRUE(readFirstScan(*task).empty());
    EXPECT_EQ(task->takeCode(), kStatusAddressOutsideChip);
}

TEST(OlderFIFO, HasItsRequestInTheChipFromTheEnginesCommitOn) {
    tOlderRig rig("PCI-R740");
    const auto task = rig.makeTask(tAITask::kByInterrupt, 2, 10);
    task->fifo.requestCondition = nSylP100::tAIFIFOCondition::kHalfFull;
    for (const auto& [threshold, request] :
         {std::pair{nSylP100::tAIFIFOThreshold::kHalf, 1u}, {nSylP100::tAIFIFOThreshold::kNone, 3u}}) {
        task->fifo.thresholdSelect = threshold;
        ASSERT_EQ(task->bringUp(), 0);
        rig.board.setLogging(true);
        ASSERT_EQ(task->commit(), 0);
        // The first store already has to carry the request in bits 6 and 7; a later correction
        // would not help. at() fails the test where there was no store.
        EXPECT_EQ(rig.takeChipStores(0x57).at(0) >> 6 & 3, request);
        ASSERT_EQ(task->uncommit(), 0);
    }
}

TEST(FrontEnd, RefusesWhatTheBoardDoesNotHaveAndForgetsNoList) {
    for (const char* name : {"PCI-R740", "PCI-R750", "PCI-R753"}) {
        SCOPED_TRACE(name);
        tOlderRig rig(name);
        const auto task = rig.makeTask(tAITask::kByInterrupt, 2, 10);
        const nSylP100::tAIChannelEntry good = task->frontEnd.channels[1];
        // Twice, since a list refused once must not pass as already known the second time.
        // commitCancel clears up after the failed attempt, and the good entry comes back for the
        // next case.
        const auto expectRefusal = [&](i32 code) {
            for (u32 attempt = 0; attempt < 2; ++attempt) {
                EXPECT_TRUE(readFirstScan(*task).empty());
                EXPECT_EQ(task->takeCode(), code);
                task->runtime->commitCancel(task->status);
            }
            task->frontEnd.channels[1] = good;
        };
        task->frontEnd.channels[1].positiveInput = task->frontEnd.channels[1].negativeInput =
            nSylRLP100::kPointNone;
        expectRefusal(kStatusNoSuchItem);
        task->frontEnd.channels[1].range = {{-3, 0}, {3, 0}};
        expectRefusal(kStatusNoSuchItem);
        EXPECT_EQ(readFirstScan(*task).size(), 2u);

        // An empty list is not refused: all three steps succeed on it.
        task->frontEnd.channels.clear();
        EXPECT_EQ(task->bringUp(), 0);
        EXPECT_EQ(task->commit(), 0);
        EXPECT_EQ(task->start(), 0);
    }
}

}  // namespace
}  // namespace nAcquisition
