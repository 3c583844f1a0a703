#pragma once

namespace Quorvel::XMLUtils {

/// Throws ParseError in place of the exception in flight, or BadAlloc when memory has run out. An exception of the
/// library stays as it is.
[[noreturn]] void throwTranslated();

/// Runs the action, and lets throwTranslated replace what it throws, so that hosts need to know neither Xerces nor the
/// XPath.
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
