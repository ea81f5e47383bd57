/*
 * Turns the command line into checked options. parseOptions looks each argument up in kOptions,
 * whose entry converts the value and files it in tWishes; only after the last argument are the
 * numbers held against the limits of the chosen board. What can't be done ends in refuse, which
 * throws tMisuse. getHelp draws on the same table and the same limits, so that it shows the ranges
 * that the checks use.
 */
#include "tOptions.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <optional>
#include <sstream>

#include "acquisition/boardLimits.h"
#include "acquisition/tSimulatedDevice.h"

namespace {

constexpr f64 kUsualRate = 10'000;

template <class... Parts>
[[noreturn]] void refuse(const Parts&... parts) {
    std::ostringstream text;
    // Six digits, the stream's default, would show 1234567 as 1.23457e+06.
    text.precision(10);
    (text << ... << parts);
    throw tMisuse(text.str());
}

// As they were asked for; what the board makes of them shows when it is known.
struct tWishes {
    // The first board of the list is the default; the help text of --board names it by hand and
    // has to follow a change.
    const nSylRLP100::tBoardDescriptor* board = nAcquisition::getSimulatedBoards().front();
    // Channels and rate stay empty until asked for, as their defaults depend on the board, which a
    // later argument may still choose.
    std::optional<f64> channels;
    std::optional<f64> rate;
    f64 scans = 1000;
    bool usesInterrupts = false, isRaw = false;
    std::string csvPath;
};

// An option as it was given.
struct tArgument {
    std::string_view name, value;
};

f64 toNumber(const tArgument& argument) {
    const auto [name, text] = argument;
    f64 number = 0;
    // from_chars takes 1e3 as 1000 but stops at the k of 10k, so the end has to be compared too.
    // It also takes nan and inf, which checkRange turns away.
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error != std::errc() || end != text.end())
        refuse(name, " needs a number, not \"", text, "\"");
    return number;
}

// To five digits, upwards, so that the figure we show is one that we take.
f64 getLeastRate(const nAcquisition::tLimits& limits) {
    // The scale brings five digits before the point: for a minimum of 0.0232831 it is 10^6,
    // 23283.1 goes up to 23284, and the result is 0.023284. Rounded down, the figure would lie
    // below the board's minimum.
    const f64 scale = std::pow(10, 4 - std::floor(std::log10(limits.minimumRate)));
    return asDouble(std::ceil(asDouble(limits.minimumRate * scale)) / scale);
}

const nSylRLP100::tBoardDescriptor* toBoard(const tArgument& argument) {
    const auto boards = nAcquisition::getSimulatedBoards();
    const auto board = std::ranges::find(boards, argument.value, &nSylRLP100::tBoardDescriptor::name);
    if (board == boards.end())
        refuse("there is no board \"", argument.value, "\"; --help lists the boards");
    return *board;
}

bool namesInterrupts(const tArgument& argument) {
    const std::string_view name = argument.value;
    if (name != "dma" && name != "interrupt")
        refuse("samples come by \"dma\" or by \"interrupt\", not by \"", name, "\"");
    return name == "interrupt";
}

std::string toPath(const tArgument& argument) {
    if (argument.value.empty())
        refuse(argument.name, " needs the name of a file");
    return std::string(argument.value);
}

struct tOption {
    std::string_view name, value, help;  // no value: a switch
    // The parser and the help both walk kOptions, so a new option needs a line there and a field
    // in tWishes for its take to fill.
    void (*take)(tWishes& wishes, const tArgument& argument);
};

// clang-format off
constexpr tOption kOptions[]{
    {"--board",    "NAME", "one of those below (default: PXIe-R754)",          [](tWishes& all, const tArgument& argument) { all.board = toBoard(argument); }},
    {"--channels", "N",    "inputs from ai0 on (default: all)",                [](tWishes& all, const tArgument& argument) { all.channels = toNumber(argument); }},
    {"--rate",     "HZ",   "scans per second (default: 10000, or the least)",  [](tWishes& all, const tArgument& argument) { all.rate = toNumber(argument); }},
    {"--scans",    "N",    "number of scans (default: 1000)",                  [](tWishes& all, const tArgument& argument) { all.scans = toNumber(argument); }},
    {"--transfer", "WAY",  "dma (default) or interrupt",                       [](tWishes& all, const tArgument& argument) { all.usesInterrupts = namesInterrupts(argument); }},
    {"--csv",      "FILE", "write every sample to FILE; - is standard output", [](tWishes& all, const tArgument& argument) { all.csvPath = toPath(argument); }},
    {"--raw",      "",     "the converters' codes in place of volts",          [](tWishes& all, const tArgument&) { all.isRaw = true; }},
};
// clang-format on

