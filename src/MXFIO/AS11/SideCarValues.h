#pragma once

#include <Quorvel/Utils/SMPTETimeCode.h>

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Quorvel::KLV {
class Key;
}

namespace Quorvel::Metadata {
class MetadataSet;
class PartitionMetadata;
} // namespace Quorvel::Metadata

namespace Quorvel::Metadata::Structural {
class CDCIEssenceDescriptor;
class MaterialPackage;
} // namespace Quorvel::Metadata::Structural

// These functions read what the side-car says from header metadata, which may be damaged.
namespace Quorvel::MXFIO::AS11 {

/// Returns the text of a property. It is empty when the framework is null, lacks the value, or has one of a type that
/// the side-car does not know.
std::wstring textOf(Metadata::MetadataSet const* framework, KLV::Key const& property);

/// These are the words for the values of an enumeration, from 0 on. A value without a word has null.
using Words = std::span<wchar_t const* const>;

/// Returns the word for a decimal number, or an empty text.
std::wstring wordFor(std::wstring const& number, Words words);

struct D10Format {
    int megabitsPerSecond;
    bool has625Lines;
};

/// Returns nothing for pictures whose PictureEssenceCoding is not one of D-10.
std::optional<D10Format> d10FormatOf(Metadata::Structural::CDCIEssenceDescriptor const& descriptor);

/// Returns the lines and the scanning of the file's pictures, such as "576i".
std::wstring scanningOf(Metadata::PartitionMetadata const& metadata);

struct ProgrammePart {
    Utils::TimeCode startOfMessage;
    std::optional<Utils::TimeCode> duration;
};

/// Returns the parts of all segmentation tracks. Throws InvalidFormat when the position of one is not known, and
/// InvalidValue when there are parts but no start timecode.
std::vector<ProgrammePart> programmePartsOf(Metadata::Structural::MaterialPackage const& package);

} // namespace Quorvel::MXFIO::AS11
