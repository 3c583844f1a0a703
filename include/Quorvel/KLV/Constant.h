#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstddef>
#include <cstdint>

/// What the tables of keys and labels are made of. Each entry is one line, its text is checked when it is compiled, and
/// the constant itself costs nothing where it is not used:
///
///     inline constexpr KLV::PropertyLabel<"02.01.07.01.01.00.00.00.00"> trackID;
///     Types::UniversalLabel const& label = trackID();
namespace Quorvel::KLV {

/// Bytes holds the bytes that a text such as "02.01.0a" stands for.
template <std::size_t N>
struct Bytes {
    std::uint8_t values[N]{};

    constexpr Bytes() = default;
    consteval Bytes(char const (&text)[3 * N])
    {
        for (std::size_t i = 0; i < N; ++i) {
            if (text[3 * i + 2] != (i + 1 < N ? '.' : '\0'))
                throw "a dot belongs between two bytes";
            values[i] = static_cast<std::uint8_t>(digit(text[3 * i]) << 4 | digit(text[3 * i + 1]));
        }
    }

private:
    static consteval int digit(char character)
    {
        if (character >= '0' && character <= '9')
            return character - '0';
        if (character >= 'a' && character <= 'f')
            return character - 'a' + 10;
        throw "not a lower-case hexadecimal digit";
    }
};
template <std::size_t SIZE>
Bytes(char const (&)[SIZE]) -> Bytes<SIZE / 3>;

template <std::size_t M, std::size_t N>
consteval Bytes<M + N> operator+(Bytes<M> const& start, Bytes<N> const& end)
{
    Bytes<M + N> all;
    for (std::size_t i = 0; i < M + N; ++i)
        all.values[i] = i < M ? start.values[i] : end.values[i - M];
    return all;
}

/// Constant is an entry of a table, its bytes in one part or several. Every call, wherever it stands, gives the same
/// object.
template <typename Identifier, Bytes... PARTS>
class Constant {
    static constexpr Identifier identifier_{(PARTS + ...).values};

public:
    constexpr Identifier const& operator()() const { return identifier_; }
};

/// PropertyLabel is the label that names a property, by its bytes from the version on.
template <Bytes<9> END>
using PropertyLabel = Constant<Types::UniversalLabel, Bytes("06.0e.2b.34.01.01.01"), END>;
/// ValueLabel is a label that is the value of a property, by its bytes from the version on.
template <Bytes<9> END>
using ValueLabel = Constant<Types::UniversalLabel, Bytes("06.0e.2b.34.04.01.01"), END>;
/// SetKey is the key of a set, by its bytes from the coding of the set on.
template <Bytes<11> END>
using SetKey = Constant<Key, Bytes("06.0e.2b.34.02"), END>;

} // namespace Quorvel::KLV
