/*
 * Runs the analog input subsystem against a simulated board and records what arrives. tSimulatedAI
 * builds the board, the bus and the subsystem and offers the steps of a run: setTiming, then arm,
 * then disarm, with rearm for another run on the same commit. A tTransfer chooses the tap by which
 * samples leave the FIFO (DMA, interrupt or a blocking read) and gathers them in its tRecording.
 * It reserves its tap on construction and releases it on destruction, so it is created before
 * arm() and must go before the tSimulatedAI it refers to.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstring>

#include "kvhostp/deviceRecord.h"
#include "kvhostp/iDMAChannel.h"
#include "kvhostp/tPlatformClock.h"
#include "kvvarop/ai/tarsel/tTarselSylvarAISubsystem.h"
#include "kvvarorlp/boards/productIDs.h"
#include "simulation/tBoard.h"
#include "support/tStatusHolder.h"

namespace nSylP100 {

using nKvDiag100::tStatus2;

// Samples in the order in which they came, and the end of the run as the tap reported it. The place for the
// samples is there before the run: they come at interrupt level.
struct tRecording {
    // The vector gets its full size here, not just a reservation, because the transfers write
    // through a pointer into it and move only `count`.
    explicit tRecording(u32 capacity = 1 << 20) : samples(capacity) {}

    // How many samples continue the ramp that the board converts.
    u32 countRamp(u32 first = 0) const {
        // The ramp has 15 bits and wraps: with first = 0x7FFE the expected samples are 0x7FFE,
        // 0x7FFF, 0, 1. The result is the index of the first sample that breaks the ramp, or
        // `count` if none does.
        u32 n = 0;
        while (n < count && samples[n] == ((first + n) & 0x7FFF))
            ++n;
        return n;
    }

    std::vector<u16> samples;
    // Atomic because a transfer may raise it at interrupt level while the test's thread reads it.
    // Samples are stored before it is raised, so those below it are complete.
    std::atomic<u32> count = 0;
    std::vector<i32> ends;
};

// The analog input of a simulated board, driven as its supervisors drive it. At the end everything has been
// given back, and no access went astray.
struct tSimulatedAI : tStatusHolder {
    using tModel = nSimulation::tModel;
    static constexpr u32 kChannels = 4;

    // Adds and starts the device for as long as it lives. Its destructor checks that nothing holds
    // the device any more and that the board saw no access to an unknown register.
    struct tDevice {
        static constexpr u32 kID = 3;

        tDevice(u32 productID, nSimulation::tBoard& board) : board(board) {
            nKvHostSim::addDevice({.id = kID, .productID = productID, .board = &board}, nullptr);
            nKvHostSim::startDevice(kID, nullptr);
        }
        ~tDevice() {
            EXPECT_EQ(nKvHostSim::removeDevice(kID), 0u);
            EXPECT_TRUE(board.takeUnknownAccesses().empty());
        }
        nSimulation::tBoard& board;
    };

    // Without virtual time `time` stays null and accessTime has no effect. The board starts with
    // its ramp on, which countRamp needs, and with a scan of four channels.
    explicit tSimulatedAI(tModel model = tModel::kR754, bool isTimeVirtual = true, u64 accessTime = 1000)
        : productID(model == tModel::kR754 ? nSylRLP100::nProductID::kPXIe_R754
                                           : nSylRLP100::nProductID::kPCI_R784),
          time(isTimeVirtual ? std::make_unique<nKvHostSim::tVirtualTime>(accessTime) : nullptr),
          board(nSimulation::tBoard::create(model, productID)) {
        board->setRamp(true);
        setScan(kChannels);
        ai.fifo->settings.usesDualLevels = true;
    }

    static tAIChannelEntry makeEntry(u32 channel) {
        tAIChannelEntry entry;
        entry.positiveInput = static_cast<i32>(channel);
        // The negative input lies eight above the positive one: channel 2 measures input 2 against
        // input 10.
        entry.negativeInput = static_cast<i32>(channel + 8);
        entry.channel = channel;
        return entry;
    }
    void setScan(u32 channels) {
        ai.frontEnd->clearChannels(status);
        for (u32 channel = 0; channel < channels; ++channel) {
            tAIChannelEntry entry = makeEntry(channel);
            // Only the last entry closes the group; with 4 channels that is channel 3.
            entry.isGroupEnd = channel + 1 == channels;
            ai.frontEnd->addChannel(entry, status);
        }
    }

    // A scan every `ticks` of 20 MHz; no scans: until the task ends it.
    void setTiming(u32 ticks, u32 scans, u32 preTriggerScans = 0) {
        using tEngine = tBaseAITimingControllerPrimitive;
        constexpr u32 kNotSet = tEngine::kNotSet;
        tEngine& engine = *ai.engine;
        engine.setTimingMode(tAITimingMode::kSampleClocked, status);
        // Both loads get the same value, so the first interval is as long as the later ones. 2000
        // ticks of 20 MHz are 100 microseconds, which is the 10 kHz that tTransfer::run reckons
        // with.
        engine.setSILoadA(ticks, status);
        engine.setSILoadB(ticks, status);
        engine.setAcquisitionKind(scans == 0 ? tAIAcquisitionKind::kContinuous : tAIAcquisitionKind::kFinite,
                                  status);
        engine.setPostTriggerCount(preTriggerScans, status);
        engine.setScanCount(scans, status);
        engine.setReferenceTrigger(kAIConstantLow, kAIInverted, kNotSet, kNotSet, status);
        engine.setStopSource(kAIFromPFI1, kAINotInverted, kNotSet, kNotSet,
                             status);  // where there is a reference trigger
    }

    // The commit writes the settings down once; changed settings need arm() again, while a mere
    // repetition needs only rearm().
    void arm() {
        ai.commitAll(status);
        rearm();
    }
    void rearm() {
        ai.armAll(status);
        ai.startAll(status);
    }
    // The record is finished while the subsystem is still armed, and only then is it disarmed.
    void disarm() {
        ai.finishRecord(status);
        ai.disarmAll(status);
    }

    // The order of these members matters. They are built from top to bottom and destroyed in
    // reverse, so `ai` and `bus` let go of the device before ~tDevice checks that nothing is held,
    // and `board` outlives them.
    const u32 productID;
    const std::unique_ptr<nKvHostSim::tVirtualTime> time;
    const std::unique_ptr<nSimulation::tBoard> board;
    const tDevice device{productID, *board};
    const nSylRLP100::tBoardDescriptor& descriptor = *nSylRLP100::findBoardDescriptor(productID, status);
    tTarselSylvarBus bus{
        *iDeviceTree::getDeviceTree()->findNode(tDevice::kID, nullptr), descriptor, {}, status};
    tTarselSylvarAISubsystem ai{descriptor, bus, status};
};

// ---- The three ways of a sample

class tTransfer {
  public:
    // Room for ten ends is taken now, since reportEnd may add one at interrupt level, where the
    // vector should not have to grow.
    tTransfer(tSimulatedAI& simulated, tBaseAITap& tap) : simulated_(simulated), tap_(tap) {
        recording.ends.reserve(10);
        tap.reserve(simulated.status);
    }
    // Takes back the stages in reverse: disarm, uncommit, release of the tap. The first two get a
    // status of their own, so that a test that stopped halfway does not spoil the fixture's. The
    // derived part is already gone here, so a class that receives data must disarm in its own
    // destructor.
    virtual ~tTransfer() {
        nSylRLP100::runDropped([this](tStatus2& own) { simulated_.ai.disarmAll(own); });
        nSylRLP100::runDropped([this](tStatus2& own) { simulated_.ai.uncommitAll(own); });
        tap_.release(simulated_.status);
    }

    // Until so many scans at 10 kHz should have come.
    virtual void run(u32 scans) { tThreadUtility::sleep(scans / 10 + 30); }
    // The samples stay in memory, but the next run overwrites them from the front. Clearing `ends`
    // keeps its reserved room.
    virtual void forget() {
        recording.count = 0;
        recording.ends.clear();
    }

    tRecording recording;

  protected:
    u16* getPlace() { return &recording.samples[recording.count]; }
    // Counted in samples. put() and transfer() cut their requests to it, so a full recording takes
    // no more and reports 0 bytes.
    u32 getRoom() const { return static_cast<u32>(recording.samples.size()) - recording.count; }

    tSimulatedAI& simulated_;

  private:
    tBaseAITap& tap_;
};

// Sits at both ends of the path: the channel pushes bytes into put(), and the tap announces the
// end of the run through reportEnd().
class tByDMA final : public tTransfer, private iDMAEndpoint, private nKvBufD100::iDMATransferCoordinator {
  public:
    explicit tByDMA(tSimulatedAI& simulated) : tTransfer(simulated, *simulated.ai.dmaTap) {
        i32& code = simulated.status.code;
        channel_ = simulated.bus.getBus()->acquireDMAChannel(0, -2, &code);
        // The endpoint must be in place before the channel starts, as data can flow from then on.
        channel_->setEndpoint(this, &code);
        channel_->control(kDMAStart, &code);
        simulated.ai.dmaTap->setDMAChannel(channel_->getAttribute(4, &code));
        simulated.ai.dmaTap->setDestination(this);
    }
    // The channel stops before the board is disarmed, the tap forgets this object before it is
    // destroyed, and the channel goes back to the bus last, when nothing uses it.
    ~tByDMA() override {
        channel_->control(kDMAStop, nullptr);
        nSylRLP100::runDropped([this](tStatus2& own) { simulated_.ai.disarmAll(own); });
        simulated_.ai.dmaTap->setDestination(nullptr);
        simulated_.bus.getBus()->releaseDMAChannel(channel_, nullptr);
    }

  private:
    u32 put(const u8* data, u32 bytes) override {
        // Bytes become samples of two bytes. With 10 bytes offered and room for 3 samples, 3 are
        // copied and 6 bytes are reported as taken.
        const u32 taken = std::min(bytes / 2, getRoom());
        std::memcpy(getPlace(), data, taken * 2);
        recording.count += taken;
        return taken * 2;
    }
    u32 get(u8*, u32) override { return 0; }
    bool isComplete() const override { return false; }
    // DMA never takes a single sample at the end.
    void reportEnd(const tStatus2& result, tStatus2& status) override {
        // The leftover sample is fetched before the end is noted, so a test that sees the end also
        // finds the full count.
        recording.count += simulated_.ai.fifo->read(getPlace(), 1, status);
        recording.ends.push_back(result.code);
    }
    void setDeviceFIFOReadable(nKvSerial100::iReadable<u8>*, tStatus2&) override {}
    void registerDataMovementCompleteObserver(nKvBufD100::iCoordinatorDataMovementCompleteObserver*,
                                              tStatus2&) override {}

    iDMAChannel* channel_;
};

class tByInterrupt final : public tTransfer, private tBaseAIInterruptTap::iDestination {
  public:
    explicit tByInterrupt(tSimulatedAI& simulated) : tTransfer(simulated, *simulated.ai.interruptTap) {
        simulated.ai.interruptTap->setDestination(this);
    }
    ~tByInterrupt() override {  // an interrupt may come until then
        nSylRLP100::runDropped([this](tStatus2& own) { simulated_.ai.disarmAll(own); });
    }

  private:
    // Here the data is not handed over: the tap says how many bytes are due, and this reads them
    // from the FIFO itself. The answer is again in bytes, two for each sample read.
    u32 transfer(u32 bytes, tStatus2& status) override {
        const u32 read = simulated_.ai.fifo->read(getPlace(), std::min(bytes / 2, getRoom()), status);
        recording.count += read;
        return read * 2;
    }
    void reportEnd(const tStatus2& result, tStatus2&) override { recording.ends.push_back(result.code); }
};

// The test's own thread does the reading: run() blocks until the scans are there or the timeout
// expires. Nothing writes to the recording in between.
class tByReading final : public tTransfer {
  public:
    explicit tByReading(tSimulatedAI& simulated) : tTransfer(simulated, *simulated.ai.immediateTap) {
        tStatus2& status = simulated.status;
        // The action is registered before the tap gets the sink, so that an early end finds its
        // event known.
        events_.registerAction(nKvRt110::kActionDone, status);
        simulated.ai.immediateTap->settings.waiterMode = tWaiterMode::kYield;
        simulated.ai.immediateTap->setDoneEventSink(&events_);
    }
    ~tByReading() override { simulated_.ai.immediateTap->setDoneEventSink(nullptr); }

    void run(u32 scans) override {
        constexpr u32 kTimeout = 2000;
        tStatus2 status;
        const u32 samples = simulated_.ai.frontEnd->getChannels().size();
        // readScans counts scans, the recording counts samples: 100 scans of 4 channels add 400.
        recording.count += samples * simulated_.ai.immediateTap->readScans(getPlace(), scans, kTimeout,
                                                                           kMilliseconds, status);
        // A failed read counts as an end with its code and leaves the fixture's status alone. A
        // regular end arrives as an event and adds 0.
        if (status.code != 0)
            recording.ends.push_back(status.code);
        nKvRt110::tSoftwareEvent event;
        // In proportion, so that a longer run sees the end of what went on during the wait of a shorter one.
        while (events_.waitForEvent(event, scans / 50, simulated_.status) != 0)
            recording.ends.push_back(0);
    }

    // Events left over from the last run would otherwise count as ends of the next one.
    void forget() override {
        tTransfer::forget();
        events_.clear();
    }

  private:
    nKvRt110::tSoftwareActionStream events_;
};

}  // namespace nSylP100
