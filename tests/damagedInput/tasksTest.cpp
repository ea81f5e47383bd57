// Damaged settings blocks, control blocks and exported configurations under tasks of every kind. Whatever
// they answer, each call returns, and the next task has the whole board.
#include <memory>
#include <string>
#include <vector>

#include "damagedInput/tDamagingWriter.h"
#include "kvbufp/streamSettings.h"
#include "kvdigrp/digitalStreams.h"
#include "support/exportedAttributes.h"
#include "support/tUseTest.h"

namespace nTest {
namespace {

using nKvRt100::iPrimitiveSettings;
using nKvRt100::tFixedSizeControlParameterBlock;

// Runs one kind of task for each row of kUses. The tests differ in the way by which damage enters:
// filed settings, control calls or an imported configuration.
class DamagedTask : public tUseTest {
  protected:
    // Kept short because a damaged task often never finishes, and each round would wait for the
    // whole of it.
    static constexpr u32 kShortWait = 1;

    // Runs after each test, also after a failed one: a newly described task has to go through a
    // complete run without an error, with a patient timeout this time.
    void TearDown() override {
        renew();
        run(status, kPatience);
        EXPECT_EQ(takeCode(), 0) << "the board has not got over it";
    }

    // Verifying makes the task file its settings, which the tests then copy. The ASSERT returns
    // from this method alone, so the callers' loops ask HasFailure themselves.
    void renew() {
        describeAnew();
        task->verify(status);
        ASSERT_EQ(status.code, 0) << describe();
    }
    // Blocks may ask for more memory than a test should take.
    bool isBufferHuge() const {
        // The product is taken in 64 bits, because 0x80000000 samples of 2 bytes would wrap to 0
        // in 32. A buffer length of 0 counts as 1, so that a huge sample size is noticed by
        // itself. The limit is 4 MiB.
        const auto* const stream = findBlock<nKvBufR100::tBufferStreamUserModeSettings>();
        return stream != nullptr && u64{stream->getSampleAggregateSizeInBytes()} *
                                            std::max(stream->getMainBufferSizeInSampleAggregates(), 1u) >
                                        1 << 22;
    }
    // Voltage inputs have two channels here, so they need two values for each sample.
    std::vector<f64> makeValues() const { return std::vector<f64>(count * (use.kind == kVoltsIn ? 2 : 1)); }

    void begin(tStatus2& own) {
        if (isOutput)
            task->write(makeValues().data(), count, kShortWait, own);
        task->start(own);
    }
    void finish(tStatus2& own, u32 timeout) {
        clockLines();
        if (use.kind == kVoltsIn || use.kind == kLinesIn)
            task->read(makeValues().data(), count, timeout, own);
        // An output on demand has no run whose end could be awaited.
        if (use.kind == kVoltsOut && use.mechanism != kOnDemandOnly)
            task->waitUntilDone(timeout, own);
        task->unreserve(own);
    }
    void run(tStatus2& own, u32 timeout = kShortWait) {
        task->reserve(own);
        // Reserving has been tried with the damaged settings by now; what is left out is the
        // writing, starting and reading.
        if (isBufferHuge())
            return;
        begin(own);
        finish(own, timeout);
    }

    // Null at times; else of any size, with words that mean something or nothing.
    std::unique_ptr<tFixedSizeControlParameterBlock> makeBlock() {
        if (damage.oneIn(6))
            return nullptr;
        auto block = std::make_unique<tFixedSizeControlParameterBlock>(damage.spreadCount(1, 64) - 1, status);
        for (i32 code = 0; code == 0;)
            block->writeU32(damage.pickWord(), &code);
        return block;
    }

    // As an application does it: each record to the attribute that it names.
    void import(const std::vector<u8>& bytes, tStatus2& own) {
        nKvBroker100::tBufferObjectReader reader(bytes);
        const bool isOfLines = use.kind == kLinesIn || use.kind == kLinesOut;
        // The first pass has an empty name and takes the task's own records. An ID of 0 closes the
        // records of one owner; then comes the next owner's name, or the end of the bytes.
        for (tName name; own.code >= 0; name = reader.readWideString(&own.code)) {
            while (const i32 id = reader.readI32(&own.code)) {
                nKvExpert200::iAttribute* const attribute = task->findAttribute(id, name, own);
                if (!(isOfLines ? importExportedOfLines(isOutput, attribute, id, reader, own)
                                : importExported(attribute, id, reader, own)))
                    return setCode(&own.code, kStatusUnknownAttribute);
            }
            // Running out of bytes is a regular end only here, right behind a closing 0. Elsewhere
            // the reader reports it as an error.
            if (reader.getBytesLeft() == 0)
                return;
        }
    }

