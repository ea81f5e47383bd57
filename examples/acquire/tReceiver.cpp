/*
 * Passes samples on to the CSV file or the table, counts the scans and times them from begin to
 * the last block. Progress goes to standard error, to keep it out of the samples.
 */
#include "tReceiver.h"

#include <unistd.h>

#include <cstdio>
#include <utility>

tReceiver::tReceiver(const tOptions& options, const volatile std::sig_atomic_t& endingSignal)
    : options_(options), endingSignal_(endingSignal), table_(options.channels, options.isRaw) {
    if (!options.csvPath.empty())
        file_.emplace(options.csvPath, options.channels);
}

void tReceiver::begin(f64 rate) {
    rate_ = rate;
    begin_ = end_ = tClock::now();
    const bool fillsTerminal = options_.csvPath == "-" && isatty(STDOUT_FILENO) != 0;
    // Only a record longer than a second gets a progress line: 30000 scans at 10000 Hz take 3 s.
    showsProgress_ = options_.scans > rate && isatty(STDERR_FILENO) != 0 && !fillsTerminal;
}

void tReceiver::count(u32 scans) {
    scans_ += scans;
    end_ = tClock::now();
    if (showsProgress_)
        std::fprintf(stderr, "\r%3.0f %%, %u of %u scans", 100.0 * scans_ / options_.scans, scans_,
                     options_.scans);
}

void tReceiver::hideProgress() {
    if (std::exchange(showsProgress_, false))
        std::fprintf(stderr, "\r\x1b[K");
}

void tReceiver::finish() {
    hideProgress();
    // Without a scan the file isn't completed, so an older one stays, and the table would have no
    // mean.
    if (scans_ != 0 && file_)
        file_->complete();
    else if (scans_ != 0)
        table_.print();
    std::fprintf(options_.csvPath == "-" ? stderr : stdout, "%u scans of %u channels at %.7g Hz in %.2f s\n",
                 scans_, options_.channels, rate_, std::chrono::duration<f64>(end_ - begin_).count());
}
