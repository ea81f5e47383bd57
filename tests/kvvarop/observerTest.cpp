/*
 * Checks the order and the limits of notification: an observer list that a producer walks, a table
 * of steps that is undone on failure, and a converter whose interrupt stages are called by hand.
 * An observer's nonzero answer to notify asks for one deferred call later. The tests follow that
 * wish until it is delivered, forgotten or overtaken by a disarm.
 */
#include <gtest/gtest.h>

#include <string>

#include "kvdiagp/steps.h"
#include "kvvarop/ai/tBaseAIADC.h"
#include "kvvarop/tObserverList.h"

using nKvDiag100::tStatus2;

namespace {

struct tProducer {
    bool isRunning() const { return isOn; }
    bool isOn = true;
};

struct tObserver {
    u32 notify(tProducer& producer, tStatus2&) {
        ++notified;
        // With &= an observer can stop the producer but never start it again.
        producer.isOn &= !stopsProducer;
        return answer;
    }
    void deferredNotify(tProducer&, tStatus2&) { ++deferred; }

    u32 answer = 0;
    bool stopsProducer = false;
    int notified = 0, deferred = 0;
};

class tObservers : public testing::Test {
  protected:
    void add(tObserver& observer) { list.add(observer, status); }

    nSylP100::tObserverList<tObserver> list;
    tObserver a, b, c;
    tProducer producer;
    tStatus2 status;
};

TEST_F(tObservers, DeferredWorkGoesOnceToThoseWhoAskedForIt) {
    a.answer = c.answer = 1;
    add(a);
    add(b);
    add(c);
    EXPECT_TRUE(list.notify(producer, status));
    a.answer = 0;  // an earlier wish stands
    EXPECT_TRUE(list.notify(producer, status));
    list.deferredNotify(producer, status);
    list.deferredNotify(producer, status);
    // Each observer has its own decimal digit, so 101 means one call for a, none for b and one for
    // c. Had the second deferredNotify delivered again, the sum would be 202.
    EXPECT_EQ(a.deferred + 10 * b.deferred + 100 * c.deferred, 101);
}

TEST_F(tObservers, AStoppedProducerEndsTheWalkAndWantsNothingDeferred) {
    a.answer = 1;
    b.stopsProducer = true;
    add(a);
    add(b);
    add(c);
    EXPECT_FALSE(list.notify(producer, status));
    EXPECT_EQ(c.notified, 0);
    // The producer runs again before the deferred call, so a count of 0 is due to the forgotten
    // wish of a and not to a stopped producer.
    producer.isOn = true;
    list.forgetWork();
    list.deferredNotify(producer, status);
    EXPECT_EQ(a.deferred, 0);
}

TEST_F(tObservers, AFreePlaceIsTakenAgain) {
    add(a);
    add(b);
    list.remove(a);
    list.remove(c);  // never there
    std::string order;
    add(c);
    list.forEach([&](tObserver& observer) { order += &observer == &b ? 'b' : &observer == &c ? 'c' : '?'; });
    // c was added last but comes first, as it took the place that a left.
    EXPECT_EQ(order, "cb");
    list.remove(b);
    list.remove(c);
    EXPECT_TRUE(list.isEmpty());
}

TEST_F(tObservers, AFullMemoryIsReported) {
    const nKvHostSim::tAllocationLimit none(0);
    add(a);
    EXPECT_EQ(status.code, kStatusNoMemory);
    // An add that fails must not leave a half-entered observer behind.
    EXPECT_TRUE(list.isEmpty());
}

TEST(Steps, AFailureTakesBackWhatWasDoneLastFirst) {
    struct tOwner {
        std::string log;
    } owner;
    static constexpr nKvDiag100::tStep<tOwner> kSteps[] = {
        {[](tOwner& o, tStatus2&) { o.log += "a"; }, [](tOwner& o, tStatus2&) { o.log += "A"; }},
        {[](tOwner& o, tStatus2&) { o.log += "b"; },
         [](tOwner& o, tStatus2& s) {
             o.log += "B";
             s.code = -2;
         }},
        {[](tOwner& o, tStatus2& s) {
             o.log += "c";
             s.code = -1;
         },
         [](tOwner& o, tStatus2&) { o.log += "C"; }},
    };
    tStatus2 status;
    nKvDiag100::runSteps<tOwner>(owner, kSteps, status);
    // The undo of b and a runs in reverse order. The step that failed is not undone itself, so
    // there is no C, and the -2 from b's undo does not replace the first error, -1.
    EXPECT_EQ(owner.log, "abcBA");
    EXPECT_EQ(status.code, -1);
}

// The dispatcher has its snapshot before the disarm, and comes to the handler after it.
TEST(Observers, ALateSecondaryStageBringsNothingOfAnEndedRun) {
    // Keeps both handlers, so that the test can call the two interrupt stages itself and put a
    // disarm between them.
    struct tSource final : nSylP100::iInterruptSource {
        void attach(nKvRtkit100::iInterruptHandler& first, nKvRtkit100::iSecondaryInterruptHandler& second,
                    tStatus2&) override {
            primary = &first;
            secondary = &second;
        }
        void detach() override {}
        void enable(tStatus2&) override {}
        void disable() override {}
        nKvRtkit100::iInterruptHandler* primary = nullptr;
        nKvRtkit100::iSecondaryInterruptHandler* secondary = nullptr;
    };
    struct tConverter final : nSylP100::tBaseAIADC, nSylP100::tBaseAIADC::iObserver {
        tConverter(std::unique_ptr<tSource> source, tStatus2& status)
            : tBaseAIADC(std::move(source), status) {}
        tEvents getEvents(tStatus2&) override { return {}; }
        void acknowledgeSampleStart(tStatus2&) override {}
        u32 notify(tBaseAIADC&, tStatus2&) override { return 1; }
        void deferredNotify(tBaseAIADC&, tStatus2&) override { ++overruns; }
        u32 overruns = 0;
    };
    tStatus2 status;
    auto owned = std::make_unique<tSource>();
    // The reference is taken before the move, which hands over the ownership but leaves the object
    // where it is.
    const tSource& source = *owned;
    tConverter converter(std::move(owned), status);
    converter.addObserver(converter, status);
    converter.commit(status);
    // The first pass delivers one overrun. In the second the disarm comes between the stages, so
    // the count must still be 1.
    for (const bool isLate : {false, true}) {
        converter.arm(status);
        source.primary->handlePrimary();
        if (isLate)
            converter.disarm(status);
        source.secondary->handleSecondary();
        EXPECT_EQ(converter.overruns, 1u);
        converter.disarm(status);
    }
}

}  // namespace
