/*
 * Turns header metadata into the texts, picture format and programme parts that a side-car shows.
 * A property is found in its framework and converted by its type, and wordFor can then turn a
 * number into a word. The scanning comes from the first picture descriptor, while the programme
 * parts come from a walk over the segmentation tracks that adds up durations. Absent properties
 * mostly give an empty result, but a part whose position cannot be worked out throws, as its
 * timecode would be wrong.
 */
#include "SideCarValues.h"

#include "Lookups.h"

#include <Quorvel/GenericContainer/D10/Mapping.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Metadata/Structural/Filler.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Values.h>
#include <Quorvel/Utils/TwoDigits.h>

#include <cwchar>
#include <unordered_set>

namespace Quorvel::MXFIO::AS11 {

using namespace Metadata::Structural;
using Utils::TimeCode;
using Utils::twoDigits;
namespace D10 = GenericContainer::D10;

namespace {

/// The picture coding label selects one of these formats, counted from 1.
constexpr D10Format D10_FORMATS[] = {{50, true}, {50, false}, {40, true}, {40, false}, {30, true}, {30, false}};

// The casts give null for a null pointer, so an absent value falls through to the empty text at
// the end, as does a value of a type that is not tested here.
std::wstring textOf(Types::SimpleDataType const* value)
{
    if (auto const* const text = dynamic_cast<Types::UTF16String const*>(value))
        return text->value();
    if (auto const* const flag = dynamic_cast<Types::Boolean const*>(value))
        return flag->value() ? L"true" : L"false";
    if (auto const* const number = dynamic_cast<Types::UInt8 const*>(value))
        return std::to_wstring(number->value());
    if (auto const* const number = dynamic_cast<Types::UInt16 const*>(value))
        return std::to_wstring(number->value());
    if (auto const* const position = dynamic_cast<Types::Position const*>(value))
        return std::to_wstring(position->value());
    if (auto const* const length = dynamic_cast<Types::Length const*>(value))
        return std::to_wstring(length->value());
    if (auto const* const ratio = dynamic_cast<Types::Rational const*>(value))
        return std::to_wstring(static_cast<unsigned int>(ratio->numerator())) + L':' +
               std::to_wstring(static_cast<unsigned int>(ratio->denominator()));
    // The text holds the date alone, and the time of day is dropped.
    if (auto const* const date = dynamic_cast<Types::Timestamp const*>(value))
        return std::to_wstring(date->year()) + L'-' + twoDigits(date->month()) + L'-' + twoDigits(date->day());
    return {};
}

/// Returns the picture descriptors of the file package, or those of packages that have no other essence.
std::vector<CDCIEssenceDescriptor*> pictureDescriptorsOf(Metadata::PartitionMetadata const& metadata)
{
    auto descriptors = trackDescriptorsOf<CDCIEssenceDescriptor>(metadata);
    if (!descriptors.empty())
        return descriptors;
    // The packages' own descriptors count only when the tracks led to none. Descriptors of other
    // types are passed over.
    for (SourcePackage const* const package : packagesOf<SourcePackage>(metadata))
        if (auto* const descriptor = dynamic_cast<CDCIEssenceDescriptor*>(package->descriptor()))
            descriptors.push_back(descriptor);
    return descriptors;
}

ProgrammePart partAt(TimeCode const& start, EditUnits const& position, DMSegment const& segment)
{
    // The position counts frames from the start of the package. With a start of 10:00:00:00 at 25
    // frames per second, which is frame 900000, a part at position 250 begins at frame 900250, or
    // 10:00:10:00.
    EditUnits const frameCount = sumOf(start.toFrameCounter(), position);
    if (!frameCount)
        QUORVEL_THROW(InvalidFormat, "The position of a programme part is not known, or too large.");
    ProgrammePart part{TimeCode(start.frameRate(), *frameCount, start.dropFrame()), std::nullopt};
    // A part of unknown duration is still listed, just without one. Only the position of a later
    // part on the same track depends on it.
    if (EditUnits const duration = known(segment.duration()))
        part.duration.emplace(start.frameRate(), *duration, false);
    return part;
}

} // namespace

std::wstring textOf(Metadata::MetadataSet const* framework, KLV::Key const& property)
{
    Metadata::Element const* const element =
        framework ? framework->findOrNull(Types::UniversalLabel(property)) : nullptr;
    auto const* const simple = dynamic_cast<Metadata::SimpleElement const*>(element);
    return textOf(simple ? simple->value() : nullptr);
}

std::wstring wordFor(std::wstring const& number, Words words)
{
    // A number too large for the type comes back as its maximum, and "-1" wraps to that too, so
    // both fail the bounds check and give an empty text.
    unsigned long long const index = std::wcstoull(number.c_str(), nullptr, 10);
    return index < words.size() && words[index] ? words[index] : L"";
}

std::optional<D10Format> d10FormatOf(CDCIEssenceDescriptor const& descriptor)
{
    Types::UniversalLabel const* const coding = descriptor.pictureEssenceCoding();
    // The bytes before the format byte must match the D-10 label. Only then does the format byte
    // have a meaning as a number in the table.
    if (!coding || !compareN(*coding, D10::PICTURE_CODING(), D10::PICTURE_CODING_FORMAT_BYTE))
        return std::nullopt;
    std::size_t const format = (*coding)[D10::PICTURE_CODING_FORMAT_BYTE];
    // The byte counts from 1 and the array from 0, so 3 selects the entry {40, true}. Both 0 and 7
    // are out of range and give nothing.
    return format >= 1 && format <= std::size(D10_FORMATS) ? std::optional(D10_FORMATS[format - 1]) : std::nullopt;
}

std::wstring scanningOf(Metadata::PartitionMetadata const& metadata)
{
    auto const descriptors = pictureDescriptorsOf(metadata);
    // Only the first descriptor decides. A file without picture descriptors, or with a first one
    // that is not D-10, gets the default below.
    auto const d10 = descriptors.empty() ? std::nullopt : d10FormatOf(*descriptors.front());
    if (!d10)
        return L"1080i50";
    return d10->has625Lines ? L"576i" : L"486i";
}

std::vector<ProgrammePart> programmePartsOf(MaterialPackage const& package)
{
    TimeCode const start = startTimecode(package);
    std::vector<ProgrammePart> parts;
    std::unordered_set<DMSegment const*> seen; // Otherwise a small damaged file could list millions of parts.
    for (Track const* const track : tracksNamed(package, SEGMENTATION_TRACK)) {
        Sequence const* const sequence = track->sequence();
        // Each track counts from zero again. A filler of 250, a segment of 1500, a filler of 100
        // and a second segment put the two parts at 250 and 1850.
        EditUnits position = 0;
        for (unsigned int i = 0; sequence && i < sequence->structuralComponentsCount(); ++i) {
            StructuralComponent const* const component = sequence->structuralComponent(i);
            auto const* const segment = dynamic_cast<DMSegment const*>(component);
            // Only segments are remembered, across all tracks, so a repeated filler is no error.
            if (segment && !seen.insert(segment).second)
                QUORVEL_THROW(InvalidFormat, "A programme part is listed twice.");
            if (segment)
                parts.push_back(partAt(start, position, *segment));
            // Nothing after a missing component has a known position. That matters only if another
            // segment follows on this track, for which partAt throws.
            if (!component)
                position = std::nullopt;
            else if (segment || dynamic_cast<Filler const*>(component))
                position = sumOf(position, known(component->duration()));
        }
    }
    return parts;
}

} // namespace Quorvel::MXFIO::AS11
