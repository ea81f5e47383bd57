/*
 * Takes one simulated board and one task through one to six random acquisitions and checks the
 * codes, samples and scan counts of each. The constructor draws the board and the first request;
 * each run then configures if it has to, commits, starts, reads, stops and compares what was
 * delivered with what the board converted. One fault is drawn per run, and those bound to a moment
 * come from a second thread, which shares the device, the task and a few atomics with the reader.
 * Whether a configuration still holds passes from run to run, and at the end the board is removed
 * from under whatever is left.
 */
#include "tStressedBoard.h"

#include "kvhostp/iSync.h"

namespace nAcquisition {

namespace {

// Indexed by tFault, so the order must follow that enumeration.
constexpr const char* kFaults[]{"nothing",      "overflow", "overrun", "stop",
                                "a stuck FIFO", "no stop",  "cancel",  "removal"};
constexpr const char* kTransfers[]{"DMA", "interrupts", "demand"};

void describe(std::ostream& text, const char* name, const std::optional<tTrigger>& trigger) {
    if (trigger)
        text << ", " << name << " by PFI" << trigger->pfi << (trigger->isInverted ? " low" : " high");
}

// Warnings are positive codes and get their file and line too; only 0 stands alone.
std::string describe(const tStatus2& status) {
    const std::string code = std::to_string(status.code);
    return status.code == 0 ? code
                            : code + " of " + status.getFile() + ':' + std::to_string(status.getLine());
}

std::string describe(const tRequest& request) {
    std::ostringstream text;
    text << request.channels << " channels, " << request.rate << " Hz, " << request.scans << " scans by "
         << kTransfers[static_cast<u32>(request.transfer)] << ", buffer of " << request.bufferScans;
    describe(text, "start", request.startTrigger);
    describe(text, "reference", request.referenceTrigger);
    if (request.referenceTrigger)
        text << " after " << request.preTriggerScans;
    describe(text, "runs", request.pauseTrigger);
    describe(text, "clock", request.sampleClock);
    return text.str();
}

// The newer boards, and an older one of each variant.
const nSylRLP100::tBoardDescriptor& chooseBoard(tRandom& random) {
    // Each name has to be among the simulated boards, because the result of the search is
    // dereferenced as it is.
    const std::string_view name =
        random.choose({"PXIe-R754", "PCI-R784", "PCI-R740", "PXI-R745", "PCI-R763", "PCI-R773"});
    return **std::ranges::find(getSimulatedBoards(), name, &nSylRLP100::tBoardDescriptor::name);
}

}  // namespace

// The members depend on each other in the order of their declaration: the board is drawn from
// random_, the device needs the descriptor and status_, and chooseRequest() needs both descriptor_
// and random_. Moving a declaration in the header would break this. As isConfigured_ begins true,
// the first run uses the request given here.
tStressedBoard::tStressedBoard(u32 accessTime, tRandom random, tJournal& journal)
    : accessTime_(accessTime),
      random_(random),
      journal_(journal),
      descriptor_(chooseBoard(random_)),
      fifo_(*descriptor_.aiRecord->fifo),
      lag_(descriptor_.aiRecord->converter->parameters->scanCountOffset),
      device_(descriptor_, status_),
      request_(chooseRequest()) {
    EXPECT_EQ(status_.code, 0);
    note(describe(request_));
    EXPECT_EQ(
        take("create", [&](auto& s) { acquisition_.emplace(descriptor_, device_.getGUID(), request_, s); }),
        getRateWarning());
}

// A rate above the maximum is a warning, not an error: the code is positive and the task runs
// nevertheless.
i32 tStressedBoard::getRateWarning() const {
    return request_.rate > getLimits(descriptor_).maximumRate ? kRateTooHigh : 0;
}

// Draws only requests whose outcome the checks can foretell. A request on demand returns early,
// without triggers, without a chosen buffer and with a rate within the limits.
tRequest tStressedBoard::chooseRequest() {
    const tLimits limits = getLimits(descriptor_);
    tRequest request;
    request.channels = 1 + static_cast<u32>(random_.below(limits.channels));
    const auto ranges = descriptor_.aiRecord->converter->frontEnd->ranges->supportedRanges;
    request.range = *ranges[random_.below(ranges.size())];
    // 0 scans stand for a continuous run, one in three.
    request.scans = random_.oneIn(3) ? 0 : random_.spreadCount(limits.minimumScans, 30'000);
    // The number of scans is also a lower bound for the rate, so a finite run lasts about a second
    // at most, if the board can go that fast: 20,000 scans get 20,000 Hz or more.
    request.rate =
        random_.spread(std::max({100.0, f64(request.scans), limits.minimumRate}), limits.maximumRate);
    if (random_.oneIn(8)) {
        request.transfer = tTransfer::kOnDemand;
        return request;
    }
    if (random_.oneIn(30) && limits.maximumRate < 10e6)  // no task can ask for more than that
        request.rate = 1.2 * limits.maximumRate;
    request.transfer = random_.oneIn(2) ? tTransfer::kDMA : tTransfer::kInterrupt;

    // Each trigger that is granted takes the next line, so no two share one. Beginning at 2, a
    // start and a pause trigger get PFI2 and PFI3.
    u32 pfi = static_cast<u32>(random_.below(3));
    const auto maybe = [&](u32 chances) -> std::optional<tTrigger> {
        if (!random_.oneIn(chances))
            return std::nullopt;
        return tTrigger{.pfi = pfi++, .isInverted = random_.oneIn(2)};
    };
    request.startTrigger = maybe(5);
    request.pauseTrigger = maybe(5);
    // Both sides of the reference trigger need the minimum of scans. From twice the minimum on,
    // the range for preTriggerScans is not empty: with a minimum of 2, 10 scans allow 2 to 8
    // before the trigger.
    if (request.scans >= 2 * limits.minimumScans)
        request.referenceTrigger = maybe(5);
    if (request.referenceTrigger)
        request.preTriggerScans =
            random_.spreadCount(limits.minimumScans, request.scans - limits.minimumScans);
    // tSurroundings makes this clock by hand, two changes for each scan. Below 100,000 Hz these
    // are more than 5000 ns apart, which is above the shortest interval it uses.
    if (request.scans < 2000 && request.rate < 100'000)
        request.sampleClock = maybe(5);
    if (random_.oneIn(3))
        request.bufferScans = random_.spreadCount(1, 20'000);
    return request;
}

// In nanoseconds, and a continuous run counts as 5000 scans. 2000 scans at 10,000 Hz give 2e8, a
// fifth of a second. The moments of faults, the changes of lines and the patience of the reader
// are all measured by it.
f64 tStressedBoard::getDuration() const {
    return 1e9 * (request_.scans == 0 ? 5000 : request_.scans) / request_.rate;
}

void tStressedBoard::run() {
    for (u64 runs = 1 + random_.below(6); runs > 0; --runs) {
        runOnce();
        // Later runs build on the state that this one leaves, so the first failure ends them;
        // finish() still follows.
        if (testing::Test::HasFailure())
            break;
        // The fault has taken the board away. It must be back before the next run, and the task
        // has to be configured for it anew.
        if (fault_ == kRemoval) {
            EXPECT_EQ(take("insert", [&](auto& s) { device_.insert(s); }), 0);
            isConfigured_ = false;
            continue;
        }
        // This can only clear the flag. When it stays set, the next run commits and starts the
        // same request again without configuring.
        isConfigured_ &= random_.oneIn(2);
        // An abandoned run has not been stopped. If its request is kept, uncommit has to end it
        // before the next commit; otherwise that is left to configure(). Hence both accept
        // kStoppedEarly after it.
        if (random_.oneIn(4) || (fault_ == kAbandonment && isConfigured_)) {
            const i32 code = take("uncommit", [&](auto& s) { acquisition_->uncommit(s); });
            EXPECT_TRUE(code == 0 || (fault_ == kAbandonment && code == kStoppedEarly)) << code;
        }
    }
    finish();
}

// Whatever the task was doing: the board goes, and nobody keeps anything of it.
void tStressedBoard::finish() {
    // The codes are not looked at, as the task may have no valid configuration by now. It is
    // enough that the board sometimes goes while a run is on.
    if (random_.oneIn(3)) {
        acquisition_->commit(status_);
        acquisition_->start(status_);
    }
    if (random_.oneIn(2)) {
        note("the task goes first");
        acquisition_.reset();
    }
    EXPECT_EQ(device_.remove(), 0u);
    EXPECT_EQ(device_.getBoard().takeUnknownAccesses().size(), 0u);
    if (acquisition_) {
        // The state must be read between the removal and the stop: a run that the removal caught
        // ends with kCancelled, while a task at rest stops with 0.
        const bool wasRunning = acquisition_->getTask().getState() == nKvExpert200::tTask::kRunning;
        EXPECT_EQ(take("stop", [&](auto& s) { acquisition_->stop(s); }), wasRunning ? kCancelled : 0);
        EXPECT_EQ(take("configure", [&](auto& s) { acquisition_->configure(request_, s); }), kGone);
    }
}

// For the main thread alone, since status_ is shared by all its steps. It is cleared first, so the
// code belongs to this step and not to an earlier one.
template <class Step>
i32 tStressedBoard::take(const char* name, Step step) {
    status_.clear();
    step(status_);
    note(name, ": ", describe(status_));
    return status_.code;
}

void tStressedBoard::runOnce() {
    // Three of the ten entries are kNone, so about a third of the runs go undisturbed.
    static constexpr tFault kFaultsOfRuns[]{kNone, kNone,      kNone,        kOverflow, kOverrun,
                                            kStop, kStuckFIFO, kAbandonment, kCancel,   kRemoval};
    fault_ = random_.choose(kFaultsOfRuns);
    if (fault_ == kStuckFIFO && isOlder() && !descriptor_.aiRecord->hasProgrammableThreshold)
        fault_ = kNone;  // nobody waits for these to empty
    hasFaultBegun_ = hasFaultCome_ = false;
    scansAtFault_ = 0;
    first_ = delivered_ = 0;
    endCode_ = 0;
    note("run with ", kFaults[fault_]);

    std::optional<tWorker> other;
    const auto awaitFault = [&] {
        // Between a ten-thousandth of the duration and twice the duration from now, evenly on a
        // logarithmic scale. About one fault in fourteen therefore comes after the nominal end of
        // the run.
        const u64 moment = tPlatformClock::now() + static_cast<u64>(getDuration() * random_.spread(1e-4, 2));
        other.emplace([this, moment] {
            std::mutex mutex;
            std::unique_lock lock(mutex);
            // Nobody else knows this wait point, so nothing but the time ends the wait.
            tWaitPoint().wait(lock, moment);
            cause(fault_);
        });
    };
    // The request has to be settled before awaitFault(), which takes the duration from it.
    if (!isConfigured_)
        request_ = chooseRequest();
    latency_ = random_.oneIn(2) ? static_cast<u64>(random_.spread(1e3, 1e7)) : 0;
    note("interrupts ", latency_, " ns late");
    device_.getBoard().setInterruptLatency(latency_);
    // A cancel or a removal may strike during configure, commit or start as well, so its time runs
    // from here. The other timed faults need a run and wait until start() has succeeded.
    if (mayBeCancelled())
        awaitFault();
    if (!isConfigured_ && !configure())
        return;
    // The checks count the scans of each run from 0, so this has to come before the start.
    device_.restartInputs(request_.range);
    // Puts the lines at rest before the task starts, and gets a generator of its own because it
    // draws numbers on another thread.
    tSurroundings surroundings(device_, request_, getDuration(), random_.fork(), journal_);
    if (!start())
        return;
    if (!mayBeCancelled() && !isOnDemand())
        awaitFault();

    if (isOnDemand())
        readOnDemand();
    else
        readRun(surroundings);
    // Left running on purpose: the next uncommit, configure or removal finds it so.
    if (fault_ == kAbandonment)
        return;
    const bool hasEnded = endCode_ != 0 || isComplete();
    // Events taken here are lost to the task, so it can no longer be asked how the run ended.
    // Either the events are checked or the task is, never both. A stop from the other thread or a
    // cancel would blur what is expected.
    const bool looksAtEvents =
        hasEnded && !isOnDemand() && fault_ != kStop && !mayBeCancelled() && random_.oneIn(2);
    const std::vector<u32> events = looksAtEvents ? takeEvents() : std::vector<u32>();
    const i32 stopCode = take("stop", [&](auto& s) { acquisition_->stop(s); });
    // Fetches what the buffer still holds after the stop, without waiting, until a read answers
    // with a code. Only then can delivered_ be compared with what was converted.
    while (endCode_ == 0 && !isOnDemand() && !mayBeCancelled())
        endCode_ = read(1 + static_cast<u32>(random_.below(1000)), 0);
    // checkRecord() uses what the worker wrote, so the worker is let go first.
    other.reset();
    if (isOnDemand() || mayBeCancelled())
        return;
    looksAtEvents ? checkEvents(events) : checkEnd();
    checkRecord(surroundings, stopCode);
}

// False when something has come between, as it may.
bool tStressedBoard::configure() {
    note(describe(request_));
    const i32 code = take("configure", [&](auto& s) { acquisition_->configure(request_, s); });
    // Warnings leave the task configured; only negative codes do not.
    isConfigured_ = code >= 0;
    if (isConfigured_)
        EXPECT_TRUE(code == getRateWarning() || code == kStoppedEarly) << code;
    else
        EXPECT_TRUE(mayBeCancelled() && (code == kCancelled || code == kGone)) << code;
    return isConfigured_;
}

bool tStressedBoard::start() {
    const u32 fifoStatus = isOlder() ? 0x88 : 0x44C;
    const i32 commitCode = take("commit", [&](auto& s) { acquisition_->commit(s); });
    // The hold covers the start alone. It begins after the commit and is released before the
    // result is looked at, so that no return leaves it in place for the next run.
    device_.getBoard().hold(fifoStatus, fault_ == kStuckFIFO);
    const i32 startCode = take("start", [&](auto& s) { acquisition_->start(s); });
    device_.getBoard().hold(fifoStatus, false);
    if (fault_ == kStuckFIFO) {
        EXPECT_EQ(startCode, isOlder() ? kOlderNotEmptied : kNotEmptied);
        return false;
    }
    for (const i32 code : {commitCode, startCode})
        EXPECT_TRUE(code == 0 || (mayBeCancelled() && (code == kCancelled || code == kGone))) << code;
    return startCode == 0;
}

// On another thread than everything else.
void tStressedBoard::cause(tFault fault) {
    // status_ belongs to the main thread, so this one has its own.
    tStatus2 status;
    // Set before anything happens to the board, so that checkLag() expects nothing more of a run
    // that is being disturbed. hasFaultCome_ follows when the fault is complete. The scans are
    // counted in between and are thus no more than had been converted when the fault struck.
    hasFaultBegun_ = true;
    scansAtFault_ = getConverted();
    switch (fault) {
        case kNone:
        case kStuckFIFO:
        case kAbandonment: return;
        case kOverflow: device_.getBoard().force(nSimulation::tFault::kAIOverflow); break;
        case kOverrun: device_.getBoard().force(nSimulation::tFault::kAIOverrun); break;
        case kStop: acquisition_->stop(status); break;
        case kCancel: acquisition_->cancel(status); break;
        case kRemoval: EXPECT_EQ(device_.remove(), 0u); break;
    }
    otherStopCode_ = status.code;
    hasFaultCome_ = true;
    note("    ", kFaults[fault], ": ", describe(status), " at scan ", device_.getScanCount());
    EXPECT_TRUE(status.code == 0 || status.code == kStoppedEarly) << status.code;
}

// ---- Reading

// A read starts each of its scans, and the board makes records of two, or longer by a converter's lag.
void tStressedBoard::readOnDemand() {
    for (u64 reads = random_.below(10); reads > 0; --reads) {
        const u32 scans = random_.spreadCount(1, 20);
        const u32 timeout = random_.oneIn(2) ? 5000 : kWaitForever;
        const u64 begin = device_.getScanCount();
        // Zeros take the place of earlier samples, so that a read which writes nothing can't pass
        // with old ones.
        samples_.assign(std::size_t{scans} * request_.channels, 0);
        u32 count = 0;
        const i32 code = take("read on demand", [&](auto& s) {
            count = acquisition_->read(samples_.data(), scans, timeout, s);
        });
        if (code != 0) {
            EXPECT_TRUE(mayBeCancelled() && (code == kCancelled || code == kRunHasEnded)) << code;
            return;
        }
        EXPECT_EQ(count, scans);
        for (u32 i = 0; i < count * request_.channels; ++i) {
            // Each scan that is asked for costs the board a whole record. With a lag of 3 that is
            // 4 scans, so from begin = 10 the third scan, i = 2 per channel, is number 18; with a
            // lag of 0 or 1 the step is 2.
            const u64 scan = begin + (1 + std::max(lag_, 1u)) * (i / request_.channels);
            ASSERT_EQ(samples_[i],
                      tSimulatedDevice::getExpectedSample(descriptor_, i % request_.channels, scan));
        }
    }
}

void tStressedBoard::readRun(const tSurroundings& surroundings) {
    const u64 enough = request_.scans != 0 ? request_.scans : random_.spreadCount(1, 10'000);
    const u64 patience = tPlatformClock::now() + static_cast<u64>(30 * getDuration()) + 1'000'000'000;
    // An exact reader stops at the last scan and may never see an end code. The other asks for
    // more than there is, until the run tells of its end.
    const bool readsExactly = random_.oneIn(2);
    while (delivered_ < enough || !readsExactly) {
        u32 wanted = random_.spreadCount(1, 5000);
        if (readsExactly)
            wanted = static_cast<u32>(std::min<u64>(wanted, enough - delivered_));
        if (request_.bufferScans != 0 && random_.oneIn(10))  // a reader who has something else to do
            tThreadUtility::sleep(static_cast<u32>(random_.spread(0.01, 1) * getDuration() / 1e6));
        // Two of the four are drawn from 1 to 1000 ms, so about half the reads have a finite time
        // to wait.
        const u32 timeouts[]{0, kWaitForever, random_.spreadCount(1, 1000), random_.spreadCount(1, 1000)};
        const i32 code = read(wanted, random_.choose(timeouts));
        if (code != 0 && code != kTimedOut) {
            endCode_ = code;
            return;
        }
        // A continuous run without a disturbing fault has no end of its own, so the reader has to
        // leave.
        if (request_.scans == 0 && delivered_ >= enough && (fault_ == kNone || fault_ == kAbandonment))
            return;
        if (tPlatformClock::now() < patience)
            continue;
        // With a trigger or clock line the run depends on random edges and may rightly take
        // longer. After a cancel or removal nothing more need come.
        if (!surroundings.isAnyLineUsed() && !(mayBeCancelled() && hasFaultCome_))
            ADD_FAILURE() << "the run does not end";
        return;
    }
}

// Answers the code; what came continues what came before.
i32 tStressedBoard::read(u32 scans, u32 timeout) {
    samples_.resize(std::size_t{scans} * request_.channels);
    const u64 begin = tPlatformClock::now();
    tStatus2 status;
    const u32 count = acquisition_->read(samples_.data(), scans, timeout, status);
    note("read of ", scans, " in ", timeout, " ms: ", count, ", ", describe(status));
    // With a reference trigger the first scan kept is not known beforehand, so it is worked out
    // from the first sample of channel 0, which grows by the value for scan 1 with each scan. This
    // gives only the remainder by getPeriod(): with 16 bits, scan 70,000 appears as 4464.
    // checkRecord() adds the rest.
    if (count != 0 && delivered_ == 0)
        first_ = static_cast<u16>(samples_[0]) / tSimulatedDevice::getExpectedSample(descriptor_, 0, 1) %
                 getPeriod();
    for (u32 i = 0; i < count * request_.channels; ++i) {
        // The numbering goes on across reads, so a gap or a repetition between two of them shows
        // as a wrong sample.
        const u64 scan = first_ + delivered_ + i / request_.channels;
        const i16 expected = tSimulatedDevice::getExpectedSample(descriptor_, i % request_.channels, scan);
        if (samples_[i] != expected) {
            ADD_FAILURE() << "channel " << i % request_.channels << " of scan " << scan << " is "
                          << samples_[i] << ", not " << expected;
            break;
        }
    }
    delivered_ += count;
    // A short read must give a reason, and a full one must not.
    EXPECT_EQ(count == scans, status.code == 0);
    if (status.code == kTimedOut) {
        EXPECT_GE(tPlatformClock::now(), begin + timeout * u64{1'000'000});
        // Only after a time-out has the reader taken everything that was there, so delivered_ can
        // be held against the board.
        checkLag();
    }
    return status.code;
}

// What the board has converted is there soon: after a millisecond by DMA; after half a FIFO by interrupts,
// and while that is being read as much again can come as half of it.
void tStressedBoard::checkLag() {
    if (request_.referenceTrigger || hasFaultBegun_ || isTooFastForInterrupts())
        return;
    // By DMA, 10,000 Hz allow 10 scans. By interrupts, a half level of 1024 bytes with samples of
    // 2 bytes is 512 samples, half as many again makes 768, and 4 channels make 192 scans of them,
    // to which the latency is added.
    const u64 scans =
        request_.transfer == tTransfer::kDMA
            ? static_cast<u64>(request_.rate / 1000)
            : getHalfLevel() / fifo_.sampleSizeInBytes * 3 / 2 / request_.channels + getScansOfLatency();
    EXPECT_LE(getConverted(), delivered_ + scans + getScansInBlock() + 3);
}

// The scans that have left the converters.
u64 tStressedBoard::getConverted() const {
    // The maximum keeps the unsigned difference from wrapping while the first scans are still in
    // the converters: with a lag of 3 and 2 scans begun the answer is 0.
    return std::max<u64>(device_.getScanCount(), lag_) - lag_;
}

// An FPGA passes samples on when it has a block of them.
u32 tStressedBoard::getScansInBlock() const {
    if (fifo_.inputWindow == nullptr)
        return 0;
    return fifo_.inputWindow->blockSizeInBytes / fifo_.sampleSizeInBytes / request_.channels;
}

// ---- What must have come of a run that nobody has cancelled

std::vector<u32> tStressedBoard::takeEvents() {
    tStatus2 status;
    std::vector<u32> kinds;
    nKvRt110::tSoftwareEvent event;
    while (acquisition_->getTask().getRuntime().getSoftwareActionStream().waitForEvent(event, 20, status) !=
           0)
        kinds.push_back(event.kind);
    return kinds;
}

// Before the task takes them: the end is told once, and before it what was wrong.
void tStressedBoard::checkEvents(const std::vector<u32>& events) {
    const std::vector<u32> clean{nKvRt110::kActionDone},
        failed{nKvRt110::kActionStatus, nKvRt110::kActionDone};
    EXPECT_EQ(events, hasFailed() ? failed : clean);
}

// After it has taken them: it knows how the run has ended, and no second end is left.
void tStressedBoard::checkEnd() {
    const i32 code =
        take("wait", [&](auto& s) { EXPECT_EQ(acquisition_->getTask().waitUntilDone(0, s), 1u); });
    // Warnings are cut to 0, so only an error has to agree with the one that the reader got.
    EXPECT_EQ(std::min(code, 0), hasFailed() ? endCode_ : 0);
    EXPECT_EQ(takeEvents(), std::vector<u32>{});
}

// Tells whether a loss is allowed, not whether it had to come. Ordinary ends such as kRunHasEnded
// and kStoppedEarly answer false and go on to the full check.
bool tStressedBoard::mayEndWith(i32 loss) const {
    const bool isByInterrupts = request_.transfer == tTransfer::kInterrupt;
    switch (loss) {
        case kOverflowed:
            return fault_ == kOverflow || isTooFastForInterrupts() ||
                   (request_.bufferScans != 0 && !isByInterrupts);
        case kOverran: return fault_ == kOverrun || getRateWarning() != 0;
        case kRefused: return isByInterrupts && request_.bufferScans != 0;
        case kTooMuchAtOnce: return isTooFastForInterrupts();
        default: return false;
    }
}

void tStressedBoard::checkRecord(tSurroundings& surroundings, i32 stopCode) {
    const u64 converted = getConverted();
    if (mayEndWith(endCode_)) {
        const bool isByDMA = request_.transfer == tTransfer::kDMA;  // which brings them each millisecond
        // After a loss only a lower bound remains: what was converted before the fault must have
        // been delivered, except for the last millisecond, a block and a few scans.
        if (isByDMA && request_.bufferScans == 0 && !request_.referenceTrigger) {
            EXPECT_GE(first_ + delivered_ + getScansInBlock() + 3 + static_cast<u64>(request_.rate / 1000),
                      scansAtFault_);
        }
        return;
    }
    // Adds the missing number of whole periods, rounded to the nearest. With 80,000 converted,
    // first_ = 4464, 10,000 delivered and a period of 65,536, the difference is one period and
    // first_ becomes 70,000.
    if (request_.referenceTrigger)  // the samples tell no more than its last bits
        first_ += (converted - first_ - delivered_ + getPeriod() / 2) & ~(getPeriod() - 1);
    if (isComplete() || request_.bufferScans == 0) {  // else a stop may find the buffer full
        EXPECT_EQ(first_ + delivered_, converted);
    }
    EXPECT_LE(first_ + delivered_, converted);

    const bool wasCutOff = request_.scans != 0 && !isComplete();
    // If the other thread stopped the run first, the stop here found nothing left to do and
    // answered 0; the code that counts is then the other one.
    const i32 firstStopCode = fault_ == kStop && stopCode == 0 ? otherStopCode_.load() : stopCode;
    EXPECT_EQ(endCode_, wasCutOff ? kStoppedEarly : kRunHasEnded);
    if (!request_.referenceTrigger) {
        EXPECT_EQ(first_, 0u);
        if (getRateWarning() == 0) {  // or the record ended in time, but not with all of its scans
            EXPECT_EQ(firstStopCode, wasCutOff ? kStoppedEarly : 0);
        }
    } else if (firstStopCode == 0) {
        // The record begins preTriggerScans before the edge: with 100 of them and first_ = 400,
        // the edge must have come at scan 500. Without a clean stop there may have been no such
        // edge.
        EXPECT_EQ(first_ + request_.preTriggerScans, surroundings.getReferenceScan(request_.preTriggerScans));
    }
}

}  // namespace nAcquisition
