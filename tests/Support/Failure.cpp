/*
 * Finds the bare class name of an exception from its dynamic type.
 */
#include <Support/Failure.h>

#include <Quorvel/Platform/Text.h>

#include <cstdlib>
#include <cstring>
#include <memory>
#include <typeinfo>

#include <cxxabi.h>

namespace Quorvel::Tests {

std::wstring classOf(Exceptions::BaseException const& failure)
{
    // The demangler allocates the name with malloc, so free must release it.
    std::unique_ptr<char, void (*)(void*)> const name(
        abi::__cxa_demangle(typeid(failure).name(), nullptr, nullptr, nullptr), std::free);
    // Keeps what follows the last colon, so the class must lie in a namespace.
    return Platform::stringToWstring(std::strrchr(name.get(), ':') + 1);
}

} // namespace Quorvel::Tests
