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

} // namespace Quorvel::ByteCoders
