/*
 * Surrounds a tap with fakes of the converter, the FIFO, the timing engine, the front end and the
 * data path, so that it runs without a board. A primitive gets its interrupts through
 * tHandSource::connect(); once its handlers are attached and the source is switched on, raise()
 * calls them on the thread of the test. tAIRig owns the fakes and takes them and the tap through
 * commit, arm, disarm and uncommit in a fixed order. Its members depend on their order of
 * declaration, as the fakes are built from the bus, the sources and the status.
 */
#pragma once

#include <gtest/gtest.h>

#include <deque>
#include <functional>
#include <mutex>

#include "kvhostp/deviceRecord.h"
#include "kvhostp/iDeviceTree.h"
#include "kvhostp/tPlatformClock.h"
#include "kvvarop/ai/tBaseAIADC.h"
#include "kvvarop/ai/tBaseAIDeviceFIFO.h"
#include "kvvarop/ai/tBaseAIScanningFrontEndPrimitive.h"
#include "kvvarop/ai/tBaseAITimingControllerPrimitive.h"
#include "kvvarop/ai/taps/iAIDataPath.h"
#include "kvvarop/ai/taps/tBaseAITap.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

// An interrupt that the test raises by hand, both stages on its own thread.
class tHandSource {
  public:
    // The end that is returned refers back to this source, which must outlive the primitive that
    // gets it.
    std::unique_ptr<iInterruptSource> connect() { return std::make_unique<tEnd>(*this); }
    void raise() {
        // An event is lost, not kept for later, while the source is off or nothing is attached.
        // The second stage runs only if the first asks for it.
        if (primary_ != nullptr && isOn && primary_->handlePrimary() == nKvRtkit100::kSecondaryWanted)
            secondary_->handleSecondary();
    }

    bool isAttached() const { return primary_ != nullptr; }

    std::atomic<bool> isOn = false;

  private:
    struct tEnd final : iInterruptSource {
        explicit tEnd(tHandSource& hand) : hand(hand) {}
        void attach(nKvRtkit100::iInterruptHandler& primary,
                    nKvRtkit100::iSecondaryInterruptHandler& secondary, tStatus2& status) override {
            // Only a negative code keeps the handlers out; a commit that has failed earlier thus
            // attaches nothing.
            if (status.code < 0)
                return;
            hand.primary_ = &primary;
            hand.secondary_ = &secondary;
        }
        // Clearing the first handler is enough, since raise() and isAttached() look at that one
        // before anything else.
        void detach() override { hand.primary_ = nullptr; }
        void enable(tStatus2&) override { hand.isOn = true; }
        void disable() override { hand.isOn = false; }
        tHandSource& hand;
    };

    nKvRtkit100::iInterruptHandler* primary_ = nullptr;
    nKvRtkit100::iSecondaryInterruptHandler* secondary_ = nullptr;
};

struct tHandSources {
    tHandSource overrun, overflow, data, sampleStart, sampleEnd, recordEnd;
};

class tFakeConverter final : public tBaseAIADC {
  public:
    tFakeConverter(tHandSources& sources, tStatus2& status) : tBaseAIADC(sources.overrun.connect(), status) {}
    tEvents getEvents(tStatus2&) override {
        // Emptying nextLook before the call lets the event set a new one. The overrun is read
        // afterwards, so the event can still raise it for this very look.
        if (const auto event = std::exchange(nextLook, {}))
            event();
        return {.hasOverrun = hasOverrun};
    }
    void acknowledgeSampleStart(tStatus2&) override {}

    bool hasOverrun = false;
    std::function<void()> nextLook;  // happens once, when a reader has taken what there was
};

// Two samples to the word, as on the boards: the last of an odd number waits alone.
class tFakeFIFO final : public tBaseAIDeviceFIFO {
  public:
    tFakeFIFO(tHandSources& sources, tStatus2& status)
        : tBaseAIDeviceFIFO({64, 4, 2}, sources.overflow.connect(), sources.data.connect(), status) {}

