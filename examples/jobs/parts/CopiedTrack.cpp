/*
 * Presents stored elements to the writer as an EssenceAnalyzer, without parsing them. The
 * constructor first turns the label and TrackNumber of a clip into those of frames, and the
 * answers about item type and KAG follow from these. nextEditUnit then opens the parts in turn,
 * each when the one before is used up.
 */
#include "CopiedTrack.h"

#include <Quorvel/GenericContainer/RP224UniversalLabels.h>

#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using GenericContainer::EditUnit;
using GenericContainer::RP224UniversalLabels;

namespace {

/// In the labels and the element types of all mappings, a clip has a number that is one higher than that of frames.
void makeFrameWrapped(CopiedEssence& essence)
{
    constexpr std::uint32_t ELEMENT_TYPE = 1 << 8;
    auto wanted = RP224UniversalLabels::essenceContainerInfo(essence.label);
    if (wanted.wrapKind != RP224UniversalLabels::WRAP_CLIP)
        return;
    wanted.wrapKind = RP224UniversalLabels::WRAP_FRAME;
    // The place of the wrapping differs between mappings, so both bytes are tried. A label counts
    // only if the library reads it as the same essence, with nothing but the wrapping changed. The
    // TrackNumber follows: 0x16010201 becomes 0x16010101.
    for (int const wrappingByte : {14, 15}) {
        Types::UniversalLabel label = essence.label;
        --label[wrappingByte];
        if (RP224UniversalLabels::essenceContainerInfo(label) == wanted) {
            essence.label = label;
            essence.trackNumber -= ELEMENT_TYPE;
            return;
        }
    }
    throw std::runtime_error("This kind of essence cannot be wrapped by frames.");
}

} // namespace

CopiedTrack::CopiedTrack(CopiedEssence essence) : essence_(std::move(essence)) { makeFrameWrapped(essence_); }

CopiedTrack::EssenceAnalyzerType CopiedTrack::essenceAnalyzerType()
{
    constexpr int PICTURE = 5, SOUND = 6, COMPOUND = 8;
    // The low four bits are enough to tell the kind: 0x16 gives 6, which is sound.
    int const kind = itemTypeIdentifier() & 0x0F;
    return kind == PICTURE ? Picture : kind == SOUND ? Sound : kind == COMPOUND ? Compound : Data;
}

unsigned int CopiedTrack::requiredKAGSize() const
{
    constexpr unsigned int D10_KAG_SIZE = 512;
    auto const kind = RP224UniversalLabels::essenceContainerInfo(essence_.label).essenceKind;
    return kind == RP224UniversalLabels::ESSENCE_D10 ? D10_KAG_SIZE : 1;
}

bool CopiedTrack::setMetadata(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
    unsigned int trackNumber, unsigned int trackID)
{
    essence_.describe(metadata, *package, essence_.label, trackNumber, trackID);
    return true;
}

bool CopiedTrack::nextEditUnit(EditUnit& unit)
{
    if (done())
        return false;
    if (left_ == 0) {
        elements_ = essence_.parts[next_].open();
        left_ = essence_.parts[next_++].size;
    }
    StoredElement element = elements_();
    // An element without bytes means that the part holds fewer elements than its size promises.
    if (!element.bytes)
        throw std::runtime_error("The essence ends too early.");
    --left_;
    fillerCount_ += element.isFiller;
    unit.data.push_back(std::move(element.bytes));
    unit.index = element.index;
    unit.valid = true;
    unit.skippedByteCount = 0;
    unit.timecode = {};
    // One element lasts one frame, so at 25 this is 1/25 of a second.
    unit.duration = 1 / essence_.rate;
    return true;
}

} // namespace Jobs
