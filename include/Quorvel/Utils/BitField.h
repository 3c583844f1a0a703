#pragma once

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Templates/SafeCast.h>

#include <concepts>
#include <cstdint>
#include <limits>

namespace Quorvel::Utils {

/// A reader from which syntax elements load themselves, such as DataIO::BitSliceReader.
template <typename Reader>
concept BitReader = requires(Reader& reader, unsigned int count)
{
    {
        reader.readUnsigned(count)
        } -> std::same_as<std::uint64_t>;
};

/// The value of a syntax element, which is 0 until it is loaded. In expressions the element stands for its value.
template <std::integral T>
class SyntaxElement {
public:
    constexpr T const& data() const noexcept { return value_; }
    constexpr T& data() noexcept { return value_; }
    constexpr operator T() const noexcept { return value_; }

private:
    T value_{};
};

/// An unsigned syntax element of `BITS` bits, the most significant bit first. A bool is true when any bit is set.
template <std::integral T, unsigned int BITS>
class BitField : public SyntaxElement<T> {
    static_assert(std::same_as<T, bool> || BITS <= std::numeric_limits<T>::digits, "The type cannot hold the field.");

public:
    void load(BitReader auto& reader) { load(reader, BITS); }
    /// Loads an element whose width the stream decides. The caller sees to it that `bits` is at most `BITS`.
    void load(BitReader auto& reader, unsigned int bits) { this->data() = static_cast<T>(reader.readUnsigned(bits)); }
};

using Flag = BitField<bool, 1>;

/// Throws the InvalidFormat of an Exp-Golomb code that is too large for its field.
[[noreturn]] void refuseExpGolombCode();

/// An unsigned Exp-Golomb code, ue(v) of H.264. Loading a value that T cannot hold throws InvalidFormat.
template <std::unsigned_integral T>
class ExpGolombBitField : public SyntaxElement<T> {
    static constexpr unsigned int BITS = std::numeric_limits<T>::digits;
    static_assert(BITS <= 32);

public:
    void load(BitReader auto& reader)
    {
        unsigned int leadingZeroBits = 0;
        while (reader.readUnsigned(1) == 0) {
            if (++leadingZeroBits > BITS)
                refuseExpGolombCode();
        }
        std::uint64_t const trailingBits = reader.readUnsigned(leadingZeroBits);
        if (leadingZeroBits == BITS && trailingBits != 0)
            refuseExpGolombCode();
        this->data() = static_cast<T>((std::uint64_t{1} << leadingZeroBits) - 1 + trailingBits);
    }
};

/// A signed Exp-Golomb code, se(v) of H.264. Loading a value that T cannot hold throws InvalidFormat.
template <std::signed_integral T>
class SignedExpGolombBitField : public SyntaxElement<T> {
public:
    void load(BitReader auto& reader)
    {
        codeNum_.load(reader);
        std::int64_t const code = codeNum_;
        this->data() = Templates::safeCast<T, Exceptions::InvalidFormat>(code % 2 == 1 ? (code + 1) / 2 : -(code / 2));
    }

    /// The unsigned code from which the value was mapped.
    std::uint32_t codeNum() const noexcept { return codeNum_; }

private:
    ExpGolombBitField<std::uint32_t> codeNum_;
};

/// Reads an element of `bits` bits that no structure keeps.
template <std::integral T = unsigned int>
T readBits(BitReader auto& reader, unsigned int bits)
{
    return static_cast<T>(reader.readUnsigned(bits));
}

/// Reads a flag that no structure keeps.
bool readFlag(BitReader auto& reader) { return reader.readUnsigned(1) != 0; }

} // namespace Quorvel::Utils
