/*
 * Runs an input stream from a simulated FIFO over DMA channel 0 into a host ring and checks what
 * the reader gets, how the end of a run is told and how often. Worker threads play the board: they
 * fill the FIFO, report the end or cancel while the test's own thread reads or stops. The samples
 * count up from zero, so a lost, doubled or misplaced one breaks the comparison in readRamp().
 * Loops that run a task again reset the FIFO and task.next together, because both sides of the
 * ramp must begin at zero.
 */
#include <gtest/gtest.h>

#include "kvbufp/dmaSupervisors.h"
#include "kvhostp/iSync.h"
#include "kvhostp/simulatedBus/tSimulatedBoard.h"
#include "kvhostp/tPlatformClock.h"
#include "support/tTestDevice.h"
#include "support/tWorker.h"
#include "tStreamTask.h"

namespace {

using nKvDiag100::tStatus2;

// Holds a ramp of 16-bit samples, gives it to DMA channel 0 two at a time, and never looks again by itself.
class tFIFO : public nKvHostSim::tSimulatedBoard, public nKvSerial100::iReadable<u8> {
  public:
    void fill(u32 samples) {
        const auto changing = change();
        filled_ += samples;
    }
    u32 getLevel() {
        const auto changing = change();
        return filled_ - taken_;
    }
    void clear() {
        const auto changing = change();
        filled_ = taken_ = 0;
    }

    // Gives whole samples only and never more than the level. With count 5 and three samples held,
    // two samples move and 4 is returned.
    u32 read(u8* target, u32 count, tStatus2&) override {
        const auto changing = change();
        const u32 samples = std::min(count / 2, filled_ - taken_);
        copy(target, samples);
        taken_ += samples;
        return samples * 2;
    }
    // Answers one sample's size for every level above zero, so a caller that goes by this count
    // has to ask again after each read.
    u32 getReadableCount(tStatus2&) override { return getLevel() != 0 ? 2 : 0; }

  private:
    // Moves samples in pairs, to match the 4 bytes per transfer that tStreamTask sets, and leaves
    // an odd last one for read(). Of 101 samples, 100 can go to the channel and one stays. kNever
    // fits because nothing becomes due here with time alone.
    u64 advance(u64) override {
        std::array<u8, 4000> block;
        while (filled_ - taken_ >= 2) {
            const u32 samples = std::min<u32>((filled_ - taken_) & ~1u, block.size() / 2);
            copy(block.data(), samples);
            // The channel may take less than it is offered. Only what it took leaves the FIFO, so
            // the rest keeps its place in the ramp, and a short answer ends the loop instead of
            // offering the same samples again at once.
            const u32 given = giveToChannel(0, block.data(), samples * 2) / 2;
            taken_ += given;
            if (given < samples)
                break;
        }
        return tPlatformClock::kNever;
    }
    u32 read(u32, u32, u32) override { return 0; }
    void write(u32, u32, u32, u32) override {}
    bool isInterruptAsserted() const override { return false; }

    // Numbers the samples from taken_, so callers must raise taken_ only after the copy. The low
    // byte comes first: sample 300 becomes 44 and 1.
    void copy(u8* target, u32 samples) const {
        for (u32 i = 0; i < samples; ++i) {
            target[2 * i] = static_cast<u8>(taken_ + i);
            target[2 * i + 1] = static_cast<u8>((taken_ + i) >> 8);
        }
    }

    // Both count samples since clear(), and their difference is the level. Resetting just one of
    // them would spoil the level.
    u32 filled_ = 0, taken_ = 0;
};

class Stream : public testing::Test {
  protected:
    // What a tap does when the record has ended and the FIFO has run empty.
    void reportEnd(i32 code = 0) {
        // The outcome of the record goes in end, while status is local so that a worker can call
        // this while the test's thread uses task.status.
        tStatus2 end, status;
        end.setStatusCode(code, "", "", 0);
        task.getCoordinator().reportEnd(end, status);
    }

