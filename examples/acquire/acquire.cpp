#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <memory>
#include <vector>

#include "acquisition/tAcquisition.h"
#include "acquisition/tSimulatedDevice.h"
#include "tCSVFile.h"
#include "tOptions.h"

using nAcquisition::tStatus2;

namespace {

enum tExitStatus { kDone = 0, kFailed = 1, kMisused = 2, kInterrupted = 130 };

volatile std::sig_atomic_t isInterrupted = 0;

void listenToSignals() {
    struct sigaction action = {};
    action.sa_handler = [](int) { isInterrupted = 1; };
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaction(signal, &action, nullptr);
}

class tStatistics {
  public:
    explicit tStatistics(u32 channels) : channels_(channels) {}

    void add(const i16* samples, u32 scans) {
        for (u32 n = 0; n < scans; ++n) {
            for (tChannel& channel : channels_) {
                const i16 sample = *samples++;
                channel.minimum = std::min(channel.minimum, sample);
                channel.maximum = std::max(channel.maximum, sample);
                channel.sum += sample;
            }
        }
        scans_ += scans;
    }
    void print() const {
        std::printf("       minimum      mean   maximum\n");
        for (std::size_t i = 0; i < channels_.size(); ++i) {
            const tChannel& channel = channels_[i];
            std::printf("ai%zu  %9d %9.1f %9d\n", i, channel.minimum,
                        static_cast<f64>(channel.sum) / static_cast<f64>(scans_), channel.maximum);
        }
        std::printf("\n");
    }

  private:
    struct tChannel {
        i16 minimum = 32767, maximum = -32768;
        i64 sum = 0;
    };
    std::vector<tChannel> channels_;
    u64 scans_ = 0;
};

// How far a long acquisition is, on a terminal.
class tProgress {
  public:
    tProgress(const tOptions& options, f64 rate)
        : scans_(options.request.scans),
          isShown_(scans_ > rate && isatty(STDERR_FILENO) != 0 &&
                   !(options.csvPath == "-" && isatty(STDOUT_FILENO) != 0)) {}
    ~tProgress() {
        if (isShown_)
            std::fprintf(stderr, "\r\x1b[K");
    }
    void show(u32 done) const {
        if (isShown_)
            std::fprintf(stderr, "\r%3.0f %%, %u of %u scans", 100.0 * done / scans_, done, scans_);
    }

  private:
    const u32 scans_;
    const bool isShown_;
};

void throwOnError(const tStatus2& status) {
    if (status.code >= 0)
        return;
    const bool wasTooFast = status.code == kStatusFIFOOverflow || status.code == kStatusTooMuchAtOnce;
    throw std::runtime_error("the acquisition failed with status " + std::to_string(status.code) + ": " +
                             std::string(describeStatusCode(status.code)) +
                             (wasTooFast ? " This computer can't fetch samples so fast." : ""));
}

// Hands on the scans as they come, until all have come or a signal; answers how many.
template <class Take>
u32 receive(nAcquisition::tAcquisition& acquisition, const tOptions& options, Take&& take) {
    constexpr u32 kTimeout = 100;  // milliseconds between two looks at signals
    constexpr u32 kBlock = 10'000;
    const u32 wanted = options.request.scans;
    const tProgress progress(options, acquisition.getRate());
    std::vector<i16> samples(std::size_t{kBlock} * options.request.channels);
    u32 scans = 0;
    while (scans < wanted && isInterrupted == 0) {
        tStatus2 status;
        const u32 count =
            acquisition.read(samples.data(), std::min(kBlock, wanted - scans), kTimeout, status);
        if (status.code != kStatusTimeout)
            throwOnError(status);
        take(samples.data(), count);
        scans += count;
        progress.show(scans);
    }
    return scans;
}

tExitStatus acquire(const tOptions& options) {
    const nAcquisition::tRequest& request = options.request;
    std::unique_ptr<tCSVFile> file;
    if (!options.csvPath.empty())
        file = std::make_unique<tCSVFile>(options.csvPath, request.channels);
    tStatistics statistics(request.channels);

    const nAcquisition::tLoadedModule module;
    tStatus2 status;
    nAcquisition::tSimulatedDevice device(*options.board, status);
    nAcquisition::tAcquisition acquisition(*options.board, device.getGUID(), request, status);
    acquisition.commit(status);
    acquisition.start(status);
    throwOnError(status);
    const auto start = std::chrono::steady_clock::now();
    const u32 scans = receive(acquisition, options, [&](const i16* samples, u32 count) {
        if (file != nullptr)
            file->write(samples, count);
        else
            statistics.add(samples, count);
    });
    const std::chrono::duration<f64> time = std::chrono::steady_clock::now() - start;
    acquisition.stop(status);
    throwOnError(status);

    if (scans != 0 && file != nullptr)
        file->complete();
    else if (scans != 0)
        statistics.print();
    std::fprintf(options.csvPath == "-" ? stderr : stdout, "%u scans of %u channels at %.7g Hz in %.2f s\n",
                 scans, request.channels, acquisition.getRate(), time.count());
    if (std::fflush(stdout) != 0)
        throw tMisuse(std::string("can't write to standard output: ") + std::strerror(errno));
    return scans == request.scans ? kDone : kInterrupted;
}

}  // namespace

int main(int count, char** arguments) {
    const auto fail = [](const std::exception& reason, tExitStatus status) {
        std::fprintf(stderr, "acquire: %s\n", reason.what());
        return status;
    };
    try {
        const tOptions options = parseOptions({arguments + 1, arguments + count});
        if (options.wantsHelp) {
            std::fputs(getHelp().c_str(), stdout);
            return kDone;
        }
        listenToSignals();
        return acquire(options);
    } catch (const tMisuse& misuse) {
        return isInterrupted != 0 ? kInterrupted : fail(misuse, kMisused);
    } catch (const std::exception& failure) {
        return fail(failure, kFailed);
    }
}
