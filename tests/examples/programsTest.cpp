/*
 * Runs built example programs as child processes and checks what they print. `run` collects a
 * program's standard output to its end and tests the exit status, and the tests compare the text
 * or read the numbers out of it.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <numbers>
#include <sstream>

namespace {

// What a program prints. It must succeed.
std::string run(const std::string& program) {
    std::string output;
    setenv("PROGRAM", (PROGRAMS "/" + program).c_str(), true);  // the shell takes any path from there
    FILE* const pipe = popen("\"$PROGRAM\"", "r");
    if (pipe == nullptr)
        throw std::runtime_error("cannot run " + program);
    // An int, because EOF must differ from a byte of 0xFF.
    for (int letter; (letter = std::fgetc(pipe)) != EOF;)
        output += static_cast<char>(letter);
    // pclose waits for the program to end. Its answer is not 0 after a failing exit or a signal.
    EXPECT_EQ(pclose(pipe), 0) << output;
    return output;
}

TEST(Programs, ThatOfTheReadmeReadsVolts) {
    EXPECT_EQ(run("readme/volts"), "100 samples, the first of 1.25 V\n");
}

TEST(Programs, TheWaveformIsTwoPeriodsOfASineAtThePin) {
    // The steepest change of a 5 V sine between two of 1000 samples, about 0.031 V, since a look
    // may fall one sample off.
    constexpr double kOneSample = 5 * 2 * std::numbers::pi / 1000, kRounding = 0.005;  // volts, at most
    std::istringstream output(run("virtualWaveform"));
    unsigned looks = 0;
    double volts;
    // Ends when no further number and unit can be read. Eight looks make a period, so look 2
    // expects 5 V, and 16 looks are two periods.
    for (std::string unit; output >> volts >> unit; ++looks)
        EXPECT_NEAR(volts, 5 * std::sin(2 * std::numbers::pi * looks / 8), kOneSample + kRounding) << looks;
    EXPECT_EQ(looks, 16u);
}

TEST(Programs, TheDigitalLinesGiveBackWhatWasWritten) {
    EXPECT_EQ(run("digitalLines"),
              "wrote  1, read  1\n"
              "wrote  2, read  2\n"
              "wrote  4, read  4\n"
              "wrote  8, read  8\n"
              "wrote 13, read 13\n"
              "wrote  0, read  0\n");
}

TEST(Programs, TheSelfCalibrationTakesTheDriftAway) {
    // 4 V * 1.004 + 20 codes of 20.2 V / 65536
    EXPECT_EQ(run("selfCalibration"), "before 4.0222 V\nafter  4.0000 V\n");
}

}  // namespace
