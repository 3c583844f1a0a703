#pragma once

#include <Quorvel/Types/StringRepresentationEncodingType.h>

#include <cstdint>
#include <span>
#include <string>

namespace Quorvel::KLV {

/// The text forms of one kind of identifier, as data. The dotted form is common to all and stands in no table.
struct IdentifierText {
    enum Coding : std::uint8_t { NONE, PLAIN, OBJECT_IDENTIFIER, GROUPED };
    struct Form {
        Coding coding = NONE;
        wchar_t const* prefix = L""; // not compared when a text is read, only passed over
    };
    /// Each member stands for one Types::StringRepresentationEncodingType. The identifier lacks those that are not set.
    struct Forms {
        Form plain{};
        Form oid{};
        Form rfc4122{};
        Form preferred{};
        Form urn{};
        Form smpteUrn{};
        Form smpteUrnBody{};
    };

    wchar_t const* name;
    std::uint16_t size;
    Forms forms;
    wchar_t separator = L'.';
    std::span<std::uint8_t const> separatorPositions{};
    std::span<std::uint8_t const> arcs{};
    std::span<std::uint8_t const> fixedBytes{}; // what the arcs stand for

    /// Throws InvalidFormat for a form that the identifier does not have.
    std::wstring toString(std::uint8_t const* bytes, Types::StringRepresentationEncodingType form) const;
    void fromString(wchar_t const* text, Types::StringRepresentationEncodingType form, std::uint8_t* bytes) const;
};

extern IdentifierText const KEY_TEXT;
extern IdentifierText const UNIVERSAL_LABEL_TEXT;
extern IdentifierText const UUID_TEXT;
extern IdentifierText const AUID_TEXT;
extern IdentifierText const LOCAL_TAG_TEXT;
extern IdentifierText const UMID32_TEXT;
extern IdentifierText const UMID64_TEXT;

} // namespace Quorvel::KLV
