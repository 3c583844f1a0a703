/*
 * Copies plain value structures into the properties of metadata descriptors for pictures, CDCI
 * pictures and sound. The describe overloads are independent of each other and are chosen by the
 * types of both arguments. Nearly every field goes through setProperty with the matching accessor
 * of the descriptor. The frame layout and the video line map are handled by hand, because one
 * needs a conversion and the other is a list inside the descriptor.
 */
#include <Quorvel/GenericContainer/DescriptorValues.h>

#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/GenericSoundEssenceDescriptor.h>

namespace Quorvel::GenericContainer {

namespace {

using Picture = Metadata::Structural::GenericPictureEssenceDescriptor;
using CDCI = Metadata::Structural::CDCIEssenceDescriptor;
using Sound = Metadata::Structural::GenericSoundEssenceDescriptor;

void replaceVideoLineMap(Picture& descriptor, std::array<std::int32_t, 2> const& lines)
{
    while (descriptor.videoLineMapCount() > 0)
        descriptor.removeVideoLineMap(0);
    for (std::int32_t const line : lines)
        descriptor.addVideoLineMap(descriptor.videoLineMapCount(), Types::Int32(line));
}

} // namespace

void describe(Picture& descriptor, PictureValues const& values)
{
    setProperty(descriptor, &Picture::pictureEssenceCoding, values.pictureEssenceCoding);
    setProperty(descriptor, &Picture::signalStandard, values.signalStandard);
    // The cast to the stored integer type needs the value itself, so the optional has to be tested
    // before it is dereferenced. Without a value the descriptor keeps the layout that it has.
    if (values.frameLayout)
        setProperty(descriptor, &Picture::frameLayout, static_cast<std::uint8_t>(*values.frameLayout));
    setProperty(descriptor, &Picture::fieldDominance, values.fieldDominance);

    setProperty(descriptor, &Picture::storedWidth, values.storedWidth);
    setProperty(descriptor, &Picture::storedHeight, values.storedHeight);
    setProperty(descriptor, &Picture::storedF2Offset, values.storedF2Offset);
    setProperty(descriptor, &Picture::sampledWidth, values.sampledWidth);
    setProperty(descriptor, &Picture::sampledHeight, values.sampledHeight);
    setProperty(descriptor, &Picture::sampledXOffset, values.sampledXOffset);
    setProperty(descriptor, &Picture::sampledYOffset, values.sampledYOffset);
    setProperty(descriptor, &Picture::displayWidth, values.displayWidth);
    setProperty(descriptor, &Picture::displayHeight, values.displayHeight);
    setProperty(descriptor, &Picture::displayXOffset, values.displayXOffset);
    setProperty(descriptor, &Picture::displayYOffset, values.displayYOffset);
    setProperty(descriptor, &Picture::displayF2Offset, values.displayF2Offset);

    // Without a value the lines already in the descriptor stay as they are. With one they are all
    // replaced, never merged.
    if (values.videoLineMap)
        replaceVideoLineMap(descriptor, *values.videoLineMap);
    setProperty(descriptor, &Picture::aspectRatio, values.aspectRatio);
    setProperty(descriptor, &Picture::activeFormatDescriptor, values.activeFormatDescriptor);
    setProperty(descriptor, &Picture::alphaTransparency, values.alphaTransparency);
    setProperty(descriptor, &Picture::imageAlignmentOffset, values.imageAlignmentOffset);
    setProperty(descriptor, &Picture::imageStartOffset, values.imageStartOffset);
    setProperty(descriptor, &Picture::imageEndOffset, values.imageEndOffset);

    setProperty(descriptor, &Picture::captureGamma, values.captureGamma);
    setProperty(descriptor, &Picture::codingEquations, values.codingEquations);
    setProperty(descriptor, &Picture::colorPrimaries, values.colorPrimaries);
}

// Sets only the properties that are named through CDCI and does not call the overload for
// PictureValues. A caller that also has general picture values must pass them in a call of its
// own. Neither call touches what the other has set, so their order does not matter.
void describe(CDCI& descriptor, CDCIValues const& values)
{
    setProperty(descriptor, &CDCI::componentDepth, values.componentDepth);
    setProperty(descriptor, &CDCI::horizontalSubsampling, values.horizontalSubsampling);
    setProperty(descriptor, &CDCI::verticalSubsampling, values.verticalSubsampling);
    setProperty(descriptor, &CDCI::colorSiting, values.colorSiting);
    setProperty(descriptor, &CDCI::reversedByteOrder, values.reversedByteOrder);
    setProperty(descriptor, &CDCI::paddingBits, values.paddingBits);
    setProperty(descriptor, &CDCI::alphaSampleDepth, values.alphaSampleDepth);
    setProperty(descriptor, &CDCI::blackRefLevel, values.blackRefLevel);
    setProperty(descriptor, &CDCI::whiteRefLevel, values.whiteRefLevel);
    setProperty(descriptor, &CDCI::colorRange, values.colorRange);
}

void describe(Sound& descriptor, SoundValues const& values)
{
    setProperty(descriptor, &Sound::audioSamplingRate, values.audioSamplingRate);
    setProperty(descriptor, &Sound::channelCount, values.channelCount);
    setProperty(descriptor, &Sound::quantizationBits, values.quantizationBits);
    // The value is named after the true state, while the property is named after both states.
    setProperty(descriptor, &Sound::lockedUnlocked, values.locked);
    setProperty(descriptor, &Sound::audioRefLevel, values.audioRefLevel);
    setProperty(descriptor, &Sound::electroSpatialFormulation, values.electroSpatialFormulation);
    setProperty(descriptor, &Sound::dialNorm, values.dialNorm);
    setProperty(descriptor, &Sound::soundEssenceCompression, values.soundEssenceCompression);
}

} // namespace Quorvel::GenericContainer