void checkRange(const tWishes& wishes, std::string_view what, f64 value, f64 minimum, f64 maximum) {
    // Written as a negation so that NaN, for which both comparisons are false, is refused as well.
    if (!(value >= minimum && value <= maximum))
        refuse("the ", wishes.board->name, " does ", minimum, " to ", maximum, " ", what, ", not ", value);
}

void checkCount(const tWishes& wishes, std::string_view what, f64 value, f64 minimum, f64 maximum) {
    checkRange(wishes, what, value, minimum, maximum);
    if (value != std::floor(value))
        refuse(value, " ", what, " is no whole number");
}

std::string listBoards() {
    std::string text = "\n  board      channels  bits  range    scans per second\n";
    for (const nSylRLP100::tBoardDescriptor* board : nAcquisition::getSimulatedBoards()) {
        const nAcquisition::tLimits limits = nAcquisition::getLimits(*board);
        std::array<char, 100> line;
        // snprintf keeps to the size of the array and would cut a longer line short. Five digits
        // for the least rate match the rounding in getLeastRate.
        std::snprintf(line.data(), line.size(), "  %-9s  %8u  %4u  +-%-2g V   %.5g to %.0f\n",
                      std::string(board->name).c_str(), limits.channels,
                      board->aiRecord->converter->parameters->resolution,
                      limits.usualRange.maximum.toDouble(), getLeastRate(limits), limits.maximumRate);
        text += line.data();
    }
    return text;
}

}  // namespace

tOptions parseOptions(std::span<const char* const> arguments) {
    tWishes wishes;
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        const std::string_view argument = arguments[i];
        // Help wins over whatever follows, and no limits are checked; the options returned then
        // hold no board.
        if (argument == "--help" || argument == "-h")
            return {.wantsHelp = true};
        const std::string_view name = argument.substr(0, argument.find('='));
        const auto* option = std::ranges::find(kOptions, name, &tOption::name);
        if (option == std::end(kOptions))
            refuse("there is no option \"", argument, "\"; --help shows those that there are");
        if (option->value.empty() && name.size() < argument.size())
            refuse(name, " takes no value");
        // A value follows the equals sign or is the next argument, which is taken whatever it
        // looks like: --csv --raw names a file --raw.
        if (option->value.empty())
            option->take(wishes, {name, {}});
        else if (name.size() < argument.size())
            option->take(wishes, {name, argument.substr(name.size() + 1)});
        else if (++i < arguments.size())
            option->take(wishes, {name, arguments[i]});
        else
            refuse(name, " needs a value");
    }

    const nAcquisition::tLimits limits = nAcquisition::getLimits(*wishes.board);
    const f64 channels = wishes.channels.value_or(limits.channels);
    checkCount(wishes, "channels", channels, 1, limits.channels);
    // A board whose least rate is above 10000 gets that least rate, so that the default isn't too
    // low for the check below.
    const f64 rate = wishes.rate.value_or(std::max(kUsualRate, getLeastRate(limits)));
    checkRange(wishes, "scans per second", rate, getLeastRate(limits), limits.maximumRate);
    checkCount(wishes, "scans", wishes.scans, limits.minimumScans, limits.maximumScans);
    return {.board = wishes.board,
            .channels = static_cast<u32>(channels),
            .rate = rate,
            .scans = static_cast<u32>(wishes.scans),
            .usesInterrupts = wishes.usesInterrupts,
            .isRaw = wishes.isRaw,
            .csvPath = wishes.csvPath};
}

std::string getHelp() {
    std::string text =
        "usage: ./acquire [OPTION [VALUE]]...\n\n"
        "Acquires from the analog inputs of a simulated board and shows what came.\n\n";
    for (const tOption& option : kOptions) {
        std::string line = "  " + std::string(option.name) + " " + std::string(option.value);
        // Pads to the column of the help texts, and would cut anything longer; the longest now,
        // --transfer WAY with its indent, has 16 characters.
        line.resize(20, ' ');
        text += line + std::string(option.help) + "\n";
    }
    return text + listBoards() +
           "\nSamples are volts, by the board's stored calibration. The simulated inputs count the scans in\n"
           "codes, ai0 from 0 on, ai1 from 10000 on and so forth, as far as the converter's bits reach and\n"
           "then round again, so that a sample that is lost, doubled or swapped would show.\n\n"
           "FILE takes its place when it is complete. Ctrl-C ends the acquisition early: what has come till\n"
           "then is shown or written. The exit status is 2 when something can't be done as asked, 1 when "
           "the\n"
           "acquisition fails, and that of the signal, 130 for Ctrl-C, when one has ended it.\n";
}