    // Numbers go on through clear() and from run to run, and begin again at 0 after 65535. The
    // queue has no limit, whatever capacity the base class was given.
    void put(u32 count) {
        const std::lock_guard lock(mutex_);
        while (count-- > 0)
            samples_.push_back(next_++);
    }
    u32 read(u16* destination, u32 count, tStatus2&) override { return take(destination, count, false); }
    u32 readWords(u16* destination, u32 count, tStatus2&) override { return take(destination, count, true); }
    bool isEmpty(tStatus2&, bool countsSingleSample) override {
        const std::lock_guard lock(mutex_);
        // A last sample counts as empty, unless the caller counts single ones or it is the second
        // half of a word already begun.
        return samples_.size() < (countsSingleSample || isHalfTaken_ ? 1 : 2);
    }
    bool isFull(tStatus2&) override { return false; }
    bool isHalfFull(tStatus2&) override {
        const std::lock_guard lock(mutex_);
        return samples_.size() >= 16;
    }
    // Set by the test alone; putting in too many samples does not raise it.
    bool isStatusBitSet(tStatus2&) override { return isOverflowing; }
    void clear(tStatus2&) override {
        const std::lock_guard lock(mutex_);
        samples_.clear();
    }
    tAIFIFOCondition getDataInterruptCondition(tStatus2&) override { return condition; }
    void setDataInterruptCondition(tAIFIFOCondition value, tStatus2&, bool) override { condition = value; }
    void flushLevels(tStatus2&) override {}
    void releaseLastWords(tStatus2&) override { areLastWordsReleased = true; }
    u64 countRest() override { return 2 * getCapacity(); }

    tAIFIFOCondition condition = tAIFIFOCondition::kNotEmpty;
    bool isOverflowing = false, areLastWordsReleased = false;

  private:
    // Gives samples until count is reached or nothing may be taken. Of three samples, readWords
    // takes two and leaves the third, as it would begin a word without a second half, while read
    // takes all three.
    u32 take(u16* destination, u32 count, bool leavesSingle) {
        const std::lock_guard lock(mutex_);
        u32 taken = 0;
        for (; taken < count && !samples_.empty() && (!leavesSingle || isHalfTaken_ || samples_.size() > 1);
             ++taken) {
            destination[taken] = samples_.front();
            samples_.pop_front();
            // Becomes true after the first half of a word when the second is waiting. A single
            // sample that empties the queue begins no word, so the next one put in counts as a
            // first half.
            isHalfTaken_ = !isHalfTaken_ && !samples_.empty();
        }
        return taken;
    }

    // The test and the worker of a tap reach the queue from different threads.
    std::mutex mutex_;
    std::deque<u16> samples_;
    u16 next_ = 0;
    bool isHalfTaken_ = false;
};

class tFakeEngine final : public tBaseAITimingControllerPrimitive {
  public:
    tFakeEngine(iBus& bus, tHandSources& sources, tStatus2& status)
        : tBaseAITimingControllerPrimitive(
              bus, {sources.sampleStart.connect(), sources.sampleEnd.connect(), sources.recordEnd.connect()},
              0, status) {}

    // Attaching belongs to commit and switching on to arm, so a record end raised between the two
    // has no effect.
    void commit(tStatus2& status) override { attachSources(status); }
    void arm(tStatus2& status) override { enableSources(status); }
    void start(tStatus2&) override {
        ++starts;
        // The count has gone up before the call, so the callback sees its own start included.
        if (onStart)
            onStart();
    }
    void hammerStop(tStatus2&) override { ++stops; }
    void disarm(tStatus2&) override { disableSources(); }
    void uncommit(tStatus2&) override { detachSources(); }
    void reprogramIfNeeded(tStatus2&) override {}
    void warnOfEarlyStop(tStatus2& status) const override { raise(status, kWarningStoppedEarly); }

    std::function<void()> onStart;
    std::atomic<u32> starts = 0, stops = 0;
};

