#pragma once

#include <string>

namespace Quorvel::Platform {

/// Returns false, and `value` as it was, when the variable is not set.
bool getenv(wchar_t const* name, std::wstring& value);
/// Returns 0, or -1 when the system refuses. It is not safe while other threads use the environment.
int setenv(wchar_t const* name, wchar_t const* value);

/// Returns the platform that files name as the one they were written on: QUORVEL_PLATFORM_NAME when it is set and not
/// empty, else the real one.
std::wstring platformName();
std::wstring realPlatformName();

} // namespace Quorvel::Platform
