#pragma once

#include <memory>
#include <string>

namespace Quorvel::Exceptions {

/// BaseException is the root of everything the library throws; catch it by reference. It has no standard base class.
///
/// Making and copying an exception never fails: when there is no memory for its texts, they are empty.
class BaseException {
public:
    BaseException(char const* file, int line) noexcept;
    BaseException(wchar_t const* message, char const* file, int line) noexcept;
    BaseException(std::wstring const& message, char const* file, int line) noexcept;
    BaseException(char const* message, char const* file, int line) noexcept;
    BaseException(BaseException const& other) noexcept;
    BaseException& operator=(BaseException const& other) noexcept;
    virtual ~BaseException();

    virtual wchar_t const* message() const noexcept;
    /// Returns the class, source file, line and message as one text, which is built at the first call and kept from
    /// then on.
    virtual wchar_t const* what() const noexcept;
    /// Returns the number that stands for the class of the exception.
    virtual int errorCode() const noexcept = 0;

    wchar_t const* filename() const noexcept;
    void filename(char const* file) noexcept;
    int lineNumber() const noexcept;
    void lineNumber(int line) noexcept;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

} // namespace Quorvel::Exceptions
