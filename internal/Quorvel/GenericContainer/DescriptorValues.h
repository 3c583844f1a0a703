/*
 * Carries descriptor properties from codecs to metadata descriptors as groups of optional values,
 * one group each for pictures, CDCI component coding and sound. A codec fills a group and passes
 * it with its descriptor to `describe`, whose overloads pair each group with one descriptor class.
 * The groups hold plain values and keep no link to the descriptor.
 */
#pragma once

#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/GenericPictureEssenceDescriptor.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <array>
#include <cstdint>
#include <optional>

// A codec fills these plain structures from its headers and tables, and `describe` writes the members that are set into
// a descriptor. A member that is not set leaves its property as it is. The members have the names of the properties.

namespace Quorvel::Metadata::Structural {
class CDCIEssenceDescriptor;
class GenericSoundEssenceDescriptor;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::GenericContainer {

// An engaged zero differs from an empty member: a `displayXOffset` of 0 counts as set. Designated
// initializers must follow the order of declaration, so moving a member can break code that uses
// them.
struct PictureValues {
    std::optional<Types::UniversalLabel> pictureEssenceCoding{};
    std::optional<std::uint8_t> signalStandard{};
    std::optional<Metadata::Structural::FrameLayoutModes> frameLayout{};
    std::optional<std::uint8_t> fieldDominance{};

    // Sizes are unsigned but offsets are signed, so a negative offset keeps its sign.
    std::optional<std::uint32_t> storedWidth{};
    std::optional<std::uint32_t> storedHeight{};
    std::optional<std::int32_t> storedF2Offset{};
    std::optional<std::uint32_t> sampledWidth{};
    std::optional<std::uint32_t> sampledHeight{};
    std::optional<std::int32_t> sampledXOffset{};
    std::optional<std::int32_t> sampledYOffset{};
    std::optional<std::uint32_t> displayWidth{};
    std::optional<std::uint32_t> displayHeight{};
    std::optional<std::int32_t> displayXOffset{};
    std::optional<std::int32_t> displayYOffset{};
    std::optional<std::int32_t> displayF2Offset{};

    // Both line numbers are set or left out together, since one optional holds the pair.
    std::optional<std::array<std::int32_t, 2>> videoLineMap{};
    std::optional<Templates::Rational<int>> aspectRatio{};
    std::optional<std::uint8_t> activeFormatDescriptor{};
    std::optional<std::uint8_t> alphaTransparency{};
    std::optional<std::uint32_t> imageAlignmentOffset{};
    std::optional<std::uint32_t> imageStartOffset{};
    std::optional<std::uint32_t> imageEndOffset{};

    /// This is the transfer characteristic.
    std::optional<Types::UniversalLabel> captureGamma{};
    std::optional<Types::UniversalLabel> codingEquations{};
    std::optional<Types::UniversalLabel> colorPrimaries{};
};

struct CDCIValues {
    std::optional<std::uint32_t> componentDepth{};
    // These are the ratios of luma to chroma samples: 4:2:2 has 2 and 1, 4:2:0 has 2 and 2.
    std::optional<std::uint32_t> horizontalSubsampling{};
    std::optional<std::uint32_t> verticalSubsampling{};
    std::optional<std::uint8_t> colorSiting{};
    // Testing the optional itself tells whether a value is set, so an engaged `false` still tests
    // as true.
    std::optional<bool> reversedByteOrder{};
    std::optional<std::int16_t> paddingBits{};
    std::optional<std::uint32_t> alphaSampleDepth{};
    std::optional<std::uint32_t> blackRefLevel{};
    std::optional<std::uint32_t> whiteRefLevel{};
    std::optional<std::uint32_t> colorRange{};
};

struct SoundValues {
    // The rate is a fraction, so 48 kHz is 48000/1.
    std::optional<Templates::Rational<int>> audioSamplingRate{};
    std::optional<std::uint32_t> channelCount{};
    std::optional<std::uint32_t> quantizationBits{};
    std::optional<bool> locked{};
    std::optional<std::int8_t> audioRefLevel{};
    std::optional<std::uint8_t> electroSpatialFormulation{};
    std::optional<std::int8_t> dialNorm{};
    std::optional<Types::UniversalLabel> soundEssenceCompression{};
};

void describe(Metadata::Structural::GenericPictureEssenceDescriptor& descriptor, PictureValues const& values);
// Takes the CDCI members alone; size, aspect ratio and colour labels need the overload for
// `PictureValues`.
void describe(Metadata::Structural::CDCIEssenceDescriptor& descriptor, CDCIValues const& values);
void describe(Metadata::Structural::GenericSoundEssenceDescriptor& descriptor, SoundValues const& values);

using Metadata::setProperty;

} // namespace Quorvel::GenericContainer
