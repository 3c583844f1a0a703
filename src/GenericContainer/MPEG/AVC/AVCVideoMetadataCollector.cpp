/*
 * Turns the headers of successive AVC edit units into descriptor properties. The first unit fixes
 * the sequence and the geometry and decides which kind of descriptor is made; a later unit that
 * loads an SPS is held against them. Each unit enters the statistics before anything is written,
 * because the properties and the coding label are derived from them. At the end the statistics are
 * closed and written one last time, and units that come after that are ignored.
 */
#include "AVCVideoMetadataCollector.h"

#include "PictureCoding.h"
#include "SampleFormat.h"
#include <Quorvel/GenericContainer/SubDescriptors.h>
#include <Quorvel/Metadata/Structural/AVCSubDescriptor.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/MPEG2VideoDescriptor.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

using namespace Metadata::Structural;

namespace {

/// The statistics as they are and as they were last written, if ever.
struct StatisticsChange {
    template <typename Plain>
    bool affects(Plain StatisticalProperties::*member) const
    {
        // While nothing has been written this is true for each member, so the first unit writes
        // them all. The test also guards the access to the empty optional.
        return !written || *written.*member != now.*member;
    }

    template <typename Set, typename Value, typename Plain>
    void write(Set& set, void (Set::*setter)(Value const*), Plain StatisticalProperties::*member) const
    {
        if (affects(member))
            setProperty(set, setter, now.*member);
    }

    // Both members are references, so an object of this type serves for a single call of `update`
    // and must not be kept.
    StatisticalProperties const& now;
    std::optional<StatisticalProperties> const& written;
};

void update(AVCSubDescriptor& set, StatisticsChange const& change)
{
    using Values = StatisticalProperties;
    change.write(set, &AVCSubDescriptor::avcDecodingDelay, &Values::decodingDelay);
    change.write(set, &AVCSubDescriptor::avcCodedContentKind, &Values::codedContentKind);
    change.write(set, &AVCSubDescriptor::avcConstantBPictureFlag, &Values::constantBPictures);
    change.write(set, &AVCSubDescriptor::avcClosedGOPIndicator, &Values::closedGOP);
    change.write(set, &AVCSubDescriptor::avcIdenticalGOPIndicator, &Values::identicalGOP);
    change.write(set, &AVCSubDescriptor::avcMaximumGOPSize, &Values::maximumGOPSize);
    change.write(set, &AVCSubDescriptor::avcMaximumBPictureCount, &Values::maximumBPictureCount);
    change.write(set, &AVCSubDescriptor::avcMaximumBitrate, &Values::maximumBitRate);
    change.write(set, &AVCSubDescriptor::avcAverageBitrate, &Values::averageBitRate);
    change.write(set, &AVCSubDescriptor::avcMaximumRefFrames, &Values::maximumRefFrames);
    change.write(set, &AVCSubDescriptor::avcSequenceParameterSetFlag, &Values::sequenceParameterSetFlag);
    change.write(set, &AVCSubDescriptor::avcPictureParameterSetFlag, &Values::pictureParameterSetFlag);
}

void update(MPEG2VideoDescriptor& set, StatisticsChange const& change)
{
    using Values = StatisticalProperties;
    if (change.affects(&Values::singleSequence)) {
        // The property is either true or absent: null is passed where the stream has more than one
        // sequence, never false.
        Types::Boolean const single(true);
        set.singleSequence(change.now.singleSequence ? &single : nullptr);
    }
    change.write(set, &MPEG2VideoDescriptor::constantBFrames, &Values::constantBPictures);
    change.write(set, &MPEG2VideoDescriptor::closedGOP, &Values::closedGOP);
    change.write(set, &MPEG2VideoDescriptor::identicalGOP, &Values::identicalGOP);
    // The two kinds of set draw on different values: longestGOP here, but maximumGOPSize in the
    // AVC sub-descriptor.
    change.write(set, &MPEG2VideoDescriptor::maxGOP, &Values::longestGOP);
    change.write(set, &MPEG2VideoDescriptor::bPictureCount, &Values::maximumBPictureCount);
    change.write(set, &MPEG2VideoDescriptor::bitRate, &Values::averageBitRate);
}

} // namespace

void AVCVideoMetadataCollector::receiveHeaders(
    AVCCodedPictureData const& picture, Templates::Rational<int> const& editRate, unsigned long long byteCount)
{
    if (finished_)
        return;
    // Since this comes first, the unit count that confirmSequence passes to validateGeometry
    // includes the current unit.
    statistics_.receive(picture, byteCount);
    if (!descriptor_)
        createDescriptors(picture, editRate);
    else if (picture.spsLoadedThisFrame)
        confirmSequence(picture);
    updateStatistics();
    updatePictureCoding();
}

void AVCVideoMetadataCollector::finish()
{
    if (finished_)
        return;
    MetadataBuilder::finish();
    statistics_.finish();
    // A stream without any unit has no descriptor to bring up to date.
    if (descriptor_)
        updateStatistics();
}