    tDamage damage;
};

INSTANTIATE_TEST_SUITE_P(, DamagedTask, testing::ValuesIn(kUses), testing::PrintToStringParamName());

// Takes the filed blocks in turn, spoils the external form of one, reads it into a clone and hands
// that to the task in place of the original.
TEST_P(DamagedTask, SettingsBlocks) {
    u32 refused = 0;
    for (u32 round = 0; round < 60 && !HasFailure(); ++round) {
        renew();
        const auto blocks = task->getFiledSettings();
        // With 7 blocks, for example, round 9 takes the block at index 2.
        const iPrimitiveSettings& whole = *blocks[round % blocks.size()];
        tStatus2 own;
        const std::vector<u8> bytes =
            tDamagingWriter::spoil(damage, [&](auto& writer) { whole.writeExternal(writer, &status.code); });
        const auto block = nKvBroker100::takeAs<iPrimitiveSettings>(whole.clone(&status.code), &status.code);
        nKvBroker100::tBufferObjectReader reader(bytes);
        block->readExternal(reader, &own.code);
        // The update has to reach the primitive that `whole` belongs to, whatever the damaged
        // bytes said.
        block->setRuntimePrimitiveID(whole.getRuntimePrimitiveID(status), own);
        // Blocks that the reader refuses are not counted, so `refused` tells of damage that got
        // past it and was refused by the task.
        if (own.code < 0)
            continue;
        task->updatePrimitiveSettings(*block, {}, nKvExpert200::kLinksChanged, own);
        run(own);
        refused += own.code < 0;
    }
    EXPECT_GT(refused, 0u);
}

// The block is well formed here, but its 64 bytes for a sample do not fit a task with one channel.
// Reads and writes have to notice that before they move anything.
TEST(DamagedFrameSize, MovesNothing) {
    for (const bool isOutput : {false, true}) {
        tTaskRig rig("R754");
        tStatus2& status = rig.status;
        rig.task = rig.makeTask();
        rig.task->createChannel({}, isOutput ? u"Dev1/ao0" : u"Dev1/ai0", status);
        rig.set(kSampleTimingType, kSampleClock);
        rig.set(kSampleClockRate, 1000);
        rig.set(isOutput ? kOutputBufferSize : kInputBufferSize, 1000);
        rig.task->verify(status);
        const auto* const filed = rig.findBlock<nKvBufR100::tBufferStreamUserModeSettings>();
        ASSERT_NE(filed, nullptr) << rig.describe();
        const auto block = nKvBroker100::takeAs<nKvBufR100::tBufferStreamUserModeSettings>(
            filed->clone(&status.code), &status.code);
        block->setSampleAggregateSizeInBytes(64, status);
        rig.task->updatePrimitiveSettings(*block, {}, nKvExpert200::kLinksChanged, status);
        rig.task->commit(status);
        // The commit accepts the wrong size, so the read or write below is where it has to come
        // out.
        ASSERT_EQ(status.code, 0) << rig.describe();

        f64 values[2] = {};
        EXPECT_EQ(isOutput ? rig.task->write(values, 2, 100, status) : rig.task->read(values, 2, 100, status),
                  0u);
        EXPECT_EQ(rig.takeCode(), kStatusInconsistent);
    }
}

TEST_P(DamagedTask, ControlBlocks) {
    constexpr u32 kCodes[] = {0, 5, 255, 256, 257, 258, 259, 260, 350, 352, 354, 401, 402, 0xFFFFFFFF};
    u32 refused = 0;
    for (u32 round = 0; round < 4 && !HasFailure(); ++round) {
        renew();
        // Even rounds control a running task, odd ones a task that is merely reserved.
        if (round % 2 == 0)
            begin(status);
        else
            task->reserve(status);
        ASSERT_EQ(status.code, 0) << describe();
        for (const iPrimitiveSettings* const block : task->getFiledSettings()) {
            for (const u32 code : kCodes) {
                tStatus2 own;
                // The temporary blocks live until the end of this statement, long enough for the
                // call but no longer.
                task->controlPrimitive({block->getRuntimePrimitiveID(status), code}, makeBlock().get(),
                                       makeBlock().get(), own);
                refused += own.code < 0;
            }
        }
        tStatus2 own;
        finish(own, kShortWait);
    }
    EXPECT_GT(refused, 0u);
}

TEST_P(DamagedTask, ExportedConfigurations) {
    renew();
    nKvBroker100::tBufferObjectWriter whole;
    task->exportConfiguration(whole, status);
    // The undamaged bytes have to come through first; otherwise the refusals below could come from
    // `import` itself.
    describeAnew();
    import({whole.getBytes().begin(), whole.getBytes().end()}, status);
    ASSERT_EQ(status.code, 0) << describe();

    u32 refused = 0;
    for (u32 round = 0; round < 20 && !HasFailure(); ++round) {
        renew();
        // The export reads the present task, so it has to happen before `describeAnew` replaces
        // that task.
        const std::vector<u8> bytes =
            tDamagingWriter::spoil(damage, [&](auto& writer) { task->exportConfiguration(writer, status); });
        describeAnew();
        tStatus2 own;
        import(bytes, own);
        run(own);
        refused += own.code < 0;
    }
    EXPECT_GT(refused, 0u);
}

}  // namespace
}  // namespace nTest
