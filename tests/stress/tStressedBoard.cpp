/*
 * Puts one simulated board under load: it draws a model, its imperfections and a set of users, and
 * lets these work side by side for two or three rounds. Each round is drawn whole on one thread,
 * then the chosen users run on threads of their own, while DMA may stall and the board may be
 * removed or reset. scene_ carries what the users share, and its flags tell them what has gone
 * wrong on purpose. At last the board is removed for good, and what is left behind or went to no
 * register counts as a failure.
 */
#include "stress/tStressedBoard.h"

#include <list>

#include "kvhostp/iBus.h"
#include "kvhostp/iDeviceTree.h"
#include "kvrtp/drivers.h"
#include "stress/users.h"

namespace nStress {

using nKvHostSim::tImperfections;

namespace {

// Each of the two newer boards comes as often as four of the older ones, which are much alike.
const nSylRLP100::tBoardDescriptor& chooseBoard(tRandom& random) {
    const auto boards = nAcquisition::getSimulatedBoards();
    // The list must begin with the two newer boards, since one draw in four chooses only between
    // its first two.
    return *boards[random.below(random.oneIn(4) ? 2 : boards.size())];
}

// One board in two is as bad as a real one, with its bus and its host, in some ways or in all.
tImperfections drawImperfections(tRandom& random, u64 holdUp, tJournal& journal) {
    tImperfections limits;
    limits.holdUp = holdUp;
    // A share of 0 lets no limit through, as below(10) is never less than 0; a share of 10 lets
    // all through, and one of 3 about three in ten.
    const u32 share = random.oneIn(2) ? 0 : 1 + random.below(10);  // of ten
    limits.seed = random.next();
    std::string text = join("limits: hold-up ", holdUp);
    const auto draw = [&](const char* name, auto tImperfections::* limit, f64 least, f64 most) {
        if (random.below(10) >= share)
            return;
        limits.*limit = static_cast<u32>(random.spread(least, most));
        text += join(' ', name, ' ', limits.*limit);
        journal.count("boards", name);
    };
    draw("access", &tImperfections::accessTime, 200, 20 * kMicrosecond);
    draw("store", &tImperfections::storeDelay, 100, 5 * kMicrosecond);
    draw("interrupt", &tImperfections::interruptDelay, kMicrosecond, 10 * kMillisecond);
    draw("foreign interrupt", &tImperfections::foreignInterval, 20 * kMicrosecond, 500 * kMicrosecond);
    draw("burst", &tImperfections::burstBytes, 4, 4096);
    draw("pause", &tImperfections::burstPause, 100, 50 * kMicrosecond);
    draw("outage", &tImperfections::outage, 10 * kMicrosecond, 5 * kMillisecond);
    draw("in chip", &tImperfections::bytesInChip, 4, 64);
    draw("uncounted", &tImperfections::uncountedBytes, 4, 32);
    draw("point", &tImperfections::pointDelay, 100, 50 * kMicrosecond);
    draw("settling", &tImperfections::settlingTime, kMicrosecond, 4 * kMillisecond);
    draw("programming", &tImperfections::programmingTime, kMicrosecond, 10 * kMillisecond);
    draw("image", &tImperfections::imageBytes, 64, 4096);
    draw("fast clock", &tImperfections::clockError, 1, 100);
    draw("noise", &tImperfections::noise, 1, 4);
    journal.note(text);
    return limits;
}

}  // namespace

// random_ has to be ready before device_, and device_ before scene_, which keeps references to the
// descriptor and the board.
tStressedBoard::tStressedBoard(u32 accessTime, u64 holdUp, tRandom random, tJournal& journal)
    : random_(random),
      device_(chooseBoard(random_), status_),
      scene_{accessTime, drawImperfections(random_, holdUp, journal),
             journal,    device_.getDescriptor(),
             device_,    device_.getBoard()} {
    note(join(scene_.descriptor.name, ", ", accessTime, " ns for each access, starts with ", status_.code),
         status_.code != 0);
    scene_.board.setImperfections(scene_.limits);
    journal.count("models", std::string(scene_.descriptor.name));
    allowLongInterrupts();
    makeUsers();
}

// Those whose clocks can be borrowed come first.
void tStressedBoard::makeUsers() {
    constexpr u32 kPortLines = 8;
    const u32 first = 1 + random_.below(2), second = first + 2 + random_.below(2), third = second + 2;
    const bool hasClockedLines = scene_.descriptor.cdioRecord != nullptr;
    users_.push_back(makeAnalogReader(scene_, random_.fork()));
    if (scene_.descriptor.aoRecord != nullptr)
        users_.push_back(makeAnalogWriter(scene_, random_.fork()));
    if (!scene_.isOlder())
        users_.push_back(makeFrequencyUser(scene_, random_.fork()));
    if (hasClockedLines) {
        users_.push_back(makeLineWriter(scene_, random_.fork(), {first, second - first}));
        users_.push_back(makeLineReader(scene_, random_.fork(), {second, third - second}));
    }
    users_.push_back(makeStaticUser(scene_, random_.fork(), true, {0, hasClockedLines ? first : third}));
    users_.push_back(makeStaticUser(scene_, random_.fork(), false, {third, kPortLines - third}));
    if (!scene_.isOlder() && !scene_.isIsolated())
        users_.push_back(makeChangeWatcher(scene_, random_.fork()));
    users_.push_back(makeCalibrationUser(scene_, random_.fork()));
}

void tStressedBoard::run() {
    for (u32 rounds = 2 + random_.below(2); rounds > 0 && !scene_.journal.hasFailed(); --rounds)
        runRound();
    finish();
}

void tStressedBoard::runRound() {
    const std::vector<tUser*> users = drawRound();
    const tUpset upset = random_.oneIn(6) ? random_.choose({kRemoval, kRemovalAndReturn, kReset}) : kCalm;
    {
        // A tJob can be neither copied nor moved, so it needs a list, which leaves its elements in
        // place. The end of the block waits for all of them.
        std::list<tJob> threads;
        for (tUser* const user : users) {
            // The delay is drawn while the lambda is made, on this thread, so the jobs don't touch
            // random_, which cause may be using meanwhile.
            threads.emplace_back([user, delay = scene_.round.duration * random_.spread(0.001, 0.3)] {
                sleepFor(delay);
                user->run();
            });
        }
        if (scene_.round.stall != 0)
            threads.emplace_back(
                [this, delay = scene_.round.duration * random_.spread(0.05, 1)] { stallDMA(delay); });
        if (upset != kCalm)
            cause(upset);
    }
    // The board was away for the rest of the round, and the next one needs it back.
    if (upset == kRemoval)
        insert();
}

std::vector<tUser*> tStressedBoard::drawRound() {
    tRound& round = scene_.round = {};
    scene_.isUpset = scene_.hasStallBegun = false;
    round.duration = random_.spread(0.5, scene_.isRealTime() ? 10 : 60) * kMillisecond;
    round.latency = random_.oneIn(2) ? random_.spread(kMicrosecond, 10 * kMillisecond) : 0;
    round.stall = random_.oneIn(5) ? round.duration * random_.spread(0.01, 1) : 0;
    scene_.board.setInterruptLatency(static_cast<u64>(round.latency));
    std::vector<tUser*> users;
    const u32 share = 3 + random_.below(8);  // of ten
    for (const std::unique_ptr<tUser>& user : users_) {
        // The first user, the analog reader, gets a second chance: at a share of 3 it takes part
        // in 65 rounds of 100, the others in 30.
        if (random_.below(10) < share || (user == users_.front() && random_.oneIn(2))) {
            user->draw();
            users.push_back(user.get());
        } else {
            user->rest();
        }
    }
    // Load and delay are right only now, after the users have entered their accesses into the
    // round.
    note(join("a round of ", round.duration / kMicrosecond, " us, interrupts ", round.latency / kMicrosecond,
              " us late, their load ", scene_.getLoad(), ", delay ", scene_.getDelay() / kMicrosecond,
              " us"));
    scene_.journal.count("rounds with so many users at once", std::to_string(users.size()));
    scene_.journal.count("mishaps", "late interrupts", round.latency != 0);
    return users;
}

void tStressedBoard::stallDMA(f64 delay) {
    sleepFor(delay);
    // Set before the stall itself, so that a reader's getHeldUp allows for it by the time samples
    // have to wait.
    scene_.hasStallBegun = true;
    scene_.journal.count("mishaps", "stalled DMA");
    note(join("DMA stalls for ", scene_.round.stall / kMicrosecond, " us"));
    scene_.board.stallDMA(static_cast<u64>(scene_.round.stall));
    // Sleeps through the stall, so that the round, which waits for this job, doesn't end in the
    // midst of it.
    sleepFor(scene_.round.stall);
}

void tStressedBoard::cause(tUpset upset) {
    sleepFor(scene_.round.duration * random_.spread(0.01, 1.5));
    // Must be set before the board goes or is reset, for users drop checks on it that would fail
    // from then on.
    scene_.isUpset = true;
    scene_.journal.count("mishaps", upset == kReset ? "reset" : "removal");
    if (upset != kReset)
        remove();
    if (upset == kRemovalAndReturn)
        insert();
    if (upset != kReset)
        return;
    note("reset");
    const auto client = nKvBroker100::takeAs<nKvRt120::iDriverClient>(
        nKvRt120::tDriverBroker::createDriverClient(device_.getGUID(), status_), &status_.code);
    if (client != nullptr)
        client->reset(status_);
    note(join("the reset answers ", status_.code), status_.code != 0);
}

void tStressedBoard::remove() {
    note("removal");
    const u32 left = device_.remove();
    note(join("removed, with ", left, " things left behind"), left != 0);
}

void tStressedBoard::insert() {
    device_.insert(status_);
    note(join("back again with ", status_.code), status_.code != 0);
    // The limit belongs to the bus, so it is set anew after each return of the board.
    allowLongInterrupts();
}

// Two inputs that interrupt for each sample of one clock can take turns for a whole run, and so keep the line
// up although each is served.
void tStressedBoard::allowLongInterrupts() {
    constexpr u32 kMostRounds = 200'000;
    iDevice* const node = iDeviceTree::getDeviceTree()->findNode(device_.getID(), nullptr);
    if (node == nullptr)
        return;
    iBus* const bus = node->getBus(nullptr);
    nKvHostSim::setInterruptRoundLimit(*bus, kMostRounds);
    node->releaseBus(bus, nullptr);
}

// Whatever the tasks are doing: the board goes, and nobody keeps anything of it.
void tStressedBoard::finish() {
    for (const std::unique_ptr<tUser>& user : users_) {
        // Both draws are independent: a user may be left running, find the board gone, do both or
        // neither.
        if (random_.oneIn(4))
            user->leaveRunning();
    }
    remove();
    for (const std::unique_ptr<tUser>& user : users_) {
        if (random_.oneIn(4))
            user->findBoardGone();
    }
    const std::size_t unknown = scene_.board.takeUnknownAccesses().size();
    note(join(unknown, " accesses to no register"), unknown != 0);
}

void tStressedBoard::note(const std::string& line, bool isWrong) {
    // Boards may share a journal, so each line bears the name of its device.
    const std::string signedLine = device_.getName() + ": " + line;
    if (isWrong)
        scene_.journal.fail(signedLine);
    else
        scene_.journal.note(signedLine);
}

}  // namespace nStress
