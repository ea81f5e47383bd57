#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <limits>
#include <string>
#include <utility>
#include <vector>

#include "kvhostp/hostFile.h"
#include "kvhostp/hostInfo.h"
#include "kvhostp/hostLog.h"
#include "kvhostp/hostMemory.h"
#include "kvhostp/win32.h"
#include "support/tWorker.h"

namespace {

TEST(AbsoluteTime, ConvertsCounts) {
    constexpr i64 kMost = std::numeric_limits<i64>::max(), kLeast = std::numeric_limits<i64>::min();
    struct tCase {
        i64 count;
        u32 from, to;
        i64 result;
        i32 code;
    };
    for (const tCase& c : {
             tCase{0, kTimeDays, kTimeNanoseconds, 0, 0},
             {3, kTimeDays, kTimeHours, 72, 0},
             {90, kTimeMinutes, kTimeHours, 2, 0},  // ties to even
             {150, kTimeMinutes, kTimeHours, 2, 0},
             {-90, kTimeMinutes, kTimeHours, -2, 0},
             {-1500, kTimeMilliseconds, kTimeSeconds, -2, 0},
             {2500, kTimeMilliseconds, kTimeSeconds, 2, 0},
             {1'499'999, kTimeMicroseconds, kTimeSeconds, 1, 0},
             {-7, kTimeNanoseconds, kTimeNanoseconds, -7, 0},
             {kMost, kTimeNanoseconds, kTimeNanoseconds, kMost, 0},
             {kLeast, kTimeMicroseconds, kTimeMicroseconds, kLeast, 0},
             {kMost, kTimeSeconds, kTimeMilliseconds, kMost, kStatusValueExceeds32Bits},
             {kLeast, kTimeSeconds, kTimeNanoseconds, kLeast, kStatusValueExceeds32Bits},
             {5, kTimeSeconds, 12, 0, kStatusInconsistent},
         }) {
        i32 code = 0;
        EXPECT_EQ(tHostTimeAbsolute::fromCount(c.count, c.from, nullptr).toCount(c.to, &code), c.result)
            << c.count;
        EXPECT_EQ(code, c.code) << c.count;
    }
    EXPECT_EQ(tHostTimeAbsolute::fromCount(-500, kTimeMilliseconds, nullptr).words,
              (std::array<u32, 4>{0, 0x80000000, 0xFFFFFFFF, 0xFFFFFFFF}));

    const auto makeTime = [](i64 count) {
        return tHostTimeAbsolute::fromCount(count, kTimeMilliseconds, nullptr);
    };
    for (const i64 step : {-1500, 0, 1500}) {
        const tHostTimeAbsolute later = makeTime(-250).getLater(makeTime(step), 1'000'000);
        EXPECT_EQ(later.toCount(kTimeMilliseconds, nullptr), step * 1'000'000 - 250);
    }
}

TEST(Host, GUIDsVersionsAndScopes) {
    const tHostGUID guid = generateGUID(nullptr);
    EXPECT_FALSE(guid == generateGUID(nullptr));
    EXPECT_EQ(guid.data3 >> 12, 4);
    EXPECT_EQ(guid.data4[0] >> 6, 2);

    std::array<char, 16> text;
    tHostVersion{0x0240C00C}.toString(text);
    EXPECT_STREQ(text.data(), "2.4.0f12");
    tHostVersion{0xFFFFBFFF}.toString(text);
    EXPECT_STREQ(text.data(), "255.15.15b16383");

    using nKvHostSim::tHostScope;
    {
        const tHostScope outer("here");
        {
            const tHostScope inner("there");
            EXPECT_EQ(tHostScope::getCurrentHost(), "there");
        }
        EXPECT_EQ(tHostScope::getCurrentHost(), "here");
        tWorker([] { EXPECT_EQ(tHostScope::getCurrentHost(), ""); });
    }
    EXPECT_EQ(tHostScope::getCurrentHost(), "");
}

TEST(Host, MemoryFailsWhenAsked) {
    i32 code = 0;
    std::vector<u32> list;
    {
        const nKvHostSim::tAllocationLimit limit(2);
        void* memory = _memNewUsingCRT(16, 4, &code);
        EXPECT_NE(memory, nullptr);
        _memDelete(memory);
        EXPECT_TRUE(tryAllocate(&code, [&] { list.resize(1); }));
        EXPECT_EQ(code, 0);
        EXPECT_EQ(_memNewUsingCRT(16, 0, &code), nullptr);
        EXPECT_EQ(code, kStatusNoMemory);
        EXPECT_FALSE(tryAllocate(nullptr, [&] { list.resize(2); }));
    }
    code = 0;
    EXPECT_FALSE(tryAllocate(&code, [&] { list.resize(~std::size_t{0}); }));
    EXPECT_EQ(code, kStatusNoMemory);
    EXPECT_EQ(list.size(), 1u);
    _memDelete(nullptr);
}

TEST(Host, LogsKeepTheirEntries) {
    nKvHostSim::takeFailures();
    nKvHostSim::takePackageEvents();
    _hostLogEvent("test", "here", 1, "only a test", "%s %d", "number", 7);
    pkgModulePackageEventLog(2, "module", "build", "callback", [](u32) -> i32 {
        ADD_FAILURE();
        return 0;
    });
    const auto failures = nKvHostSim::takeFailures();
    const auto events = nKvHostSim::takePackageEvents();
    ASSERT_EQ(failures.size(), 1u);
    EXPECT_EQ(failures[0].message, "number 7");
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0].callbackName, "callback");
    EXPECT_TRUE(nKvHostSim::takeFailures().empty());
}

