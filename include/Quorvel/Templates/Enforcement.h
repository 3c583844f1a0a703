#pragma once

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Platform/Text.h>

#include <string>

namespace Quorvel::Templates {

/// Ends a failed check: it throws E with the text of the condition, ": " and the message.
template <typename E>
[[noreturn]] void enforcementFailed(char const* expression, char const* message, char const* file, int line)
{
    throw E((std::string(expression) + ": " + message).c_str(), file, line);
}

template <typename E>
[[noreturn]] void enforcementFailed(char const* expression, wchar_t const* message, char const* file, int line)
{
    throw E((Platform::stringToWstring(expression) + L": " + message).c_str(), file, line);
}

template <typename E>
[[noreturn]] void enforcementFailed(char const* expression, std::wstring const& message, char const* file, int line)
{
    enforcementFailed<E>(expression, message.c_str(), file, line);
}

} // namespace Quorvel::Templates

/// QUORVEL_ENFORCE checks `condition`, and when it is false throws the exception class with `expression` (a literal
/// that hosts may have come to know, so it does not follow the code) and `message`, which is evaluated only then.
#define QUORVEL_ENFORCE(Exception, condition, expression, message)                                                     \
    do {                                                                                                               \
        if (!(condition)) [[unlikely]]                                                                                 \
            ::Quorvel::Templates::enforcementFailed<::Quorvel::Exceptions::Exception>(                                 \
                expression, message, __FILE__, __LINE__);                                                              \
    } while (false)

/// QUORVEL_THROW throws the exception class with the message alone.
#define QUORVEL_THROW(Exception, message) throw ::Quorvel::Exceptions::Exception(message, __FILE__, __LINE__)
