/*
 * Brings the essence descriptors, and the container labels in the Preface, in line with the
 * options and with each other. Everything starts from the MultipleDescriptor of the file package,
 * and the functions share no other state. The container label of the last picture descriptor
 * decides how the whole file is labelled. The other functions write one value into all descriptors
 * of a class, and a file without such descriptors stays as it is.
 */
#include "FixSteps.h"
#include "Lookups.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Metadata/Structural/WAVEAudioEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/Types/Values.h>

namespace Quorvel::MXFIO::AS11 {

using namespace Metadata::Structural;
using Types::UniversalLabel;

namespace {

// These are the essence container labels of SMPTE 386M for 625 lines, and the node above them.
constexpr KLV::ValueLabel<"01.0d.01.03.01.02.01.01.01"> D10_50_MBPS_625_LINES;
constexpr KLV::ValueLabel<"01.0d.01.03.01.02.01.03.01"> D10_40_MBPS_625_LINES;
constexpr KLV::ValueLabel<"01.0d.01.03.01.02.01.05.01"> D10_30_MBPS_625_LINES;
constexpr KLV::ValueLabel<"01.0d.01.03.01.02.01.00.00"> D10_MAPPING;

// The node above the three bit rates counts as D-10 too. Any other label, such as one for another
// line standard, leads updateD10Descriptor to multiple wrapping.
bool isD10(UniversalLabel const& label)
{
    return label == D10_50_MBPS_625_LINES() || label == D10_40_MBPS_625_LINES() || label == D10_30_MBPS_625_LINES() ||
           label == D10_MAPPING();
}

/// Adds a label to the Preface's EssenceContainers. Returns false when it is there already.
bool listEssenceContainer(Preface& preface, UniversalLabel const& label)
{
    // An entry without a value is passed over. The search keeps the list free of duplicates when
    // the fix runs a second time.
    for (unsigned int i = 0; i < preface.essenceContainersCount(); ++i)
        if (preface.essenceContainer(i) && *preface.essenceContainer(i) == label)
            return false;
    preface.appendEssenceContainer(label);
    return true;
}

// The label belongs to a picture descriptor. Only the MultipleDescriptor and the sound descriptors
// are relabelled here, so the reference stays good until the end.
void labelAsD10(Preface& preface, MultipleDescriptor& multiple, UniversalLabel const& label)
{
    multiple.essenceContainer(&label);
    for (FileDescriptor* const sound : descriptorsIn<GenericSoundEssenceDescriptor>(&multiple))
        sound->essenceContainer(&label);

    // Labels from before, such as the one for multiple wrapping, must not stay beside the D-10
    // label, so the list is built anew.
    while (preface.essenceContainersCount() > 0)
        preface.removeEssenceContainer(0);
    // The D-10 label takes the first place. Pictures and sound carry the same label and add
    // nothing more, so with one ANC descriptor the list ends up with two entries.
    listEssenceContainer(preface, label);
    // Readers know ANC and VBI data by their own labels.
    for (FileDescriptor const* const descriptor : descriptorsIn(&multiple))
        if (descriptor->essenceContainer())
            listEssenceContainer(preface, *descriptor->essenceContainer());
}

} // namespace

void updateD10Descriptor(PartitionMetadata& metadata)
{
    MultipleDescriptor* const multiple = multipleDescriptorOf(metadata);
    auto const pictures = descriptorsIn<GenericPictureEssenceDescriptor>(multiple);
    // The MultipleDescriptor may be null up to here. A picture found in it is what allows the code
    // below to dereference it.
    if (pictures.empty())
        return;
    Preface& preface = existingPreface(metadata);
    UniversalLabel const* const label = pictures.back()->essenceContainer();
    if (label && isD10(*label))
        labelAsD10(preface, *multiple, *label);
    else if (listEssenceContainer(preface, Wrappings::multipleWrapping()))
        multiple->essenceContainer(&Wrappings::multipleWrapping());
}

void correctVideoDescriptor(PartitionMetadata& metadata, FixOptions const& options)
{
    // The option is the whole stored byte, not the bare format code: code 8 with the aspect ratio
    // bit set is 68, from which the side-car reads 8 again.
    Types::UInt8 const afd(static_cast<std::uint8_t>(options.afd));
    Types::SignalStandard const standard(static_cast<std::uint8_t>(options.signalStandard));
    for (CDCIEssenceDescriptor* const picture : trackDescriptorsOf<CDCIEssenceDescriptor>(metadata)) {
        picture->activeFormatDescriptor(&afd);
        picture->signalStandard(&standard);
    }
}

void modifySampleRateforAudioDescriptors(PartitionMetadata& metadata)
{
    SourcePackage const* const package = filePackageOf(metadata);
    // The first timeline track of the file package sets the rate. If the package, the track or its
    // rate is missing, the descriptors keep their sample rates.
    auto const tracks = package ? tracksOf<TimelineTrack>(*package) : std::vector<TimelineTrack*>();
    if (tracks.empty() || !tracks.front()->editRate())
        return;
    for (FileDescriptor* const sound : trackDescriptorsOf<WAVEAudioEssenceDescriptor>(metadata))
        sound->sampleRate(tracks.front()->editRate());
}

void eraseAudioRefLevelandAudioNorm(PartitionMetadata& metadata)
{
    // The class is the base of the WAVE descriptor, so this reaches WAVE sound and other sound
    // alike, whereas modifySampleRateforAudioDescriptors changes WAVE sound only.
    for (auto* const sound : trackDescriptorsOf<GenericSoundEssenceDescriptor>(metadata)) {
        sound->audioRefLevel(nullptr);
        sound->dialNorm(nullptr);
    }
}

} // namespace Quorvel::MXFIO::AS11