    // The order matters: the device holds the FIFO's address and the task names the device, so the
    // task must be destroyed first and the FIFO last.
    tFIFO fifo;
    tTestDevice device{&fifo};
    tStreamTask task{tTestDevice::kID};
};

// Aggregates of one and of three samples; totals that do and don't fill the last transfer unit; rings that
// hold the record, and rings that DMA finds full again and again.
TEST_F(Stream, AFiniteRecordComesWholeByDMAAndEndsCleanOnce) {
    // Total and buffer size count aggregates, not samples. 1001 aggregates of one sample are 2002
    // bytes, which leaves 2 bytes after 500 transfers of 4; 3 x 333 gives 999 samples, odd as
    // well.
    for (const auto& [channels, total, bufferSize] :
         {std::array<u32, 3>{1, 1000, 1000}, {1, 1001, 1001}, {1, 10'001, 40}, {3, 333, 1}, {3, 1000, 90}}) {
        SCOPED_TRACE(testing::Message() << channels << " x " << total << " in " << bufferSize);
        task.file(channels * 2, bufferSize, total);
        // Lets the coordinator read the FIFO directly, since advance() never hands over an odd
        // last sample.
        task.getCoordinator().setDeviceFIFOReadable(&fifo, task.status);
        task.commit();
        for (u32 run = 0; run < 3; ++run) {
            fifo.clear();
            task.next = task.completions = 0;
            task.start();
            tWorker board([&] {
                // 1000 samples come as 333 and 667, so the first portion ends in the middle of a
                // pair and one sample has to wait for the second.
                fifo.fill(total * channels / 3);
                fifo.fill(total * channels - total * channels / 3);
                // A level of 1 may be the odd sample that DMA cannot take, so waiting for zero
                // here could last forever.
                while (fifo.getLevel() > 1)
                    tThreadUtility::sleep(1);
                reportEnd();
                fifo.fill(50);  // it goes on until it is stopped
                // This error comes after the record is complete and must change nothing: the
                // checks below find one done event, with code 0.
                reportEnd(kStatusFIFOOverflow);
            });
            EXPECT_EQ(task.readRamp(total), total);
            EXPECT_EQ(task.completions, 1u);
            board.waitForEnd();
            task.stop();
            EXPECT_EQ(task.takeCode(), 0);
            // A read past the finished record gives nothing at once and names the end as the
            // reason, which sets it apart from a time-out.
            EXPECT_EQ(task.readRamp(1), 0u);
            EXPECT_EQ(task.takeCode(), kStatusRunHasEnded);
            EXPECT_EQ(task.takeDoneEvents(), std::vector<i32>{0});
            EXPECT_EQ(task.completions, 1u);
        }
        task.uncommit();
    }
}

TEST_F(Stream, ARunThatIsCutOffOrFailsGivesItsSamplesAndThenSaysSo) {
    task.file(2, 1000, 1000);
    task.control(task.kCoordinator, nKvRt100::kControlCommit);  // the stream runs without it
    // With the warning, stop() alone cuts the run off at 600 of 1000 samples. The error is
    // reported before stop(), and both must leave the 600 samples readable.
    for (const i32 code : {kWarningStoppedEarly, kStatusFIFOOverflow}) {
        fifo.clear();
        task.next = 0;
        task.start();
        fifo.fill(600);
        if (code < 0)
            reportEnd(code);
        task.stop();
        EXPECT_EQ(task.takeCode(), 0);
        auto& supervisor = task.get<nKvStream100::iInputStreamPrimitiveSupervisor>(task.kStream);
        EXPECT_EQ(supervisor.getInputStream(task.status)->getAvailableSamples(task.status), 600u);
        EXPECT_EQ(task.readRamp(1000), 600u);
        EXPECT_EQ(task.takeCode(), code);
        // A warning counts as a clean end in the done event, so only a negative code is expected
        // there.
        EXPECT_EQ(task.takeDoneEvents(), std::vector<i32>{std::min(code, 0)});
    }
    EXPECT_EQ(task.completions, 0u);
}

// Whoever waits for the end reads only after it, and then the whole record without a time-out.
TEST_F(Stream, TheEndOfARecordIsToldOnceAlsoWhenItsRestHasNoRoom) {
    nKvRt110::tSoftwareActionStream& events = task.runtime->getSoftwareActionStream();
    task.file(2, 100, 301);
    task.getCoordinator().setDeviceFIFOReadable(&fifo, task.status);
    task.commit();
    for (u32 run = 0; run < 3; ++run) {
        fifo.clear();
        task.next = 0;
        task.start();
        const u64 ends = events.countEnds();
        fifo.fill(60);
        task.getCoordinator().announceEnd();
        EXPECT_EQ(events.countEnds(), ends) << "DMA goes on by itself";
        // 60 and 241 make the 301 samples of the record, far more than the 100 the ring is filed
        // with, and nobody has read yet. The end is announced twice but may be told once.
        fifo.fill(241);
        task.getCoordinator().announceEnd();
        task.getCoordinator().announceEnd();
        events.waitForEndAfter(ends, 5000);
        tWorker tap([&] {
            while (fifo.getLevel() > 1)
                tThreadUtility::sleep(1);
            reportEnd();
        });
        // A time-out of 0 must do for all 301 samples, because the end has been told already.
        EXPECT_EQ(task.readRamp(301, 0), 301u);
        tap.waitForEnd();
        task.stop();
        EXPECT_EQ(task.takeCode(), 0);
        EXPECT_EQ(events.countEnds(), ends + 1);
    }
}

// The record's last 20 bytes fill no block of a FIFO. They keep their room also when DMA could have them now,
// because what it has taken may still be on its way.
TEST_F(Stream, DMALeavesRoomForTheSamplesThatAreFetchedAtTheEnd) {
    task.file(2, 100, 106);
    task.commit();
    task.start();
    fifo.fill(106);
    // The ring of 100 samples keeps room for the last 10, so DMA gets 90 of the 106 and 16 stay.
    EXPECT_EQ(fifo.getLevel(), 16u);
    EXPECT_EQ(task.readRamp(90, 0), 90u);
    task.stop();
}

TEST_F(Stream, WhoeverEndsARunFirstEndsItAlone) {
    task.file(2, 100, 101);
    task.getCoordinator().setDeviceFIFOReadable(&fifo, task.status);
    task.commit();
    // Even runs fill the whole record and odd ones only 60 samples; each third run also stops amid
    // the reports. The many rounds vary who comes first.
    for (u32 run = 0; run < 500; ++run) {
        fifo.clear();
        task.next = task.completions = 0;
        task.start();
        {
            const tWorker board([&] { fifo.fill(run % 2 == 0 ? 101 : 60); });
            const tWorker clean([&] { reportEnd(); });
            const tWorker failing([&] { reportEnd(kStatusFIFOOverflow); });
            const tWorker late([&] { reportEnd(kStatusConverterOverrun); });
            if (run % 3 == 0)
                task.stop();
        }
        task.stop();
        EXPECT_EQ(task.takeCode(), 0);
        // Asks for one sample more than the record has, so that the read runs into the end and
        // brings back its reason.
        const u32 count = task.readRamp(102);
        const i32 code = task.takeCode();
        EXPECT_EQ(task.next, count);
        EXPECT_EQ(task.completions, count == 101 ? 1u : 0u);
        EXPECT_EQ(code == kStatusRunHasEnded, count == 101) << code;
        // Three reports and up to two stops compete, yet one event is expected, with the same
        // outcome that the reader got.
        EXPECT_EQ(task.takeDoneEvents(), std::vector<i32>{code == kStatusRunHasEnded || code > 0 ? 0 : code});
    }
}

TEST_F(Stream, ACancelWakesTheReaderAndTheTaskGoesOn) {
    task.file(2, 1000, 0);
    for (u32 run = 0; run < 20; ++run) {
        fifo.clear();
        task.next = 0;
        task.commit();
        task.start();
        fifo.fill(100);
        {
            const tWorker canceller([&] {
                tStatus2 status;
                tThreadUtility::sleep(run % 3);
                task.runtime->requestCancel(status);
            });
            // Only 100 of the 1000 samples ever come and there is no time limit, so nothing but
            // the cancel can wake this read. It gives all that came or nothing.
            const u32 count = task.readRamp(1000, kWaitForever);
            EXPECT_TRUE(count == 100 || count == 0) << count;
            EXPECT_EQ(task.takeCode(), kStatusCancelled);
        }
        // Ends the cancel, after which the next round commits and starts the same blocks without
        // filing them again.
        task.runtime->commitCancel(task.status);
        EXPECT_EQ(task.takeCode(), 0);
    }
}

TEST_F(Stream, EachChannelServesOneTask) {
    std::vector<std::unique_ptr<nKvBufD100::tDMATapPrimitiveSupervisor>> taps;
    task.channel.setDeviceGUID(task.kDevice, task.status);
    for (u32 i = 0; i < 9; ++i) {
        taps.push_back(std::make_unique<nKvBufD100::tDMATapPrimitiveSupervisor>());
        taps.back()->initialize(task.channel, nullptr, task.status);
        taps.back()->reserveResource(task.status);
        // Taps 0 to 7 get the channel of their own number. The ninth finds none free.
        EXPECT_EQ(taps.back()->getDMAChannelNumber(task.status), i < 8 ? i : 0xFFFFFFFF);
    }
    EXPECT_EQ(task.takeCode(), kStatusHeldByOther);
    taps[5]->releaseResource(task.status);
    // Channel 5 is the only free one now, so tap 8 must get it, and tap 5 has nothing left to
    // start.
    taps[8]->reserveResource(task.status);
    EXPECT_EQ(taps[8]->getDMAChannelNumber(task.status), 5u);
    taps[5]->control(nKvRt100::kControlStart, nullptr, nullptr, task.status);
    EXPECT_EQ(task.takeCode(), kStatusObjectMissing);
    taps[5]->control(4102, nullptr, nullptr, task.status);
    EXPECT_EQ(task.takeCode(), kStatusNotSupported);
    task.channel.setDeviceGUID({}, task.status);
    taps[5]->deploy(task.channel, task.status);
    taps[5]->reserveResource(task.status);
    EXPECT_EQ(task.takeCode(), kStatusResourceGone) << "its board has gone";
    taps[5]->deploy(task.stream, task.status);
    EXPECT_EQ(task.takeCode(), kStatusWrongClass);
}  // the device finds nothing left over although nobody has released the others

}  // namespace
