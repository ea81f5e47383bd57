/*
 * Times the updates of an analog output, with register fields and lists taken from a Chip
 * parameter. Settings and signal routes are first gathered in memory; commit turns them into
 * register contents and sets up the FIFO, arm clears the FIFO and loads the counters, start
 * fetches the first samples and arms the counters, and stop disarms them and keeps the total of
 * updates. The calls belong in that order, with uncommit at the end. They share the counts and
 * flags of the run with the queries, and isTerminated_ also with the terminal-count interrupt.
 */
#pragma once

#include <atomic>

#include "kvchipp/runAtomically.h"
#include "kvchipp/tRegisterGroup.h"
#include "kvchipp/tRegisterMap.h"
#include "kvvarop/aoRefactor/tBaseAO_FIFO.h"
#include "kvvarop/enumTranslators.h"
#include "kvvarop/pollUntil.h"

namespace nSylP100 {

// Where a chip keeps the AO timing.
template <class Field, class RegisterID>
struct tAOTimingFields {
    struct tSource {
        Field select, option;
    };
    struct tCounter {
        Field load, arm;
    };

    tSource gate, startTrigger, updateInterval, update;
    Field gateEnable, softwareGate, updateSourceActive;
    Field startEdge, startSynchronous, startOption, startDelayOption;
    Field triggerOnce, stopMode, stopOption1, stopOption2, stopOption3;
    Field takesSamplesFromFIFO, notAnUpdate, isWritingDACs;

    // The load field copies a load register into the counter, the arm field lets it count. start
    // flushes the register of bc.arm alone, so the three arm fields must lie in one register.
    tCounter ui, uc, bc;
    RegisterID uiLoadA, uiLoadB, ucLoad, bcLoad, ucCount, bcCount;
    Field uiReloadMode, uiInitialLoad, switchUILoad, uiRunsFromLoadB;
    Field ucOption, latchUC, bcOption, bcSource, latchBC;
    Field softwareStart, softwareUpdate, disarm;

    Field interruptEnables, requestEnable;
    Field updatePending, acknowledgeUpdate, terminalCount, acknowledgeTerminalCount;
    RegisterID jointStrobe;
};

// The AO timing engine of both generations. The chips have the same block with its registers in other
// places. A chip gives
//     kFields, kGroup       the register group of a commit,
//     kInitialValues        {register, value} at bring-up, in the order in which they are stored,
//     kBoardOptions         the registers that setBoardOptions changes,
//     kConfiguration        those of a commit, in the order in which they are stored,
//     kSelections           those of them that an uncommit puts back,
//     kIdleUISource, kFirstUCLoadOffset, kCountsBeforeDisarm, kUICounterUnit,
//     getMap, setBoardOptions,
//     checkFree, warnIfTaken  an error, a warning, while somebody else uses what the output needs.
//
// An error stops the engine at interrupt level. So the command registers, the counts and the flags of a run
// change only in atomic sequences.
template <class Chip>
class tAOTimingEngine : public iAOTiming, private iAO_DACWriteSignal {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    struct tSources {
        std::unique_ptr<iInterruptSource> bufferCount, update;
    };

    ~tAOTimingEngine() override;

    void setSettings(const tAOTimingRecord& record, tStatus2& status) final {
        if (status.code >= 0)
            tryAllocate(&status.code, [&] { settings_ = record; });
    }
    void commit(tStatus2& status) final;
    void arm(tStatus2& status) final;
    void start(tStatus2& status) final;
    void stop(tStatus2& status) final;
    void disarm(tStatus2& status) final {
        runMerged(status, [this](tStatus2& own) { setSoftwareGate(false, own); });
    }
    void uncommit(tStatus2& status) final;

    void setSoftwareGate(bool isPaused, tStatus2& status) final {
        atomically(status, [&] { write(kFields.softwareGate, isPaused, status); });
    }
    void softwareUpdate(tStatus2& status) final {
        atomically(status, [&] { write(kFields.softwareUpdate, 1, status); });
    }
    void changeUpdateInterval(u32 ticks, tStatus2& status) final;
    u64 getTotalUpdates(tStatus2& status) final;

