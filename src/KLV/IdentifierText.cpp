/*
 * Describes in tables how the identifier kinds are written as text, and converts by them.
 * toString() and fromString() look up the coding and prefix for the requested form with formOf(),
 * then hand over to the matching conversion function, or to refuse() if the kind lacks that form.
 * The dotted form needs no table entry and works for every kind. The tables are constinit, so
 * static objects elsewhere can use them while they are being constructed.
 */
#include <Quorvel/KLV/IdentifierText.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/FixedLengthIdentificationType.h>
#include <Quorvel/Templates/Enforcement.h>

#include <cwchar>

namespace Quorvel::KLV {

namespace {

// Indices of the last byte of each 4-byte word, without the final word, after which no separator
// follows. The list suffices for identifiers of up to 64 bytes.
constexpr std::uint8_t WORDS[] = {3, 7, 11, 15, 19, 23, 27, 31, 35, 39, 43, 47, 51, 55, 59};
constexpr std::uint8_t UUID_GROUPS[] = {3, 5, 7, 9};
// These arcs and the bytes of GROUP_KEY say the same thing and must change together: an OID packs
// its first two arcs into one byte, 40 * 1 + 3 = 0x2B, then 52 is 0x34 and 2 is 0x02.
constexpr std::uint8_t KEY_ARCS[] = {1, 3, 52, 2};
constexpr std::uint8_t GROUP_KEY[] = {0x06, 0x0E, 0x2B, 0x34, 0x02};

// The size must be a multiple of 4 and at least 4: 16 gives 16 / 4 - 1 = 3 positions, namely 3, 7
// and 11.
constexpr std::span<std::uint8_t const> words(std::size_t size) { return std::span(WORDS).first(size / 4 - 1); }

constexpr wchar_t LABEL_URN[] = L"urn:smpte:ul:";
constexpr wchar_t UMID_URN[] = L"urn:smpte:umid:";

constexpr auto PLAIN = IdentifierText::PLAIN;
constexpr auto OBJECT_IDENTIFIER = IdentifierText::OBJECT_IDENTIFIER;
constexpr auto GROUPED = IdentifierText::GROUPED;

IdentifierText::Form formOf(IdentifierText const& text, Types::StringRepresentationEncodingType form)
{
    switch (form) {
    case Types::PLAIN_HEXADECIMAL_REPRESENTATION:
        return text.forms.plain;
    case Types::OID_REPRESENTATION:
        return text.forms.oid;
    case Types::RFC4122_REPRESENTATION:
        return text.forms.rfc4122;
    case Types::PREFERRED_REPRESENTATION:
        return text.forms.preferred;
    case Types::URN_REPRESENTATION:
        return text.forms.urn;
    case Types::SMPTE_URN_REPRESENTATION:
        return text.forms.smpteUrn;
    case Types::SMPTE_URN_BODY_REPRESENTATION:
        return text.forms.smpteUrnBody;
    default:
        return {};
    }
}

// Has to be [[noreturn]], because toString() ends with this call and has no value to return after
// it.
[[noreturn]] void refuse(wchar_t const* what, IdentifierText const& text)
{
    QUORVEL_THROW(InvalidFormat,
        std::wstring(L"Don't know how to ") + what + L" " + text.name + L" in the given string representation format");
}

} // namespace

// All four arcs go with all five fixed bytes, so an OID supplies the remaining 11 bytes. There is
// no entry for the general URN form, only for the SMPTE one.
constinit IdentifierText const KEY_TEXT{
    .name = L"Key",
    .size = 16,
    .forms = {.oid = {OBJECT_IDENTIFIER},
        .preferred = {OBJECT_IDENTIFIER},
        .smpteUrn = {GROUPED, LABEL_URN},
        .smpteUrnBody = {GROUPED}},
    .separatorPositions = words(16),
    .arcs = KEY_ARCS,
    .fixedBytes = GROUP_KEY,
};

constinit IdentifierText const UNIVERSAL_LABEL_TEXT{
    .name = L"UniversalLabel",
    .size = 16,
    .forms = {.oid = {OBJECT_IDENTIFIER},
        .preferred = {OBJECT_IDENTIFIER},
        .urn = {GROUPED, LABEL_URN},
        .smpteUrn = {GROUPED, LABEL_URN},
        .smpteUrnBody = {GROUPED}},
    .separatorPositions = words(16),
    .arcs = std::span(KEY_ARCS).first(3),
    .fixedBytes = std::span(GROUP_KEY).first(4),
};

// The positions give the usual 8-4-4-4-12 grouping, with 36 characters for 16 bytes, behind the
// prefix in the URN form.
constinit IdentifierText const UUID_TEXT{
    .name = L"UUID",
    .size = 16,
    .forms = {.rfc4122 = {GROUPED}, .preferred = {GROUPED}, .urn = {GROUPED, L"urn:uuid:"}},
    .separator = L'-',
    .separatorPositions = UUID_GROUPS,
};

// Grouped like a UUID, but without a URN form, so a request for one is refused.
constinit IdentifierText const AUID_TEXT{
    .name = L"AUID",
    .size = 16,
    .forms = {.rfc4122 = {GROUPED}, .preferred = {GROUPED}},
    .separator = L'-',
    .separatorPositions = UUID_GROUPS,
};

// Two bytes make a text of 6 characters, the start included.
constinit IdentifierText const LOCAL_TAG_TEXT{
    .name = L"LocalTag",
    .size = 2,
    .forms = {.plain = {PLAIN}, .preferred = {PLAIN}},
};

// The preferred form is the plain one here, 66 characters long. In the grouped forms words(32)
// puts 7 separators between 8 words.
constinit IdentifierText const UMID32_TEXT{
    .name = L"UMID32",
    .size = 32,
    .forms = {.plain = {PLAIN}, .preferred = {PLAIN}, .smpteUrn = {GROUPED, UMID_URN}, .smpteUrnBody = {GROUPED}},
    .separatorPositions = words(32),
};

constinit IdentifierText const UMID64_TEXT{
    .name = L"UMID64",
    .size = 64,
    .forms = {.plain = {PLAIN}, .preferred = {PLAIN}, .smpteUrn = {GROUPED, UMID_URN}, .smpteUrnBody = {GROUPED}},
    .separatorPositions = words(64),
};

std::wstring IdentifierText::toString(std::uint8_t const* bytes, Types::StringRepresentationEncodingType form) const
{
    if (form == Types::DOTTED_HEXADECIMAL_REPRESENTATION)
        return toStringDotted(bytes, size);

    auto const [coding, prefix] = formOf(*this, form);
    switch (coding) {
    case PLAIN:
        return toStringHexadecimal(bytes, size);
    case OBJECT_IDENTIFIER:
        return toStringOID(bytes, arcs.data(), static_cast<std::uint16_t>(arcs.size()),
            static_cast<std::uint16_t>(fixedBytes.size()), size);
    // A form listed without a prefix relies on the default in Form being a real string, because it
    // is added here and measured with wcslen() in fromString().
    case GROUPED:
        return prefix + toStringRFC4122(bytes, size, separatorPositions.data(),
                            static_cast<std::uint16_t>(separatorPositions.size()), separator);
    case NONE:
        break;
    }
    refuse(L"represent", *this);
}

void IdentifierText::fromString(
    wchar_t const* text, Types::StringRepresentationEncodingType form, std::uint8_t* bytes) const
{
    if (form == Types::DOTTED_HEXADECIMAL_REPRESENTATION)
        return FixedLengthIdentificationTypeBase::init(text, bytes, size);

    auto const [coding, prefix] = formOf(*this, form);
    switch (coding) {
    case PLAIN:
        return loadFromStringHexadecimal(text, bytes, size);
    case OBJECT_IDENTIFIER:
        return loadFromStringOID(text, bytes, size, arcs.data(), static_cast<std::uint16_t>(arcs.size()),
            fixedBytes.data(), static_cast<std::uint16_t>(fixedBytes.size()));
    case GROUPED:
        // Keeps the pointer below from moving past the end of a text shorter than the prefix. The
        // rest of the length is checked by loadFromStringRFC4122().
        if (std::wcslen(text) < std::wcslen(prefix))
            QUORVEL_THROW(InvalidLength, "Not enough data");
        return loadFromStringRFC4122(text + std::wcslen(prefix), bytes, size, separatorPositions.data(),
            static_cast<std::uint16_t>(separatorPositions.size()));
    case NONE:
        break;
    }
    refuse(L"initialize", *this);
}

} // namespace Quorvel::KLV
