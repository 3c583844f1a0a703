/*
 * Builds the picture descriptor from the first headers of an MPEG stream and completes it when the
 * stream ends. Later headers feed the counters and, with validation, are compared with the values
 * kept from the start. The group structure, the runs of B pictures and the number of sequence
 * headers are known only at the end, so finish replaces the provisional values and settles the
 * coding label. D-10 streams ask for a plain CDCI descriptor, and the MPEG-2 properties are
 * written only if the descriptor that was created has them.
 */
#include "MPEG2VideoMetadataCollector.h"

#include "D10Format.h"
#include "MPEGHeaders.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/D10/Mapping.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/MPEG/ColourLabels.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/MPEG2VideoDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

using namespace Metadata::Structural;

namespace {

constexpr KLV::ValueLabel<"03.04.01.02.02.01.01.11.00"> mpegCompressionUL;

// These are bytes of that label.
constexpr int PROFILE_BYTE = 13;
constexpr int STRUCTURE_BYTE = 14;

// Each row gives the label bytes for one value of profile_and_level_indication.
struct ProfileLabel {
    std::uint8_t profileAndLevel;
    /// The label has this version until the structure of the stream is known.
    std::uint8_t provisionalVersion;
    // The final label has this version. It differs from the provisional one only in the rows 0x48
    // and 0x85, where 1 becomes 3.
    std::uint8_t version;
    std::uint8_t profile;
    /// The labels of long GOPs and of streams without I frames follow this one.
    std::uint8_t iFramesOnly;
};
constexpr ProfileLabel PROFILE_LABELS[] = {
    {0x14, 9, 9, 0x07, 0x02}, // High profile, High level
    {0x16, 9, 9, 0x08, 0x02}, // High profile, High 1440 level
    {0x18, 9, 9, 0x06, 0x02}, // High profile, Main level
    {0x44, 3, 3, 0x03, 0x02}, // Main profile, High level
    {0x46, 8, 8, 0x05, 0x02}, // Main profile, High 1440 level
    {0x48, 1, 3, 0x01, 0x10}, // Main profile, Main level
    {0x82, 3, 3, 0x04, 0x02}, // 4:2:2 profile, High level
    {0x85, 1, 3, 0x02, 0x02}, // 4:2:2 profile, Main level
};
// This and the next constant serve streams whose profile and level are absent or match no row.
constexpr std::uint8_t OTHER_PROFILE_VERSION = 3;
constexpr std::uint8_t OTHER_PROFILE_WITH_B_PICTURES = 3;

// The numbers 0, 1 and 2 go into the descriptor as they are, so the order of the names must stay.
enum CodedContentType : std::uint8_t { UNKNOWN_CONTENT, PROGRESSIVE_CONTENT, INTERLACED_CONTENT };

CodedContentType codedContentType(MPEGHeaders const& headers)
{
    // A stream without this extension, such as MPEG-1, carries no progressive_sequence flag.
    if (!headers.sequenceExtension)
        return UNKNOWN_CONTENT;
    return headers.isProgressiveSequence() ? PROGRESSIVE_CONTENT : INTERLACED_CONTENT;
}

// The D-10 label is complete at once, since bit rate and family decide it. For this the headers
// must hold a D-10 rate, or d10Format throws. The other label is a template whose version, profile
// and structure bytes updatePictureEssenceCodingUL fills in.
Types::UniversalLabel firstCodingLabel(MPEGHeaders const& headers)
{
    if (!headers.d10)
        return mpegCompressionUL();
    return D10::pictureCodingOf(d10Format(headers.bitRate, headers.sixtyHertzFamily).labelByte);
}

// The sampled area is the whole stored one, and of the offsets only displayYOffset can differ from
// zero. The coding label is left for createDescriptors to add.
PictureValues pictureValues(GenericPictureDescriptorParams const& params)
{
    return {
        .signalStandard = params.signalStandard,
        .frameLayout = params.interlaced ? FrameLayoutModes::SeparateFields : FrameLayoutModes::FullFrame,
        .fieldDominance = params.fieldDominance,
        .storedWidth = params.storedWidth,
        .storedHeight = params.storedHeight,
        .storedF2Offset = 0,
        .sampledWidth = params.storedWidth,
        .sampledHeight = params.storedHeight,
        .sampledXOffset = 0,
        .sampledYOffset = 0,
        .displayWidth = params.displayWidth,
        .displayHeight = params.displayHeight,
        .displayXOffset = 0,
        .displayYOffset = params.displayYOffset,
        .displayF2Offset = 0,
        .videoLineMap = params.videoLineMap,
        .aspectRatio = params.aspectRatio,
        .imageAlignmentOffset = 0,
        .imageStartOffset = 0,
        .imageEndOffset = 0,
    };
}

CDCIValues cdciValues(ChromaSampling const& sampling)
{
    // These are the usual 8-bit video levels: black is 16 and white 235, and the colour
    // differences run from 16 to 240, which makes 225 levels.
    return {
        .componentDepth = 8,
        .horizontalSubsampling = sampling.horizontalSubsampling,
        .verticalSubsampling = sampling.verticalSubsampling,
        .colorSiting = sampling.colorSiting,
        .reversedByteOrder = false,
        .paddingBits = 0,
        .blackRefLevel = 16,
        .whiteRefLevel = 235,
        .colorRange = 225,
    };
}

} // namespace