TEST(Host, FilesLieBelowTheRootFolder) {
    const std::string root = ::testing::TempDir() + "kvhostp_" + std::to_string(tHostSysInfo::getProcessID());
    std::filesystem::create_directories(root + "/kv-rt/system");
    nKvHostSim::setRootFolder(root);
    EXPECT_EQ(toHostPath("C:\\KV-RT\\SYSTEM\\KV-ACQ\\fpgafile/Kvpelm04.cfg"),
              root + "/kv-rt/system/kv-acq/fpgafile/kvpelm04.cfg");
    EXPECT_EQ(toHostPath("/kvvexa.ini"), root + "/kvvexa.ini");
    for (const char* outside : {"..\\secret", "C:\\kv-rt/../../secret", "a/.."})
        EXPECT_EQ(toHostPath(outside), "");

    std::FILE* file = hostOpenFile("c:\\KV-RT\\System\\New.ini", "w");
    ASSERT_NE(file, nullptr);
    std::fclose(file);
    EXPECT_NE(FindFirstFileA("\\kv-rt\\system\\new.INI", nullptr), INVALID_HANDLE_VALUE);
    EXPECT_NE(FindFirstFileA("\\kv-rt", nullptr), INVALID_HANDLE_VALUE);
    EXPECT_EQ(FindFirstFileA("\\kv-rt\\none", nullptr), INVALID_HANDLE_VALUE);
    EXPECT_EQ(hostOpenFile("kv-rt\\..\\kv-rt\\system\\new.ini", "r"), nullptr);
    std::filesystem::remove_all(root);
    nKvHostSim::setRootFolder("target");
}

std::string story;

TEST(Win32, ModulesLoadAndUnloadInOrder) {
    static i32 answer;
    answer = 1;
    const tModuleImage image = {"sample.dll", [] { story += "construct "; }, [] { story += "destroy "; },
                                [](void* module, u32 reason, void*) {
                                    char name[7];
                                    EXPECT_EQ(GetModuleFileNameA(module, name, sizeof name), 6u);
                                    EXPECT_STREQ(name, "sample");
                                    story += std::to_string(reason) + " ";
                                    return answer;
                                }};
    void* module = loadModule(image);
    EXPECT_NE(module, nullptr);
    unloadModule(module);
    unloadModule(module);
    EXPECT_EQ(GetModuleFileNameA(module, nullptr, 0), 0u);
    answer = 0;
    EXPECT_EQ(loadModule(image), nullptr);
    EXPECT_EQ(std::exchange(story, {}), "construct 1 0 destroy construct 1 destroy ");
}

TEST(Win32, FindsInstalledLibrariesAndTheirEntries) {
    static i32 entry;
    nKvHostSim::installLibrary("C:\\System\\Some.dll", {{"entry", &entry}});
    void* library = LoadLibraryA("c:/system/some.DLL");
    EXPECT_EQ(LoadLibraryA("other.dll"), nullptr);
    nKvHostSim::removeLibrary("C:\\System\\Some.dll");
    EXPECT_EQ(LoadLibraryA("C:\\System\\Some.dll"), nullptr);
    EXPECT_EQ(GetProcAddress(library, "entry"), &entry);
    EXPECT_EQ(GetProcAddress(library, "none"), nullptr);
}

TEST(Win32, ConvertsBetweenCodePages) {
    struct tCase {
        u32 codePage;
        std::string narrow;
        std::u16string wide;
    };
    for (const tCase& c : {tCase{0, "\xB5V \x80", u"\u00B5V \u20AC"},
                           {932, "\x93\xFA\x96{", u"\u65E5\u672C"},
                           {936, "\xD6\xD0", u"\u4E2D"},
                           {949, "\xC7\xD1", u"\uD55C"}}) {
        std::array<char16_t, 16> wide{};
        std::array<char, 16> narrow{};
        const i32 wideLength = static_cast<i32>(c.wide.size()) + 1,
                  narrowLength = static_cast<i32>(c.narrow.size()) + 1;
        EXPECT_EQ(MultiByteToWideChar(c.codePage, 0, c.narrow.c_str(), -1, nullptr, 0), wideLength);
        EXPECT_EQ(MultiByteToWideChar(c.codePage, 0, c.narrow.c_str(), -1, wide.data(), 16), wideLength);
        EXPECT_EQ(wide.data(), c.wide);
        EXPECT_EQ(WideCharToMultiByte(c.codePage, 0, c.wide.c_str(), -1, nullptr, 0), narrowLength);
        EXPECT_EQ(WideCharToMultiByte(c.codePage, 0, c.wide.c_str(), -1, narrow.data(), 16), narrowLength);
        EXPECT_EQ(narrow.data(), c.narrow);
    }

    std::array<char, 4> target{};
    EXPECT_EQ(WideCharToMultiByte(1252, 0, u"a\U0001F600b\u65E5", 5, target.data(), 4), 4);
    EXPECT_EQ(std::string(target.data(), 4), "a?b?");
    EXPECT_EQ(WideCharToMultiByte(0, 0, u"12345", -1, target.data(), 4), 0);
    EXPECT_EQ(GetLastError(), 122u);
    EXPECT_EQ(std::string(target.data(), 4), "1234");
    const std::string text(1000, 'x');
    EXPECT_EQ(MultiByteToWideChar(0, 0, text.c_str(), -1, nullptr, 0), 1001);
    EXPECT_EQ(MultiByteToWideChar(65001, 0, "a", -1, nullptr, 0), 0);
    EXPECT_EQ(GetLastError(), 87u);
}

}  // namespace
