/*
 * Enters and leaves the deterministic scope twice. The second round proves that the counter starts
 * at 0 again and that nothing of the first round is left.
 */
#include <Quorvel/Platform/Environment.h>
#include <Quorvel/Utils/Counter.h>
#include <Quorvel/Utils/Test/DeterministicScope.h>

#include <gtest/gtest.h>

using namespace Quorvel;

namespace {

std::wstring variable(wchar_t const* name)
{
    // Tells a variable for which no value is stored from one that is empty, which the test expects
    // after the scope.
    std::wstring value = L"not set";
    Platform::getenv(name, value);
    return value;
}

TEST(DeterministicScope, SwitchesTheModeAndRestartsTheCounter)
{
    for (int round = 0; round < 2; ++round) {
        {
            Utils::Test::DeterministicScope const scope;
            EXPECT_EQ(variable(L"deterministic_uids"), L"true");
            EXPECT_EQ(Platform::platformName(), L"win32");
            EXPECT_EQ(Utils::Counter::counter("Quorvel_Deterministic_Counter")->next(), 0u);
            EXPECT_EQ(Utils::Counter::counter("Quorvel_Deterministic_Counter")->next(), 1u);
        }
        EXPECT_EQ(variable(L"deterministic_uids"), L"false");
        EXPECT_EQ(variable(L"QUORVEL_PLATFORM_NAME"), L"");
    }
}

} // namespace