MPEG2VideoMetadataCollector::MPEG2VideoMetadataCollector(
    Setup const& setup, Types::UniversalLabel const& containerLabel, Options options)
    : MetadataBuilder(setup),
      containerLabel_(containerLabel),
      options_(options)
{
}

void MPEG2VideoMetadataCollector::receiveHeaders(MPEGHeaders const& headers)
{
    if (finished_)
        return;
    // Two field pictures make one frame, so the second adds no unit and does not reach the
    // statistics. It is still validated, and a sequence header in front of it still counts.
    bool const beginsFrame = !headers.isSecondField();
    if (countUnit(DataDefinitionULs::picture(), headers.editRate, beginsFrame ? 1 : 0))
        createDescriptors(headers);
    else if (options_.validate)
        validateHeaders(headers);
    // This follows the validation, so a field order that is checked at once is judged by the
    // repeats of earlier pictures and not by this picture's own.
    countRepeatedFields(headers.shownFields());
    if (headers.sequence)
        countSequenceHeader();
    if (beginsFrame)
        statistics_.receive(headers);
}

void MPEG2VideoMetadataCollector::countRepeatedFields(int shownFields)
{
    // Whole repeated frames go to the sample index and odd fields to extraFields_. Three shown
    // fields add one extra field, and six add two frames. A picture with two fields or fewer adds
    // nothing.
    int const repeated = shownFields - FIELDS_PER_FRAME;
    if (repeated > 0) {
        sampleIndex_ += repeated / FIELDS_PER_FRAME;
        extraFields_ += repeated % FIELDS_PER_FRAME;
    }
}

void MPEG2VideoMetadataCollector::countSequenceHeader()
{
    // The counter goes up before the check, so the second sequence header throws, with or without
    // validation. finish derives singleSequence from the same counter.
    ++sequenceCounter_;
    QUORVEL_ENFORCE(InvalidFormat, !options_.forceSingleSequence || sequenceCounter_ <= 1,
        "forceSingleSequence_ == false || sequenceCounter_ <= 1",
        L"Second MPEG-2 SequenceHeader received in frame " + std::to_wstring(sampleIndex_) +
            L" and MPEG2VideoEssenceAnalyzer was set to expect a single one.");
}

long long MPEG2VideoMetadataCollector::currentSampleCount() const
{
    // An odd extra field is rounded up to a frame: 3 extra fields count as 2 frames. In 3:2
    // pulldown, 24 pictures bring 12 extra fields and so count as 30 frames.
    long long const frames = MetadataBuilder::currentSampleCount() + (extraFields_ + 1) / FIELDS_PER_FRAME;
    // A stream that ends with the temporal references 2, 0, 1, 5 lacks the B pictures before its
    // last P picture, so with the check on, one frame is taken off the count.
    return options_.checkLastGopContinuity && statistics_.endsWithGap() ? frames - 1 : frames;
}

// The descriptor

void MPEG2VideoMetadataCollector::createDescriptors(MPEGHeaders const& headers)
{
    // Both results are kept, as validateHeaders compares later headers with them and not with the
    // descriptor, which the host may have changed.
    geometry_ = computeGenericPictureParams(headers);
    sampling_ = computeChromaSampling(headers);
    PictureValues picture = pictureValues(geometry_);
    picture.pictureEssenceCoding = firstCodingLabel(headers);
    if (headers.displayExtension && headers.displayExtension->colourDescription)
        setColourLabels(picture, *headers.displayExtension->colourDescription, options_.validate);

    auto& descriptor = createDescriptor<CDCIEssenceDescriptor>(
        headers.d10 ? StructuralMetadataKeys::cdciEssenceDescriptor() : StructuralMetadataKeys::mpeg2VideoDescriptor(),
        containerLabel_, editRate_);
    describe(descriptor, picture);
    describe(descriptor, cdciValues(sampling_));
    // The pointer is null if the descriptor is of another type, and finish then leaves out the
    // MPEG-2 properties as well.
    descriptor_ = dynamic_cast<MPEG2VideoDescriptor*>(&descriptor);
    if (descriptor_)
        describeMPEG2(headers);
}