    bool isUpdatePending(tStatus2& status) final { return isSet(kFields.updatePending, status); }
    void acknowledgeUpdate(tStatus2& status) final { write(kFields.acknowledgeUpdate, 1, status); }
    void enableUpdateInterrupt(tStatus2& status) final { update_.enable(status); }
    // Matches the value that loadCounters gives UC for the first buffer. Later buffers may reload
    // from a different value, so this does not describe them.
    u32 getUpdateCounterReload(tStatus2& status) final {
        return status.code >= 0 ? settings_.firstBufferUpdates - Chip::kFirstUCLoadOffset : 0;
    }
    u32 readUpdateCounter(tStatus2& status) final;

    void setBufferCountHandler(iAO_BC_TCHandler& handler, tStatus2& status) final {
        if (status.code >= 0)
            bufferCountHandler_ = &handler;
    }
    // The pointer goes first, so a terminal count that still arrives before the interrupt is off
    // finds null, sets isTerminated_ and calls nobody.
    void clearBufferCountHandler(tStatus2&) final {
        bufferCountHandler_ = nullptr;
        bufferCount_.disable();
    }
    bool isBufferCountTCActive(tStatus2& status) final { return isSet(kFields.terminalCount, status); }
    bool hasBufferCountTerminated(tStatus2& status) final { return status.code >= 0 && isTerminated_; }
    void attachUpdateHandler(iAOUpdateHandler& handler, tStatus2& status) final;
    void detachUpdateHandler(tStatus2& status) final;

    iAO_FIFO& getFIFO() final { return fifo_; }

    // clang-format off
    void setGateSelect(u32 source, tStatus2& status) final           { keep(gate_.select, source, status); }
    void setGateOption(u32 option, tStatus2& status) final           { keep(gate_.option, option, status); }
    void setStartTriggerSelect(u32 source, tStatus2& status) final   { keep(startTrigger_.select, source, status); }
    void setStartTriggerOption(u32 option, tStatus2& status) final   { keep(startTrigger_.option, option, status); }
    void setUpdateIntervalSelect(u32 source, tStatus2& status) final { keep(timebase_.select, source, status); }
    void setUpdateIntervalOption(u32 option, tStatus2& status) final { keep(timebase_.option, option, status); }
    void setUpdateSelect(u32 source, tStatus2& status) final         { keep(clock_.select, source, status); }
    void setUpdateOption(u32 option, tStatus2& status) final         { keep(clock_.option, option, status); }
    // clang-format on

  protected:
    tAOTimingEngine(Chip chip, tBaseAO_FIFO& fifo, tSources sources, tStatus2& status);

  private:
    using tField = typename Chip::tField;
    using tRegisterID = typename Chip::tRegisterID;
    static constexpr const auto& kFields = Chip::kFields;
    static constexpr u32 kReset = 0x002, kBeginConfiguration = 0x020, kEndConfiguration = 0x200;

    struct tRoute {
        std::atomic<u32> select = 0, option = 0;
    };
    // Updates in the first buffer, in a later one, and the number of buffers: {100, 50, 3} makes
    // 100 + 2 * 50 = 200 updates in all.
    struct tCounts {
        u32 first = 0, later = 0, buffers = 0;
    };