class tFakeFrontEnd final : public tBaseAIScanningFrontEndPrimitive {
  public:
    void uncommit(tStatus2&) override {}

  private:
    void programChannels(tStatus2&) override {}
};

class tFakeDataPath final : public iAIDataPath {
  public:
    void selectDMAChannel(u32 value, tStatus2&) override { channel = value; }

    std::atomic<u32> channel = kNoChannel;

  private:
    // Returns at once, as no conversion is going on.
    void awaitConversion(u32) override {}
};

// The primitives around a tap, on virtual time and without a board.
class tAIRig : public testing::Test {
  protected:
    tAIRig() {
        engine.setTimingMode(tAITimingMode::kSampleClocked, status);
        engine.setReferenceTrigger(kAIConstantLow, kAIInverted, 0, 0, status);
        engine.setAcquisitionKind(tAIAcquisitionKind::kFinite, status);
        engine.setScanCount(1000, status);
    }
    // Runs after the destructor of the derived fixture, so an error raised during endRun is caught
    // too.
    ~tAIRig() override { EXPECT_EQ(0, status.code) << status.getFile() << " " << status.getLine(); }

    void setChannels(u32 count) {
        frontEnd.clearChannels(status);
        for (u32 channel = 0; channel < count; ++channel) {
            tAIChannelEntry entry;
            entry.channel = channel;
            // Only the last channel ends the group. A count of 0 leaves the list empty.
            entry.isGroupEnd = channel + 1 == count;
            frontEnd.addChannel(entry, status);
        }
    }
    // The tap is attached before the engine, the converter and the FIFO are committed, and is
    // itself committed after them.
    void startRun(tBaseAITap& tap) {
        tap.reserve(status);
        tap.attach(status);
        engine.commit(status);
        converter.commit(status);
        fifo.commit(status);
        tap.commit(status);
        arm(tap);
    }
    // The tap is ready first and the engine comes last, so no record can end before there is
    // someone to take its samples.
    void arm(tBaseAITap& tap) {
        tap.arm(status);
        fifo.arm(status);
        converter.arm(status);
        engine.arm(status);
    }
    // The reverse of arm(): the engine's sources are off before the tap that listens to them is
    // taken down.
    void disarm(tBaseAITap& tap) {
        engine.disarm(status);
        converter.disarm(status);
        fifo.disarm(status);
        tap.disarm(status);
    }
    // May follow a disarm or even a release by the test, so the disarm in it has to bear being
    // repeated.
    void endRun(tBaseAITap& tap) {
        disarm(tap);
        fifo.uncommit(status);
        converter.uncommit(status);
        engine.uncommit(status);
    }

  private:
    // The device can be looked up once it has been added and started. On the way out the bus goes
    // back before the device is removed.
    struct tDevice {
        tDevice() {
            nKvHostSim::tDeviceRecord record;
            record.id = 5;
            nKvHostSim::addDevice(record, nullptr);
            nKvHostSim::startDevice(5, nullptr);
            node = iDeviceTree::getDeviceTree()->findNode(5, nullptr);
            bus = node->getBus(nullptr);
        }
        ~tDevice() {
            node->releaseBus(bus, nullptr);
            EXPECT_EQ(0u, nKvHostSim::removeDevice(5));
        }
        iDevice* node;
        iBus* bus;
    };

  protected:
    // Declared first and so destroyed last: the device and the fakes live entirely within virtual
    // time.
    nKvHostSim::tVirtualTime time;
    tStatus2 status;

  private:
    // Stands between protected members because the engine below is built from its bus. Sorting the
    // members by access would break that.
    tDevice device_;

  protected:
    iBus& getBus() { return *device_.bus; }

    tHandSources sources;
    tFakeFrontEnd frontEnd;
    tFakeConverter converter{sources, status};
    tFakeEngine engine{*device_.bus, sources, status};
    tFakeFIFO fifo{sources, status};
    tFakeDataPath path;
};

}  // namespace nSylP100
