// What a process leaves on a board when it dies in the middle of a run must not reach the next one.
#include <atomic>
#include <set>
#include <span>

#include "everyBoard/tModelRig.h"
#include "kvhostp/iBus.h"
#include "kvhostp/iDeviceTree.h"
#include "kvhostp/volatileAccess.h"
#include "support/handMade/digitalTasks.h"
#include "support/probes.h"
#include "support/tWorker.h"

namespace nTest {
namespace {

using nAcquisition::tSimulatedDevice;
using tStores = std::vector<nKvHostSim::tRegisterAccess>;
using tImages = std::vector<tBytes>;

// Looks at a device's bus from outside, beside the driver or without one.
class tBusProbe : iBusInterruptResolver {
  public:
    explicit tBusProbe(u32 deviceID) : node_(*iDeviceTree::getDeviceTree()->findNode(deviceID, nullptr)) {}
    // The bus that bus_ got from the node goes back to it here, so windows and interrupt handles
    // must be given back before the probe ends.
    ~tBusProbe() override { node_.releaseBus(&bus_, nullptr); }

    // Repeats one logged store with its own width, as the width decides how much of the register
    // is written. The upper and lower 16 bits of the space go to mapWindow apart: 0x10002 is
    // passed as 1 and 2. The window is given back after each store, so a long log does not pile up
    // windows.
    void repeat(const nKvHostSim::tRegisterAccess& store) {
        const u32 window = bus_.mapWindow(store.space >> 16, store.space & 0xFFFF, 0, 0, nullptr);
        const std::uintptr_t address = bus_.getWindowAddress(window, nullptr) + store.offset;
        // Widths are in bits, and one that is neither 8 nor 16 is stored as 32.
        switch (store.width) {
            case 8: volatileWrite8(address, static_cast<u8>(store.value)); break;
            case 16: volatileWrite16(address, static_cast<u16>(store.value)); break;
            default: volatileWrite32(address, store.value);
        }
        bus_.unmapWindow(window, nullptr);
    }
    bool isInterruptUp() {
        constexpr u32 kUsualLimit = 1000;
        // resolve() leaves the cause of the interrupt alone, so one that is up stays up and can
        // call again until the detach. The limit on rounds is lifted for that time and put back
        // before the answer.
        nKvHostSim::setInterruptRoundLimit(bus_, ~0u);
        const u32 handle = bus_.attachInterrupt(1, *this, nullptr, nullptr);
        // The event is latched, so a call that comes between the attach and this wait counts too.
        const bool isUp = called_->wait(1, nullptr) != 0;
        bus_.detachInterrupt(handle, nullptr);
        nKvHostSim::setInterruptRoundLimit(bus_, kUsualLimit);
        return isUp;
    }

  private:
    // Tells the waiting isInterruptUp() of the call and touches no register, so that looking at
    // the interrupt does not quiet it.
    u32 resolve() override {
        called_->signal(nullptr);
        return 0;
    }

    // Must stand before bus_, whose initializer asks this node for the bus: members are
    // initialized in the order of their declaration.
    iDevice& node_;
    iBus& bus_ = *node_.getBus(nullptr);
    const tSyncPointer called_{syncOpen({.kind = kSyncLatchedEvent}, nullptr)};
};

// A process dies on the rig's board, and the next one uses a second board, which gets the same stores. So the
// memory of the dead run can still be reached, as it may be on a real machine.
struct AfterADeath : tModelRig {
    // A destructor's body runs before the members and the base are destroyed, so the second board
    // is removed while the rig still exists.
    ~AfterADeath() override { EXPECT_EQ(next.remove(), 0u); }

    // The board follows from the device, so {next, [] {}} is a complete place with an empty
    // middle. It must stay behind device, from which it is initialized.
    struct tPlace {
        tSimulatedDevice& device;
        std::function<void()> middle;  // what happens in the middle of the use
        nSimulation::tBoard& board = device.getBoard();
    };
    // Two runs of a use are compared by the whole list that it answers. So the list must not hold
    // what differs from run to run, such as points in time.
    struct tUse {
        const char* name;
        bool isOffered;
        std::function<tValues(const tPlace&)> run;  // answers all that it has brought
    };