    // Serves the eight setters above. The value waits in its atomic until setFields reads it at
    // the next commit, so a committed output keeps its old route. After an error the old value
    // stays.
    static void keep(std::atomic<u32>& place, u32 value, const tStatus2& status) {
        if (status.code >= 0)
            place = value;
    }
    // initialize, configure, loadCounters and countUpdates open no sequence themselves and must be
    // called from inside one. Otherwise an error handler could stop the engine between two of
    // their stores.
    template <class Sequence>
    void atomically(tStatus2& status, Sequence&& sequence) {
        nKvChip100::runAtomically(chip_.getMap().getBus(), status, sequence);
    }
    // Changes the field in the kept register image alone. A flush, or a write to the same
    // register, must follow to bring it to the chip, which lets several fields change with a
    // single store.
    void set(const tField& field, u32 value, tStatus2& status) {
        chip_.getMap().setField(field, value, &status);
    }
    void write(const tField& field, u32 value, tStatus2& status) {
        chip_.getMap().writeField(field, value, &status);
    }
    void store(tRegisterID id, u32 value, tStatus2& status) {
        chip_.getMap().writeRegister(id, value, &status, nKvChip100::kForced);
    }
    // A failed read gives false, so a caller that waits for a bit to clear must look at the status
    // too.
    bool isSet(const tField& field, tStatus2& status) {
        return chip_.getMap().readField(field, &status) != 0 && status.code >= 0;
    }

    void initialize(tStatus2& status);
    void setFields(tStatus2& status);
    void configure(std::span<const tRegisterID> registers, tStatus2& status);
    void loadCounters(tStatus2& status);
    void fetchFirstSamples(tStatus2& status);
    // These two implement iAO_DACWriteSignal. The engine inherits it privately and hands itself to
    // the FIFO in initialize, so the FIFO can have samples fetched and wait for the DACs.
    void fetchWithoutUpdate(tStatus2& status) final;
    void awaitDACWrites(tStatus2& status) final;
    u64 countUpdates(tStatus2& status);

    bool onTerminalCount(tStatus2&);
    void afterTerminalCount(tStatus2&);
    // No null check is needed: attachUpdateHandler sets the pointer before it attaches the source,
    // and detachUpdateHandler clears it after the detach. A true result asks for the deferred
    // part, afterUpdate.
    bool onUpdate(tStatus2&) { return updateHandler_->onUpdate() == kSecondaryWanted; }
    void afterUpdate(tStatus2&) { updateHandler_->onUpdateDeferred(); }

    Chip chip_;
    tBaseAO_FIFO& fifo_;
    tAOTimingRecord settings_;
    tRoute gate_, startTrigger_, timebase_, clock_;
    bool startsBySoftware_ = true;  // as committed

    // Of the run that was armed last.
    tCounts counts_;
    // The load register that UI was last told to use, not necessarily the one it counts from:
    // until the next reload uiRunsFromLoadB may differ, which marks a change as pending.
    bool isUsingLoadB_ = false;
    bool isCounting_ = false;  // true until the stop, which stores the number of updates in the next
    u64 totalUpdates_ = 0;
    std::atomic<bool> isTerminated_ = false;

