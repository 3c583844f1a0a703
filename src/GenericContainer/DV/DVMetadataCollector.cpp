/*
 * Fills picture and sound descriptors from the DVInfo of an edit unit, and can compare later units
 * with the one that was described. processEditUnit drives this: if countUnit returns true, the
 * unit is described, otherwise it is checked against referenceDVInfo_, provided that one was kept.
 * The reference must be copied after the picture descriptor has been made, because that step fills
 * in the CDCI values which validateInfo reads from it.
 */
#include <Quorvel/GenericContainer/DV/DVMetadataCollector.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/GenericSoundEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>

#include <string>

namespace Quorvel::GenericContainer::DV {

using namespace Metadata::Structural;
using Data = DVInfo::CDCIDescriptorData;

namespace {

// Turns the null label into a null pointer, so that a setter does not get it as a real value. The
// result points to the argument itself, which therefore must not be a temporary that ends before
// the pointer is used.
Types::UniversalLabel const* unlessNull(Types::UniversalLabel const& label)
{
    return label == StructuralMetadataULs::null() ? nullptr : &label;
}

void describePicture(CDCIEssenceDescriptor& descriptor, Data const& data)
{
    descriptor.signalStandard(&data.signalStandard);
    descriptor.frameLayout(&data.frameLayout);
    descriptor.storedWidth(&data.storedWidth);
    descriptor.storedHeight(&data.storedHeight);
    descriptor.storedF2Offset(&data.storedF2Offset);
    descriptor.sampledWidth(&data.sampledWidth);
    descriptor.sampledHeight(&data.sampledHeight);
    descriptor.sampledXOffset(&data.sampledXOffset);
    descriptor.sampledYOffset(&data.sampledYOffset);
    descriptor.displayWidth(&data.displayWidth);
    descriptor.displayHeight(&data.displayHeight);
    descriptor.displayXOffset(&data.displayXOffset);
    descriptor.displayYOffset(&data.displayYOffset);
    descriptor.displayF2Offset(&data.displayF2Offset);
    descriptor.aspectRatio(&data.aspectRatio);
    // The pair becomes two array elements in this order, so a map of (23, 335) gives 23 at index 0
    // and 335 at index 1.
    descriptor.addVideoLineMap(0, Types::Int32(data.videoLineMap.first));
    descriptor.addVideoLineMap(1, Types::Int32(data.videoLineMap.second));
    descriptor.fieldDominance(&data.fieldDominance);
    descriptor.componentDepth(&data.componentDepth);
    descriptor.horizontalSubsampling(&data.horizontalSubsampling);
    descriptor.verticalSubsampling(&data.verticalSubsampling);
    descriptor.colorSiting(&data.colorSiting);
    descriptor.reversedByteOrder(&data.reversedByteOrder);
    descriptor.paddingBits(&data.paddingBits);
    descriptor.blackRefLevel(&data.blackRefLevel);
    descriptor.whiteRefLevel(&data.whiteRefLevel);
    descriptor.colorRange(&data.colorRange);
    // These three labels may be null in the data, unlike the fields above, whose addresses are
    // passed without a check.
    descriptor.colorPrimaries(unlessNull(data.colorPrimaries));
    descriptor.captureGamma(unlessNull(data.captureGamma));
    descriptor.codingEquations(unlessNull(data.codingEquations));
    descriptor.imageAlignmentOffset(&data.imageAlignmentOffset);
    descriptor.imageStartOffset(&data.imageStartOffset);
    descriptor.imageEndOffset(&data.imageEndOffset);
}

} // namespace

// Without validate no reference is stored, and processEditUnit then accepts later units without
// comparing them.
DVMetadataCollector::DVMetadataCollector(Setup const& setup, bool validate)
    : MetadataBuilder(setup),
      validate_(validate)
{
}

void DVMetadataCollector::processEditUnit(DVInfo& info)
{
    if (countUnit(DataDefinitionULs::picture(), info.editRate())) {
        // With sound there are two descriptors for one essence container, so this comes before
        // either of them is created.
        if (info.isAudioValid())
            createMultipleDescriptorAsNeeded(info.essenceContainerUL(), editRate_);
        createPictureDescriptor(info);
        if (info.isAudioValid())
            createSoundTrackAndDescriptor(info);
        // The copy includes the CDCI data that createPictureDescriptor has just filled in. Taken
        // earlier, it would leave validateInfo without values to compare with.
        if (validate_)
            referenceDVInfo_ = info;
    } else if (referenceDVInfo_) {
        validateInfo(info);
    }
}

void DVMetadataCollector::createPictureDescriptor(DVInfo& info)
{
    // Must come first, as getCDCIDescriptor is read below to fill the descriptor.
    info.createCDCIDescriptorData();
    auto& descriptor = createDescriptor<CDCIEssenceDescriptor>(
        StructuralMetadataKeys::cdciEssenceDescriptor(), info.essenceContainerUL(), editRate_);
    setProperty(descriptor, &CDCIEssenceDescriptor::pictureEssenceCoding, info.pictureContainerUL());
    describePicture(descriptor, info.getCDCIDescriptor());
}

/// The sound lies in the same element as the picture, so that both tracks have one track number.
void DVMetadataCollector::createSoundTrackAndDescriptor(DVInfo& info)
{
    // Fills the sound values that are read through getSoundDescriptor below. The caller has
    // checked isAudioValid.
    info.createSoundDescriptorData();
    createEssenceTrack(DataDefinitionULs::audio(), trackNumber());
    auto& descriptor = createDescriptor<GenericSoundEssenceDescriptor>(
        StructuralMetadataKeys::genericSoundEssenceDescriptor(), info.essenceContainerUL(), editRate_);
    DVInfo::SoundDescriptorData const& data = info.getSoundDescriptor();
    // The three numbers come from the DVInfo and must be present, but locked is set to true for
    // any stream.
    describe(descriptor, SoundValues{.audioSamplingRate = data.audioSamplingRate.value(),
                             .channelCount = data.channelCount.value(),
                             .quantizationBits = data.quantizationBits.value(),
                             .locked = true});
}

// Needs referenceDVInfo_ to be set. The unit is not const, because its CDCI data have to be
// created before they can be compared.
void DVMetadataCollector::validateInfo(DVInfo& info) const
{
    info.createCDCIDescriptorData();
    Data const& first = referenceDVInfo_->getCDCIDescriptor();
    Data const& now = info.getCDCIDescriptor();

    // Builds the text of the failed condition from the member's access path, so for storedWidth
    // both sides end in "getCDCIDescriptor ().storedWidth.value ()". The short name is passed
    // separately.
    auto const compare = [&](std::string const& member, char const* name, long long firstValue, long long value) {
        std::string const access = "getCDCIDescriptor ()." + member;
        enforceUnchanged(
            ("info." + access + " == referenceDVInfo_ -> " + access).c_str(), name, firstValue, value, sampleIndex_);
    };
    // Takes a pointer to member, so that one lambda serves fields of different types. The strings
    // are built only after a difference has been found, which spares units that match this work.
    auto const check = [&](char const* name, auto Data::*field) {
        if ((first.*field).value() != (now.*field).value())
            compare(name + std::string(".value ()"), name, (first.*field).value(), (now.*field).value());
    };
    check("frameLayout", &Data::frameLayout);
    check("storedWidth", &Data::storedWidth);
    check("storedHeight", &Data::storedHeight);
    check("displayHeight", &Data::displayHeight);
    check("displayWidth", &Data::displayWidth);
    // The line map is a plain pair without value(), so check cannot take it. Both halves are
    // passed on, even if just one of them differs.
    if (first.videoLineMap != now.videoLineMap) {
        compare("videoLineMap.first", "videoLineMap[0]", first.videoLineMap.first, now.videoLineMap.first);
        compare("videoLineMap.second", "videoLineMap[1]", first.videoLineMap.second, now.videoLineMap.second);
    }
    check("fieldDominance", &Data::fieldDominance);
    check("componentDepth", &Data::componentDepth);
    check("horizontalSubsampling", &Data::horizontalSubsampling);
    check("verticalSubsampling", &Data::verticalSubsampling);
    check("colorSiting", &Data::colorSiting);

    // High-definition pictures at 50 and at 60 Hz have the same descriptor values, but differ in size and duration.
    enforceUnchanged("info.getSequencesPerChannel () == referenceDVInfo_ -> getSequencesPerChannel ()",
        "sequencesPerChannel", referenceDVInfo_->getSequencesPerChannel(), info.getSequencesPerChannel(), sampleIndex_);
}

} // namespace Quorvel::GenericContainer::DV
