/*
 * Implements exceptions that can be built, copied and queried without throwing, even when memory
 * runs out. The details sit behind impl_, and each step that may allocate runs inside attempt; if
 * that fails, impl_ stays null or a field stays empty, and the getters answer with empty text or
 * 0. The full text of what() is put together on first use, and InvalidLength adds a copy of the
 * bytes that were read.
 */
#include <Quorvel/Exceptions/Exceptions.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Platform/Text.h>

#include <cstdlib>
#include <cxxabi.h>
#include <typeinfo>
#include <utility>

namespace Quorvel::Exceptions {

struct BaseException::Impl {
    std::wstring message;
    std::wstring file;
    int line = 0;
    std::wstring what;
};

namespace {

/// Runs what may run out of memory. An exception must not fail while it reports a failure, so it then does without.
template <typename Action>
void attempt(Action action) noexcept
{
    try {
        action();
    } catch (...) {
    }
}

// The demangled name comes from malloc, hence std::free as the deleter. A null result means that
// demangling failed, and the raw type name is used.
std::wstring className(std::type_info const& type)
{
    int status = 0;
    std::unique_ptr<char, void (*)(void*)> const name(
        abi::__cxa_demangle(type.name(), nullptr, nullptr, &status), std::free);
    return Platform::stringToWstring(name ? name.get() : type.name());
}

} // namespace

BaseException::BaseException(char const* file, int line) noexcept : BaseException(L"", file, line) {}

BaseException::BaseException(wchar_t const* message, char const* file, int line) noexcept
{
    attempt([&] { impl_ = std::make_unique<Impl>(Impl{message, Platform::stringToWstring(file), line, {}}); });
}

BaseException::BaseException(std::wstring const& message, char const* file, int line) noexcept
    : BaseException(message.c_str(), file, line)
{
}

// File and line are stored first and the message is converted in a second attempt, so a failed
// conversion loses only the message.
BaseException::BaseException(char const* message, char const* file, int line) noexcept : BaseException(L"", file, line)
{
    attempt([&] {
        if (impl_)
            impl_->message = Platform::stringToWstring(message);
    });
}

BaseException::BaseException(BaseException const& other) noexcept { *this = other; }

BaseException& BaseException::operator=(BaseException const& other) noexcept
{
    // The copy is complete before impl_ is replaced, which keeps self-assignment intact. If
    // copying fails, this object ends up without details instead of keeping its old ones.
    std::unique_ptr<Impl> copy;
    attempt([&] { copy = other.impl_ ? std::make_unique<Impl>(*other.impl_) : nullptr; });
    impl_ = std::move(copy);
    return *this;
}

BaseException::~BaseException() = default;

wchar_t const* BaseException::message() const noexcept { return impl_ ? impl_->message.c_str() : L""; }

wchar_t const* BaseException::what() const noexcept
{
    if (!impl_)
        return L"";
    if (impl_->what.empty()) {
        attempt([&] {
            // typeid needs the finished object to name the derived class, so this cannot be done
            // in the constructor. If it fails, what stays empty and the next call tries again.
            impl_->what = L"Exception '" + className(typeid(*this)) + L"' (" + impl_->file + L":" +
                          std::to_wstring(impl_->line) + L"): " + impl_->message;
        });
    }
    return impl_->what.c_str();
}

wchar_t const* BaseException::filename() const noexcept { return impl_ ? impl_->file.c_str() : L""; }

void BaseException::filename(char const* file) noexcept
{
    attempt([&] {
        if (impl_)
            impl_->file = Platform::stringToWstring(file);
    });
}

int BaseException::lineNumber() const noexcept { return impl_ ? impl_->line : 0; }

void BaseException::lineNumber(int line) noexcept
{
    if (impl_)
        impl_->line = line;
}

// Defines errorCode for each class in the list. InvalidLength defines its own below and must stay
// out of the list, or it would have two definitions.
#define X(Class, Code)                                                                                                 \
    int Class::errorCode() const noexcept { return Code; }
QUORVEL_EXCEPTIONS(X)
#undef X

InvalidLength::InvalidLength(char const* message, char const* file, int line) noexcept
    : BaseException(message, file, line)
{
}

InvalidLength::InvalidLength(wchar_t const* message, char const* file, int line) noexcept
    : BaseException(message, file, line)
{
}

InvalidLength::InvalidLength(std::wstring const& message, char const* file, int line) noexcept
    : BaseException(message, file, line)
{
}

InvalidLength::InvalidLength(
    std::uint8_t const* data, unsigned long long size, char const* message, char const* file, int line) noexcept
    : BaseException(message, file, line)
{
    attempt([&] { data_.assign(data, data + size); });
}

// The vector is copied, if at all, on the caller's side; moving it in cannot throw inside this
// noexcept constructor.
InvalidLength::InvalidLength(std::vector<std::uint8_t> data, char const* message, char const* file, int line) noexcept
    : BaseException(message, file, line),
      data_(std::move(data))
{
}

// A defaulted copy would let a failed allocation escape from noexcept and end the program; here
// the copy merely lacks the data.
InvalidLength::InvalidLength(InvalidLength const& other) noexcept : BaseException(other)
{
    attempt([&] { data_ = other.data_; });
}

InvalidLength::~InvalidLength() = default;

// The pointer belongs to this exception. Null means that no bytes were given or that they could
// not be copied.
std::uint8_t const* InvalidLength::readData() const noexcept { return data_.empty() ? nullptr : data_.data(); }

unsigned long long InvalidLength::readDataLength() const noexcept { return data_.size(); }

int InvalidLength::errorCode() const noexcept { return 39; }

} // namespace Quorvel::Exceptions
