// What surrounds the acquisition: a machine with one simulated board, signals, and the exit status.
#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <system_error>

#include "acquire.h"
#include "acquisition/tBench.h"
#include "acquisition/tSimulatedDevice.h"

namespace {

enum tExitStatus { kDone = 0, kFailed = 1, kMisused = 2 };

volatile std::sig_atomic_t endingSignal = 0;  // 0: none has come

// A signal ends the acquisition early, and the program dies by it when it has tidied up. From then on an
// alarm every second wakes whoever waits for a reader of the samples, for that wait may have begun after the
// signal.
void listenToSignals() {
    struct sigaction action = {};
    action.sa_handler = [](int signal) {
        if (endingSignal == 0)
            endingSignal = signal;
        alarm(1);
    };
    for (const int signal : {SIGHUP, SIGINT, SIGQUIT, SIGPIPE, SIGALRM, SIGTERM, SIGXCPU, SIGUSR1, SIGUSR2}) {
        struct sigaction present;
        sigaction(signal, nullptr, &present);
        if (present.sa_handler != SIG_IGN)  // as under nohup
            sigaction(signal, &action, nullptr);
    }
    std::signal(SIGXFSZ, SIG_IGN);  // the write tells of it
}

// The next file that we open would take the place of a standard stream that is closed. This one refuses
// writes.
void fillClosedStreams() {
    for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
        if (fcntl(stream, F_GETFD) < 0)
            open("/dev/null", O_RDONLY);
}

void throwOnError(const tStatus2& status) {
    if (status.code >= 0)
        return;
    const bool wasTooFast = status.code == kStatusFIFOOverflow || status.code == kStatusTooMuchAtOnce;
    throw std::runtime_error(
        "the acquisition failed. " + nAcquisition::describe(status) +
        (wasTooFast ? "\nThis computer, or whoever reads the samples, is too slow for this rate." : ""));
}

void run(const tOptions& options) {
    tReceiver receiver(options, endingSignal);
    const nAcquisition::tLoadedModule module;
    tStatus2 status;
    const nAcquisition::tSimulatedDevice device(*options.board, status);
    acquire(device.getName(), options, receiver, status);
    throwOnError(status);
    receiver.finish();
}

void execute(std::span<const char* const> arguments) {
    const tOptions options = parseOptions(arguments);
    if (options.wantsHelp) {
        std::fputs(getHelp().c_str(), stdout);
    } else {
        listenToSignals();
        run(options);
    }
    if (std::fflush(stdout) != 0 || std::ferror(stdout) != 0)
        throw std::system_error(errno, std::generic_category(), "can't write to standard output");
}

// Who has sent a signal, or has stopped reading, needs no telling that not all could be written.
bool isBySignal(const std::system_error& failure) {
    return endingSignal != 0 &&
           (failure.code() == std::errc::interrupted || failure.code() == std::errc::broken_pipe);
}

tExitStatus tell(const std::exception& failure, tExitStatus status) {
    std::fprintf(stderr, "acquire: %s\n", failure.what());
    return status;
}

tExitStatus tryToExecute(std::span<const char* const> arguments) {
    try {
        execute(arguments);
        return kDone;
    } catch (const tMisuse& misuse) {
        return tell(misuse, kMisused);
    } catch (const std::system_error& failure) {
        return isBySignal(failure) ? kDone : tell(failure, kMisused);
    } catch (const std::exception& failure) {
        return tell(failure, kFailed);
    }
}

}  // namespace

int main(int count, char** arguments) {
    fillClosedStreams();
    const tExitStatus status = tryToExecute({arguments + 1, arguments + count});
    if (endingSignal != 0) {
        std::signal(endingSignal, SIG_DFL);
        std::raise(endingSignal);
    }
    return status;
}
