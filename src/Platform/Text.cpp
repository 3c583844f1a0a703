#include <Quorvel/Platform/Text.h>

#include <Quorvel/ByteCoders/Surrogates.h>
#include <Quorvel/Platform/UTF8.h>

#include <cstdint>
#include <cstring>
#include <cwchar>
#include <string_view>

namespace Quorvel::Platform {

namespace {

constexpr char REPLACEMENT[] = "&#x00;"; // stands for what UTF-8 cannot encode

} // namespace

std::size_t encodeUTF8(std::uint32_t character, char* out)
{
    if (character < 0x80) {
        out[0] = static_cast<char>(character);
        return 1;
    }
    if (character > 0x1FFFFF) {
        std::memcpy(out, REPLACEMENT, 6);
        return 6;
    }
    std::size_t const size = character < 0x800 ? 2 : character < 0x10000 ? 3 : 4;
    for (std::size_t i = size - 1; i > 0; --i) {
        out[i] = static_cast<char>(0x80 | (character & 0x3F));
        character >>= 6;
    }
    out[0] = static_cast<char>((0xF00 >> size) | character);
    return size;
}

std::size_t decodeUTF8(char const* text, wchar_t& character)
{
    auto const byte = [text](std::size_t i) { return static_cast<std::uint8_t>(text[i]); };
    if (byte(0) < 0x80) {
        character = byte(0);
        return 1;
    }
    std::size_t const size = byte(0) < 0xC2 ? 0 : byte(0) < 0xE0 ? 2 : byte(0) < 0xF0 ? 3 : byte(0) < 0xF5 ? 4 : 0;
    if (size == 0)
        return 0;
    std::uint32_t value = byte(0) & (0x7F >> size);
    for (std::size_t i = 1; i < size; ++i) {
        if ((byte(i) & 0xC0) != 0x80)
            return 0;
        value = value << 6 | (byte(i) & 0x3F);
    }
    constexpr std::uint32_t SMALLEST[] = {0, 0, 0x80, 0x800, 0x10000};
    if (value < SMALLEST[size] || value > 0x10FFFF || (value >= 0xD800 && value < 0xE000))
        return 0;
    character = static_cast<wchar_t>(value);
    return size;
}

std::wstring stringToWstring(char const* text)
{
    std::wstring result;
    std::size_t left = std::strlen(text);
    result.reserve(left);
    std::mbstate_t state{};
    while (left > 0) {
        wchar_t character = 0;
        std::mbstate_t const before = state;
        std::size_t size = std::mbrtowc(&character, text, left, &state);
        if (size > left) { // refused, or cut off
            state = before;
            size = decodeUTF8(text, character);
        }
        if (size == 0)
            break;
        result += character;
        text += size;
        left -= size;
    }
    return result;
}

std::string wstringToString(wchar_t const* text)
{
    std::string result(wcstou8s(nullptr, text, 0), '\0');
    wcstou8s(result.data(), text, result.size());
    return result;
}

std::size_t wcstou8s(char* destination, wchar_t const* text, std::size_t capacity)
{
    std::size_t written = 0;
    char bytes[LONGEST_UTF8_CODE];
    for (std::wstring_view rest = text; !rest.empty();) {
        std::size_t const size = encodeUTF8(ByteCoders::takeCharacter(rest), bytes);
        if (destination) {
            if (size > capacity - written)
                break;
            std::memcpy(destination + written, bytes, size);
        }
        written += size;
    }
    if (!destination)
        return written;
    destination[written] = '\0';
    return written + 1;
}

} // namespace Quorvel::Platform