    std::atomic<iAO_BC_TCHandler*> bufferCountHandler_ = nullptr;
    iAOUpdateHandler* updateHandler_ = nullptr;  // changes only while its source is detached
    tInterruptSource<tAOTimingEngine, &tAOTimingEngine::onTerminalCount, &tAOTimingEngine::afterTerminalCount>
        bufferCount_;
    tInterruptSource<tAOTimingEngine, &tAOTimingEngine::onUpdate, &tAOTimingEngine::afterUpdate> update_;
};

template <class Chip>
tAOTimingEngine<Chip>::tAOTimingEngine(Chip chip, tBaseAO_FIFO& fifo, tSources sources, tStatus2& status)
    : chip_(chip),
      fifo_(fifo),
      bufferCount_(*this, std::move(sources.bufferCount), status),
      update_(*this, std::move(sources.update), status) {
    atomically(status, [&] { initialize(status); });
}

template <class Chip>
tAOTimingEngine<Chip>::~tAOTimingEngine() {
    // A destructor has nobody to report to, so errors end here. An armed run counts as open even
    // if it was never started, and is stopped before the interrupt sources let go of this object.
    tStatus2 dropped;
    if (isCounting_)
        stop(dropped);
    bufferCount_.detach();
    detachUpdateHandler(dropped);
}

template <class Chip>
void tAOTimingEngine<Chip>::initialize(tStatus2& status) {
    constexpr u32 kAcknowledges[] = {0x8, 0x10, 0x80, 0x100, 0x200, 0x400, 0x800, 0x1000, 0x2000};
    store(kFields.jointStrobe, kBeginConfiguration, status);
    store(kFields.jointStrobe, kReset, status);
    write(kFields.disarm, 1, status);
    for (const auto& [id, value] : Chip::kInitialValues)
        store(id, value, status);
    set(kFields.interruptEnables, 0, status);
    set(kFields.requestEnable, 0, status);
    for (const u32 acknowledge : kAcknowledges)
        store(kFields.acknowledgeUpdate.id, acknowledge, status);
    set(kFields.bcSource, 1, status);
    chip_.setBoardOptions(status);
    fifo_.setTimingContext(settings_, *this, status);
    for (const tRegisterID id : Chip::kBoardOptions)
        chip_.getMap().flush(id, &status, nKvChip100::kForced);
    store(kFields.jointStrobe, kEndConfiguration, status);
}

// ---- The life of a run

template <class Chip>
void tAOTimingEngine<Chip>::commit(tStatus2& status) {
    // Comes before anything is changed, so a refused commit returns without an undo and leaves the
    // committed state as it was.
    chip_.checkFree(status);
    if (status.code < 0)
        return;
    {
        // The inner block releases the group before undoOnError, because uncommit takes the same
        // guard for itself.
        const nKvChip100::tGroupGuard guard(chip_.getMap(), Chip::kGroup, &status);
        setFields(status);
        bufferCount_.attachIf(true, status);
        // The FIFO must be committed before configure. tQRT_AO_FIFO::listChannels, for example,
        // puts the last channel into the register image without storing it, and relies on a later
        // flush.
        fifo_.commitFIFO(status);
        fifo_.commitChannels(status);
        atomically(status, [&] {
            set(kFields.updateSourceActive, clock_.select != 0, status);
            configure(Chip::kConfiguration, status);
            // Between commit and arm getTotalUpdates answers from this member, so it gives 0 there
            // and not the total of the run before.
            totalUpdates_ = 0;
        });
    }
    chip_.warnIfTaken(status);
    undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

template <class Chip>
void tAOTimingEngine<Chip>::setFields(tStatus2& status) {
    struct tRow {
        const tField& field;
        i64 value;
    };
    // clang-format off
    const tRow rows[] = {
        {kFields.gate.select,           gate_.select},
        {kFields.gate.option,           gate_.option},
        {kFields.gateEnable,            gate_.select != 0},
        {kFields.startTrigger.select,   startTrigger_.select},
        {kFields.startTrigger.option,   startTrigger_.option},
        {kFields.startEdge,             settings_.startEdge},
        {kFields.startSynchronous,      settings_.startSynchronous},
        {kFields.startOption,           settings_.startOption},
        {kFields.startDelayOption,      settings_.startDelayOption},
        {kFields.updateInterval.select, timebase_.select},
        {kFields.updateInterval.option, timebase_.option},
        {kFields.uiInitialLoad,         0},
        {kFields.uiReloadMode,          0},
        {kFields.triggerOnce,           settings_.triggerOnce},
        {kFields.stopMode,              nTranslators::kAOStopMode(settings_.stopMode, status)},
        {kFields.stopOption1,           settings_.stopOption1},
        {kFields.stopOption2,           settings_.stopOption2},
        {kFields.stopOption3,           settings_.stopOption3},
        {kFields.bcOption,              0},
        {kFields.takesSamplesFromFIFO,  settings_.takesSamplesFromFIFO},
        {kFields.update.select,         clock_.select},
        {kFields.update.option,         clock_.option},
    };
    // clang-format on
    for (const tRow& row : rows)
        set(row.field, static_cast<u32>(row.value), status);
    // BC counts down to 0, so 3 buffers are loaded as 2. The count must be at least 1, or the
    // subtraction wraps.
    chip_.getMap().setRegister(kFields.bcLoad, settings_.buffers - 1, &status);
    startsBySoftware_ = startTrigger_.select == 0;
}

template <class Chip>
void tAOTimingEngine<Chip>::configure(std::span<const tRegisterID> registers, tStatus2& status) {
    store(kFields.jointStrobe, kBeginConfiguration, status);
    for (const tRegisterID id : registers)
        chip_.getMap().flush(id, &status);
    store(kFields.jointStrobe, kEndConfiguration, status);
}

template <class Chip>
void tAOTimingEngine<Chip>::arm(tStatus2& status) {
    if (status.code < 0)
        return;
    // Drops whatever the FIFO holds, so the samples of a run are written after arm and before
    // start, which fetches the first of them. tR7xxAOPellumFIFO opens an atomic sequence of its
    // own here, ahead of the engine's.
    fifo_.clearAndPrime(status);
    atomically(status, [&] {
        const u32 first = settings_.firstBufferUpdates, later = settings_.laterBufferUpdates;
        // Zero for the later buffers means as many updates as the first: 1000, 0 and 5 become
        // {1000, 1000, 5}. The copy keeps the total right if setSettings is called during the run.
        counts_ = {first, later != 0 ? later : first, settings_.buffers};
        loadCounters(status);
        write(kFields.softwareGate, 0, status);
        write(kFields.acknowledgeTerminalCount, 1, status);  // a stop may leave the terminal count standing
        isTerminated_ = false;
        isCounting_ = true;
    });
}

// UI counts the start delay from load register A, and goes over to the interval in B with the first update.
template <class Chip>
void tAOTimingEngine<Chip>::loadCounters(tStatus2& status) {
    // Both registers get the delay, so the load strobe puts it into UI whichever of them is
    // selected. The interval may go into B only after that strobe. A delay of 20 and an interval
    // of 100 are stored as 19 and 99.
    store(kFields.uiLoadA, settings_.startDelay - 1, status);
    store(kFields.uiLoadB, settings_.startDelay - 1, status);
    write(kFields.ui.load, 1, status);
    store(kFields.uiLoadB, settings_.updateInterval - 1, status);
    write(kFields.switchUILoad, 1, status);
    // Already true during the start delay, while UI still counts from A. changeUpdateInterval
    // therefore refuses a change until the first update.
    isUsingLoadB_ = true;

    write(kFields.ucOption, 0, status);
    // The counter takes its value at the load strobe, so the register can then be refilled for the
    // next reload. With 1000 and 500 updates UC starts from 1000 less the chip's offset, and 499
    // waits for the second buffer.
    store(kFields.ucLoad, settings_.firstBufferUpdates - Chip::kFirstUCLoadOffset, status);
    write(kFields.uc.load, 1, status);
    // Later buffers last one update more than the load register says, also where the first does not.
    chip_.getMap().writeRegister(kFields.ucLoad, counts_.later - 1, &status);

    // The load register of BC still holds buffers - 1 from the commit, so the strobe alone starts
    // it anew.
    write(kFields.bc.load, 1, status);
}

// The interrupts are switched on in the atomic sequence that arms the counters, so the handler of an error
// finds the run either not begun or under way.
template <class Chip>
void tAOTimingEngine<Chip>::start(tStatus2& status) {
    if (status.code < 0)
        return;
    fetchFirstSamples(status);
    atomically(status, [&] {
        fifo_.enableErrorInterrupt(status);
        bufferCount_.enable(status);
        isTerminated_ = false;
        for (const tField& field : {kFields.ui.arm, kFields.uc.arm, kFields.bc.arm})
            set(field, 1, status);
        chip_.getMap().flush(kFields.bc.arm.id, &status);
        // The start pulse must follow the arm bits, or it would find counters that do not yet
        // count. With another trigger source the run waits for its signal.
        if (startsBySoftware_)
            write(kFields.softwareStart, 1, status);
        chip_.getMap().synchronize(&status);
    });
    undoOnError(status, [this](tStatus2& own) { stop(own); });
}

// An update shows what the DACs hold and then fetches the next samples. So the first samples are fetched
// without an update.
template <class Chip>
void tAOTimingEngine<Chip>::fetchFirstSamples(tStatus2& status) {
    fifo_.startHook(status);
    fetchWithoutUpdate(status);
    if (settings_.waitsForPendingWrites != 0)
        awaitDACWrites(status);
}

template <class Chip>
void tAOTimingEngine<Chip>::fetchWithoutUpdate(tStatus2& status) {
    // The bit is set and taken back within one sequence, so that an error handler cannot stop the
    // engine while it still suppresses the update.
    atomically(status, [&] {
        write(kFields.notAnUpdate, 1, status);
        write(kFields.notAnUpdate, 0, status);
    });
}

template <class Chip>
void tAOTimingEngine<Chip>::awaitDACWrites(tStatus2& status) {
    const auto hasArrived = [&] {
        // True from the outset, so a sequence that does not run is not taken for a finished write.
        // A failed read ends the wait instead, with the error in status.
        bool isWriting = true;
        atomically(status, [&] { isWriting = isSet(kFields.isWritingDACs, status); });
        return !isWriting;
    };
    if (!pollUntil(hasArrived, 1, kSeconds, status))
        raise(status, kStatusTimeout);
}

// The counts of some chips must be read while the chip is armed. It is paused meanwhile, or the total would
// lack the updates of that time. The disarm and the arm end the pause.
template <class Chip>
void tAOTimingEngine<Chip>::stop(tStatus2& status) {
    // The exchange makes the count happen once per run: the second call below does nothing if the
    // first has counted, and another stop keeps the stored total.
    const auto keepTotal = [this](tStatus2& own) {
        if (std::exchange(isCounting_, false))
            totalUpdates_ = countUpdates(own);
    };
    runMerged(status, [&](tStatus2& all) {
        atomically(all, [&] {
            if (Chip::kCountsBeforeDisarm && isCounting_) {
                runMerged(all, [this](tStatus2& own) { write(kFields.softwareGate, 1, own); });
                runMerged(all, keepTotal);
            }
            // With a status of its own the disarm is carried out even when reading the counts
            // failed.
            runMerged(all, [this](tStatus2& own) {
                write(kFields.disarm, 1, own);
                chip_.getMap().synchronize(&own);
            });
            bufferCount_.pause();
            update_.pause();
            fifo_.disableErrorInterrupt();
            runMerged(all, keepTotal);
        });
    });
}

template <class Chip>
void tAOTimingEngine<Chip>::uncommit(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) { chip_.warnIfTaken(own); });
    runMerged(status, [this](tStatus2& own) { fifo_.uncommitFIFO(own); });
    bufferCount_.pause();
    bufferCount_.detach();
    // Puts back the gate and the sources, not the rest of the configuration. Its own status lets
    // this run after a failed commit, whose undo comes through here.
    runMerged(status, [this](tStatus2& own) {
        const nKvChip100::tGroupGuard guard(chip_.getMap(), Chip::kGroup, &own);
        set(kFields.gateEnable, 0, own);
        set(kFields.updateInterval.select, Chip::kIdleUISource, own);
        set(kFields.update.select, 0, own);
        set(kFields.startTrigger.select, 0, own);
        atomically(own, [&] { configure(Chip::kSelections, own); });
    });
    runMerged(status, [this](tStatus2& own) { chip_.warnIfTaken(own); });
}

