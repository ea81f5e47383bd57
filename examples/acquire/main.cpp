// What surrounds the acquisition: a machine with one simulated board, signals, and the exit status.
#include <csignal>
#include <cstdio>

#include "acquire.h"
#include "acquisition/tSimulatedDevice.h"

namespace {

enum tExitStatus { kDone = 0, kFailed = 1, kMisused = 2, kInterrupted = 130 };

volatile std::sig_atomic_t isInterrupted = 0;

void listenToSignals() {
    struct sigaction action = {};
    action.sa_handler = [](int) { isInterrupted = 1; };
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaction(signal, &action, nullptr);
}

void throwOnError(const tStatus2& status) {
    if (status.code >= 0)
        return;
    const bool wasTooFast = status.code == kStatusFIFOOverflow || status.code == kStatusTooMuchAtOnce;
    throw std::runtime_error("the acquisition failed with status " + std::to_string(status.code) + ": " +
                             std::string(describeStatusCode(status.code)) +
                             (wasTooFast ? " This computer can't fetch samples so fast." : ""));
}

tExitStatus run(const tOptions& options) {
    tReceiver receiver(options, isInterrupted);
    const nAcquisition::tLoadedModule module;
    tStatus2 status;
    const nAcquisition::tSimulatedDevice device(*options.board, status);
    acquire(device.getName(), options, receiver, status);
    throwOnError(status);
    return receiver.finish() ? kDone : kInterrupted;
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
        return run(options);
    } catch (const tMisuse& misuse) {
        return isInterrupted != 0 ? kInterrupted : fail(misuse, kMisused);
    } catch (const std::exception& failure) {
        return fail(failure, kFailed);
    }
}
