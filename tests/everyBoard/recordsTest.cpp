// How the record of each model ends, whoever ends it, and what its owner hears of that.
#include "everyBoard/tModelRig.h"
#include "support/tWorker.h"

namespace nTest {
namespace {

using nSimulation::tFault;

// Each way in which the samples of a record get into the task's buffer.
struct tWay {
    const char* name;
    i32 mechanism;
    bool staysOnBoard;
};
constexpr tWay kWays[]{{"DMA", kDMA, false}, {"held", kDMA, true}, {"interrupts", kInterrupts, false}};

struct EveryRecord : tModelRig {
    static constexpr u32 kScans = 1000, kBefore = 500;
    static constexpr f64 kRate = 20'000;

    bool hasLargeMemory() const { return model.hasClockedLines && !model.isNewer; }
    bool isOffered(const tWay& way) const { return !way.staysOnBoard || hasLargeMemory(); }
    void describeRecord(const tWay& way) {
        useInputs(2, kRate, kScans);
        set(kAITransferMechanism, way.mechanism);
        if (way.mechanism == kDMA)
            set(kAITransferCondition, way.staysOnBoard ? kAfterAcquisition : kFIFONotEmpty);
        set(kReferenceTriggerType, kDigitalEdge);
        set(kReferenceTriggerDigitalSource, u"PFI1");
        set(kPreTriggerSamples, kBefore);
    }
};
INSTANTIATE_TEST_SUITE_P(, EveryRecord, testing::ValuesIn(kModels), nameOfRow);

TEST_P(EveryRecord, GivesNothingWhenItIsCutOff) {
    constexpr f64 kBehindTrigger = (kScans - kBefore) * 1000 / kRate;  // milliseconds
    const struct {
        const char* name;
        u32 delay;  // milliseconds behind the edge; 0: there is none
        std::optional<tFault> fault;
        i32 code;
    } ends[]{
        {"overflow", 0, tFault::kAIOverflow, kStatusFIFOOverflow},
        {"overrun", 0, tFault::kAIOverrun, kStatusConverterOverrun},
        {"late overrun", 10, tFault::kAIOverrun, kStatusConverterOverrun},
        {"stop", 0, {}, kWarningStoppedEarly},
        {"late stop", u32(kBehindTrigger) - 1, {}, kWarningStoppedEarly},
    };
    for (const tWay& way : kWays) {
        if (!isOffered(way))
            continue;
        describeRecord(way);
        for (const auto& end : ends) {
            if (way.staysOnBoard && end.fault == tFault::kAIOverflow)
                continue;  // its memory is a ring
            SCOPED_TRACE(testing::Message() << way.name << ", " << end.name);
            setPin(pfi(1), false);
            task->start(status);
            ASSERT_EQ(status.code, 0) << describe();
            tWorker other([&] {
                tThreadUtility::sleep(100);
                if (end.delay != 0) {
                    setPin(pfi(1), true);
                    tThreadUtility::sleep(end.delay);
                }
                tStatus2 own;
                if (end.fault)
                    board.force(*end.fault);
                else
                    task->stop(own);
            });
            EXPECT_TRUE(read(*task, kScans, 2).empty());
            EXPECT_EQ(takeCode(), end.code);
            other.waitForEnd();
            EXPECT_TRUE(isDoneWithin(kPatience));
            EXPECT_EQ(takeCode(), end.fault ? end.code : 0);
            task->stop(status);
            takeCode();
        }
        // What was left of them does no harm.
        setPin(pfi(1), false);
        device.restartInputs();
        task->start(status);
        tThreadUtility::sleep(100);
        setPin(pfi(1), true);
        EXPECT_TRUE(isDoneWithin(kPatience));
        EXPECT_EQ(read(*task, kScans, 2).size(), 2 * kScans);
        task->stop(status);
        EXPECT_EQ(takeCode(), 0);
    }
}

// The rest waits in the FIFO, or in the FPGA's memory, until somebody reads.
TEST_P(EveryRecord, EndsWithItsLastConversionThoughItsBufferIsFull) {
    useInputs(2, kRate, kScans);
    set(kInputBufferSize, kScans / 2);
    for (const bool isRead : {true, false, true}) {
        task->start(status);
        const u64 begin = tPlatformClock::now();
        EXPECT_TRUE(isDoneWithin(kPatience));
        EXPECT_NEAR(f64(tPlatformClock::now() - begin) / kSecond, kScans / kRate, 0.015);
        EXPECT_EQ(read(*task, isRead ? kScans : 1, 2).size(), isRead ? 2 * kScans : 2);
        task->stop(status);
        EXPECT_EQ(takeCode(), 0);
    }
}

// An edge comes every 250 us, and a record takes 44 us. What is left must do for its end and the next start,
// also when its last samples fill no block of the board's FIFO.
TEST_P(EveryRecord, IsOverInTimeForTheNextEdge) {
    constexpr u32 kShort = 11, kEdges = 400;
    constexpr f64 kFastRate = 250'000;
    useInputs(1, kFastRate, kShort);
    set(kAITransferMechanism, kDMA);
    set(kStartTriggerType, kDigitalEdge);
    set(kStartTriggerDigitalSource, u"PFI1");
    task->commit(status);
    u32 records = 0;
    std::atomic<bool> isOver = false;
    const tWorker edges([&] {
        for (u32 edge = 0; edge < kEdges; ++edge) {
            board.setLine(tLines::kPFI, 1, true);
            time.advance(100 * kMicrosecond);
            board.setLine(tLines::kPFI, 1, false);
            time.advance(150 * kMicrosecond);
        }
        isOver = true;
    });
    for (i16 codes[kShort]; !isOver; ++records) {
        task->start(status);
        if (task->readRaw(codes, kShort, 1, status) != kShort)
            break;
        task->stop(status);
    }
    takeCode();  // the last record may lack its edge
    task->stop(status);
    takeCode();
    EXPECT_NEAR(records, kEdges, 5);
}

// Samples can have left the board's FIFO, and not yet be in memory. An odd number of them ends with one that
// DMA leaves alone, which must not take their place.
TEST_P(EveryRecord, HasTheSamplesThatWereOnTheirWayAtItsEnd) {
    constexpr u32 kOddScans = 101;
    for (u64 seed = 0; seed < 5; ++seed) {
        board.setImperfections({.seed = seed, .bytesInChip = 64});
        for (const u32 inputs : {1, 2}) {
            for (const bool isCutOff : {false, true}) {
                SCOPED_TRACE(testing::Message() << seed << " " << inputs << " " << isCutOff);
                useInputs(inputs, kRate, kOddScans);
                set(kAITransferMechanism, kDMA);
                device.restartInputs();
                task->start(status);
                const tWorker other([&] {
                    tStatus2 own;
                    time.advance(3 * kMillisecond + seed * 50 * kMicrosecond);
                    if (isCutOff)
                        task->stop(own);
                });
                std::vector<i16> codes(kOddScans * inputs);
                const u32 scans = task->readRaw(codes.data(), kOddScans, kPatience, status);
                EXPECT_EQ(takeCode(), isCutOff ? kWarningStoppedEarly : 0);
                EXPECT_GE(scans, isCutOff ? 50 : kOddScans);
                for (u32 index = 0; index < scans * inputs; ++index)
                    ASSERT_EQ(codes[index], device.getExpectedSample(device.getDescriptor(), index % inputs,
                                                                     index / inputs))
                        << index;
                task->stop(status);
                takeCode();
            }
        }
    }
}

}  // namespace
}  // namespace nTest
