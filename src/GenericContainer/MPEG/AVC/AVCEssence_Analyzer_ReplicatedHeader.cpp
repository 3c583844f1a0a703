/*
 * Gives a frame that lacks parameter sets a copy of the 512-byte header that an earlier frame has
 * brought. An inner analyzer cuts the stream; nextEditUnit then takes the new frame off the end of
 * the unit, and keeps its header, puts the kept one in front or leaves the frame as it is. Frames
 * before the first header pass unchanged, as do later ones with a header of their own.
 */
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssence_Analyzer_ReplicatedHeader.h>

#include "ParameterSetHeader.h"
#include <Quorvel/DataIO/NewSlice.h>

#include <algorithm>
#include <array>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

// This has 6 bytes, as many as a whole delimiter, so it can take a delimiter's place without a
// change of size.
constexpr std::array<std::uint8_t, 6> EMPTY_FILLER = {0x00, 0x00, 0x00, 0x01, 0x0C, 0x80};
/// A delimiter has one more byte, which says what types of slices follow.
constexpr std::array<std::uint8_t, 5> DELIMITER = {0x00, 0x00, 0x00, 0x01, 0x09};

bool beginsWithDelimiterOrFiller(DataIO::Chain const& frame)
{
    if (frame.size() < EMPTY_FILLER.size())
        return false;
    auto const first = frame.makeSlice(0, EMPTY_FILLER.size());
    // Filler is accepted too, so a frame whose delimiter has already made way passes.
    return std::equal(DELIMITER.begin(), DELIMITER.end(), first->data()) ||
           std::equal(EMPTY_FILLER.begin(), EMPTY_FILLER.end(), first->data());
}

} // namespace

AVCEssence_Analyzer_ReplicatedHeader::AVCEssence_Analyzer_ReplicatedHeader(
    Templates::SharedPtr<DataIO::SliceSource> source, unsigned char streamID, bool useAVCSubDescriptor)
    : AVCEssenceAnalyzer(source, streamID, useAVCSubDescriptor),
      inner_(new AVCEssenceAnalyzer(source, streamID, useAVCSubDescriptor))
{
}

bool AVCEssence_Analyzer_ReplicatedHeader::nextEditUnit(EditUnit& unit)
{
    // The unit may already hold data: if it grows from 300 to 1000 bytes, the new frame is the
    // last 700.
    std::uint64_t const earlierBytes = unit.data.size();
    if (!inner_->nextEditUnit(unit))
        return false;
    DataIO::Chain frame;
    unit.data.chopEnd(unit.data.size() - earlierBytes, frame);
    bool const hasHeader = hasSPSHeader(frame);
    if (hasHeader && !header_)
        keepHeader(frame);
    else if (!hasHeader && header_)
        restoreHeader(frame);
    unit.data.push_back(frame);
    return true;
}

bool AVCEssence_Analyzer_ReplicatedHeader::hasSPSHeader(DataIO::Chain const& frame)
{
    return beginsWithDelimiterAndSPS(frame);
}

void AVCEssence_Analyzer_ReplicatedHeader::substituteAUDforFiller(DataIO::Chain& frame)
{
    if (!beginsWithDelimiterOrFiller(frame))
        QUORVEL_THROW(InvalidFormat, "The frame has no access unit delimiter that could make way for the header.");
    DataIO::Chain delimiter;
    frame.chopBegin(EMPTY_FILLER.size(), delimiter);
    frame.push_front(DataIO::newSlice(EMPTY_FILLER));
}

/// Copies the header of the first frame that has one. A second delimiter behind that header becomes filler too.
void AVCEssence_Analyzer_ReplicatedHeader::keepHeader(DataIO::Chain& frame)
{
    if (!hasParameterSetHeader(frame))
        QUORVEL_THROW(InvalidFormat, "The parameter sets of the frame do not fill a header of 512 bytes.");
    DataIO::Chain header;
    frame.chopBegin(PARAMETER_SET_HEADER_SIZE, header);
    substituteAUDforFiller(frame);
    auto const bytes = header.makeSlice(0, header.size());
    header_ = DataIO::newSlice({bytes->data(), bytes->size()});
    frame.push_front(header);
}

void AVCEssence_Analyzer_ReplicatedHeader::restoreHeader(DataIO::Chain& frame) const
{
    // The frame grows by 512 bytes. Its own delimiter has to go, because a delimiter may stand
    // only at the start of an access unit.
    substituteAUDforFiller(frame);
    frame.push_front(std::make_unique<DataIO::Slice>(*header_));
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
