/*
 * Tests a registry that finds classes by name and creates, checks, clones and deletes their
 * objects. The fixture registers three small classes for the length of a test, and further rows
 * come and go inside the tests. Calls report through a pointer to a code, where an earlier error
 * or warning is kept. The classes count their living objects, and the fixture expects none at the
 * end, so a leak on a failing path shows up as well.
 */
#include "kvbrokerp/broker.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace nKvBroker100;

namespace nZoo {

// Counts ducks, toy ducks and stones. Tests that compare it must take their own local objects into
// account.
int living = 0;

class iSwimmer : public virtual iCloneable {
  public:
    virtual int getDepth() const = 0;
};

class tDuck : public virtual iSwimmer {
  public:
    tDuck() { ++living; }
    // A clone therefore cannot be copy-constructed: it is made with the default constructor, which
    // counts it, and then assigned.
    tDuck(const tDuck&) = delete;
    ~tDuck() override { --living; }
    // Leaves `living` alone, since an assignment makes no object.
    tDuck& operator=(const tDuck& other) {
        depth = other.depth;
        return *this;
    }
    int getDepth() const override { return depth; }
    std::unique_ptr<iCloneable> clone(i32* code) const override { return cloneObject(*this, code); }

    int depth = 1;
};

class tToyDuck : public tDuck {};

class tStone : public virtual tObject {
  public:
    tStone() { ++living; }
    ~tStone() override { --living; }
};

// The comma between its arguments splits a macro argument in two, so this checks that KV_CLASS
// copes with such a name.
template <class A, class B>
class tPair : public virtual tObject {};

}  // namespace nZoo

namespace {

class BrokerTest : public testing::Test {
  protected:
    // Runs after the locals of the test body are gone, so whatever is still counted has leaked.
    ~BrokerTest() override { EXPECT_EQ(nZoo::living, 0); }

