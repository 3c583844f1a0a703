#pragma once

#include <string_view>

namespace Quorvel::ByteCoders {

/// A character that takes two units in UTF-16.
constexpr bool needsSurrogates(wchar_t character) { return character > 0xFFFF && character <= 0x10FFFF; }

/// Calls `put` with each UTF-16 unit of the text.
template <typename Put>
constexpr void forEachUnit(std::wstring_view text, Put put)
{
    for (wchar_t const character : text) {
        if (needsSurrogates(character)) {
            put(static_cast<char16_t>(0xD7C0 + (character >> 10))); // 0xD800 less what 0x10000 adds
            put(static_cast<char16_t>(0xDC00 | (character & 0x3FF)));
        } else {
            put(static_cast<char16_t>(character));
        }
    }
}

/// Takes the first character off a text that is not empty. A surrogate without its other half is a character too. The
/// units may be wide characters, some of which need no surrogates.
template <typename Unit>
constexpr char32_t takeCharacter(std::basic_string_view<Unit>& units)
{
    bool const isPair = units.size() >= 2 && units[0] >> 10 == 0xD800 >> 10 && units[1] >> 10 == 0xDC00 >> 10;
    char32_t const character = isPair ? 0x10000 + ((units[0] & 0x3FF) << 10) + (units[1] & 0x3FF) : units[0];
    units.remove_prefix(isPair ? 2 : 1);
    return character;
}

} // namespace Quorvel::ByteCoders
