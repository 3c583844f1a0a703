#pragma once

#include <Quorvel/Exceptions/BaseException.h>

#include <string>

namespace Quorvel::Tests {

/// Returns the name of an exception's class without its namespace, such as "NotEnoughData".
std::wstring classOf(Exceptions::BaseException const& failure);

/// Returns the class and message of what the action throws, such as "NotFound: No such track". The text is empty when
/// the action succeeds.
template <typename Action>
std::wstring failureOf(Action&& action)
{
    try {
        action();
    } catch (Exceptions::BaseException const& failure) {
        return classOf(failure) + L": " + failure.message();
    }
    return L"";
}

/// Returns only the class of what the action throws, such as "NotFound".
template <typename Action>
std::wstring exceptionOf(Action&& action)
{
    std::wstring const failure = failureOf(action);
    return failure.substr(0, failure.find(L':'));
}

} // namespace Quorvel::Tests
