/*
 * Loads the module image through a simulated host, looks at what it has registered and unloads it
 * again. The expected state comes from the table kClassNames and from two logs, package events and
 * failures, which are emptied by taking them. The tests share one process, so they unload what
 * they have loaded, and those that compare a log empty it first. The last test replaces the
 * image's entry with one whose callback fails at a chosen event.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "kvbrokerp/broker.h"
#include "kvhostp/hostLog.h"
#include "kvhostp/win32.h"
#include "kvvaror/configurationStore.h"
#include "kvvaror/version.h"
#include "kvvarorlp/tModuleWide.h"
#include "package/classNames.h"
#include "package/moduleEntry.h"
#include "package/moduleImage.h"
#include "support/refusals.h"

using namespace nKvBroker100;

namespace {

// A hit points into kClassNames, so two results compare by their places in the table, which the
// check of the order relies on. Null means that the name is not in the table.
const tClassName* findClassName(std::string_view name) {
    const tClassName* entry = std::ranges::find(kClassNames, name, &tClassName::name);
    return entry != std::end(kClassNames) ? entry : nullptr;
}

// The module's classes among all that are registered.
std::vector<std::string> getModuleClassNames() {
    std::vector<std::string> names = getClassNames();
    std::erase_if(names, [](const std::string& name) { return findClassName(name) == nullptr; });
    return names;
}

// Taking the events empties the log, so a call gives only what came since the last one. File,
// build text and callback name are checked here, which leaves the tests to compare event numbers.
std::vector<u32> takeEvents() {
    std::vector<u32> events;
    for (const nKvHostSim::tPackageEvent& event : nKvHostSim::takePackageEvents()) {
        EXPECT_EQ(event.moduleFile, "sylrp.dll");
        EXPECT_EQ(event.buildText, "sylrp 2.4.0f0");
        EXPECT_EQ(event.callbackName, "hostMain");
        events.push_back(event.event);
    }
    return events;
}

TEST(Module, LoadsAndLeavesNothing) {
    takeEvents();
    // The second round shows that an unload leaves a state from which the module can be loaded
    // again.
    for (int round = 0; round < 2; ++round) {
        void* module = loadModule(getModuleImage());
        ASSERT_NE(module, nullptr);
        EXPECT_EQ(takeEvents(), (std::vector<u32>{0, 2}));
        EXPECT_FALSE(getModuleClassNames().empty());
        EXPECT_NE(nSylRLP100::tModuleWide<nSylR100::tNetworkVersion>::get(), nullptr);
        EXPECT_TRUE(nSylR100::getConfigurationStore(0, nullptr, nullptr));
        unloadModule(module);
        EXPECT_EQ(takeEvents(), (std::vector<u32>{3, 1}));
        EXPECT_TRUE(getModuleClassNames().empty());
        EXPECT_EQ(nSylRLP100::tModuleWide<nSylR100::tNetworkVersion>::get(), nullptr);
    }
}

TEST(Module, RegistersAllItsClassesInTheirOrder) {
    // A changed table stops the build here: of 196 classes 24 are abstract, so 172 must give an
    // instance below.
    static_assert(std::size(kClassNames) == 196);
    static_assert(std::ranges::count(kClassNames, true, &tClassName::isAbstract) == 24);
    void* module = loadModule(getModuleImage());
    const std::vector<std::string> names = getModuleClassNames();
    for (const tClassName& entry : kClassNames)
        EXPECT_EQ(std::ranges::count(names, entry.name), 1) << entry.name;
    // Each name is projected to its address in the table, so rising addresses mean registration in
    // table order. No null takes part, as the names were filtered with the same function.
    EXPECT_TRUE(std::ranges::is_sorted(names, {}, &findClassName));
    for (const std::string& name : getClassNames())
        EXPECT_TRUE(findClassName(name) != nullptr || name.starts_with("nKv")) << name;

    for (const std::string& name : names) {
        SCOPED_TRACE(name);
        i32 code = 0;
        const tClass wanted = tClass::forName(name, &code);
        std::unique_ptr<tObject> object = wanted.newInstance(&code);
        if (findClassName(name)->isAbstract) {
            EXPECT_EQ(object, nullptr);
            EXPECT_EQ(code, kStatusAbstractClass);
            continue;
        }
        EXPECT_EQ(code, 0);
        ASSERT_NE(object, nullptr);
        EXPECT_TRUE(sameClass(object->getClass(&code), wanted));
        EXPECT_TRUE(wanted.isInstance(object.get()));
        // The unique_ptr gives up the object first, or it would delete it a second time.
        wanted.deleteInstance(object.release(), &code);
        EXPECT_EQ(code, 0);
    }
    unloadModule(module);
}

TEST(Module, FindsTheStoreAfterAFirstTryWithoutMemory) {
    const auto open = [](nKvDiag100::tStatus2& status) { nSylR100::openStore(nullptr, 0, status); };
    // Goes on for as long as each try so far was refused. If the tries with 0, 1 and 2 are refused
    // and the one with 3 is not, refusals stays at 3 while granted becomes 4, and the loop ends.
    for (u64 granted = 0, refusals = 0; granted == refusals; ++granted) {
        void* module = loadModule(getModuleImage());
        if (const auto told = nTest::refuse(granted, open)) {
            EXPECT_EQ(told->code, kStatusNoMemory) << granted;
            ++refusals;
        }
        // Asked within the same load as the refused try, so a failure that was kept for later
        // callers would show here.
        EXPECT_TRUE(nSylR100::getConfigurationStore(0, nullptr, nullptr)) << granted;
        unloadModule(module);
    }
}

// The module with a callback that fails at one event.
template <u32 failing>
i32 enter(void* module, u32 reason, void*) {
    // There is one static entry for each value of failing, so a load and later direct calls with
    // that value meet the same object. The answer 5 is not taken as a failure: in loadFailing<2>
    // event 0 gives it, and event 2 still follows.
    static tModuleEntry entry([](u32 event) -> i32 { return event == failing ? kStatusNoMemory : 5; });
    return entry.handle(module, reason);
}

template <u32 failing>
void* loadFailing() {
    tModuleImage image = getModuleImage();
    image.entry = &enter<failing>;
    return loadModule(image);
}

TEST(Module, ARefusedAttachIsToldAndUndone) {
    takeEvents();
    nKvHostSim::takeFailures();
    EXPECT_EQ(loadFailing<0>(), nullptr);
    // A failure at event 0 keeps event 2 from being sent, and neither refused load sends the 3 and
    // 1 of an unload.
    EXPECT_EQ(takeEvents(), (std::vector<u32>{0}));
    EXPECT_EQ(loadFailing<2>(), nullptr);
    EXPECT_EQ(takeEvents(), (std::vector<u32>{0, 2}));
    EXPECT_TRUE(getModuleClassNames().empty());

    void* module = loadFailing<4>();
    ASSERT_NE(module, nullptr);
    // Reason 2 is a thread's attach and 3 its detach. The callback's failure at event 4 turns the
    // attach into 0 and adds the third failure below, after those of the two refused loads.
    EXPECT_EQ(enter<4>(module, 2, nullptr), 0);
    EXPECT_EQ(enter<4>(module, 3, nullptr), 1);
    unloadModule(module);

    const std::vector<nKvHostSim::tFailure> failures = nKvHostSim::takeFailures();
    ASSERT_EQ(failures.size(), 3u);
    EXPECT_EQ(failures[0].source, "kvpkg32p");
    EXPECT_EQ(failures[0].severity, 10u);
    EXPECT_EQ(failures[1].message, "DllMain(DLL_PROCESS_ATTACH) of sylrp.dll failed with status -50352\n");
    EXPECT_EQ(failures[2].message, "DllMain(DLL_THREAD_ATTACH) of sylrp.dll failed with status -50352\n");
}

}  // namespace
