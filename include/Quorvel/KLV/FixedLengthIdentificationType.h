#pragma once

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Types/StringRepresentationEncodingType.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>

namespace Quorvel::KLV {

/// FixedLengthIdentificationType holds the bytes of an identifier, in the order of the file.
template <std::size_t N>
struct FixedLengthIdentificationType {
    std::array<std::uint8_t, N> bytes{};

    constexpr FixedLengthIdentificationType() = default;
    constexpr explicit FixedLengthIdentificationType(std::uint8_t const* source)
    {
        std::copy_n(source, N, bytes.begin());
    }

    friend constexpr bool operator==(
        FixedLengthIdentificationType const&, FixedLengthIdentificationType const&) = default;
    friend constexpr bool operator<(
        FixedLengthIdentificationType const& left, FixedLengthIdentificationType const& right)
    {
        // Words are compared here, because the calls of memcmp that arrays make would take half the time of looking
        // labels up.
        using Word =
            std::conditional_t<N % 8 == 0, std::uint64_t, std::conditional_t<N % 2 == 0, std::uint16_t, std::uint8_t>>;
        for (std::size_t i = 0; i < N; i += sizeof(Word)) {
            auto const leftWord = ByteCoders::loadBigEndian<Word>(left.bytes.data() + i);
            auto const rightWord = ByteCoders::loadBigEndian<Word>(right.bytes.data() + i);
            if (leftWord != rightWord)
                return leftWord < rightWord;
        }
        return false;
    }
};

inline constexpr wchar_t PLAIN_HEXADECIMAL_REPRESENTATION_INITIAL_STRING[] = L"0x";

// These are the codings that the text forms of all identifiers are made of. Those that read throw InvalidLength for a
// text of the wrong length and InvalidLabel for one with wrong characters.

struct FixedLengthIdentificationTypeBase {
    /// Reads "06.0e.2b": two digits for each byte, and any character between them.
    static void init(wchar_t const* text, std::uint8_t* bytes, std::uint32_t size);
};
std::wstring toStringDotted(std::uint8_t const* bytes, std::uint16_t size);

/// Returns a text such as "060e2b34.0101": two digits for each byte, and the separator after each byte whose index is
/// in `positions`.
std::wstring toStringRFC4122(std::uint8_t const* bytes, std::uint16_t size, std::uint8_t const* positions,
    std::uint16_t positionCount, wchar_t separator);
/// Takes any character that is no digit as the separator.
void loadFromStringRFC4122(wchar_t const* text, std::uint8_t* bytes, std::uint16_t size, std::uint8_t const* positions,
    std::uint16_t positionCount);
/// Moves the index of a separator position on, to -1 after the last.
void updateSeparatorIndex(int& index, std::uint16_t positionCount);

/// Returns a text such as "0x060e2b34".
std::wstring toStringHexadecimal(std::uint8_t const* bytes, std::uint16_t size);
void loadFromStringHexadecimal(wchar_t const* text, std::uint8_t* bytes, std::uint16_t size);

/// Returns the arcs and then the bytes from `first` up to `end`, as decimal numbers; zero bytes at the end are left
/// out.
std::wstring toStringOID(std::uint8_t const* bytes, std::uint8_t const* arcs, std::uint16_t arcCount,
    std::uint16_t first, std::uint16_t end);
/// Checks the arcs, which stand for the fixed bytes at the start, and reads the others; those left out are zero.
void loadFromStringOID(wchar_t const* text, std::uint8_t* bytes, std::uint16_t size, std::uint8_t const* arcs,
    std::uint16_t arcCount, std::uint8_t const* fixedBytes, std::uint16_t fixedByteCount);
/// Takes the first number off the text, and returns true when it was the last.
bool readNextValueInOID(std::wstring& rest, std::uint8_t& value);
constexpr bool isValidOIDElement(int value) { return value < 256; }

} // namespace Quorvel::KLV
