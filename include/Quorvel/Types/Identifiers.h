#pragma once

#include <array>
#include <cstdint>

namespace Quorvel::Types::Identifiers {

/// Identifier lists the kinds of metadata values, as dictionaries name them.
enum Identifier : std::uint32_t {
    Array,
    Batch,
    Boolean,
    DataStream,
    DUMMY_TO_REPLACE_EDIT_RATE,
    Int16,
    Int32,
    Int64,
    Int8,
    ISO7bitCharString,
    Key,
    Length,
    LocalTag,
    Position,
    ProductVersionType,
    Rational,
    TimestampType,
    UInt16,
    UInt32,
    UInt64,
    UInt8,
    UMID32,
    UMID64,
    UL,
    Unknown,
    UTF16,
    UTF16CharString,
    UUID,
    VersionType,
    StrongReference,
    WeakReference,
    DeltaEntryType,
    IndexEntryType,
    Orientation,
    RGBALayout,
    SignalStandard,
    DataValue,
    J2KPictureComponentType,
    J2KCodingStyleDefault,
    J2KQuantizationDefault,
    ISO8CharString,
    AUID,
    UTF8CharString,
};

inline constexpr std::uint32_t IDENTIFIER_COUNT = 43;

/// These are the names in order of value; an empty one ends the table.
extern std::array<wchar_t const*, IDENTIFIER_COUNT + 1> const identifierName;

/// j2kPictureComponentTypeXSDLoader2 is the name that stands for the two others by which schemas call a JPEG 2000
/// picture component.
inline constexpr wchar_t j2kPictureComponentTypeXSDLoader2[] = L"J2KPictureComponentType";

/// Returns the name of a type, empty for a number that names none.
wchar_t const* identifierToString(Identifier identifier);

/// Returns the type of that name, Unknown when there is none.
Identifier stringToIdentifier(wchar_t const* name);

/// Returns the serialised size in bytes. Throws InvalidType when values of the type differ in size.
std::uint32_t typeSize(Identifier identifier);

} // namespace Quorvel::Types::Identifiers