    // ---- The uses of a board

    tValues readAroundMiddle(const tPlace& at, u32 scans, u32 channels) {
        // The middle may run other uses, and they put their own tasks into the rig's task. The
        // running one is therefore moved to a local first, as in the other uses that keep a task
        // across the middle.
        const auto input = std::move(task);
        at.device.restartInputs();
        input->start(status);
        tValues values = read(*input, scans, channels);
        at.middle();
        const tValues rest = read(*input, scans, channels);
        values.insert(values.end(), rest.begin(), rest.end());
        input->stop(status);
        return values;
    }
    tValues readRecord(const tPlace& at, i32 mechanism) {
        useInputs(1, 20'000);
        set(kAITransferMechanism, mechanism);
        // Half of the record is read on each side of the middle, so the transfer is still under
        // way when the middle comes.
        return readAroundMiddle(at, kCount / 2, 1);
    }
    tValues readOnDemand(const tPlace& at) {
        useInputs(1, 20'000);
        set(kSampleTimingType, kOnDemand);
        return readAroundMiddle(at, 1, 1);
    }
    tValues readPoints(const tPlace& at, i32 mechanism, i32 wait) {
        useInputs(2, 1000);
        set(kSampleMode, kHardwareTimedSinglePoint);
        set(kAITransferMechanism, mechanism);
        set(kReadWaitMode, wait);
        // One scan of two channels on each side of the middle makes four values.
        return readAroundMiddle(at, 1, 2);
    }
    tValues readStaticLines(const tPlace& at) {
        useLines(model.isIsolated ? u"port0/line0:3" : u"port0/line4:7", kDigitalInput);
        setLineLevels(at.board, 0x55, model.isIsolated ? tLines::kPFI : tLines::kPort, 8);
        return readAroundMiddle(at, 1, 1);
    }
    tValues readChanges(const tPlace& at) {
        tChangeTask detection(at.device.getGUID(), 1);
        tValues values;
        raise(status, detection.start());
        for (const bool isFirst : {true, false}) {
            at.board.setLine(tLines::kPFI, 1, true);
            const auto [bytes, code] = detection.read(1000);
            // A failed read puts its code into the list in place of the byte. So a failure shows
            // as a difference from the expected values, and an empty answer is not indexed.
            values.push_back(code != 0 ? code : bytes.at(0));
            // The line goes down again so that the second round can raise it once more.
            at.board.setLine(tLines::kPFI, 1, false);
            if (isFirst)
                at.middle();
        }
        raise(status, detection.stop());
        return values;
    }

    tValues writeWaveform(const tPlace& at, i32 mechanism) {
        useOutput(20'000);
        set(kAOTransferMechanism, mechanism);
        const auto output = std::move(task);
        output->write(getWaveform().getVolts(0, kCount).data(), kCount, kPatience, status);
        // Drops the updates made before the start, so that the list at the end holds those of this
        // run.
        at.board.takeUpdates();
        output->start(status);
        // Half a millisecond at 20 kHz is the time of ten updates, so the middle finds the
        // waveform under way.
        time.advance(kMillisecond / 2);
        at.middle();
        output->waitUntilDone(kPatience, status);
        output->stop(status);
        tValues codes;
        // The codes are kept without their times, which differ between runs because the clock goes
        // on.
        for (const nSimulation::tUpdate& update : at.board.takeUpdates())
            codes.push_back(update.code);
        return codes;
    }
    tValues writeOnDemand(const tPlace& at) {
        useOutput(20'000);
        set(kSampleTimingType, kOnDemand);
        reset(kOutputBufferSize);
        return writeAroundMiddle(at, [&] { return at.board.getOutput(0); });
    }
    tValues writeStaticLines(const tPlace& at) {
        useLines(model.isIsolated ? u"port1/line0:3" : u"port0/line0:3", kDigitalOutput);
        return writeAroundMiddle(at, [&] {
            // On an isolated board the four lines are PFI 6 to 9. Ten levels are read and the
            // lower six shifted out: a 5 on these lines stands as 0x140 and comes back as 5.
            return model.isIsolated ? getLineLevels(at.board, tLines::kPFI, 10) >> 6
                                    : getLineLevels(at.board, tLines::kPort, 4);
        });
    }
    tValues writeAroundMiddle(const tPlace& at, const std::function<f64()>& look) {
        const auto output = std::move(task);
        tValues values;
        // 5 is 0101 and 2 is 0010, so on four lines the second write changes three of them. A
        // write that is lost after the middle leaves the first value and is noticed.
        for (const f64 value : {5, 2}) {
            output->write(&value, 1, kPatience, status);
            values.push_back(look());
            if (value == 5)
                at.middle();
        }
        return values;
    }
    tValues putFrequencyOut(const tPlace& at) {
        task = makeTask();
        task->createChannel(u"wave", widen(deviceName + "/freqout"), status);
        set(kCOFrequency, 625e3);
        const auto output = std::move(task);
        output->start(status);
        tValues pulses;
        for (const bool isFirst : {true, false}) {
            const u32 pin = model.isIsolated ? 8 : 14;
            // Drops the pulses counted so far, among them those that came during the middle. The
            // millisecond that follows then holds about 625 pulses at 625 kHz, in both rounds.
            at.board.takePulses(tLines::kPFI, pin);
            time.advance(kMillisecond);
            pulses.push_back(static_cast<f64>(at.board.takePulses(tLines::kPFI, pin)));
            if (isFirst)
                at.middle();
        }
        output->stop(status);
        return pulses;
    }

    tValues readClockedLines(const tPlace& at, i32 mechanism) {
        useClockedLines(kDigitalInput, u"PFI1");
        set(kDITransferMechanism, mechanism);
        const auto input = std::move(task);
        setLineLevels(at.board, 0x50, tLines::kPort, 8);
        input->start(status);
        // The clocks come by hand, so exactly half of the samples are taken before the middle.
        // They are read together with the other half at the end.
        tickByHand(at.board, kCount / 2);
        at.middle();
        tickByHand(at.board, kCount / 2);
        const tValues values = read(*input);
        input->stop(status);
        return values;
    }
    // The clock runs already when the task starts.
    tValues writeClockedLines(const tPlace& at, i32 mechanism) {
        useClockedLines(kDigitalOutput, u"PFI1");
        set(kDOTransferMechanism, mechanism);
        const auto output = std::move(task);
        tValues values;
        // The samples count from 1 to 15 and begin again: sample 14 is 15 and sample 15 is 1. None
        // is 0, so lines that stay low do not look like a sample.
        for (u32 sample = 0; sample < kCount; ++sample)
            values.push_back(1 + sample % 15);
        output->write(values.data(), kCount, kPatience, status);
        at.board.takeDigitalOutput();
        {
            // The flag is shared with the clock's thread and so is atomic. It is declared before
            // the worker that reads it, and so is destroyed after it.
            std::atomic<bool> isStarted = false;
            const tWorker clock([&] {
                while (!isStarted) {
                    at.board.setLine(tLines::kPFI, 1, true);
                    at.board.setLine(tLines::kPFI, 1, false);
                    time.advance(kMicrosecond);
                }
            });
            output->start(status);
            isStarted = true;
        }
        at.middle();
        // The worker may have clocked out some of the samples already, or none. As many clocks as
        // there are samples are enough in both cases.
        tickByHand(at.board, kCount);
        output->waitUntilDone(kPatience, status);
        output->stop(status);
        const tBytes samples = at.board.takeDigitalOutput();
        return {samples.begin(), samples.end()};
    }

    // The uses that a model does not offer are taken out at the end, so the tests need no case for
    // them. The first entry is offered on every model and must stay first, as the test of the
    // starts takes it with front(). The functions hold this, so the list must not outlive the
    // fixture.
    std::vector<tUse> listUses() {
        const bool hasPoints = model.readsSinglePoints;
        const bool hasOutputs = model.outputs != 0, hasLines = model.hasClockedLines;
        // clang-format off
        std::vector<tUse> uses{
            {"record by DMA",              true,       [this](auto& at) { return readRecord(at, kDMA); }},
            {"record by interrupts",       true,       [this](auto& at) { return readRecord(at, kInterrupts); }},
            {"input on demand",            true,       [this](auto& at) { return readOnDemand(at); }},
            {"points by DMA",              hasPoints,  [this](auto& at) { return readPoints(at, kDMA, kWaitPoll); }},
            {"points by DMA, blocking",    hasPoints,  [this](auto& at) { return readPoints(at, kDMA, kWaitBlocking); }},
            {"points by programmed I/O",   hasPoints,  [this](auto& at) { return readPoints(at, kProgrammedIO, kWaitPoll); }},
            {"waveform by DMA",            hasOutputs, [this](auto& at) { return writeWaveform(at, kDMA); }},
            {"waveform by interrupts",     hasOutputs, [this](auto& at) { return writeWaveform(at, kInterrupts); }},
            {"output on demand",           hasOutputs, [this](auto& at) { return writeOnDemand(at); }},
            {"input lines by DMA",         hasLines,   [this](auto& at) { return readClockedLines(at, kDMA); }},
            {"input lines by interrupts",  hasLines,   [this](auto& at) { return readClockedLines(at, kInterrupts); }},
            {"output lines by DMA",        hasLines,   [this](auto& at) { return writeClockedLines(at, kDMA); }},
            {"output lines by interrupts", hasLines,   [this](auto& at) { return writeClockedLines(at, kInterrupts); }},
            {"static input lines",         true,       [this](auto& at) { return readStaticLines(at); }},
            {"static output lines",        true,       [this](auto& at) { return writeStaticLines(at); }},
            {"change detection",           model.isNewer && !model.isIsolated, [this](auto& at) { return readChanges(at); }},
            {"frequency output",           model.isNewer, [this](auto& at) { return putFrequencyOut(at); }},
        };
        // clang-format on
        std::erase_if(uses, [](const tUse& use) { return !use.isOffered; });
        return uses;
    }
    tValues run(const tUse& use, const tPlace& at) {
        // The name stays on the device of the last run. When a middle has run uses on the other
        // board, the interrupted use comes back to a changed name. So a use must build its
        // channels before its middle, as putFrequencyOut does.
        deviceName = at.device.getName();
        return use.run(at);
    }

    // ---- The restart

    void start(tSimulatedDevice& started) {
        const std::string driver = model.isNewer ? "nSylR100::tTarselSylvarDriver" : "nSylR100::tDriver";
        nKvRt120::tDriverBroker::startDevice(
            {started.getGUID(), started.getID(), {}, driver, driver + "Initializer", driver + "Client"},
            status);
    }
    // The board is not used for a while, but its surroundings are alive.
    void restartAfter(std::span<const nKvHostSim::tRegisterAccess> stores, tSimulatedDevice& used) {
        // Brings the used board into the state of the dead run and starts a driver on it. The
        // probe comes first and lives through the whole restart, since it must reach the bus while
        // no driver is there.
        tBusProbe bus(used.getID());
        // The driver goes before the stores are repeated, so that it neither answers them nor
        // writes between them.
        nKvRt120::tDriverBroker::stopDevice(used.getGUID(), status);
        for (const nKvHostSim::tRegisterAccess& store : stores)
            bus.repeat(store);
        // These clocks meet a board that may still be armed by the repeated stores, and the start
        // has to cope with what they set off.
        tickByHand(used.getBoard(), 3);
        start(used);
        EXPECT_FALSE(bus.isInterruptUp());
        // Each start must load the full set again, and imageCount goes on counting over all
        // restarts. With two images in a set, the first restart checks numbers 2 and 3, the next
        // one 4 and 5. A board without images has nothing to check here.
        for (const tBytes& image : images)
            EXPECT_TRUE(used.getBoard().getImage(imageCount++) == image);
    }
    // Empties the log and keeps the writes in their order. The reads go, as tBusProbe::repeat()
    // can only store.
    tStores takeStores() {
        tStores stores = board.takeLog();
        std::erase_if(stores, [](const auto& access) { return !access.isWrite; });
        return stores;
    }

    static tImages listImages(nSimulation::tBoard& of) {
        tImages images;
        // The number of images found so far is the index of the next one, and an empty image ends
        // the list.
        for (tBytes image; !(image = of.getImage(static_cast<u32>(images.size()))).empty();)
            images.push_back(image);
        return images;
    }

    // Built from the descriptor of the rig's device, so that stores logged on one board fit the
    // registers of the other.
    tSimulatedDevice next{device.getDescriptor(), status};
    const tImages images = listImages(board);          // that each start loads into an older board's FPGAs
    u32 imageCount = static_cast<u32>(images.size());  // all that the second board has got
};
INSTANTIATE_TEST_SUITE_P(, AfterADeath, testing::ValuesIn(kModels), nameOfRow);

TEST_P(AfterADeath, EachUseOfTheBoardIsAsOnAFreshOne) {
    const std::vector<tUse> uses = listUses();
    std::vector<tValues> expected;
    // The expected values are taken before any death. An empty list is refused, because it would
    // equal the empty list of a later run that brought nothing.
    for (const tUse& use : uses) {
        expected.push_back(run(use, {next, [] {}}));
        ASSERT_EQ(status.code, 0) << use.name << ": " << describe();
        ASSERT_FALSE(expected.back().empty()) << use.name;
    }
    // Only the rig's board logs. The second one gets the stores but adds none of its own to the
    // list.
    board.setLogging(true);
    for (std::size_t dead = 0; dead < uses.size(); ++dead) {
        u32 lives = 0;
        // Runs in the middle of the dead run. It takes the stores made up to there, and then lets
        // the second board live through them again for each use.
        const auto die = [&] {
            const tStores stores = takeStores();
            const auto live = [&](std::size_t use, std::size_t count) {
                SCOPED_TRACE(testing::Message()
                             << uses[use].name << " after " << count << " stores of: " << uses[dead].name);
                restartAfter(std::span(stores).first(count), next);
                EXPECT_EQ(run(uses[use], {next, [] {}}), expected[use]);
                EXPECT_EQ(status.code, 0) << describe();
                // Clears the code, so that a failure of this life is not counted against the next
                // one.
                takeCode();
                ++lives;
            };
            // Each use follows each death, and two shorter deaths are added for the same use. With
            // the five uses that every model offers, this makes 7 lives for a death and 35 in all.
            // Of 100 stores, the shorter deaths repeat the first 50 and the first 25.
            for (std::size_t use = 0; use < uses.size(); ++use)
                live(use, stores.size());
            for (const std::size_t part : {2, 4})  // the run has not come so far
                live(dead, stores.size() / part);
        };
        // Drops the stores from behind the last middle, which would otherwise stand at the head of
        // the next death.
        takeStores();
        run(uses[dead], {device, die});
        // Shows that the middle was reached exactly once. A use that did not call it would pass
        // without having tested a restart.
        EXPECT_EQ(lives, uses.size() + 2);
        takeCode();  // that run has missed much meanwhile
    }
}

// The steps of a start show in the first store to each register of the DMA chip.
TEST_P(AfterADeath, AStartSucceedsWhereverTheLastOneHasEnded) {
    constexpr u32 kDMAChip = nKvHostSim::busSpace(1, 2);
    board.setLogging(true);
    start(device);
    const tStores stores = takeStores();
    const tUse record = listUses().front();
    const tValues expected = run(record, {next, [] {}});
    std::set<u32> registers;
    for (std::size_t count = 1; count <= stores.size(); ++count) {
        // The store at which the log is cut is repeated too: a count of 3 repeats stores 0 to 2.
        // The stores to other spaces before it are also repeated, but do not choose a place to
        // cut.
        const nKvHostSim::tRegisterAccess& last = stores[count - 1];
        // insert() tells whether the register is new. Stores to offsets 0, 4 and 0 of the chip
        // thus give two restarts, not three.
        if (last.space != kDMAChip || !registers.insert(last.offset).second)
            continue;
        SCOPED_TRACE(testing::Message() << "after " << count << " stores");
        restartAfter(std::span(stores).first(count), next);
        EXPECT_EQ(run(record, {next, [] {}}), expected);
        EXPECT_EQ(status.code, 0) << describe();
        takeCode();
    }
    // Without a store to the chip the loop would have tested nothing.
    EXPECT_FALSE(registers.empty());
}

}  // namespace
}  // namespace nTest
