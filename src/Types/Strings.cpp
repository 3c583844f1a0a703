/*
 * Converts text to and from the byte forms of the string types and checks their lengths. Wide
 * strings hold big-endian UTF-16 bytes and decode them to wchar_t when value() is first asked for.
 * The check functions run inside constructor arguments, so a bad length throws before the base
 * class takes the data.
 */
#include <Quorvel/Types/Strings.h>

#include <Quorvel/ByteCoders/Surrogates.h>
#include <Quorvel/ByteCoders/TextCoder.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>
#include <cwchar>

namespace Quorvel::Types {

namespace {

// A character takes at most four bytes in UTF-8, so 16383 characters cannot exceed a 16-bit byte
// length.
constexpr std::size_t MAX_UTF8_STRING_LENGTH = 0xFFFF / 4;

KLV::Value& checkEven(KLV::Value& value)
{
    QUORVEL_ENFORCE(InvalidLength, value.remaining() % 2 == 0, "source.remaining () % sizeof (Platform::UInt16) == 0",
        "UTF-16 data must have a even number of bytes.");
    return value;
}

KLV::Value& checkShort(KLV::Value& value)
{
    // Called for its exception alone: more than 65535 remaining bytes throw InvalidLength.
    Templates::safeCast<std::uint16_t, Exceptions::InvalidLength>(value.remaining());
    return value;
}

wchar_t const* checkShort(wchar_t const* text)
{
    QUORVEL_ENFORCE(InvalidLength, std::wcslen(text) <= MAX_UTF8_STRING_LENGTH,
        "stringLen * sizeof (Platform::WChar) <= std::numeric_limits <Platform::UInt16>::max ()",
        "The text is too long for a UTF8String.");
    return text;
}

} // namespace

Detail::NarrowString::NarrowString(KLV::Value& value)
{
    Templates::safeCast<std::uint32_t, Exceptions::InvalidLength>(value.remaining());
    auto const bytes = KLV::readRest(value);
    bytes_.assign(bytes.begin(), bytes.end());
}

Detail::WideString::WideString(wchar_t const* text)
{
    std::wstring_view const characters(text);
    // Characters that need a surrogate pair take two units, so they are counted once more for the
    // buffer size.
    auto const pairs = std::count_if(characters.begin(), characters.end(), ByteCoders::needsSurrogates);
    // The extra unit leaves room for a terminating zero. Two characters, one of them a pair, need
    // 2 * (2 + 1 + 1) = 8 bytes.
    bytes_.resize(2 * (characters.size() + pairs + 1));
    ByteCoders::forEachUnit(characters, [out = bytes_.data()](char16_t unit) mutable {
        ByteCoders::storeBigEndian<std::uint16_t>(unit, out);
        out += 2;
    });
}

wchar_t const* Detail::WideString::value() const
{
    // The decoded text is kept in text_, and the returned pointer refers to it, so it must not
    // outlive this object.
    if (text_.empty()) {
        text_.resize((bytes_.size() + 1) / 2);
        ByteCoders::decodeBigEndian(bytes_.data(), bytes_.size(), text_.data());
        // A lone last byte is taken as the high half of a unit whose low half is 0: 0x41 becomes
        // 0x4100.
        if (bytes_.size() % 2 != 0)
            text_.back() = bytes_.back() << 8;
    }
    return text_.c_str();
}

// Counts characters up to the first zero unit, with a surrogate pair as one. It works on the raw
// bytes and so does not need the decoded text.
std::uint64_t Detail::WideString::stringLength() const
{
    bool const littleEndian = bytes_.size() >= 2 && bytes_[0] == 0xFF && bytes_[1] == 0xFE;
    std::size_t const high = littleEndian ? 1 : 0;
    // Bytes past the end read as 0, which ends the loop even when the data has no terminator.
    auto const byte = [this](std::size_t i) { return i < bytes_.size() ? bytes_[i] : 0; };

    std::uint64_t count = 0;
    for (std::size_t i = 0; byte(i) != 0 || byte(i + 1) != 0; i += 2) {
        // The mask matches high bytes 0xD8 to 0xDB, the high surrogates.
        if ((byte(i + high) & 0xFC) == 0xD8)
            i += 2; // its low surrogate
        ++count;
    }
    return count;
}

UTF16String::UTF16String(KLV::Value& value) : Concrete(checkEven(value)) {}

UTF8String::UTF8String(KLV::Value& value) : Concrete(checkShort(value)) {}

UTF8String::UTF8String(wchar_t const* text) : Concrete(checkShort(text)) {}

} // namespace Quorvel::Types
