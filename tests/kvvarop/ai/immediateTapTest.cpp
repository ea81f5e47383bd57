/*
 * Drives the tap that hands scans to a reading thread, on a rig whose FIFO, converter, engine and
 * interrupt sources the tests control. They put numbered samples into the FIFO, raise sampleEnd or
 * recordEnd, or hook converter.nextLook and engine.onStart to make something happen in the middle
 * of a read. Then they compare the samples, scansDone and the code in result. startRun begins a
 * run and endRun ends it; detach and release follow where a tap is set up anew. Since result
 * carries over from read to read, takeCode empties it.
 */
#include "kvvarop/ai/taps/tBaseAIImmediateTap.h"

#include <algorithm>
#include <numeric>

#include "kvchipp/runAtomically.h"
#include "kvdiagp/description.h"
#include "support/tWorker.h"
#include "support/times.h"
#include "tAIRig.h"

namespace nSylP100 {
namespace {

const nKvBroker100::tGUID kDevice(std::array<u32, 4>{1, 2, 3, 4});

// Picks a board by its scanCountOffset, 0 for the fixture's tap and 3 for the lagging one below,
// and throws when no board has it.
const nSylRLP100::tAIRecord& getRecord(u32 scanCountOffset) {
    for (const nSylRLP100::tBoardDescriptor& board : nSylRLP100::getBoardDescriptors()) {
        if (board.aiRecord->converter->parameters->scanCountOffset == scanCountOffset)
            return *board.aiRecord;
    }
    throw std::invalid_argument("no such board");
}

class ImmediateTap : public tAIRig, public nKvRt110::iSoftwareActionStreamWritable {
  protected:
    ImmediateTap() { setChannels(2); }
    ~ImmediateTap() override { endRun(tap); }

    std::vector<u16> read(u32 scans, u32 timeout = 10) {
        // The ramp values stay far below 0xFFFF, so the first one left marks where the tap stopped
        // writing. The returned samples may thus include an incomplete scan, which scansDone does
        // not count.
        std::vector<u16> samples(1000, 0xFFFF);
        const u32 done = tap.readScans(samples.data(), scans, timeout, kMilliseconds, result);
        samples.resize(std::find(samples.begin(), samples.end(), 0xFFFF) - samples.begin());
        scansDone = done;
        return samples;
    }
    i32 takeCode() {
        const i32 code = std::exchange(result.code, 0);
        result.clear();
        return code;
    }
    void post(const nKvRt110::iSoftwareAction&, tStatus2&) override { ++doneEvents; }
    void registerAction(u32, tStatus2&) override {}
    void unregisterAction(u32, tStatus2&) override {}