    // The rows are registered in this order and stay so until the fixture is destroyed.
    std::array<tClassImplementation, 3> rows{{
        KV_CLASS(nZoo::tDuck),
        KV_ABSTRACT_CLASS(nZoo::iSwimmer),
        KV_CLASS(nZoo::tPair<int, nZoo::tStone>),
    }};
    i32 code = 0;
};

TEST_F(BrokerTest, AClassIsRegisteredWhileItsRowLives) {
    std::vector<std::string> before = getClassNames();
    {
        tClassImplementation stone = KV_CLASS(nZoo::tStone);
        EXPECT_EQ(getClassNames().size(), before.size() + 1);
        // A new row goes to the end of the list.
        EXPECT_EQ(getClassNames().back(), "nZoo::tStone");
        EXPECT_TRUE(sameClass(tClass::forName("nZoo::tStone", &code), staticGetClass<nZoo::tStone>()));
        EXPECT_EQ(code, 0);
    }
    EXPECT_EQ(getClassNames(), before);
    // The fixture's rows are the last three names. The third, that of the template, is not
    // compared.
    EXPECT_TRUE(
        std::ranges::equal(std::array{"nZoo::tDuck", "nZoo::iSwimmer"}, std::span(before).last(3).first(2)));
    EXPECT_TRUE(tClass::forName("nZoo::tStone", &code).isEmpty());
    EXPECT_EQ(code, kStatusObjectMissing);
    // The type is still known to the program, but without a row it has no name.
    EXPECT_EQ(staticGetClass<nZoo::tStone>().getName(), "");
}

TEST_F(BrokerTest, AnObjectKnowsItsClass) {
    tClass duck = tClass::forName("nZoo::tDuck", &code);
    std::unique_ptr<tObject> object = duck.newInstance(&code);
    ASSERT_NE(object, nullptr);
    EXPECT_TRUE(sameClass(object->getClass(&code), duck));
    EXPECT_TRUE(duck.isInstance(object.get()));
    EXPECT_TRUE(staticGetClass<nZoo::iSwimmer>().isInstance(object.get()));
    EXPECT_FALSE(staticGetClass<nZoo::tStone>().isInstance(object.get()));
    EXPECT_FALSE(duck.isInstance(nullptr));
    EXPECT_FALSE(tClass().isInstance(object.get()));
    // An empty class equals nothing, not even another empty one.
    EXPECT_FALSE(sameClass(tClass(), tClass()));
    // The pointer is released first, or the object would be deleted twice.
    duck.deleteInstance(object.release(), &code);
    EXPECT_EQ(nZoo::living, 0);
    EXPECT_EQ(code, 0);

    // Its base is registered, but the lookup goes by the object's exact type.
    nZoo::tToyDuck unregistered;
    EXPECT_TRUE(unregistered.getClass(&code).isEmpty());
    EXPECT_EQ(code, kStatusObjectMissing);
}

TEST_F(BrokerTest, AbstractClassesRefuseAndErrorsStay) {
    tClass swimmer = tClass::forName("nZoo::iSwimmer", &code);
    EXPECT_EQ(swimmer.newInstance(&code), nullptr);
    EXPECT_EQ(code, kStatusAbstractClass);
    // With an error already in the code, neither refusal below may replace it.
    code = kStatusInconsistent;
    EXPECT_EQ(swimmer.newInstance(&code), nullptr);
    EXPECT_EQ(tClass().newInstance(&code), nullptr);
    EXPECT_EQ(code, kStatusInconsistent);

    code = 0;
    nZoo::tDuck duck;
    // The duck is a local object, so a deletion that went ahead would destroy it twice. The count
    // of 1 shows that it was refused.
    swimmer.deleteInstance(&duck, &code);
    EXPECT_EQ(code, kStatusAbstractClass);
    EXPECT_EQ(nZoo::living, 1);
}

TEST_F(BrokerTest, CreationAsksForTheRightClass) {
    std::unique_ptr<nZoo::iSwimmer> swimmer = createByName<nZoo::iSwimmer>("nZoo::tDuck", &code);
    ASSERT_NE(swimmer, nullptr);
    EXPECT_EQ(swimmer->getDepth(), 1);

    EXPECT_EQ(createByName<nZoo::tStone>("nZoo::tDuck", &code), nullptr);
    EXPECT_EQ(code, kStatusWrongClass);
    // The one left is `swimmer`: the duck made for the wrong request was destroyed again.
    EXPECT_EQ(nZoo::living, 1);

    code = kStatusInconsistent;
    // Deletion goes ahead in spite of the earlier error, which stays in the code.
    deleteBrokerObject(swimmer.release(), &code);
    EXPECT_EQ(nZoo::living, 0);
    EXPECT_EQ(code, kStatusInconsistent);
    // Both the code and the object may be null.
    deleteBrokerObject(new nZoo::tStone, nullptr);
    deleteBrokerObject(nullptr, nullptr);
}

TEST_F(BrokerTest, TheYoungestRegistrationAnswers) {
    // With the fixture's row the name now has three registrations, and the newest must answer.
    auto older = std::make_unique<tClassImplementation>("nZoo::tDuck", &createBrokerObject<nZoo::tStone>,
                                                        &destroyBrokerObject, getClassToken<nZoo::tStone>());
    tClassImplementation youngest("nZoo::tDuck", &createBrokerObject<nZoo::tToyDuck>, &destroyBrokerObject,
                                  getClassToken<nZoo::tToyDuck>());
    EXPECT_NE(createByName<nZoo::tToyDuck>("nZoo::tDuck", &code), nullptr);
    // Taking out a row from the middle must not disturb the newest one.
    older.reset();
    EXPECT_NE(createByName<nZoo::tToyDuck>("nZoo::tDuck", &code), nullptr);
    // The lookup by type still reaches the fixture's own row behind the newer ones.
    EXPECT_EQ(staticGetClass<nZoo::tDuck>().getName(), "nZoo::tDuck");
}

TEST_F(BrokerTest, ACloneHoldsTheValuesAndKeepsAWarning) {
    nZoo::tDuck duck;
    duck.depth = 7;
    // Not 0, yet no error: the clone is made all the same and the 5 is still there afterwards.
    code = 5;
    auto copy = takeAs<nZoo::tDuck>(duck.clone(&code), &code);
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(copy->depth, 7);
    EXPECT_EQ(code, 5);

    // Memory runs out at the object, then at copying its content.
    for (u32 allowed : {0u, 2u}) {
        code = 0;
        // Made anew in each pass, so the second is not affected by what the first used up.
        nKvHostSim::tAllocationLimit limit(allowed);
        // No half-made copy may come back. The fixture's count shows that it was destroyed too.
        EXPECT_EQ(duck.clone(&code), nullptr);
        EXPECT_EQ(code, kStatusNoMemory);
    }
}

}  // namespace
