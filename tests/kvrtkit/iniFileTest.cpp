/*
 * Checks the ini reader from raw bytes to numbers. Most tests go through read, which writes a text
 * to some.ini, opens it with a fresh reader and gives back either the number found in [main] or
 * the status code. That lets a table of texts be compared with plain numbers. The last tests use
 * the reader directly for its options and open errors, and feed it random bytes.
 */
#include <gtest/gtest.h>

#include <random>

#include "kvhostp/hostMemory.h"
#include "kvrtkit/tIniFile.h"
#include "support/tTargetFolder.h"

using namespace nKvRtkit100;
using namespace std::string_literals;
using nKvDiag100::tStatus2;

namespace {

class IniFile : public testing::Test {
  protected:
    // The value of `key` in [main], or the code.
    i64 read(std::string_view text, std::string_view key = "a", u32 options = 18) {
        target.write("some.ini", text);
        tIniFile file(options);
        tStatus2 status;
        u32 value = 0;
        if (!file.open("\\some.ini", status) || !file.getValue("main", key, value, status))
            return status.code;
        // The result is an i64 so that the value 4294967295 stays different from the code -1; in
        // 32 bits the two would be equal.
        return value;
    }

    const tTargetFolder target;
};

constexpr i64 kNoValue = kStatusNoSuchItem, kNoNumber = kStatusValueExceeds32Bits,
              kUnknownEncoding = kStatusInconsistent;

TEST_F(IniFile, FindsKeysInSections) {
    const std::string longLine(5000, 'x');
    // A line may end in \n, \r\n, \n\r or a zero byte, which needs the s suffix to get into the
    // string. Of a repeated key the last value counts, so 6 and then 7 gives 7, but an empty a= or
    // a bare a leaves the 7 alone. A section that is named again in other letters keeps its
    // earlier keys.
    for (const std::string& text : {
             "[main]\na=7"s,
             "\xEF\xBB\xBF[main]\r\na=7\r\n"s,
             "[main]\n\ra=7\n\r"s,
             "[main]\0a=7\0"s,
             " [ Main ] rest\n\tA \t= \"7\" \n"s,
             "[main]\na=6\na=7\n"s,
             "[main]\na=7\n[other]\na=1\n[MAIN]\nb=2"s,
             "a=1\n[main]\na=7\n[other\n[ ]\nb=1\n"s,
             "[main]\n;a=1\n#\n=3\n\na=7\na=\na\n;a=2"s,
             "[main]\n" + longLine + " = " + longLine + "\na=7",
             std::string(256, 'x') + "\n[main]\na=7",
         })
        EXPECT_EQ(read(text), 7) << text.substr(0, 50);
    EXPECT_EQ(read(""), kNoValue);
    EXPECT_EQ(read("a=7\n"), kNoValue);
    EXPECT_EQ(read("[main]\na=\n"), kNoValue);
    EXPECT_EQ(read("[main]\na=\"\"\n"), kNoValue);
    // These begin with the byte order marks of UTF-16 and UTF-32, which are refused; the UTF-8
    // mark in the list above is skipped.
    EXPECT_EQ(read("\xFF\xFE[\0"s), kUnknownEncoding);
    EXPECT_EQ(read("\0\0\xFE\xFF"s), kUnknownEncoding);
}

// A plus sign is taken but no minus, so -0 fails although its value would fit. 4294967296 is one
// more than a u32 holds. A note behind a semicolon belongs to the value and spoils the number.
TEST_F(IniFile, ReadsUnsignedNumbers) {
    for (const auto& [text, value] : {std::pair<std::string, i64>{"12  ", 12},
                                      {"+7", 7},
                                      {"4294967295", 4294967295},
                                      {"007", 7},
                                      {"4294967296", kNoNumber},
                                      {"-7", kNoNumber},
                                      {"-0", kNoNumber},
                                      {"0x7", kNoNumber},
                                      {"1 2", kNoNumber},
                                      {"+-7", kNoNumber},
                                      {"+ 7", kNoNumber},
                                      {"+", kNoNumber},
                                      {"7 ; note", kNoNumber},
                                      {"'7'", kNoNumber}})
        EXPECT_EQ(read("[main]\na=" + text), value) << text;
}

TEST_F(IniFile, JoinsValuesThatStandInParts) {
    const std::string text =
        "[main]\na Line1=12\na Line2=34\nOther Line7=5\nb=6\nb Line2=9\nc Line1=1\nc Line1=2\nc Line0=3\n"
        "d Line1x=8\n" +
        std::string(300, 'e') + " Line1=4";
    // Line1 begins a value and the parts after it are appended whatever name they carry: 12, 34
    // and the 5 of Other give 12345. The plain b=6 ends that, so b Line2 is a key of its own. For
    // c the second Line1 starts again, 2 and then 3, and the parts cannot be found under their own
    // names.
    EXPECT_EQ(read(text), 12345);
    EXPECT_EQ(read("[main]\na Line1=1\n#a Line2=9\na Line2=2"), 12);
    EXPECT_EQ(read(text, "b"), 6);
    EXPECT_EQ(read(text, "b Line2"), 9);
    EXPECT_EQ(read(text, "c"), 23);
    EXPECT_EQ(read(text, "c Line1"), kNoValue);
    EXPECT_EQ(read(text, "d Line1x"), 8);
    EXPECT_EQ(read(text, std::string(300, 'e')), 4);
}

TEST_F(IniFile, ObeysItsOptions) {
    using enum tIniFile::tOption;
    EXPECT_EQ(read("[main]\na='7'", "a", kRemovesSingleQuotes), 7);
    EXPECT_EQ(read("[main]\na=\"7\"", "a", kRemovesSingleQuotes), kNoNumber);
    // Both signs separate, and neither is left in the key or the value: a:=7 is 7 under a.
    EXPECT_EQ(read("[main]\na:=7\nb:8=", "a", kSeparatesByColonToo), 7);
    EXPECT_EQ(read("[main]\na:7", "a"), kNoValue);

    target.write("some.ini", "a=7\n[main]\nb=");
    tStatus2 status;
    tIniFile file(kSeparatesByColonToo | kKeepsEmptyValues);
    ASSERT_TRUE(file.open("/some.ini", status));
    // Keys that stand before the first section are filed under the name (null).
    EXPECT_TRUE(file.itemExists("(null)", "a"));
    EXPECT_TRUE(file.itemExists("main", "b"));
    EXPECT_TRUE(file.sectionExists("MAIN"));
    EXPECT_FALSE(file.sectionExists("b"));
}

TEST_F(IniFile, SaysWhyItCannotBeRead) {
    tIniFile file;
    tStatus2 missing, unreadable, noMemory;
    EXPECT_FALSE(file.open("/none.ini", missing));
    // A file that does not exist gives false without an error code, so a caller has to look at the
    // result as well as the status.
    EXPECT_EQ(missing.code, 0);
    target.createFolder("folder.ini");
    EXPECT_FALSE(file.open("/folder.ini", unreadable));
    EXPECT_EQ(unreadable.code, kStatusFileNotRead);
    target.write("some.ini", "[main]");
    const nKvHostSim::tAllocationLimit none(0);
    EXPECT_FALSE(file.open("/some.ini", noMemory));
    EXPECT_EQ(noMemory.code, kStatusNoMemory);
}

// Whatever stands before it, a section is read.
TEST_F(IniFile, SurvivesAnyBytes) {
    const std::string pieces[] = {"[",       "]",     "=",       "\"",           "'",
                                  ";",       "\r",    "\n",      "\r\n",         "\0"s,
                                  " ",       "\t",    " Line1",  " Line2",       " Line99999999999",
                                  "key",     "other", "[key]\n", "\xEF\xBB\xBF", "\xFF",
                                  "\xC3\xA4"};
    // The fixed seed gives the same texts in each run, so the round printed on a failure can be
    // repeated.
    std::mt19937 random(8);
    for (int round = 0; round < 2000; ++round) {
        // The leading blank keeps random bytes from standing at the very start, where they could
        // be read as a byte order mark and have the file refused.
        std::string text(1, ' ');
        for (u32 left = random() % 60; left > 0; --left)
            text += random() % 8 == 0 ? std::string(1, static_cast<char>(random()))
                                      : pieces[random() % std::size(pieces)];
        // The line break ends whatever the random part left open, such as a quote or half a
        // section name.
        ASSERT_EQ(read(text + "\n[main]\na=7", "a", random() % 32), 7) << round;
    }
}

}  // namespace
