/*
 * Keeps the words of the seed in progress and a tally over all seeds, both behind one mutex, so
 * that several threads can write at once. A new seed drops the text and the failure mark, but
 * neither the tally nor the number of notes.
 */
#include "stress/tJournal.h"

#include <utility>

#include "kvhostp/tPlatformClock.h"
#include "support/times.h"

namespace nStress {

void tJournal::beginSeed(u64 seed) {
    const std::lock_guard lock(mutex_);
    text_ = join("seed ", seed, '\n');
    hasFailed_ = false;
}

void tJournal::note(const std::string& line) {
    const std::lock_guard lock(mutex_);
    ++notes_;
    text_ += "  " + std::to_string(tPlatformClock::now() / kMicrosecond) + " us  " + line + '\n';
}

void tJournal::fail(const std::string& line) {
    // note locks the mutex itself, and that must not be locked twice by one thread.
    note("WRONG " + line);
    hasFailed_ = true;
}

std::string tJournal::getText() {
    const std::lock_guard lock(mutex_);
    return text_;
}

void tJournal::count(const std::string& group, const std::string& item, u64 times) {
    const std::lock_guard lock(mutex_);
    tally_[group][item] += times;
}

std::string tJournal::getTally() {
    const std::lock_guard lock(mutex_);
    std::string text;
    for (const auto& [group, items] : tally_) {
        const char* separator = ": ";
        text += group;
        for (const auto& [item, times] : items)
            text += join(std::exchange(separator, ", "), item, " = ", times);
        text += '\n';
    }
    return text;
}

}  // namespace nStress
