/*
 * Checks when the pointer deletes its object, by counting destructor runs in a local number that
 * the objects refer to. An owned object dies once, with its last owner, and one passed with false
 * is left alone.
 */
#include <Quorvel/Templates/SharedPtr.h>

#include <gtest/gtest.h>

using Quorvel::Templates::SharedPtr;

namespace {

struct Counted {
    explicit Counted(int& deaths) : deaths(deaths) {}
    virtual ~Counted() { ++deaths; }
    int& deaths;
};
struct Derived : Counted {
    using Counted::Counted;
};

TEST(SharedPtr, LastOwnerDeletesOnce)
{
    int deaths = 0;
    {
        SharedPtr<Derived> const first(new Derived(deaths));
        SharedPtr<Counted const> second = first;
        SharedPtr<Counted const> third;
        third = second;
        EXPECT_TRUE(third == first);
        second.reset(new Counted(deaths));
        EXPECT_EQ(deaths, 0);
        // Only second held this Counted, so one death; first and third keep the Derived until the
        // block ends.
        second.reset();
        EXPECT_EQ(deaths, 1);
    }
    EXPECT_EQ(deaths, 2);
}

TEST(SharedPtr, NeverDeletesWhatItDoesNotOwn)
{
    int deaths = 0;
    Counted object(deaths);
    {
        SharedPtr<Counted> const pointer(&object, false);
        SharedPtr<Counted const> const copy = pointer;
    }
    EXPECT_EQ(deaths, 0);
}

} // namespace
