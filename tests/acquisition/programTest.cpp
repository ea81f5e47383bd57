/*
 * Runs the finished program through the shell as a user would and checks its exit status, output,
 * messages and the files it leaves behind. A fixture gives each test an empty folder; run starts
 * the program there and collects both streams, and runAndSignal goes through run with a small
 * script that sends a signal at a chosen moment. Recorded samples are checked by countScans, which
 * rebuilds the expected text line by line from what the simulated board gives. As the clock is
 * real, durations are left out of the comparisons.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <charconv>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>
#include <thread>

#include "acquisition/tSimulatedDevice.h"

namespace nAcquisition {
namespace {

namespace fs = std::filesystem;

// A file that is missing gives an empty text, just like an empty one.
std::string readFile(const fs::path& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

// The program in a process and a folder of its own, on the real clock.
class Acquire : public testing::Test {
  protected:
    Acquire() {
        fs::create_directories(folder);
        setenv("ACQUIRE", ACQUIRE, true);  // the shell takes any path from there
    }
    ~Acquire() override { fs::remove_all(folder); }

    // Answers the exit status, or the negative number of the signal that has ended the program. The arguments
    // may redirect it.
    int run(const std::string& arguments, const std::string& launcher = "exec") {
        // The streams are redirected before the program's arguments are read, so a redirection
        // among these wins over the capture. TMPDIR points into the folder, where temporary files
        // that stay behind are noticed. With exec the program takes the place of the shell, so a
        // signal that ends it shows in the status.
        const std::string command = "cd '" + folder.string() +
                                    "' && export TMPDIR=. && exec >output 2>errors; " + launcher +
                                    " \"$ACQUIRE\" " + arguments;
        const int status = std::system(command.c_str());
        output = readFile(folder / "output");
        errors = readFile(folder / "errors");
        // The captured streams are removed at once, so a test may expect the folder to be empty.
        fs::remove(folder / "output");
        fs::remove(folder / "errors");
        // A program ended by SIGINT, signal 2, answers -2, which no exit status can be.
        return WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status);
    }

    // The program gets the signal when the condition holds, and ignores SIGHUP, as under nohup. If it lives
    // on for 20 seconds, it is killed.
    int runAndSignal(const std::string& signal, const std::string& condition, const std::string& arguments) {
        // The part in brackets watches from the background while exec turns the shell into the
        // program. There $$ still means the first shell and so, after the exec, the program
        // itself. isThere sleeps and then leaves the watcher if that process has gone. The last
        // loop makes 200 rounds of 0.1 s, the 20 seconds after which it kills.
        std::ofstream(folder / "launch")
            << "trap '' HUP; (isThere() { sleep $1; kill -0 $$ || exit; }\n"
            << "until [ " << condition << " ]; do isThere 0.01; done; kill -" << signal << " $$\n"
            << "for n in $(seq 200); do isThere 0.1; done; kill -KILL $$) 2>/dev/null & exec \"$@\"";
        // The script gets the program and its arguments as its own arguments and starts them
        // through "$@".
        const int status = run(arguments, "exec sh launch");
        fs::remove(folder / "launch");
        return status;
    }

    // Of each code, by the gain that a newer board's EEPROM holds for 10 V.
    static std::vector<std::string> listValues(bool isRaw) {
        // The rounding to f32 shows in the text: code 10000 gives 3.082276 V, where the unrounded
        // gain would give 3.082275.
        constexpr f64 kVoltsPerCode = static_cast<f32>(20.2 / 65536);
        std::vector<std::string> values;
        // The counter is wider than 16 bits, as a u16 would wrap to 0 after 0xFFFF and the loop
        // would not end.
        for (u32 bits = 0; bits <= 0xFFFF; ++bits)
            values.push_back(isRaw ? std::to_string(i16(bits)) : std::to_string(i16(bits) * kVoltsPerCode));
        return values;
    }

    // The scans of a text in which every value is as it must be.
    static u64 countScans(const std::string& csv, u32 channels, bool isRaw = false,
                          const nSylRLP100::tBoardDescriptor& board = *getSimulatedBoards().front()) {
        // One text for each code, made once, so a million lines need only look their values up.
        const std::vector<std::string> values = listValues(isRaw);
        std::string expected = "scan";
        for (u32 channel = 0; channel < channels; ++channel)
            expected += ",ai" + std::to_string(channel);
        expected += '\n';
        u64 scan = 0;
        for (std::size_t place = 0; csv.compare(place, expected.size(), expected) == 0; ++scan) {
            place += expected.size();
            if (place == csv.size())
                return scan;
            expected = std::to_string(scan);
            // A negative sample is turned into u16 to find its text: -1 is entry 65535.
            for (u32 channel = 0; channel < channels; ++channel)
                (expected += ',') += values[u16(tSimulatedDevice::getExpectedSample(board, channel, scan))];
            expected += '\n';
        }
        ADD_FAILURE() << "not the expected line: " << expected;
        return 0;
    }

    // The process number keeps test processes that run at the same time out of each other's
    // folder.
    const fs::path folder = fs::path(testing::TempDir()) / ("acquire" + std::to_string(getpid()));
    std::string output, errors;
};

TEST_F(Acquire, ShowsWhatCameOnEveryChannel) {
    // Channel 0 counts from 0 to 999, so its raw mean is 499.5, and 999 steps of about 0.000308 V
    // make 0.307919 V. The other channels start 10000 codes apart. The comparison stops before the
    // time taken, which differs from run to run.
    EXPECT_EQ(run(""), 0);
    EXPECT_TRUE(
        output.starts_with("volts    minimum        mean     maximum\n"
                           "ai0     0.000000    0.153960    0.307919\n"
                           "ai1     3.082276    3.236235    3.390195\n"
                           "ai2     6.164551    6.318511    6.472470\n"
                           "ai3     9.246827    9.400786    9.554746\n\n"
                           "1000 scans of 4 channels at 10000 Hz in "))
        << output;
    EXPECT_EQ(run("--raw"), 0);
    EXPECT_TRUE(
        output.starts_with("       minimum      mean   maximum\n"
                           "ai0          0     499.5       999\n"
                           "ai1      10000   10499.5     10999\n"
                           "ai2      20000   20499.5     20999\n"
                           "ai3      30000   30499.5     30999\n\n"
                           "1000 scans of 4 channels at 10000 Hz in "))
        << output;
    EXPECT_EQ(errors, "");
}

TEST_F(Acquire, WritesEverySampleOfAMillionScans) {
    EXPECT_EQ(run("--rate 1e6 --scans 1e6 --csv samples.csv"), 0);
    EXPECT_EQ(countScans(readFile(folder / "samples.csv"), 4), 1'000'000u);
    EXPECT_EQ(run("--rate 1e6 --scans 1e6 --raw --csv samples.csv"), 0);
    EXPECT_EQ(countScans(readFile(folder / "samples.csv"), 4, true), 1'000'000u);
    EXPECT_EQ(errors, "");
}

TEST_F(Acquire, WritesToItsOutputTheSamplesAlone) {
    // All of these fit into the FIFO, so a busy machine may serve the interrupt as late as it likes.
    EXPECT_EQ(run("--board=PCI-R784 --transfer=interrupt --channels=3 --scans=2000 --csv=-"), 0);
    EXPECT_EQ(countScans(output, 3), 2000u);
    EXPECT_TRUE(errors.starts_with("2000 scans of 3 channels at 10000 Hz in ")) << errors;
}

TEST_F(Acquire, WorksOnEveryBoardEitherWay) {
    // A board without a simulation would otherwise be left out of the loop unnoticed.
    ASSERT_EQ(getSimulatedBoards().size(), nSylRLP100::getBoardDescriptors().size())
        << "tSimulatedDevice.cpp lists the boards that have a simulation";
    for (const nSylRLP100::tBoardDescriptor* const board : getSimulatedBoards()) {
        const auto expectRecord = [&](const std::string& options, u32 channels) {
            const std::string arguments = "--raw --csv - --board " + std::string(board->name) + options;
            EXPECT_EQ(run(arguments), 0) << arguments << ": " << errors;
            EXPECT_EQ(countScans(output, channels, true, *board), 1000u) << arguments;
        };
        // For the interrupt run the channels are cut to what 1000 scans of them can fill: a FIFO
        // of 4096 samples would allow 4, however many the board has.
        const nSylRLP100::tAIRecord& input = *board->aiRecord;
        expectRecord("", input.channelCount);
        // No more than the FIFO holds, however late a busy machine serves the interrupt.
        const u32 fitting =
            std::min(input.channelCount, input.fifo->sizeInBytes / input.fifo->sampleSizeInBytes / 1000);
        expectRecord(" --transfer interrupt --channels " + std::to_string(fitting), fitting);
    }
}

TEST_F(Acquire, ShowsTheVoltsOfAnOlderBoard) {
    EXPECT_EQ(run("--board PCI-R773 --channels 1 --rate 1000 --scans 3 --transfer interrupt --csv -"), 0);
    // One code is about 0.000153 V here, half the step that listValues uses, so the text is
    // written out instead of going through countScans.
    EXPECT_EQ(output, "scan,ai0\n0,0.000000\n1,0.000153\n2,0.000305\n");
}

TEST_F(Acquire, ListsItsOptionsAndEveryBoard) {
    EXPECT_EQ(run("--help"), 0);
    EXPECT_EQ(errors, "");
    EXPECT_NE(output.find("--transfer"), std::string::npos);
    // Kept as a copy because each run below overwrites output, while the matches in rates point
    // into the text that was searched.
    const std::string help = output;
    for (const nSylRLP100::tBoardDescriptor* board : getSimulatedBoards()) {
        const std::string name(board->name);
        std::smatch rates;
        ASSERT_TRUE(std::regex_search(help, rates, std::regex(name + ".* V +(\\S+) to (\\S+)\n"))) << name;
        for (const std::string rate : {rates[1], rates[2]}) {
            // A single scan is refused on every board, so the run ends at once, even at the
            // slowest rate. That the complaint is about the scans shows that the rate printed in
            // the help was accepted.
            EXPECT_EQ(run("--scans 1 --board " + name + " --rate " + rate), 2);
            EXPECT_NE(errors.find("scans, not 1\n"), std::string::npos) << errors;  // the rate is fine
        }
    }
}

TEST_F(Acquire, TellsWhyItCannotUseTheTemporaryFolder) {
    EXPECT_EQ(run("--board PCI-R750", "TMPDIR= exec"), 0) << errors;  // none is named
    // The launcher sets TMPDIR anew and so overrides the one that run exports.
    EXPECT_EQ(run("--board PCI-R750", "TMPDIR=missing exec"), 2);
    EXPECT_TRUE(errors.starts_with("acquire: can't make missing/sylrp-")) << errors;
    // Limits the size of a file to one block. The program has to live on when it crosses that
    // limit and report the failed write, not be ended by SIGXFSZ.
    EXPECT_EQ(run("--board PCI-R750", "ulimit -f 1; exec"), 2);
    EXPECT_TRUE(errors.starts_with("acquire: can't write ./sylrp-")) << errors;
    EXPECT_TRUE(errors.ends_with(": File too large\n")) << errors;
    EXPECT_TRUE(fs::is_empty(folder));
}

TEST_F(Acquire, RefusesInOneLineWhatCannotBeDone) {
    // Each row is a command line and a part of the message it must cause. The redirections at the
    // end stand in for outputs that fail: /dev/full refuses each write as if the disk were full,
    // and >&- closes the standard output.
    const struct {
        const char *arguments, *reason;
    } cases[] = {
        {"--speed 3", "\"--speed\""},
        {"1000", "\"1000\""},
        {"--rate", "--rate needs a value"},
        {"--rate fast", "--rate needs a number, not \"fast\""},
        {"--rate nan", "PXIe-R754"},
        {"--rate 4000001", "4000000 scans per second"},
        {"--rate 250001 --board PCI-R784", "250000 scans per second"},
        {"--rate 0", "scans per second"},
        {"--channels 5", "1 to 4 channels"},
        {"--channels 1.5", "whole number"},
        {"--scans 1", "2 to 4294967295 scans"},
        {"--board R754", "no board \"R754\""},
        {"--board PCI-R745 --rate 19999", "20000 to 10000000 scans per second"},
        {"--board PCI-R740 --rate 999", "1000 to 5000000 scans per second"},
        {"--board PCI-R750 --rate 1.19", "1.1921 to 800000 scans per second"},
        {"--board PCI-R750 --rate 1.1921 --scans 0", "16777216 scans"},
        {"--board PCI-R741 --channels 3", "1 to 2 channels"},
        {"--transfer fast", "\"interrupt\""},
        {"--raw=1", "--raw takes no value"},
        {"--csv ''", "--csv"},
        {"--csv missing/samples.csv", "missing/samples.csv: No such file"},
        {"--csv .", "Is a directory"},
        {"--csv /dev/full", "No space left"},
        {"--help >/dev/full", "No space left"},
        {"--csv - >&-", "Bad file descriptor"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.arguments);
        EXPECT_EQ(run(row.arguments), 2);
        EXPECT_EQ(output, "");
        // The first line break has to be the last character, so there is exactly one line.
        EXPECT_TRUE(errors.starts_with("acquire: ") && errors.find('\n') == errors.size() - 1) << errors;
        EXPECT_NE(errors.find(row.reason), std::string::npos) << errors;
        // Neither a record begun nor a temporary file may stay behind after a refusal.
        EXPECT_TRUE(fs::is_empty(folder));
    }
}

// Goes into the brackets of the launch script, where -s holds once the file exists and is not
// empty. The shell there fills in $$, the number of the running program, which is part of the
// file's name.
constexpr const char* kSamplesCome = "-s samples.csv.part$$";

TEST_F(Acquire, KeepsWhatCameUntilItWasInterrupted) {
    std::ofstream(folder / "samples.csv") << "older";
    fs::create_symlink("samples.csv", folder / "link.csv");
    // A billion scans at 10 kHz would take more than a day, so only the signal can end this run.
    // The program has to tidy up first and still end by SIGINT, so that its parent sees the
    // interruption.
    EXPECT_EQ(runAndSignal("INT", kSamplesCome, "--scans 1e9 --csv link.csv"), -SIGINT);
    EXPECT_EQ(errors, "");
    // Counting fails on a torn last line, so the file must end with a whole scan, and nothing of
    // the older text may be left. The summary has to name the same number.
    const u64 scans = countScans(readFile(folder / "samples.csv"), 4);
    EXPECT_GT(scans, 0u);
    EXPECT_TRUE(output.starts_with(std::to_string(scans) + " scans of 4 channels")) << output;
    EXPECT_TRUE(fs::is_symlink(folder / "link.csv"));
    // Just the file and its link: the part file has become the record.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 2);
}

TEST_F(Acquire, WritesTheNewFileThatALinkNames) {
    fs::create_directory(folder / "data");
    // The link points to a file that does not exist yet, in another folder. The record has to be
    // made there, and the link must not be replaced by it.
    fs::create_symlink("data/samples.csv", folder / "link.csv");
    EXPECT_EQ(run("--csv link.csv"), 0);
    EXPECT_EQ(countScans(readFile(folder / "data/samples.csv"), 4), 1000u);
    EXPECT_TRUE(fs::is_symlink(folder / "link.csv"));
}

TEST_F(Acquire, GoesOnAfterASignalThatItsParentIgnores) {
    // The script ignores SIGHUP and the program inherits that. At 1000 scans per second the run
    // lasts a second, so the signal finds it at work, and it still has to finish with all its
    // scans.
    EXPECT_EQ(runAndSignal("HUP", kSamplesCome, "--rate 1000 --csv samples.csv"), 0);
    EXPECT_EQ(countScans(readFile(folder / "samples.csv"), 4), 1000u);
}

TEST_F(Acquire, EndsByOneSignalWhileItsReaderHasStopped) {
    // The pipe is once opened by the program under its name and once handed to it as the standard
    // output.
    for (const char* const place : {"pipe", "- >pipe"}) {
        ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
        // Opened for both directions, so the program finds a reader and its open does not block,
        // but nothing is ever read and the pipe fills up.
        pollfd reader{open((folder / "pipe").c_str(), O_RDWR | O_NONBLOCK), POLLOUT, 0};
        std::jthread watcher([&](const std::stop_token& end) {
            // poll answers 1 while the pipe has room and 0 once it is full. The file named full
            // then tells the launch script to send its signal, when the program can write no more.
            while (poll(&reader, 1, 0) == 1 && !end.stop_requested())
                std::this_thread::sleep_for(std::chrono::milliseconds(10));
            std::ofstream(folder / "full") << "yes";
        });
        const std::string arguments = "--board PCI-R750 --rate 5e5 --scans 1e7 --csv " + std::string(place);
        EXPECT_EQ(runAndSignal("TERM", "-s full", arguments), -SIGTERM) << place;
        EXPECT_EQ(errors.find("acquire:"), std::string::npos) << errors;
        // Assigning an empty thread asks the watcher to stop and waits for it, so the descriptor
        // is not closed while poll still uses it.
        watcher = {};
        close(reader.fd);
        EXPECT_TRUE(fs::remove(folder / "pipe") && fs::remove(folder / "full"));
        EXPECT_TRUE(fs::is_empty(folder)) << "left behind";
    }
}

TEST_F(Acquire, TidiesUpWhenItsReaderHasGone) {
    // The launcher is empty because the shell has to stay for the pipeline. Its exit status would
    // be that of head, so it is not looked at.
    run("--board PCI-R750 --rate 5e5 --scans 1e7 --csv - | head -n 1", "");
    EXPECT_EQ(output, "scan,ai0,ai1,ai2,ai3\n");
    EXPECT_EQ(errors, "");
    EXPECT_TRUE(fs::is_empty(folder));
}

TEST_F(Acquire, WritesItsSummaryNowhereElse) {
    // With the standard output closed, the next file opened may get its number, 1, and a summary
    // written there would land in the record. The status 2 tells that the summary found no place.
    EXPECT_EQ(run("--csv samples.csv >&-"), 2);
    // The samples are whole all the same, and countScans would fail on a summary behind them.
    EXPECT_EQ(countScans(readFile(folder / "samples.csv"), 4), 1000u);
}

}  // namespace
}  // namespace nAcquisition
