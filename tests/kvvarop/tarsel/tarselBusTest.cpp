/*
 * Runs the bus objects and the interrupt dispatcher against simulated devices, from bring-up to
 * the removal of the device. The acquisition tests attach handlers, enable their sources, and only
 * then arm and start a record; at the end they disable a source before they detach its handler. A
 * primary stage that answers 2 gets its secondary stage called later, while 1 ends the matter
 * there. Interrupts reach the handlers on their own in the tests with a test board, and by an
 * explicit round in the test that builds its dispatcher over a bare device.
 */
#include <numeric>
#include <thread>

#include "kvhostp/iSync.h"
#include "kvhostp/iThread.h"
#include "kvhostp/simulatedBus/tRegisterFile.h"
#include "kvhostp/tPlatformClock.h"
#include "support/tTestBoard.h"
#include "support/tTestDevice.h"

namespace {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;
using nSylP100::tTarselBus;
using nSylP100::tTarselSylvarBus;

// Passes both stages on to functions that a test sets. An empty std::function throws when called,
// so primary must be set before an interrupt can arrive, and secondary wherever the handler is
// attached for the second stage too.
struct tHandler : nKvRtkit100::iInterruptHandler, nKvRtkit100::iSecondaryInterruptHandler {
    std::function<u32()> primary;
    std::function<void()> secondary;
    u32 handlePrimary() override { return primary(); }
    void handleSecondary() override { secondary(); }
};

// Within a time that even a busy machine does not need.
bool comesTrue(const std::function<bool()>& condition) {
    constexpr u32 kMostLooks = 30'000;
    // A condition that holds is asked twice, here and in the return, so it must stay true once it
    // is and have no side effects. The last call also catches one that came true during the final
    // sleep.
    for (u32 looks = 0; looks < kMostLooks && !condition(); ++looks)
        tThreadUtility::sleep(1);
    return condition();
}

class tTarselBusTest : public testing::Test {
  public:
    // Builds the bus objects over a device and answers what stays behind.
    template <class Bus>
    i32 bringUp(nKvHostSim::tDeviceRecord record, const std::function<void(Bus&)>& look = {}) {
        nKvDiag100::tStatus2 status;
        record.id = tTestBoard::kID;
        nKvHostSim::addDevice(record, nullptr);
        nKvHostSim::startDevice(record.id, nullptr);
        iDevice* const node = iDeviceTree::getDeviceTree()->findNode(record.id, nullptr);
        {
            // The block ends the bus before the device is removed, so the removal can tell whether
            // something was left open. A failed construction does not keep look from running,
            // which the test of failed bring-ups relies on.
            Bus bus(*node, *findBoardDescriptor(tTestBoard::kProductID, status), {}, status);
            if (look)
                look(bus);
        }
        EXPECT_EQ(nKvHostSim::removeDevice(record.id), 0u);
        return status.code;
    }
};

// A board that lacks one of its spaces.
class tPartialBoard : public nKvHostSim::tRegisterFile {
  public:
    explicit tPartialBoard(u32 missingSpace) : missingSpace_(missingSpace) {}

