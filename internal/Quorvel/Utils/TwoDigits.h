#pragma once

#include <string>

namespace Quorvel::Utils {

/// Returns the number with a leading zero if it is below 10, as dates and timecodes show their fields.
inline std::wstring twoDigits(long long number) { return (number < 10 ? L"0" : L"") + std::to_wstring(number); }

} // namespace Quorvel::Utils
