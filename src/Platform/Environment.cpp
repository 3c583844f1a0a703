/*
 * Gives access to environment variables through wide strings, and lets QUORVEL_PLATFORM_NAME
 * override the name of the platform.
 */
#include <Quorvel/Platform/Environment.h>

#include <Quorvel/Platform/Text.h>

#include <cstdlib>

namespace Quorvel::Platform {

// Leaves `value` alone if the variable is not set, so platformName() finds its string still empty
// and falls back.
bool getenv(wchar_t const* name, std::wstring& value)
{
    char const* const found = std::getenv(wstringToString(name).c_str());
    if (found)
        value = stringToWstring(found);
    return found;
}

int setenv(wchar_t const* name, wchar_t const* value)
{
    return ::setenv(wstringToString(name).c_str(), wstringToString(value).c_str(), 1);
}

std::wstring platformName()
{
    std::wstring name;
    getenv(L"QUORVEL_PLATFORM_NAME", name);
    return name.empty() ? realPlatformName() : name;
}

std::wstring realPlatformName() { return L"Linux"; }

} // namespace Quorvel::Platform