void MPEG2VideoMetadataCollector::describeMPEG2(MPEGHeaders const& headers)
{
    using Descriptor = MPEG2VideoDescriptor;
    // The values of constantBFrames, maxGOP and closedGOP hold only until finish replaces them.
    // The others set here are not touched again.
    setProperty(*descriptor_, &Descriptor::constantBFrames, false);
    setProperty(*descriptor_, &Descriptor::codedContentType, codedContentType(headers));
    setProperty(*descriptor_, &Descriptor::maxGOP, std::uint16_t{0});
    // A stream without a GOP header counts as closed, which is also where GOPStatistics starts.
    setProperty(*descriptor_, &Descriptor::closedGOP, !headers.gop || headers.gop->closed_gop);
    // The property has 32 bits, so a rate that does not fit, like one of 0, is not written.
    if (headers.bitRate > 0 && std::in_range<std::uint32_t>(headers.bitRate))
        setProperty(*descriptor_, &Descriptor::bitRate, static_cast<std::uint32_t>(headers.bitRate));
    // Without the extension profileAndLevel_ stays empty, and validateHeaders then skips its
    // comparison.
    if (auto const& extension = headers.sequenceExtension) {
        profileAndLevel_ = extension->profile_and_level_indication;
        setProperty(*descriptor_, &Descriptor::lowDelay, extension->low_delay.data());
        setProperty(*descriptor_, &Descriptor::profileAndLevel, profileAndLevel_);
    }
    // This comes last because it reads the profile and level back from the descriptor.
    updatePictureEssenceCodingUL(false);
}

void MPEG2VideoMetadataCollector::finish()
{
    if (finished_)
        return;
    MetadataBuilder::finish();
    if (!descriptor_)
        return;
    using Descriptor = MPEG2VideoDescriptor;
    setProperty(*descriptor_, &Descriptor::bPictureCount, statistics_.bPictureCount());
    // A stream in which no sequence header was counted is also reported as a single sequence.
    setProperty(*descriptor_, &Descriptor::singleSequence, sequenceCounter_ < 2);
    setProperty(*descriptor_, &Descriptor::constantBFrames, statistics_.constantBFrames());
    setProperty(*descriptor_, &Descriptor::identicalGOP, statistics_.identicalGOP());
    setProperty(*descriptor_, &Descriptor::maxGOP, statistics_.maxGOP());
    setProperty(*descriptor_, &Descriptor::closedGOP, statistics_.closedGOP());
    updatePictureEssenceCodingUL(true);
}

void MPEG2VideoMetadataCollector::updatePictureEssenceCodingUL(bool final)
{
    // The host may have customised the descriptor, so the label starts from what that holds.
    Types::UniversalLabel const* const present = descriptor_->pictureEssenceCoding();
    Types::UInt8 const* const profileAndLevel = descriptor_->profileAndLevel();
    Types::UniversalLabel label = present ? *present : mpegCompressionUL();
    // Version and structure are overwritten even in a label that came from the host. The profile
    // byte keeps its value if no row matches, and so it does when the descriptor has no profile
    // and level.
    label[LABEL_VERSION_BYTE] = OTHER_PROFILE_VERSION;
    label[STRUCTURE_BYTE] = statistics_.bPictureCount() != 0 ? OTHER_PROFILE_WITH_B_PICTURES : 0;
    for (ProfileLabel const& row : PROFILE_LABELS) {
        if (!profileAndLevel || profileAndLevel->value() != row.profileAndLevel)
            continue;
        label[LABEL_VERSION_BYTE] = final ? row.version : row.provisionalVersion;
        label[PROFILE_BYTE] = row.profile;
        if (final)
            label[STRUCTURE_BYTE] =
                static_cast<std::uint8_t>(row.iFramesOnly + static_cast<int>(statistics_.structure()));
    }
    descriptor_->pictureEssenceCoding(&label);
}