    tBaseAIImmediateTap tap{kDevice, getRecord(0), frontEnd, path, converter, engine, fifo};
    tStatus2 result;
    u32 scansDone = 0;
    u32 doneEvents = 0;
};

using tSamples = std::vector<u16>;

TEST_F(ImmediateTap, GivesScansInOrderAndAScanThatWasCutOffWhole) {
    setChannels(3);
    startRun(tap);
    EXPECT_TRUE(tap.isFirstRead());
    // 8 samples are two scans of three and two samples over. The second read hands these two out
    // but counts no scan; the tap keeps them, and the third read delivers them again at the head
    // of the whole scan 6, 7, 8.
    fifo.put(8);
    EXPECT_EQ((tSamples{0, 1, 2, 3, 4, 5}), read(2));
    EXPECT_FALSE(tap.isFirstRead());
    EXPECT_EQ(2u, scansDone);
    EXPECT_EQ((tSamples{6, 7}), read(2));
    EXPECT_EQ(0u, scansDone);
    EXPECT_EQ(kDevice, *result.getDescription()->getDeviceGUID());
    EXPECT_EQ(kStatusTimeout, takeCode());
    fifo.put(4);
    EXPECT_EQ((tSamples{6, 7, 8, 9, 10, 11}), read(2));
    EXPECT_EQ(2u, scansDone);
    EXPECT_EQ(0, result.code);
}

TEST_F(ImmediateTap, ANewRunBeginsWithAWholeScan) {
    setChannels(3);
    startRun(tap);
    fifo.put(2);
    EXPECT_EQ((tSamples{0, 1}), read(1));
    EXPECT_EQ(kStatusTimeout, takeCode());
    disarm(tap);
    arm(tap);
    fifo.put(4);
    // The cut-off samples 0 and 1 belonged to the old run. Joined to the new ones, they would
    // shift the channels by two places.
    EXPECT_EQ((tSamples{2, 3, 4}), read(1));
    EXPECT_EQ(0, takeCode());
}

// Channels A, B, C and D; C gives no sample, and B and D end a group.
TEST_F(ImmediateTap, ReadsGroupByGroup) {
    tAIChannelEntry entry;
    frontEnd.clearChannels(status);
    for (const bool isGroupEnd : {false, true, true, true}) {
        entry.isGroupEnd = isGroupEnd;
        // The third entry, C, is added when the list holds two. A scan then has three samples in
        // groups of two (A, B) and one (D), so read(3) takes 3 and 4, then 5, then 6 and 7.
        entry.positiveInput =
            frontEnd.getChannels().size() == 2 ? nSylRLP100::kPointNone : nSylRLP100::kPointGround;
        frontEnd.addChannel(entry, status);
    }
    engine.setReferenceTrigger(kAISoftwareStop, kAINotInverted, 0, 0, status);
    startRun(tap);
    fifo.put(12);
    EXPECT_EQ((tSamples{0, 1}), read(1));
    EXPECT_EQ((tSamples{2}), read(1));
    EXPECT_EQ((tSamples{3, 4, 5, 6, 7}), read(3));
    EXPECT_EQ((tSamples{8}), read(1));
}

TEST_F(ImmediateTap, RefusesASourceWithoutScans) {
    engine.setReferenceTrigger(5, 0, 0, 0, status);
    startRun(tap);
    fifo.put(4);
    EXPECT_TRUE(read(1).empty());
    EXPECT_EQ(kStatusInconsistent, takeCode());
}

TEST_F(ImmediateTap, ReadsTheLastSampleWithoutAPartnerWhenTheRecordHasEnded) {
    setChannels(1);
    startRun(tap);
    fifo.put(3);
    // The third sample fills only half a FIFO word and is not released before the record has
    // ended.
    EXPECT_EQ((tSamples{0, 1}), read(3));
    EXPECT_EQ(kStatusTimeout, takeCode());
    sources.recordEnd.raise();
    EXPECT_EQ((tSamples{2}), read(1));
    EXPECT_EQ(0, result.code);
}

TEST_F(ImmediateTap, EndsWithTheRecord) {
    engine.setScanCount(10, status);
    // With an offset of 3 the scan count runs ahead of the samples, so of 10 counted scans 7 can
    // be read. A read after those reports the end of the run and not a timeout.
    tBaseAIImmediateTap lagging(kDevice, getRecord(3), frontEnd, path, converter, engine, fifo);
    lagging.settings.waiterMode = tWaiterMode::kNone;
    startRun(lagging);
    tSamples samples(100);
    EXPECT_EQ(0u, lagging.readScans(samples.data(), 1, 10, kMilliseconds, result))
        << "no scan, and none counted";
    fifo.put(20);
    EXPECT_EQ(7u, lagging.readScans(samples.data(), 100, 10, kMilliseconds, result));
    EXPECT_EQ(0, result.code);
    EXPECT_EQ(0u, lagging.readScans(samples.data(), 1, 10, kMilliseconds, result));
    EXPECT_EQ(kStatusRunHasEnded, takeCode());
    arm(lagging);
    fifo.put(20);
    EXPECT_EQ(7u, lagging.readScans(samples.data(), 100, 10, kMilliseconds, result));
    // The fixture's destructor ends the run of tap only.
    endRun(lagging);
}

TEST_F(ImmediateTap, ReportsLostSamples) {
    startRun(tap);
    fifo.put(2);
    fifo.isOverflowing = true;
    EXPECT_EQ((tSamples{0, 1}), read(2));
    EXPECT_EQ(1u, scansDone);
    EXPECT_EQ(kStatusFIFOOverflow, takeCode());
    converter.hasOverrun = true;
    fifo.put(2);
    read(1);
    EXPECT_EQ(0u, scansDone);
    EXPECT_EQ(kStatusConverterOverrun, takeCode());
}

// The FIFO has room for 16 scans, and more are always there.
TEST_F(ImmediateTap, ALongReadHearsOfALossAndACancelAfterEachFIFO) {
    const auto readUntilSecondLook = [this](std::function<void()> event) {
        startRun(tap);
        fifo.put(400);
        // The first look only plants the event, which therefore takes place at the second.
        converter.nextLook = [this, event] { converter.nextLook = event; };
        tSamples samples = read(200);
        samples.resize(2 * scansDone);
        tSamples ramp(samples.size());
        std::iota(ramp.begin(), ramp.end(), samples.at(0));
        EXPECT_EQ(samples, ramp);
        fifo.clear(status);
        endRun(tap);
        tap.detach(status);
        return scansDone;
    };
    // The cancel at the second look takes effect after two loads of 16 scans.
    EXPECT_EQ(readUntilSecondLook([this] { tap.cancel(); }), 32u);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(readUntilSecondLook([this] { converter.hasOverrun = true; }), 24u)
        << "16, and what the first look found behind them";
    EXPECT_EQ(takeCode(), kStatusConverterOverrun);
    converter.hasOverrun = false;
    tap.settings.isCounted = true;  // one by one
    EXPECT_EQ(readUntilSecondLook([this] { tap.cancel(); }), 2u);
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(ImmediateTap, LooksOnceWithoutAWaiter) {
    tap.settings.waiterMode = tWaiterMode::kNone;
    startRun(tap);
    const u64 start = tPlatformClock::now();
    EXPECT_TRUE(read(1, 5000).empty());
    EXPECT_EQ(0, result.code);
    EXPECT_LT(tPlatformClock::now() - start, kMillisecond);
}

TEST_F(ImmediateTap, WakesForALastSampleThatOnlyTheRecordsEndReleases) {
    setChannels(1);
    tap.settings.waiterMode = tWaiterMode::kBlocking;
    startRun(tap);
    fifo.put(3);
    sources.sampleEnd.raise();
    const tWorker board([this] {
        tThreadUtility::sleep(5);
        sources.recordEnd.raise();
    });
    EXPECT_EQ((tSamples{0, 1, 2}), read(3, 100));
    EXPECT_EQ(0, result.code);
}

TEST_F(ImmediateTap, SleepsUntilTheScanIsThere) {
    tap.settings.waiterMode = tWaiterMode::kBlocking;
    startRun(tap);
    const u64 start = tPlatformClock::now();
    tWorker board([this] {
        for (u32 scan = 0; scan < 3; ++scan) {
            tThreadUtility::sleep(20);
            fifo.put(2);
            sources.sampleEnd.raise();
        }
        tThreadUtility::sleep(20);
        tap.cancel();
    });
    EXPECT_EQ((tSamples{0, 1, 2, 3, 4, 5}), read(4, 5000)) << "cancelled in the fourth";
    EXPECT_EQ(3u, scansDone);
    EXPECT_EQ(0, result.code);
    // Three scans and the cancel come 20 ms apart, 80 ms in all.
    EXPECT_NEAR(80, (tPlatformClock::now() - start) / kMillisecond, 1);
    board.waitForEnd();

    arm(tap);
    // The cancel held for the old run only, so after the arm this read waits out its 50 ms.
    EXPECT_TRUE(read(1, 50).empty());
    EXPECT_EQ(kStatusTimeout, takeCode());
}

TEST_F(ImmediateTap, AThreadThatIsHeldUpGetsTheScanThatCameMeanwhile) {
    for (const tWaiterMode mode : {tWaiterMode::kPoll, tWaiterMode::kBlocking, tWaiterMode::kYield}) {
        tap.settings.waiterMode = mode;
        startRun(tap);
        // The scan arrives during the look, and by then the clock is 20 ms on, past the timeout of
        // 10 ms. A reader that went by the clock alone would report a timeout although the scan is
        // there.
        converter.nextLook = [this] {
            fifo.put(2);
            time.advance(20 * kMillisecond);
        };
        EXPECT_EQ(2u, read(1, 10).size());
        EXPECT_EQ(0, takeCode());
        endRun(tap);
    }
}

TEST_F(ImmediateTap, AReadOfNothingTakesNothing) {
    setChannels(3);
    startRun(tap);
    fifo.put(2);
    EXPECT_EQ((tSamples{0, 1}), read(1));
    EXPECT_EQ(kStatusTimeout, takeCode());
    fifo.put(10);
    EXPECT_TRUE(read(0).empty());
    EXPECT_EQ(0, takeCode());
}

TEST_F(ImmediateTap, HearsOfAScanThatComesWhileItTakesAnother) {
    tap.settings.waiterMode = tWaiterMode::kBlocking;
    startRun(tap);
    fifo.put(2);
    // The wake-up for the second scan comes while the first is being taken. It must not be lost,
    // or the read would block until its timeout.
    converter.nextLook = [this] {
        fifo.put(2);
        sources.sampleEnd.raise();
    };
    EXPECT_EQ((tSamples{0, 1, 2, 3}), read(2));
    EXPECT_EQ(0, takeCode());
}

TEST_F(ImmediateTap, MayBeTakenDownWhileAnotherThreadReads) {
    for (const tWaiterMode mode : {tWaiterMode::kBlocking, tWaiterMode::kYield}) {
        tap.settings.waiterMode = mode;
        startRun(tap);
        // The reader has no deadline, so only the teardown can bring it out; otherwise waitForEnd
        // would hang.
        tWorker reader([this] { read(1, tDeadline::kNever); });
        tThreadUtility::sleep(5);
        endRun(tap);
        tap.detach(status);
        reader.waitForEnd();
        EXPECT_EQ(kStatusRunHasEnded, takeCode());
    }
}

// The error passes over a warning from an earlier call.
TEST_F(ImmediateTap, CallsAReadLateThatLeavesSamplesBehind) {
    const struct {
        i32 earlier;
        bool isWarning;
        i32 expected;
    } cases[] = {{0, false, kStatusLate},
                 {0, true, kWarningLate},
                 {kWarningStoppedEarly, false, kStatusLate},
                 {kWarningStoppedEarly, true, kWarningStoppedEarly}};
    for (const auto& each : cases) {
        tap.settings.isCounted = true;
        tap.settings.backlogIsWarning = each.isWarning;
        tap.settings.backlogGraceReads = 2;
        startRun(tap);
        fifo.put(2 * 10);
        // Ten scans lie ready and each read takes one, leaving 9, 8, 7 and 6. With two grace reads
        // the first three pass and the fourth is called late.
        for (const i32 expected : {each.earlier, each.earlier, each.earlier, each.expected}) {
            result.code = each.earlier;
            EXPECT_EQ(2u, read(1).size());
            EXPECT_EQ(expected, takeCode());
        }
        endRun(tap);
        tap.detach(status);
        tap.release(status);
        fifo.clear(status);
    }
    startRun(tap);
}

TEST_F(ImmediateTap, KeepsTheNewestScan) {
    tap.settings.isDraining = true;
    startRun(tap);
    fifo.put(10);
    // Five scans are there, samples 0 to 9, and draining leaves just the last.
    EXPECT_EQ((tSamples{8, 9}), read(1));
    EXPECT_EQ(1u, scansDone);

    tap.settings.isCounted = true;
    fifo.put(60);  // more than the FIFO can hold
    read(1);
    EXPECT_EQ(kStatusOverwritten, takeCode());
}

TEST_F(ImmediateTap, ACancelGivesNoOldScanForTheNewest) {
    tap.settings.isDraining = true;
    startRun(tap);
    fifo.put(10);
    tap.cancel();
    read(1);
    EXPECT_EQ(0u, scansDone);
    EXPECT_EQ(0, takeCode()) << "whoever cancels a running acquisition has a code of his own";

    fifo.put(10);
    engine.disarm(status);
    read(1);
    EXPECT_EQ(0u, scansDone);
    EXPECT_EQ(kStatusRunHasEnded, takeCode());
}

// On demand each read starts a record, and the samples around the one that counts are dropped.
TEST_F(ImmediateTap, StartsARecordForEachReadAndSkipsAroundTheScan) {
    setChannels(1);
    engine.setRetriggerable(1, status);
    // The first record brings 0 to 3, of which 0 and 1 are dropped before the scan and 3 after it,
    // leaving 2. Later records bring two samples and lose the second, which gives 4, 6 and 8.
    engine.onStart = [this] { fifo.put(engine.starts == 1 ? 4 : 2); };
    tap.settings.isPrimed = tap.settings.isSkipping = true;
    tap.settings.skipBeforeFirst = 2;
    tap.settings.skipAfterFirst = tap.settings.skipAfterLater = 1;
    tap.setDoneEventSink(this);
    startRun(tap);
    EXPECT_EQ((tSamples{2}), read(1));
    EXPECT_EQ((tSamples{4, 6, 8}), read(3));
    EXPECT_EQ(4u, engine.starts);
    EXPECT_EQ(0u, doneEvents);
    tap.stop(status);
    EXPECT_EQ(1u, doneEvents);
}

// Each scan comes only when the reader has looked for it once.
TEST_F(ImmediateTap, AwaitsTheScanThatItStartsAndDropsThatOfAnEarlierRead) {
    engine.setRetriggerable(1, status);
    tap.settings.isPrimed = true;
    u16 next = 0;
    for (const tWaiterMode mode :
         {tWaiterMode::kNone, tWaiterMode::kPoll, tWaiterMode::kYield, tWaiterMode::kBlocking}) {
        const auto bringScan = [this] {
            fifo.put(2);
            sources.sampleEnd.raise();
        };
        tap.settings.waiterMode = mode;
        startRun(tap);
        engine.onStart = {};
        EXPECT_TRUE(read(1).empty());
        EXPECT_EQ(kStatusTimeout, takeCode());
        engine.onStart = [&] { converter.nextLook = bringScan; };
        // The first look brings the scan of the read that timed out, and the start of the new
        // record lets the next look bring the wanted one. In the first pass 0 and 1 are dropped
        // and 2 and 3 returned; in the second, 4 and 5 are dropped and 6 and 7 returned. Even a
        // timeout of 0 does not keep the reader from awaiting the scan that it started.
        converter.nextLook = bringScan;
        next += 2;
        EXPECT_EQ((tSamples{next, u16(next + 1)}), read(1, 0));
        EXPECT_EQ(0, takeCode());
        next += 2;
        endRun(tap);
        tap.detach(status);
    }
}

// The interrupt stage acknowledges a record's end after it has told of it, and that must not be the next
// one's.
TEST_F(ImmediateTap, StartsNoRecordWhileAnInterruptIsServed) {
    engine.setRetriggerable(1, status);
    engine.onStart = [this] { fifo.put(2); };
    tap.settings.isPrimed = true;
    startRun(tap);
    const tWorker interrupt([this] {
        // The other thread holds the atomic section for 3 ms and read() comes after about 1 ms, so
        // it must wait before it starts its record. The count of starts is checked at the end of
        // the hold.
        nKvChip100::runAtomically(&getBus(), nullptr, [this] {
            tTimerTimeWasterSpin().sleep(3 * kMillisecond);
            EXPECT_EQ(0u, engine.starts);
        });
    });
    tThreadUtility::sleep(1);
    EXPECT_EQ((tSamples{0, 1}), read(1));
}

TEST_F(ImmediateTap, TellsTheApplicationOfTheEnd) {
    startRun(tap);
    sources.recordEnd.raise();  // nobody listens
    arm(tap);
    tap.setDoneEventSink(this);
    sources.recordEnd.raise();
    EXPECT_EQ(1u, doneEvents);
    // The end was already told when recordEnd was raised, so stop must not tell it a second time.
    tap.stop(status);
    EXPECT_EQ(1u, doneEvents);
}

}  // namespace
}  // namespace nSylP100