// ---- While it runs

// The new interval goes into the load register that is not in use, and UI changes over at its next reload.
template <class Chip>
void tAOTimingEngine<Chip>::changeUpdateInterval(u32 ticks, tStatus2& status) {
    if (ticks == 0)
        raise(status, kStatusInconsistent, {Chip::kUICounterUnit});
    atomically(status, [&] {
        // A mismatch means that an earlier change still waits for its reload. UI then counts from
        // the register that the store below would overwrite.
        if (isSet(kFields.uiRunsFromLoadB, status) != isUsingLoadB_)
            return raise(status, kStatusRateChangePending, {Chip::kUICounterUnit});
        store(isUsingLoadB_ ? kFields.uiLoadA : kFields.uiLoadB, ticks - 1, status);
        write(kFields.switchUILoad, 1, status);
        chip_.getMap().synchronize(&status);
        if (status.code < 0)
            return;
        // Reached on success alone, so a failed change leaves the bookkeeping as it was. The new
        // interval also serves the next arm.
        isUsingLoadB_ = !isUsingLoadB_;
        settings_.updateInterval = ticks;
    });
}

template <class Chip>
u64 tAOTimingEngine<Chip>::getTotalUpdates(tStatus2& status) {
    u64 total = 0;
    atomically(status, [&] { total = isCounting_ ? countUpdates(status) : totalUpdates_; });
    return status.code >= 0 ? total : 0;
}

