#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace Quorvel::Tests {

/// Builds the bytes of a header field by field, the most significant bit first. The last byte is filled with zero bits.
class Bits {
public:
    /// Appends `value` in `count` bits.
    Bits& u(unsigned int count, std::uint64_t value)
    {
        while (count-- > 0)
            flag((value >> count & 1) != 0);
        return *this;
    }
    Bits& flag(bool value)
    {
        if (size_ % 8 == 0)
            bytes_.push_back(0);
        bytes_.back() = static_cast<char>(bytes_.back() | value << (7 - size_++ % 8));
        return *this;
    }
    /// Appends an unsigned Exp-Golomb code.
    Bits& ue(std::uint64_t value)
    {
        unsigned int leadingZeroBits = 0;
        while ((value + 1) >> (leadingZeroBits + 1) != 0)
            ++leadingZeroBits;
        return u(leadingZeroBits, 0).u(leadingZeroBits + 1, value + 1);
    }
    /// Appends a signed Exp-Golomb code.
    Bits& se(std::int64_t value) { return ue(static_cast<std::uint64_t>(value > 0 ? 2 * value - 1 : -2 * value)); }
    /// Appends zero bits up to the next byte boundary.
    Bits& align() { return u((8 - size_ % 8) % 8, 0); }
    Bits& append(std::string_view bytes)
    {
        for (char const byte : bytes)
            u(8, static_cast<std::uint8_t>(byte));
        return *this;
    }

    std::string const& bytes() const { return bytes_; }
    std::span<std::uint8_t const> span() const
    {
        return {reinterpret_cast<std::uint8_t const*>(bytes_.data()), bytes_.size()};
    }

private:
    std::string bytes_;
    std::uint64_t size_ = 0; // in bits
};

} // namespace Quorvel::Tests
