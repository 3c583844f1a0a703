#pragma once

#include <Quorvel/Exceptions/BaseException.h>

#include <cstdint>
#include <vector>

namespace Quorvel::Exceptions {

/// InvalidLength is thrown when a length is wrong or a value is cut short. It carries the bytes that were read before
/// that was found, so that they need not be lost.
class InvalidLength : public BaseException {
public:
    InvalidLength(char const* message, char const* file, int line) noexcept;
    InvalidLength(wchar_t const* message, char const* file, int line) noexcept;
    InvalidLength(std::wstring const& message, char const* file, int line) noexcept;
    /// Keeps a copy of the bytes.
    InvalidLength(
        std::uint8_t const* data, unsigned long long size, char const* message, char const* file, int line) noexcept;
    /// Takes the bytes over.
    InvalidLength(std::vector<std::uint8_t> data, char const* message, char const* file, int line) noexcept;
    InvalidLength(InvalidLength const& other) noexcept;
    InvalidLength& operator=(InvalidLength const&) = delete;
    ~InvalidLength() override;

    /// Returns null when the exception carries no bytes.
    std::uint8_t const* readData() const noexcept;
    unsigned long long readDataLength() const noexcept;
    int errorCode() const noexcept override;

private:
    std::vector<std::uint8_t> data_;
};

} // namespace Quorvel::Exceptions