// Validation

void MPEG2VideoMetadataCollector::validateHeaders(MPEGHeaders const& headers)
{
    // The B pictures that are shown before an I picture come behind it, and the first of all repeated fields may be
    // theirs. They have all come when the next I or P picture does.
    if (headers.picture->picture_coding_type != Essence::MPEG::B_PICTURE)
        validateFieldOrder();
    if (headers.sequence) {
        auto const now = computeGenericPictureParams(headers);
        validateGeometry(now);
        uncheckedFieldOrder_ = {now.videoLineMap[1], now.fieldDominance.value_or(0), sampleIndex_};
        // With a temporal reference of 0 no B picture is shown before this one, so there is
        // nothing to wait for.
        if (headers.picture->temporal_reference == 0)
            validateFieldOrder();
    }

    ChromaSampling const now = computeChromaSampling(headers);
    enforceUnchanged("parameters.horizontalSubsampling == cdciDescriptor_ -> horizontalSubsampling () -> value ()",
        "HorizontalSubsampling", sampling_.horizontalSubsampling, now.horizontalSubsampling, sampleIndex_);
    enforceUnchanged("parameters.verticalSubsampling == cdciDescriptor_ -> verticalSubsampling () -> value ()",
        "VerticalSubsampling", sampling_.verticalSubsampling, now.verticalSubsampling, sampleIndex_);
    enforceUnchanged("parameters.colorSiting == cdciDescriptor_ -> colorSiting () -> value ()", "ColorSiting",
        sampling_.colorSiting, now.colorSiting, sampleIndex_);

    if (profileAndLevel_ && headers.sequenceExtension)
        enforceUnchanged("profileAndLevel == descriptor_ -> profileAndLevel () -> value ()", "ProfileAndLevel",
            *profileAndLevel_, headers.sequenceExtension->profile_and_level_indication, sampleIndex_);
}

void MPEG2VideoMetadataCollector::validateGeometry(GenericPictureDescriptorParams const& now) const
{
    // The wide integer type lets one loop compare the interlaced flag, the sizes and the line
    // number alike.
    struct Check {
        char const* expression;
        char const* what;
        long long before;
        long long now;
    };
    // The second line and the field dominance are not in this table, because they depend on the
    // first field and are left to validateFieldOrder.
    Check const checks[] = {
        {"parameters.frameLayout == cdciDescriptor_ -> frameLayout () -> value ()", "FrameLayout", geometry_.interlaced,
            now.interlaced},
        {"parameters.storedWidth == cdciDescriptor_ -> storedWidth () -> value ()", "stored width",
            geometry_.storedWidth, now.storedWidth},
        {"parameters.storedHeight == cdciDescriptor_ -> storedHeight () -> value ()", "stored height",
            geometry_.storedHeight, now.storedHeight},
        {"parameters.displayWidth == cdciDescriptor_ -> displayWidth () -> value ()", "display width",
            geometry_.displayWidth, now.displayWidth},
        {"parameters.displayHeight == cdciDescriptor_ -> displayHeight () -> value ()", "display height",
            geometry_.displayHeight, now.displayHeight},
        {"parameters.videoLineMap1 == cdciDescriptor_ -> videoLineMap (0) -> value ()", "VideoLineMap[0]",
            geometry_.videoLineMap[0], now.videoLineMap[0]},
    };
    for (Check const& check : checks)
        enforceUnchanged(check.expression, check.what, check.before, check.now, sampleIndex_);
}

/// Checks what follows from the field with which a picture begins. Once a field has been repeated, as in 3:2 pulldown,
/// that rightly changes.
void MPEG2VideoMetadataCollector::validateFieldOrder()
{
    // Taking the values out first means that they are checked at most once. They are dropped
    // unchecked if a field has been repeated by now.
    auto const now = std::exchange(uncheckedFieldOrder_, std::nullopt);
    if (!now || extraFields_ > 0)
        return;
    // The message names the frame that had the sequence header, as sampleIndex_ may have moved on
    // since.
    enforceUnchanged("parameters.videoLineMap2 == cdciDescriptor_ -> videoLineMap (1) -> value ()", "VideoLineMap[1]",
        geometry_.videoLineMap[1], now->secondLine, now->frame);
    enforceUnchanged("parameters.fieldDominance == cdciDescriptor_ -> fieldDominance () -> value ()", "FieldDominance",
        geometry_.fieldDominance.value_or(0), now->fieldDominance, now->frame);
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