  private:
    // A size of 0 stands for a space that is not there.
    u32 getSpaceSize(u32 space) const override { return space == missingSpace_ ? 0 : 0x10000; }
    const u32 missingSpace_;
};

TEST_F(tTarselBusTest, ComesUpOnPlainMemoryAndGivesEverythingBack) {
    EXPECT_EQ(bringUp<tTarselBus>({},
                                  [](tTarselBus& bus) {
                                      EXPECT_EQ(bus.getDeviceID(), tTestBoard::kID);
                                      EXPECT_NE(bus.getMap(), nullptr);
                                      EXPECT_NE(bus.getDispatcher(), nullptr);
                                  }),
              0);
    EXPECT_EQ(bringUp<tTarselSylvarBus>(
                  {},
                  [](tTarselSylvarBus& bus) {
                      nKvDiag100::tStatus2 status;
                      tHandler handler;
                      ASSERT_NE(bus.getBoardMap(), nullptr);
                      EXPECT_EQ(bus.getBoardMap()->getRegister(kAIFIFODataLevel, &status), 1u);
                      EXPECT_NE(bus.getWindows().getChannelMap(0), nullptr);
                      EXPECT_EQ(bus.getWindows().getChannelMap(99), nullptr);
                      // Left attached: the bus takes it away before the maps go.
                      bus.getDispatcher()->attachHandler(kRecordEndSource, &handler, nullptr, status);
                      EXPECT_EQ(status.code, 0);
                  }),
              0);
}

TEST_F(tTarselBusTest, AFailedBringUpLeavesNothing) {
    // A bus that failed half way must show none of its parts, whichever step failed.
    const auto expectEmpty = [](tTarselSylvarBus& bus) {
        EXPECT_EQ(bus.getMap(), nullptr);
        EXPECT_EQ(bus.getBoardMap(), nullptr);
        EXPECT_EQ(bus.getDispatcher(), nullptr);
        EXPECT_EQ(bus.getBus(), nullptr);
    };
    nKvHostSim::tDeviceRecord record;
    record.hasBus = false;
    EXPECT_EQ(bringUp<tTarselSylvarBus>(record, expectEmpty), kStatusWindowNotFound);
    for (const u32 space : {nKvHostSim::busSpace(0, 0), nKvHostSim::busSpace(1, 2)}) {
        // The record holds only a pointer to this board. That works because bringUp removes the
        // device before it returns, while the board still lives.
        tPartialBoard board(space);
        // Clears hasBus = false from the case above, which would otherwise fail the bring-up
        // earlier and with another code.
        record = {};
        record.board = &board;
        EXPECT_EQ(bringUp<tTarselSylvarBus>(record, expectEmpty), kStatusNoMemory);
    }
}

// A record of `scans` scans of the first `channels` inputs, on the ASIC's own clock.
void arm(tTestBoard& test, u32 channels, u32 scans, u32 interval, nKvDiag100::tStatus2* status) {
    // The scan list is emptied first, or the new entries would follow those of an earlier record.
    test.getBoardMap().writeDirect(kScanListReset, 1, status);
    for (u32 channel = 0; channel < channels; ++channel) {
        test.getBoardMap().writeDirect(kScanEntryChannel, channel, status);
        test.getBoardMap().writeField(kScanEntryRange, 0, status, true);
    }
    tTarsel& map = test.getMap();
    map.setField(kTriggerOnce, 1, status);
    map.writeField(kContinuous, scans == 0, status);
    map.writeField(kSIReloadMode, 6, status);
    // The counters take one less than the count: an interval of 200 loads 199, and 1001 scans load
    // 1000. For scans == 0 the subtraction wraps around, and kContinuous is set instead of a
    // limit. The loads come before the counters are armed.
    map.writeRegister(kSILoadA, interval - 1, status);
    map.writeRegister(kSILoadB, interval - 1, status);
    map.writeRegister(kSCLoadA, scans - 1, status);
    map.setField(kLoadSC, 1, status);
    map.writeField(kLoadSI, 1, status);
    map.setField(kArmSC, 1, status);
    map.writeField(kArmSI, 1, status);
}

TEST(tTarselAcquisitionTest, AFiniteRecordComesThroughTheDispatcherInOrder) {
    // 3 * 1001 = 3003 samples is odd on purpose of the check below: 1501 words hold two samples
    // each, and one single sample stays over.
    constexpr u32 kChannels = 3, kScans = 1001;
    const nKvHostSim::tVirtualTime time;
    tTestBoard test;
    nKvDiag100::tStatus2& status = test.status;
    tTarselSylvar& fifo = test.getBoardMap();
    test.board->setRamp(true);

    std::vector<i32> samples;
    // Room for the whole record up front, so that push_back in the interrupt handler never has to
    // allocate.
    samples.reserve(kChannels * kScans + 1);
    const auto readWords = [&] {
        // A word holds two samples, the earlier one in kFirstSample. The casts to i16 restore the
        // sign before the value is widened.
        while (fifo.readField(kWordCount, nullptr) != 0) {
            const u32 word = fifo.readRegister(kAIFIFOData, nullptr);
            samples.push_back(static_cast<i16>(kFirstSample.extract(word)));
            samples.push_back(static_cast<i16>(kSecondSample.extract(word)));
        }
    };
    const tSyncPointer ended(syncOpen({.kind = kSyncEvent}, &status.code));
    tHandler data, recordEnd;
    data.primary = [&] {
        readWords();
        return 1u;
    };
    recordEnd.primary = [] { return 2u; };
    recordEnd.secondary = [&] { ended->signal(nullptr); };
    tTarselInterruptDispatcher& dispatcher = test.getDispatcher();
    dispatcher.attachHandler(kAIFIFODataSource, &data, nullptr, status);
    dispatcher.attachHandler(kRecordEndSource, &recordEnd, &recordEnd, status);
    fifo.writeField(kAIFIFODataWords, 100, &status);
    dispatcher.enableSource(kAIFIFODataSource, status);
    dispatcher.enableSource(kRecordEndSource, status);

    arm(test, kChannels, kScans, 200, &status);
    test.getMap().writeField(kStartRecord, 1, &status);
    EXPECT_EQ(ended->wait(1000, &status.code), 1u);
    // The end of the record may be reported while a conversion is still under way, so the rest of
    // the FIFO is read only after the converter is idle.
    EXPECT_TRUE(comesTrue([&] { return test.getMap().readField(kConversionActive, &status) == 0; }));
    // From here on the handler no longer touches samples, so this thread may use the vector.
    dispatcher.disableSource(kAIFIFODataSource, status);
    // The FIFO interrupts at 100 words, so fewer than about 200 samples can be left without one.
    EXPECT_GT(samples.size(), kChannels * kScans - 200) << "all but the last words came by interrupts";
    readWords();
    // The odd sample does not count as a word. It has to be asked for with kTakeSingleSample
    // before it can be read.
    EXPECT_EQ(fifo.readField(kHasSingleSample, &status), 1u);
    fifo.writeField(kTakeSingleSample, 1, &status);
    samples.push_back(static_cast<i16>(fifo.readField(kFirstSample, &status)));

    dispatcher.disableSource(kRecordEndSource, status);
    dispatcher.detachHandler(kRecordEndSource, status);
    dispatcher.detachHandler(kAIFIFODataSource, status);
    EXPECT_EQ(status.code, 0);
    std::vector<i32> expected(kChannels * kScans);
    // The ramp gives each conversion the next number, so a lost, doubled or swapped sample breaks
    // the row 0 to 3002.
    std::iota(expected.begin(), expected.end(), 0);
    EXPECT_EQ(samples, expected);
}

TEST(tTarselAcquisitionTest, TheFIFOReportsThroughTheBoardsOwnRegister) {
    const nKvHostSim::tVirtualTime time;
    tTestBoard test;
    nKvDiag100::tStatus2& status = test.status;
    tTarselInterruptDispatcher& dispatcher = test.getDispatcher();
    std::atomic<u32> overflows = 0, overruns = 0;
    const tSyncPointer told(syncOpen({.kind = kSyncEvent}, &status.code));
    tHandler overflow, overrun;
    for (tHandler* const handler : {&overflow, &overrun}) {
        // The loop variable is captured by value, since it is gone when the interrupt comes; it
        // tells the two sources apart.
        handler->primary = [handler, &overflow, &overflows, &overruns] {
            ++(handler == &overflow ? overflows : overruns);
            return 2u;
        };
        handler->secondary = [&] { told->signal(nullptr); };
    }
    dispatcher.attachHandler(kAIFIFOOverflowSource, &overflow, &overflow, status);
    dispatcher.attachHandler(kConverterOverrunSource, &overrun, &overrun, status);
    dispatcher.enableSource(kAIFIFOOverflowSource, status);
    dispatcher.enableSource(kConverterOverrunSource, status);
    EXPECT_TRUE(dispatcher.isEnabled(kAIFIFOOverflowSource, status));

    test.board->force(nSimulation::tFault::kAIOverflow);
    // The first report is awaited before the second fault is forced, so that two signals cannot
    // merge into one.
    EXPECT_EQ(told->wait(1000, &status.code), 1u);
    test.board->force(nSimulation::tFault::kAIOverrun);
    EXPECT_EQ(told->wait(1000, &status.code), 1u);
    EXPECT_EQ(overflows, 1u);
    EXPECT_EQ(overruns, 1u);

    // The two do not share their enable here.
    dispatcher.disableSource(kAIFIFOOverflowSource, status);
    EXPECT_TRUE(dispatcher.isEnabled(kConverterOverrunSource, status));
    // The source is disabled now: the fault is still flagged until it is acknowledged, but no
    // handler is called and the count stays 1.
    test.board->force(nSimulation::tFault::kAIOverflow);
    EXPECT_TRUE(dispatcher.isAsserted(kAIFIFOOverflowSource, status));
    dispatcher.acknowledge(kAIFIFOOverflowSource, status);
    EXPECT_FALSE(dispatcher.isAsserted(kAIFIFOOverflowSource, status));
    EXPECT_EQ(overflows, 1u);
    dispatcher.disableSource(kConverterOverrunSource, status);
    dispatcher.detachHandler(kConverterOverrunSource, status);
    dispatcher.detachHandler(kAIFIFOOverflowSource, status);
    EXPECT_EQ(status.code, 0);
}

// Overflow and data wait at once. The board's status is what the stage has read, whatever a task's look at it
// leaves in the shadow, until a handler switches a source off.
TEST(tTarselAcquisitionTest, TheFIFOsSourcesAreServedAsTheyStandNow) {
    // Here the registers are driven by the test itself, which writes the status and starts each
    // round.
    tTestDevice device;
    nKvDiag100::tStatus2 status;
    tTarsel map(device.getBus(), device.getWindow(), &status);
    tTarselSylvar boardMap(device.getBus(), device.getWindow(), &status);
    nSylP100::tTarselSylvarInterruptDispatcher dispatcher(map, boardMap, 1, status);
    constexpr u32 kBothWait = 0x83008300;
    u32 reads = 0;
    tHandler overflow, data;
    data.primary = [&] {
        ++reads;
        return 1u;
    };
    dispatcher.attachHandler(kAIFIFOOverflowSource, &overflow, nullptr, status);
    dispatcher.attachHandler(kAIFIFODataSource, &data, nullptr, status);

    overflow.primary = [&] {
        // Wiping the shadow between the two handlers must not hide the waiting data, so data is
        // still served and reads becomes 1.
        boardMap.setRegister(kAIFIFOInterruptStatus, 0, nullptr);
        return 0u;
    };
    volatileWrite32(device.getAddress() + 0x468, kBothWait);
    EXPECT_EQ(nKvHostSim::runInterruptRound(*device.getBus()), 2u);
    EXPECT_EQ(reads, 1u);

    overflow.primary = [&] {
        // Switching the source off in the first handler does count: data is skipped in this round
        // and reads stays 1.
        dispatcher.disableSource(kAIFIFODataSource, status);
        return 1u;
    };
    volatileWrite32(device.getAddress() + 0x468, kBothWait);
    EXPECT_EQ(nKvHostSim::runInterruptRound(*device.getBus()), 2u);
    EXPECT_EQ(reads, 1u);
    EXPECT_EQ(status.code, 0);
}

// Tasks come and go while the board keeps interrupting, each with handlers of its own that are gone after the
// detach.
TEST(tTarselAcquisitionTest, SourcesComeAndGoWhileTheBoardInterrupts) {
    tTestBoard test;
    tTarselInterruptDispatcher& dispatcher = test.getDispatcher();
    tTarselSylvar& fifo = test.getBoardMap();
    // Zero scans make the record endless, so the interrupts go on until kStopAI.
    arm(test, 1, 0, 2000, &test.status);
    test.getMap().writeField(kStartRecord, 1, &test.status);

    const auto useSource = [&](u32 source) {
        for (u32 round = 0; round < 40; ++round) {
            nKvDiag100::tStatus2 status;
            const u32 reports = 1 + round % 4;
            std::atomic<u32> primaries = 0, secondaries = 0, calls = 0;
            // A new handler for each round is freed soon after its detach, so a late call would
            // run into memory that is gone.
            const auto handler = std::make_unique<tHandler>();
            handler->primary = [&] {
                // The data source must be emptied here, or it would go on asking for service.
                while (source == kAIFIFODataSource && fifo.readField(kWordCount, nullptr) != 0)
                    fifo.readRegister(kAIFIFOData, nullptr);
                ++calls;
                // One report is under way at a time, so none can stand in for another.
                if (primaries != secondaries || primaries == reports)
                    return 1u;
                ++primaries;
                return 2u;
            };
            handler->secondary = [&] { ++secondaries; };
            dispatcher.attachHandler(source, handler.get(), handler.get(), status);
            dispatcher.enableSource(source, status);
            // Now and then the last report meets the detach.
            const u32 awaited = round % 2 == 0 ? reports : reports - 1;
            // Odd rounds wait for one report fewer: round 3 has 4 reports and waits for 3, so the
            // fourth may still be pending at the detach.
            const bool hasAll = comesTrue([&] { return secondaries >= awaited; });
            dispatcher.disableSource(source, status);
            dispatcher.detachHandler(source, status);
            // Checked only after the detach, because a failed ASSERT returns from the lambda and
            // frees the handler.
            ASSERT_TRUE(hasAll) << "a deferred report was lost";
            // Nothing may be called once detachHandler has returned, so the sum must not move
            // after the yield.
            const u32 last = calls + secondaries;
            tThreadUtility::yield();
            EXPECT_EQ(calls + secondaries, last);
            // Not an equality, as the detach may drop a report whose secondary stage has not run
            // yet.
            EXPECT_LE(secondaries, primaries);
            EXPECT_EQ(status.code, 0);
        }
    };
    std::vector<std::thread> tasks;
    for (const u32 source : {kSampleStartSource, kSampleEndSource, kAIFIFODataSource})
        tasks.emplace_back(useSource, source);
    // The tasks are joined before the record is stopped, so that the last of them still gets its
    // interrupts.
    for (std::thread& task : tasks)
        task.join();
    test.getMap().writeField(kStopAI, 1, &test.status);
    EXPECT_EQ(test.status.code, 0);
}

}  // namespace
