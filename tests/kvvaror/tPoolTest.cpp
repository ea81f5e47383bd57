/*
 * Checks who may hold a pooled resource at the same time. One helper puts the singular, EEPROM and
 * infinite pools through the same two reservations and two releases and sums up the outcome as
 * text. Further tests cover a strategy shared by two pools, with its count of uses, and filtered
 * lines, which several holders may share while they ask for the same filter.
 */
#include "kvvaror/pools/tPool.h"

#include <gtest/gtest.h>

#include "kvdiagp/description.h"
#include "kvvaror/settings/tTarselLineFilterIdentifier.h"
#include "support/items.h"

using namespace nSylP100;
using namespace nSylR100;
using nKvDiag100::tStatus2;

namespace {

int primitive = 0;

// The pool's answers: reserved twice, whether it then counts as reserved, and after both were released.
template <class Pool>
std::string use(Pool& pool) {
    std::string answers;
    tStatus2 status;
    EXPECT_EQ(pool.isReserved(status), 0u);
    const auto* first = pool.reserveResource(nullptr, nullptr, status);
    EXPECT_EQ(first, &pool);
    EXPECT_EQ(pool.resource, &primitive);
    answers += pool.reserveResource(nullptr, nullptr, status) != nullptr ? "shared" : "single";
    // `answers` holds just one word so far: a refused second request must leave
    // kStatusHeldByOther, a granted one no error.
    EXPECT_EQ(status.code, answers == "shared" ? 0 : kStatusHeldByOther);
    answers += pool.isReserved(status) != 0 ? ", blocks the device" : "";
    pool.releaseResource(nullptr, nullptr, status);
    // A single pool granted one request but is released twice, and with the error still in
    // `status`; it must end up free all the same.
    pool.releaseResource(nullptr, nullptr, status);
    EXPECT_EQ(pool.isReserved(status), 0u);
    return answers;
}

tTarselLineFilterIdentifier ask(u32 group, u32 line, u32 filter) {
    tStatus2 status;
    tTarselLineFilterIdentifier identifier;
    identifier.setDeviceId(nKvRt100::tGUIDIdentifier(nKvBroker100::tGUID({1, 2, 3, 4})), status);
    // `setFilter` takes the line before the group, the reverse of this function.
    identifier.setFilter(line, group, filter, status);
    return identifier;
}

}  // namespace

TEST(tPoolTest, lendsAsItsStrategyDecides) {
    tSingularResourcePool<int*> singular(&primitive);
    tEEPROMResourcePool<int*> eeprom(&primitive);
    tInfiniteResourcePool<int*> infinite(&primitive);
    EXPECT_EQ(use(singular), "single, blocks the device");
    EXPECT_EQ(use(eeprom), "single");
    EXPECT_EQ(use(infinite), "shared");
    EXPECT_EQ(tSingularResourcePool<void*>().resource, nullptr);
}

TEST(tPoolTest, countsWhatASharedStrategyGranted) {
    struct tStrategy : tSingularReservationStrategy {
        i32 releaseCode = 0;
        // The base frees the reservation even when the test wants a failure, as `releaseCode` only
        // replaces the code reported.
        void release(nKvRt100::iResourceIdentifier* identifier, tStatus2& status) override {
            tSingularReservationStrategy::release(identifier, status);
            status.code = releaseCode;
        }
    } strategy;
    tSyncAtomicU32 uses;
    tGenericResourcePoolExtStrategy<int, iReservationStrategy2> counted(&primitive, &strategy, &uses);
    // Without a counter of its own; sharing `strategy`, it is refused while `counted` holds the
    // reservation.
    tGenericResourcePoolExtStrategy<int, iReservationStrategy2> other(&primitive, &strategy);
    tStatus2 status;
    EXPECT_NE(counted.reserve(nullptr, status), 0u);
    EXPECT_EQ(other.reserve(nullptr, status), 0u);
    EXPECT_EQ(counted.reserve(nullptr, status), 0u);
    EXPECT_NE(other.isReserved(status), 0u);
    EXPECT_EQ(uses.get(), 1u);

    // A release that fails is not counted, and the first error stays.
    strategy.releaseCode = kStatusInconsistent;
    counted.release(nullptr, status);
    EXPECT_EQ(status.code, kStatusHeldByOther);
    EXPECT_EQ(uses.get(), 1u);
    strategy.releaseCode = 0;
    counted.release(nullptr, status);
    EXPECT_EQ(uses.get(), 0u);
}

TEST(tPoolTest, lendsAFilteredLineToAllWhoAgree) {
    tTarselLineFilterResourcePool<int*> pool(&primitive);
    tStatus2 status;
    auto small = ask(kFilteredPFI, 3, kSmallFilter), large = ask(kFilteredPFI, 3, kLargeFilter),
         trigger = ask(kFilteredTriggers, 3, kLargeFilter);
    EXPECT_NE(pool.reserve(&small, status), 0u);
    EXPECT_NE(pool.reserve(&small, status), 0u);
    EXPECT_NE(pool.reserve(&trigger, status), 0u);
    large.setFilter(7, kFilteredTriggers, kMediumFilter, status);
    EXPECT_EQ(pool.reserve(&large, status), 0u);
    EXPECT_EQ(status.code, kStatusFilterWidthInUse);
    const auto* report = nKvBroker100::castTo<nKvDiag100::tStatus2Description>(status.getDescription());
    ASSERT_NE(report, nullptr);
    using tText = nKvDiag100::tIntrinsicTypeReportable<std::u16string>;
    EXPECT_EQ(report->findReportItem<tText>(kItemTerminal)->getValues().front(), u"PFI3");
    EXPECT_EQ(report->findReportItem<tText>(kItemRequestedValue)->getValues().front(), u"Large Filter");
    EXPECT_EQ(report->findReportItem<tText>(kItemCurrentValue)->getValues().front(), u"Small Filter");

    status.clear();
    pool.release(&small, status);
    pool.release(&trigger, status);
    // Two holds on PFI3 minus one leave it reserved.
    EXPECT_NE(pool.isReserved(status), 0u);
    pool.release(&small, status);
    EXPECT_EQ(pool.isReserved(status), 0u);
    EXPECT_NE(pool.reserve(&large, status), 0u);
    EXPECT_EQ(status.code, 0);
    EXPECT_EQ(pool.reserve(nullptr, status), 0u);
    EXPECT_EQ(status.code, kStatusWrongClass);
}
