#pragma once

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Types/ByteString.h>

#include <cstring>
#include <string>

namespace Quorvel::Types {

namespace Detail {

/// NarrowString holds 8-bit characters. The text ends at the first zero byte, though the value may go on.
class NarrowString : public SimpleDataType {
public:
    /// Never returns null.
    std::uint8_t const* rawBuffer() const final { return reinterpret_cast<std::uint8_t const*>(bytes_.c_str()); }
    std::uint64_t serializedSize() const final { return bytes_.size(); }

    char const* value() const { return bytes_.c_str(); }
    /// Returns the number of characters of the text.
    std::uint64_t stringLength() const { return std::strlen(value()); }

protected:
    /// Takes all that is left of the value.
    explicit NarrowString(KLV::Value& value);
    NarrowString(char const* text, std::size_t size) : bytes_(text, size) {}

    bool equals(NarrowString const& other) const { return std::strcmp(value(), other.value()) == 0; }
    bool less(NarrowString const& other) const { return std::strcmp(value(), other.value()) < 0; }

private:
    std::string bytes_;
};

/// WideString holds text as big-endian 16-bit units, up to the first that is zero. It decodes them when the text is
/// first asked for, since most values are only read and written again.
class WideString : public ByteString {
public:
    /// Returns one character for each unit, so a character above U+FFFF gives its two surrogates. The text is valid
    /// until the value is assigned.
    wchar_t const* value() const;
    std::uint64_t size() const { return serializedSize(); }
    /// Returns the number of characters of the text: a pair of surrogates counts as one.
    std::uint64_t stringLength() const;

protected:
    /// Takes all that is left of the value.
    explicit WideString(KLV::Value& value) : ByteString(value) {}
    explicit WideString(wchar_t const* text);

private:
    mutable std::wstring text_;
};

} // namespace Detail

/// ISO7String holds ISO 646 text. Made from a text, it ends with a zero byte; read from a file, it has the file's
/// bytes.
class ISO7String final : public Detail::Concrete<ISO7String, Detail::NarrowString> {
public:
    explicit ISO7String(KLV::Value& value) : Concrete(value) {}
    explicit ISO7String(char const* text) : Concrete(text, std::strlen(text) + 1) {}

    /// Returns the number of bytes without the last one, which is taken to be the zero at the end.
    std::uint64_t size() const { return serializedSize() == 0 ? 0 : serializedSize() - 1; }
};

/// ISO8String holds 8-bit text. Made from a text, it has no zero byte at the end.
class ISO8String final : public Detail::Concrete<ISO8String, Detail::NarrowString> {
public:
    explicit ISO8String(KLV::Value& value) : Concrete(value) {}
    explicit ISO8String(char const* text) : Concrete(text, std::strlen(text)) {}

    std::uint64_t size() const { return serializedSize(); }
};

/// UTF16 is one 16-bit unit. Of a character above U+FFFF it keeps the low 16 bits.
class UTF16 final : public Detail::Concrete<UTF16, Detail::FixedBytes<2>> {
public:
    explicit UTF16(KLV::Value& value) : Concrete(value) {}
    explicit UTF16(wchar_t character)
    {
        ByteCoders::storeBigEndian(static_cast<std::uint16_t>(character), wire_.bytes.data());
    }

    wchar_t value() const { return ByteCoders::loadBigEndian<std::uint16_t>(wire_.bytes.data()); }
};

/// UTF16String holds UTF-16 text. Made from a text, it ends with a zero unit.
class UTF16String final : public Detail::Concrete<UTF16String, Detail::WideString> {
public:
    /// Throws InvalidLength for an odd number of bytes.
    explicit UTF16String(KLV::Value& value);
    explicit UTF16String(wchar_t const* text) : Concrete(text) {}
};

/// UTF8String has 16-bit units in spite of its name, in files too.
class UTF8String final : public Detail::Concrete<UTF8String, Detail::WideString> {
public:
    /// Throws InvalidLength for 64 KiB or more.
    explicit UTF8String(KLV::Value& value);
    /// Throws InvalidLength for more than 16,383 characters.
    explicit UTF8String(wchar_t const* text);
};

} // namespace Quorvel::Types
