// Boards that break in the middle of a run. Whoever ends the run comes back soon, and nobody reads samples
// that the board never took.
#include "everyBoard/tFunctionRig.h"
#include "support/tWorker.h"

namespace nTest {
namespace {

// The longest that ending a run may take. It lies far below the 20 s of a stuck register and the
// reader's own timeout, so a driver that merely waits for either of them fails.
constexpr u64 kSoon = 4 * kSecond;

// A test starts a run, breaks the board, ends the run in one of three ways and measures how long
// that takes. `mend` then brings the board back for the next combination.
struct BrokenBoard : tFunctionRig {
    struct tEnd {
        const char* name;
        std::function<void()> act;
    };
    // The functions look up `task` when they are called, so they act on the task of the current
    // round.
    const tEnd kEnds[3]{{"stop", [this] { task->stop(status); }},
                        {"abort", [this] { task->abort(status); }},
                        {"removal", [this] { device.remove(); }}};

    bool hasLargeMemory() const { return model.hasClockedLines && !model.isNewer; }

    // For a while only, so that a driver that believes it comes back too, and fails the test.
    struct tStuckBits {
        // Bits in `set` read as 1 and bits in `cleared` as 0; where both name a bit, `cleared`
        // wins.
        u32 offset, set, cleared;
    };
    void stick(const std::vector<tStuckBits>& registers) {
        constexpr u64 kWhile = 20 * kSecond;
        // At 200 µs an access, the 20 s of the fault have room for about 100,000 of them.
        board.setImperfections({.accessTime = 200 * kMicrosecond});  // so that seconds take few of them
        // The function outlives this call, so it copies the list of registers and the moment at
        // which the fault ends.
        board.setReadFault([=, end = tPlatformClock::now() + kWhile](const auto& read) {
            u32 value = read.value;
            for (const auto& [offset, set, cleared] : registers)
                if (read.space == 0 && read.offset == offset && tPlatformClock::now() < end)
                    value = (value | set) & ~cleared;
            // For example, 0x04 read with set 0x08 and cleared 0x04 becomes 0x08.
            return value;
        });
    }
    // The faults go first, so that the task and the driver can leave a board that answers
    // properly. The errors of the break are taken away before the insertion, whose own code is
    // checked.
    void mend() {
        board.setReadFault({});
        board.setImperfections({});
        task.reset();
        EXPECT_EQ(device.remove(), 0u) << "left behind";
        takeCode();
        board.setPlugged(true);  // now, because nobody would acknowledge its interrupts before
        device.insert(status);
        EXPECT_EQ(takeCode(), 0);
    }
};
INSTANTIATE_TEST_SUITE_P(, BrokenBoard, testing::ValuesIn(kModels), nameOfRow);

// Combines each transfer mechanism and buffer size with each fault that the model can have and
// each way to end the run. `code` is what a waiting reader gets if it notices the fault before the
// run is ended.
TEST_P(BrokenBoard, GivesNoSamplesWhenItsFIFONeverRunsEmpty) {
    constexpr u32 kInputs = 2, kClocks = 20;
    const struct {
        const char* name;
        bool isPossible;
        std::function<void()> act;
        i32 code;
    } faults[]{
        {"words and single samples for ever", model.isNewer, [this] { stick({{0x44C, 0b101, 0}}); },
         kStatusFIFONotEmptied},
        {"always five words", model.isNewer, [this] { stick({{0x44C, 0x50004, 0}}); }, kStatusFIFONotEmptied},
        {"never empty", !model.isNewer,
         [this] { stick({hasLargeMemory() ? tStuckBits{0x204, 0, 1 << 2} : tStuckBits{0x04, 0, 1 << 12}}); },
         kStatusFIFONotEmptied},
        {"stuck status", hasLargeMemory(), [this] { stick({{0x204, 1 << 3, 1 << 2}}); },
         kStatusFIFONotEmptied},
        {"stuck status and write position", hasLargeMemory(),
         [this] { stick({{0x204, 1 << 3, 1 << 2}, {0x218, 0x1000, ~0x1000u}}); }, kStatusFIFONotEmptied},
        {"no FPGA image", hasLargeMemory() && model.outputs != 0, [this] { board.coldStart(); },
         kStatusHardwareTimeout},
        {"pulled out", true, [this] { board.setPlugged(false); }, kStatusHardwareTimeout},
    };
    // A buffer that overwrites has room for everything, and another one is full before the FIFO says that it
    // is empty.
    const struct {
        i32 mechanism, overwriteMode;
        u32 scans;
    } runs[]{{kDMA, kOverwrite, 1'000'000},
             {kDMA, kDoNotOverwrite, 1000},
             {kInterrupts, kOverwrite, 1'000'000},
             {kInterrupts, kDoNotOverwrite, 1000}};
    for (const auto& [mechanism, overwriteMode, wanted] : runs) {
        for (const auto& fault : faults) {
            for (const tEnd& end : kEnds) {
                if (!fault.isPossible)
                    continue;
                SCOPED_TRACE(testing::Message()
                             << mechanism << ", " << wanted << ", " << fault.name << ", " << end.name);
                useInputs(kInputs, 50'000);
                set(kSampleMode, kContinuous);
                set(kSampleClockSource, u"PFI1");  // so that no sample comes once the board is broken
                set(kAITransferMechanism, mechanism);
                set(kOverwriteMode, overwriteMode);
                set(kInputBufferSize, wanted);
                // The expected samples below are counted from scan 0 of this run.
                device.restartInputs();
                task->start(status);
                std::vector<i16> codes(wanted * kInputs);
                u32 scans = 0;
                tStatus2 result;
                // Asks for far more scans than the 20 clocks bring, so it is still waiting when
                // the board breaks. It has its own status, because the main thread goes on using
                // `status`.
                tWorker reader([&] { scans = task->readRaw(codes.data(), wanted, 60'000, result); });
                pulse(1, kClocks);
                fault.act();
                // The clock starts after the fault, so that only the ending is timed.
                const u64 begin = tPlatformClock::now();
                end.act();
                EXPECT_LT(tPlatformClock::now() - begin, kSoon);
                reader.waitForEnd();
                // Either the reader finds the fault itself or the end of the run cancels it first;
                // both are right.
                EXPECT_TRUE(result.code == fault.code || result.code == kStatusCancelled) << result.code;
                // The codes lie scan by scan: with two inputs, index 5 is input 1 of scan 2.
                for (u32 index = 0; index < scans * kInputs; ++index)
                    ASSERT_EQ(codes[index], device.getExpectedSample(device.getDescriptor(), index % kInputs,
                                                                     index / kInputs))
                        << index;
                mend();
            }
        }
    }
}

// The large memory calls itself not empty in the middle of a run. Its positions tell the truth.
TEST_P(BrokenBoard, GivesNoSamplesBeforeTheyCome) {
    constexpr u32 kInputs = 2;
    for (const i32 mechanism : {kInterrupts, kProgrammedIO}) {
        if (!hasLargeMemory())
            continue;
        useInputs(kInputs, 10'000);
        set(kSampleMode, kContinuous);
        set(kAITransferMechanism, mechanism);
        // Programmed I/O is tried without a buffer.
        if (mechanism == kProgrammedIO)
            set(kInputBufferSize, 0);
        device.restartInputs();
        task->start(status);
        stick({{0x204, 1 << 3, 1 << 2}});
        i16 scan[kInputs];
        // Reads single scans until one fails. Those that came have to be the board's next ones in
        // order; a sample read too early would differ.
        for (u32 round = 0; round < 100 && task->readRaw(scan, 1, 100, status) == 1; ++round)
            for (u32 input = 0; input < kInputs; ++input)
                ASSERT_EQ(scan[input], device.getExpectedSample(device.getDescriptor(), input, round))
                    << mechanism << " " << round;
        // The loop may also end after 100 good rounds, so the error is asked for separately.
        EXPECT_EQ(takeCode(), kStatusFIFONotEmptied) << mechanism;
        mend();
    }
}

// Its reads answer all ones then.
TEST_P(BrokenBoard, MayBePulledOutWhileItRuns) {
    for (const tFunction& function : listFunctions()) {
        for (const tEnd& end : kEnds) {
            SCOPED_TRACE(testing::Message() << function.name << ", " << end.name);
            function.describeTask();
            // An output needs its values before it starts.
            if (function.data == kWritten)
                startWith(tValues(kCount));
            else
                task->start(status);
            // The function has to be running without an error before the board is pulled out, or
            // the ending would prove nothing.
            ASSERT_EQ(takeCode(), 0);
            board.setPlugged(false);
            const u64 begin = tPlatformClock::now();
            end.act();
            EXPECT_LT(tPlatformClock::now() - begin, kSoon);
            mend();
        }
    }
}

}  // namespace
}  // namespace nTest
