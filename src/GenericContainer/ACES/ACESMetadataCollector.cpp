/*
 * Describes ACES pictures for the file metadata. An edit unit goes to processEditUnit, which
 * counts it and, when countUnit asks for it, turns the image attributes into picture values and
 * fills a new RGBA descriptor from them. The helpers in the unnamed namespace keep no state, so
 * what a descriptor says comes from the one image passed in, the edit rate and the container label
 * given at construction. An image whose display window exceeds its stored size is refused with
 * InvalidFormat.
 */
#include <Quorvel/GenericContainer/ACES/ACESMetadataCollector.h>

#include <Quorvel/GenericContainer/ACES/ACESImageInformation.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>

namespace Quorvel::GenericContainer::ACES {

using namespace Metadata::Structural;

namespace {

constexpr KLV::ValueLabel<"0d.04.01.02.02.03.04.01.00"> CODING_WITHOUT_ALPHA;
constexpr KLV::ValueLabel<"0d.04.01.02.02.03.04.02.00"> CODING_WITH_ALPHA;
constexpr KLV::ValueLabel<"0d.04.01.01.01.03.07.00.00"> ACES_PRIMARIES;

constexpr std::uint8_t LEFT_TO_RIGHT_TOP_TO_BOTTOM = 0;

std::wstring displayTooLarge(std::wstring const& dimension, std::uint32_t display, std::uint32_t stored)
{
    return L"Cannot apply the displayWindow result value, as the computed display " + dimension + L" of '" +
           std::to_wstring(display) + L"' is larger than the computed stored " + dimension + L" of '" +
           std::to_wstring(stored) + L"'.";
}

// Takes the sampled size from the stored size, so the two are equal by construction. The presence
// of alpha picks the coding label here and the channel list in pixelLayout, and the two must
// agree.
PictureValues pictureValuesOf(ACESImageInformation const& image)
{
    PictureValues values;
    values.pictureEssenceCoding = image.hasAlpha() ? CODING_WITH_ALPHA() : CODING_WITHOUT_ALPHA();
    values.frameLayout = FrameLayoutModes::FullFrame;
    values.storedWidth = values.sampledWidth = image.parseStoredWidth();
    values.storedHeight = values.sampledHeight = image.parseStoredHeight();
    values.displayWidth = image.parseDisplayWidth();
    values.displayHeight = image.parseDisplayHeight();
    values.displayXOffset = image.parseDisplayXOffset();
    values.displayYOffset = image.parseDisplayYOffset();
    // Equal sizes pass: a display width of 1920 in a stored width of 1920 is accepted, while 2048
    // in 1920 throws. Both values were set just above, so the message can dereference them.
    QUORVEL_ENFORCE(InvalidFormat, values.storedWidth >= values.displayWidth,
        "storedWidth.value () >= displayWidth.value ()",
        displayTooLarge(L"width", *values.displayWidth, *values.storedWidth));
    QUORVEL_ENFORCE(InvalidFormat, values.storedHeight >= values.displayHeight,
        "storedHeight.value () >= displayHeight.value ()",
        displayTooLarge(L"height", *values.displayHeight, *values.storedHeight));
    values.videoLineMap = {0, 0};
    values.aspectRatio = image.parseAspectRatio();
    values.captureGamma = TransferCharacteristicsULs::linear();
    values.colorPrimaries = ACES_PRIMARIES();
    return values;
}

/// OpenEXR stores the channels in the order of their names.
Types::RGBALayout pixelLayout(bool alpha)
{
    using Component = Types::RGBALayout::RGBAComponent;
    constexpr std::uint8_t HALF_FLOAT = 253;

    Types::RGBALayout layout;
    unsigned int index = 0;
    // Alpha comes first because "A" sorts before "B", "G" and "R". With alpha the entries 0 to 3
    // are A, B, G, R; without it blue moves up to entry 0 and red ends at 2.
    if (alpha)
        layout.set(index++, {Component::ALPHA, HALF_FLOAT});
    for (auto const color : {Component::BLUE, Component::GREEN, Component::RED})
        layout.set(index++, {color, HALF_FLOAT});
    return layout;
}

} // namespace

ACESMetadataCollector::ACESMetadataCollector(Setup const& setup, Types::UniversalLabel const& essenceContainer)
    : MetadataBuilder(setup),
      essenceContainer_(essenceContainer)
{
}

void ACESMetadataCollector::processEditUnit(ACESImageInformation const& image, Templates::Rational<int> const& editRate)
{
    // When countUnit returns false, the image is not parsed at all, so its attributes are not
    // checked here either.
    if (!countUnit(DataDefinitionULs::picture(), editRate))
        return;
    // This may throw, so it runs before createDescriptor and a refused image leaves no descriptor
    // that is only partly filled.
    PictureValues const values = pictureValuesOf(image);
    auto& descriptor = createDescriptor<RGBAEssenceDescriptor>(
        StructuralMetadataKeys::rgbaEssenceDescriptor(), essenceContainer_, editRate);
    describe(descriptor, values);
    setProperty(descriptor, &RGBAEssenceDescriptor::pixelLayout, pixelLayout(image.hasAlpha()));
    setProperty(descriptor, &RGBAEssenceDescriptor::scanningDirection, LEFT_TO_RIGHT_TOP_TO_BOTTOM);
}

} // namespace Quorvel::GenericContainer::ACES
