/*
 * Tests how the configuration store is reached through two libraries that are loaded from fixed
 * paths, how it is initialized, and how system folders and local host names are handled. The
 * fixture takes both libraries away before a test and puts them back afterwards, so each test
 * installs just what it needs. The state of the loaded libraries lives in a module-wide object: a
 * new one makes the module start afresh, and one kept in a test lets several calls share it.
 */
#include "kvvaror/configurationStore.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "kvhostp/hostInfo.h"
#include "kvhostp/win32.h"
#include "kvvaror/localHost.h"
#include "kvvarorlp/tModuleWide.h"

using namespace nSylR100;
using nKvDiag100::tStatus2;

namespace {

constexpr char kStore[] = "c:\\kv-rt\\system\\kelm.dll", kUtilities[] = "c:\\kv-rt\\system\\kelmutils.dll";
// The casts make both codes negative, which is how ask tells failure from success.
constexpr i32 kFailure = static_cast<i32>(0x80004005), kNotFound = static_cast<i32>(0x80040309);

class ConfigurationStore : public testing::Test {
  protected:
    ConfigurationStore() {
        nKvHostSim::removeLibrary(kStore);
        nKvHostSim::removeLibrary(kUtilities);
    }
    // Other tests in the same process find the libraries installed again.
    ~ConfigurationStore() override { nKelm100::installLibraries(); }

    // What the module gets that asks for the first time.
    static i32 ask(const char16_t* hostName = nullptr) {
        // A state of its own for each call, so that libraries found or missed earlier have no
        // influence.
        const nSylRLP100::tModuleWide<tConfigurationStoreLibraries> libraries;
        // Starts with a value that no test expects, so an unwritten result is noticed.
        i32 result = 1;
        const IkelmObjectEZPtr configuration = getConfigurationStore(64, hostName, &result);
        EXPECT_EQ(static_cast<bool>(configuration), result >= 0);
        return result;
    }
};

TEST_F(ConfigurationStore, IsFoundByItsLibraries) {
    EXPECT_EQ(ask(), kFailure);
    nKelm100::installLibraries();
    EXPECT_EQ(ask(), 0);
    // An empty name means this host, as a null pointer does.
    EXPECT_EQ(ask(u""), 0);
    EXPECT_EQ(ask(u"target7"), kNotFound);
    {
        const nKvHostSim::tHostScope elsewhere("target7");
        // Without a name the current host counts, and that one has no store.
        EXPECT_EQ(ask(), kNotFound);
    }

    const nSylRLP100::tModuleWide<tConfigurationStoreLibraries> libraries;
    const IkelmObjectEZPtr first = getConfigurationStore(0, nullptr, nullptr);
    const IkelmObjectEZPtr second = first;
    EXPECT_EQ(getConfigurationStore(0, nullptr, nullptr).get(), first.get());
    EXPECT_EQ(first.get()->addReference(), 4u);  // the store's own, the two handles', this one
    // Balances the reference taken in the line above.
    first.get()->release();

    nKvHostSim::removeLibrary(kUtilities);
    // The store's own library is still there, but it is not enough without the other.
    EXPECT_EQ(ask(), kFailure);
}

TEST_F(ConfigurationStore, WithoutAnObjectIsAFailure) {
    nKvHostSim::installLibrary(kUtilities, {});
    nKvHostSim::installLibrary(kStore, {});
    EXPECT_EQ(ask(), kFailure);
    const nSylRLP100::tModuleWide<tConfigurationStoreLibraries> libraries;
    // A library without the initializing function is no error here, although the object cannot be
    // had.
    EXPECT_EQ(initializeConfigurationStore(), 0);

    // Reports success but leaves the object pointer unwritten, which must still count as a
    // failure.
    i32 (*const empty)(const char16_t*, u32, IkelmObject**) = [](const char16_t*, u32, IkelmObject**) {
        return 0;
    };
    nKvHostSim::installLibrary(kStore, {{"kelmGetConfiguration", reinterpret_cast<void*>(empty)}});
    EXPECT_EQ(ask(), kFailure);
}

// Atomic because the initializing function may be called from several threads.
std::atomic<i32> calls;

TEST_F(ConfigurationStore, IsInitializedOnceItSucceeds) {
    calls = 0;
    // Fails with -5 at the first call and succeeds from the second on.
    i32 (*const initialize)(u32) = [](u32) { return ++calls == 1 ? -5 : 0; };
    nKvHostSim::installLibrary(kUtilities, {});
    nKvHostSim::installLibrary(kStore, {{"kelmInitialize", reinterpret_cast<void*>(initialize)}});
    const nSylRLP100::tModuleWide<tConfigurationStoreLibraries> libraries;
    EXPECT_EQ(initializeConfigurationStore(), -5);
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([] { EXPECT_EQ(initializeConfigurationStore(), 0); });
    // Joins the threads, so the count is final when it is read.
    threads.clear();
    // The failure was not remembered, so one more call was made; the four threads shared its
    // success instead of making four.
    EXPECT_EQ(calls, 2);
}

TEST(SystemFolders, AreAppended) {
    tStatus2 status;
    std::string path, shared = "x:";
    appendDriverSystemPath(path, status);
    appendSharedSystemPath(shared, status);
    status.code = kStatusInconsistent;
    // With an error already in the status nothing is appended, so the path below holds the folder
    // once.
    appendDriverSystemPath(path, status);
    EXPECT_EQ(path, "C:\\KV-RT\\SYSTEM\\KV-ACQ\\");
    EXPECT_EQ(shared, "x:C:\\KV-RT\\SYSTEM\\Shared\\");
}

TEST(LocalHost, HasTwoNamesOrNone) {
    tStatus2 status;
    for (const char* name : {static_cast<const char*>(nullptr), "", "localhost", "127.0.0.1"})
        EXPECT_TRUE(isLocalHostName(name, status));
    // The comparison takes case and every character into account, so a trailing blank is enough to
    // make a name foreign.
    for (const char* name : {"LOCALHOST", "localhost ", "127.0.0.2", "target7"})
        EXPECT_FALSE(isLocalHostName(name, status));
    EXPECT_TRUE(isLocalHostNameWide(nullptr, status));
    EXPECT_TRUE(isLocalHostNameWide(u"localhost", status));
    EXPECT_FALSE(isLocalHostNameWide(u"target7", status));
    // After an error the answer is no, even for names that were local above.
    status.code = kStatusInconsistent;
    EXPECT_FALSE(isLocalHostName("", status));
    EXPECT_FALSE(isLocalHostNameWide(nullptr, status));
}

}  // namespace
