/*
 * Checks that cleanups run in the order of their registration at shutdown, and that the precharge
 * setting can be changed and read back.
 */
#include <Quorvel/ConfigurationSingleton.h>
#include <Quorvel/Initializer.h>

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <mutex>

using namespace Quorvel;

namespace {

TEST(Initializer, CleansUpInOrderAtTheEndOfTheProcess)
{
    auto const run = [] {
        // The first cleanup registers another while shutdown is running. That one prints 3, so it
        // runs after the second, which was registered before shutdown began.
        Initializer::instance().registerSingleton([] {
            std::fputs("1", stderr);
            Initializer::instance().registerSingleton([] { std::fputs("3", stderr); });
        });
        Initializer::instance().registerSingleton([] {
            std::lock_guard const guard(Initializer::instance().singletonMutex());
            std::fputs("2", stderr);
        });
        Initializer::shutdown();
        std::exit(0);
    };
    // The death test runs in a child process, so the shutdown does not reach the other tests. The
    // anchored pattern also fails if the exit runs a cleanup twice.
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "^123$");
}

TEST(Configuration, AddsThePrechargeUnlessToldOtherwise)
{
    using Mode = ConfigurationSingleton::PrechargeHandlingMode;
    EXPECT_EQ(ConfigurationSingleton::instance()->prechargeHandling(), Mode{0});
    ConfigurationSingleton::instance()->prechargeHandling(Mode{1});
    EXPECT_EQ(ConfigurationSingleton::instance()->prechargeHandling(), Mode{1});
    // The singleton lasts for the whole process, so the first value is put back for later tests.
    ConfigurationSingleton::instance()->prechargeHandling(Mode{0});
}

} // namespace
