#pragma once

namespace Quorvel::XMLUtils {

/// Throws ParseError in place of the exception in flight, which may be of the library and then stays as it is.
[[noreturn]] void throwTranslated();

/// Runs the action. Whatever Xerces or the XPath throws arrives as ParseError, so that hosts need to know neither.
template <typename Action>
decltype(auto) translateErrors(Action&& action)
{
    try {
        return action();
    } catch (...) {
        throwTranslated();
    }
}

} // namespace Quorvel::XMLUtils