// Behind the last update the counters look like those of a buffer that has just begun. So the terminal count
// is looked at after them, whether its interrupt has come or not.
template <class Chip>
u64 tAOTimingEngine<Chip>::countUpdates(tStatus2& status) {
    auto& map = chip_.getMap();
    set(kFields.latchUC, 1, status);
    // latchUC was only set in the image and goes out with this store, so both counts freeze at the
    // same moment. Read one after the other from running counters, UC could reload in between and
    // not fit BC.
    write(kFields.latchBC, 1, status);
    const u32 uc = map.readRegister(kFields.ucCount, &status);
    const u32 bc = map.readRegister(kFields.bcCount, &status);
    set(kFields.latchUC, 0, status);
    write(kFields.latchBC, 0, status);
    if (isBufferCountTCActive(status))
        isTerminated_ = true;

    // With counts_ of {100, 50, 3}, bc 1 and uc 9, two buffers have begun and 10 updates are left:
    // 100 + 50 - 10 = 140. After the terminal count it is 100 + 2 * 50 - 0 = 200.
    const u32 begunBuffers = isTerminated_ ? counts_.buffers : counts_.buffers - bc;
    const u64 left = isTerminated_ ? 0 : u64{uc} + 1;
    return counts_.first + u64{begunBuffers - 1} * counts_.later - left;
}