void AVCVideoMetadataCollector::createDescriptors(
    AVCCodedPictureData const& picture, Templates::Rational<int> const& editRate)
{
    // All that can refuse the stream comes before the first set is made.
    firstSPS_ = picture.getActiveSPS();
    // The properties of this first SPS stay in force for the whole stream. Later ones are only
    // compared with them, and the colour levels keep using their bit depths.
    sequence_.emplace(*firstSPS_, options_.geometry.rp2027);
    // Without the AVC sub-descriptor even an RGB stream gets the MPEG-2 descriptor.
    bool const rgb = options_.useAVCSubDescriptor && isRGB(*firstSPS_, options_.applicationSignalledRGBADescriptor);
    CDCIValues const cdciFormat = cdciFormatOf(*sequence_);
    geometry_ = geometryOf(picture, *sequence_, options_.geometry);

    countUnit(DataDefinitionULs::picture(), editRate);
    Types::UniversalLabel const& container = options_.containerLabel;
    if (rgb) {
        auto& rgba = createDescriptor<RGBAEssenceDescriptor>(
            StructuralMetadataKeys::rgbaEssenceDescriptor(), container, editRate);
        setProperty(rgba, &RGBAEssenceDescriptor::pixelLayout, pixelLayoutOf(*sequence_));
        descriptor_ = &rgba;
    } else if (options_.useAVCSubDescriptor) {
        auto& cdci = createDescriptor<CDCIEssenceDescriptor>(
            StructuralMetadataKeys::cdciEssenceDescriptor(), container, editRate);
        describe(cdci, cdciFormat);
        descriptor_ = &cdci;
    } else {
        // Setting the second pointer makes updateStatistics write the MPEG-2 properties. What all
        // three kinds of descriptor share goes through descriptor_.
        descriptor_ = mpeg2VideoDescriptor_ = &createDescriptor<MPEG2VideoDescriptor>(
            StructuralMetadataKeys::mpeg2VideoDescriptor(), container, editRate);
        describe(*mpeg2VideoDescriptor_, cdciFormat);
    }
    describe(*descriptor_, geometry_);
    // The result does not matter here, since a new descriptor has to be described in any case.
    colour_.receive(*firstSPS_);
    colour_.describe(*descriptor_, *sequence_);
    if (options_.useAVCSubDescriptor)
        createSubDescriptor();
}

void AVCVideoMetadataCollector::createSubDescriptor()
{
    auto& subDescriptor = appendSubDescriptor<AVCSubDescriptor>(
        partitionMetadata(), *descriptor_, StructuralMetadataKeys::avcSubDescriptor());
    setProperty(subDescriptor, &AVCSubDescriptor::avcProfile, sequence_->profile);
    setProperty(subDescriptor, &AVCSubDescriptor::avcProfileConstraint, sequence_->profileConstraint);
    setProperty(subDescriptor, &AVCSubDescriptor::avcLevel, sequence_->level);
    // The sub-descriptor still lacks its statistics here. With this pointer set, updateStatistics
    // adds them before the same call of receiveHeaders ends.
    avcSubDescriptor_ = &subDescriptor;
}

/// Holds the SPS that a later unit carries against what the descriptor says.
void AVCVideoMetadataCollector::confirmSequence(AVCCodedPictureData const& picture)
{
    auto const sps = picture.getActiveSPS();
    sequence_->confirm(SequenceProperties(*sps, options_.geometry.rp2027));
    // A change of colour does not by itself refuse the stream. The properties are written again,
    // with null for one whose values disagree.
    if (colour_.receive(*sps))
        colour_.describe(*descriptor_, *sequence_);
    if (options_.validate)
        validateGeometry(geometry_, picture, *sequence_, options_.geometry, statistics_.unitCount());
}

void AVCVideoMetadataCollector::updateStatistics()
{
    StatisticalProperties const now = statistics_.properties(editRate_);
    if (avcSubDescriptor_)
        update(*avcSubDescriptor_, {now, writtenStatistics_});
    if (mpeg2VideoDescriptor_)
        update(*mpeg2VideoDescriptor_, {now, writtenStatistics_});
    // This must follow both updates, which compare with the old values through a reference. Set
    // earlier, it would make every property look unchanged.
    writtenStatistics_ = now;
}

void AVCVideoMetadataCollector::updatePictureCoding()
{
    // The class that setRP2027Class has stored counts only if the options ask for RP 2027;
    // otherwise pictureCodingOf gets none.
    auto const avcIntraClass = options_.geometry.rp2027 ? std::optional(avcClass_) : std::nullopt;
    Types::UniversalLabel const label = pictureCodingOf(*firstSPS_, statistics_.intraOnly(), avcIntraClass);
    // An empty writtenCoding_ differs from any label, so the first one is written. Later the label
    // can still change with intraOnly or the class, although the SPS stays the first one.
    if (label != writtenCoding_)
        descriptor_->pictureEssenceCoding(&label);
    writtenCoding_ = label;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
