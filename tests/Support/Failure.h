#pragma once

#include <Quorvel/Exceptions/BaseException.h>

#include <string>

namespace Quorvel::Tests {

/// Error code and message of what the action throws: "39 Not enough data". Empty when it succeeds.
template <typename Action>
std::wstring failureOf(Action&& action)
{
    try {
        action();
    } catch (Exceptions::BaseException const& failure) {
        return std::to_wstring(failure.errorCode()) + L" " + failure.message();
    }
    return L"";
}

} // namespace Quorvel::Tests
