/*
 * Maps type identifiers to names and byte sizes, and names back to identifiers, through one
 * constant table. The numeric value of an identifier is its table index, so lookup by identifier
 * is direct, while lookup by name is a linear search. An extra last entry, with an empty name and
 * size 0, answers for values beyond the known range.
 */
#include <Quorvel/Types/Identifiers.h>

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <iterator>
#include <string_view>

namespace Quorvel::Types::Identifiers {

namespace {

struct Type {
    wchar_t const* name;
    std::uint32_t size; // 0: variable
};

// Row order must match the numeric values of Identifier, because rows are found by index and a
// found index is cast back.
constexpr Type TYPES[] = {
    {L"Array", 0},
    {L"Batch", 0},
    {L"Boolean", 1},
    {L"DataStream", 0},
    {L"DUMMY_TO_REPLACE_EDIT_RATE", 0},
    {L"Int16", 2},
    {L"Int32", 4},
    {L"Int64", 8},
    {L"Int8", 1},
    {L"ISO7bitCharString", 0},
    {L"Key", 16},
    {L"Length", 8},
    {L"LocalTag", 2},
    {L"Position", 8},
    {L"ProductVersionType", 10},
    {L"Rational", 8},
    {L"TimestampType", 8},
    {L"UInt16", 2},
    {L"UInt32", 4},
    {L"UInt64", 8},
    {L"UInt8", 1},
    {L"UMID32", 32},
    {L"UMID64", 64},
    {L"UL", 16},
    {L"Unknown", 0},
    {L"UTF16", 2},
    {L"UTF16CharString", 0},
    {L"UUID", 16},
    {L"VersionType", 2},
    {L"StrongReference", 16},
    {L"WeakReference", 16},
    {L"DeltaEntryType", 0},
    {L"IndexEntryType", 0},
    {L"Orientation", 1},
    {L"RGBALayout", 16},
    {L"SignalStandard", 1},
    {L"DataValue", 0},
    {L"J2KPictureComponentType", 3},
    {L"J2KCodingStyleDefault", 0},
    {L"J2KQuantizationDefault", 0},
    {L"ISO8CharString", 0},
    {L"AUID", 16},
    {L"UTF8CharString", 0},
    {L"", 0},
};
// Catches a missing or surplus row, but not two swapped ones.
static_assert(std::size(TYPES) == IDENTIFIER_COUNT + 1);

// A value past the range is clamped to the last entry instead of reading beyond the table.
Type const& typeOf(Identifier identifier) { return TYPES[std::min<std::uint32_t>(identifier, IDENTIFIER_COUNT)]; }

} // namespace

constinit std::array<wchar_t const*, IDENTIFIER_COUNT + 1> const identifierName = [] {
    std::array<wchar_t const*, IDENTIFIER_COUNT + 1> names{};
    std::transform(std::begin(TYPES), std::end(TYPES), names.begin(), [](Type const& type) { return type.name; });
    return names;
}();

wchar_t const* identifierToString(Identifier identifier) { return typeOf(identifier).name; }

Identifier stringToIdentifier(wchar_t const* name)
{
    std::wstring_view text(name);
    // The table has no rows for these two names, so they are replaced before the search.
    if (text == L"J2KPictureComponent" || text == L"J2KComponentSizingArray")
        text = j2kPictureComponentTypeXSDLoader2;
    // The last entry is left out of the search, so an empty name gives Unknown and not an index
    // outside the enumeration.
    auto const found =
        std::find_if(std::begin(TYPES), std::end(TYPES) - 1, [text](Type const& type) { return type.name == text; });
    return found == std::end(TYPES) - 1 ? Unknown : static_cast<Identifier>(found - std::begin(TYPES));
}

std::uint32_t typeSize(Identifier identifier)
{
    std::uint32_t const size = typeOf(identifier).size;
    // Out-of-range identifiers throw here too, since the last entry has size 0.
    if (size == 0)
        QUORVEL_THROW(InvalidType, "Type has a variable size.");
    return size;
}

} // namespace Quorvel::Types::Identifiers
