/*
 * Raises checks by hand and reads back what the trace kept. check makes its calls in the order of
 * one failed check: evalCheck decides, the two actions follow, then putPrefix to endl build the
 * message. takeTraces hands over the records and empties the store, so a test calls it first.
 */
#include "kvdiagp/trace.h"

#include <gtest/gtest.h>

#include <thread>

using namespace nKvDiag100;

namespace {

void check(bool isFine, const char* name) {
    if (isFine || !evalCheck("warning", "sylrp", 1, 12, "tSource"))
        return;
    notificationAction("warning", "sylrp", 1, 12, "tSource", "isFine");
    continuationAction("warning", "sylrp", 1, 12, "tSource");
    tTrace::getInstance().putPrefix("sylrp", "tSource", 12).putf("%s is ", name).putf("%d", 5).endl();
}

TEST(Trace, AFailedCheckLeavesOneRecord) {
    takeTraces();
    check(true, "a");
    check(false, "b");
    std::vector<tTraceRecord> traces = takeTraces();
    ASSERT_EQ(traces.size(), 1u);
    EXPECT_EQ(traces[0].kind, "warning");
    EXPECT_EQ(traces[0].component, "sylrp");
    EXPECT_EQ(traces[0].file, "tSource");
    EXPECT_EQ(traces[0].line, 12);
    EXPECT_EQ(traces[0].check, "isFine");
    EXPECT_EQ(traces[0].message, "b is 5");

    // The setting is static, so it has to be turned on again for the tests that follow.
    tTrace::setTraced("warning", false);
    check(false, "c");
    tTrace::setTraced("warning", true);
    EXPECT_TRUE(takeTraces().empty());
}

TEST(Trace, ThreadsDoNotMixTheirRecords) {
    takeTraces();
    auto work = [](const char* name) {
        for (int i = 0; i < 200; ++i)
            check(false, name);
    };
    std::thread first(work, "first"), second(work, "second");
    first.join();
    second.join();
    std::vector<tTraceRecord> traces = takeTraces();
    // 400 checks fail but 256 records are expected: the store is bounded and the surplus is
    // dropped.
    EXPECT_EQ(traces.size(), 256u);
    for (const tTraceRecord& trace : traces)
        EXPECT_TRUE(trace.message == "first is 5" || trace.message == "second is 5") << trace.message;
}

}  // namespace