template <class Chip>
u32 tAOTimingEngine<Chip>::readUpdateCounter(tStatus2& status) {
    u32 count = 0xFFFFFFFF;
    atomically(status, [&] { count = chip_.getMap().readRegister(kFields.ucCount, &status); });
    return count;
}

// ---- Interrupts

template <class Chip>
void tAOTimingEngine<Chip>::attachUpdateHandler(iAOUpdateHandler& handler, tStatus2& status) {
    // Returns before the detach, so a call with an error leaves the present handler in place.
    if (status.code < 0)
        return;
    detachUpdateHandler(status);
    updateHandler_ = &handler;
    update_.attachIf(true, status);
}

template <class Chip>
void tAOTimingEngine<Chip>::detachUpdateHandler(tStatus2&) {
    update_.pause();
    update_.detach();
    updateHandler_ = nullptr;
}

template <class Chip>
bool tAOTimingEngine<Chip>::onTerminalCount(tStatus2&) {
    isTerminated_ = true;
    // Read once into a local, since clearBufferCountHandler may empty the member between the check
    // and the call.
    iAO_BC_TCHandler* const handler = bufferCountHandler_;
    return handler != nullptr && handler->onTerminalCount() == kSecondaryWanted;
}

template <class Chip>
void tAOTimingEngine<Chip>::afterTerminalCount(tStatus2&) {
    // Read afresh, as the handler may have been cleared since the interrupt; the deferred part is
    // then dropped.
    if (iAO_BC_TCHandler* const handler = bufferCountHandler_)
        handler->onTerminalCountDeferred();
}

}  // namespace nSylP100
