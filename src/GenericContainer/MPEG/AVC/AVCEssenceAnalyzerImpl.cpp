/*
 * Takes access units from the look-ahead and gives them to the framework one at a time, with index
 * values, duration and metadata. Reading the header fills the look-ahead, decoding it checks the
 * waiting units and derives the frame rate, and reading the body takes one unit out. From then on
 * picture_ describes that unit, and the steps that follow rely on it. setEditUnitParams has to run
 * after readBody and before the offsets in index_ are asked for.
 */
#include "AVCEssenceAnalyzerImpl.h"

#include "AVCVideoMetadataCollector.h"
#include "FrameRate.h"
#include "ParameterSetHeader.h"
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/MPEG/Mapping.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

constexpr KLV::ValueLabel<"0a.0d.01.03.01.02.10.00.00"> avcContainer;
// These are values of byte 13 of the label.
constexpr std::uint8_t NAL_UNIT_STREAM = 0x0F;
constexpr std::uint8_t BYTE_STREAM = 0x10;

/// So many bytes at the end of an AVC-Intra frame are searched in spite of throttling.
constexpr int THROTTLING_MARGIN = 0x3000;

} // namespace

AVCEssenceAnalyzer::Impl::Impl(
    EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> const& source, Options const& initial)
    : EssenceAnalyzer_impl(owner, source),
      options(initial),
      bitReader_(source),
      lookAhead_(bitReader_)
{
    useReader(bitReader_);
    wrappingScheme(WrappingSchemes::FRAME);
}

Types::UniversalLabel AVCEssenceAnalyzer::Impl::getUniversalLabel() const
{
    auto const label = withBytes(avcContainer(), LABEL_VERSION_BYTE, {options.essenceContainerVersionNumber});
    switch (options.wrappingKind) {
    case ProgramStream:
        return videoLabel(label, VideoWrappingKind::ProgramStream, options.streamId, wrappingScheme());
    case TransportStream:
        return videoLabel(label, VideoWrappingKind::TransportStream, options.streamId, wrappingScheme());
    case NALUnitStream:
        return streamLabel(label, NAL_UNIT_STREAM, options.streamId, wrappingScheme());
    case ByteStream:
        return streamLabel(label, BYTE_STREAM, options.streamId, wrappingScheme());
    }
    // Only a kind without a case above gets here, and it is labelled as a byte stream with stream
    // identifier 0.
    return streamLabel(label, BYTE_STREAM, 0, wrappingScheme());
}

int AVCEssenceAnalyzer::Impl::boundedEditUnitSize() const
{
    // The size is computed only under the RP 2027 constraints and when the host has set none. It
    // needs the SPS of the unit read last, so before the first readBody this ends in InvalidState.
    if (boundedEditUnitSize_ > 0 || !options.rp2027)
        return hostBoundedSizeOr(0);
    auto const sps = picture_.getActiveSPS();
    QUORVEL_ENFORCE(InvalidState, sps,
        "m_headerPictureDataCache.empty () == false || "
        "m_currentPictureData.firstUnitData.nalUnitSliceHeader.get () != nullptr",
        "Input stream was not loaded.");
    return rp2027FrameSize(avcClass_, *sps) + PARAMETER_SET_HEADER_SIZE;
}

bool AVCEssenceAnalyzer::Impl::synchronize(unsigned long long maxSkip, DataIO::SyncResult& result)
{
    result.foundSync = lookAhead_.synchronize(maxSkip, result.skipped);
    return result.foundSync;
}

std::unique_ptr<DataIO::Slice> AVCEssenceAnalyzer::Impl::readHeader()
{
    lookAhead_.fill(splitOptions());
    return nullptr; // The headers are parsed already, and their bytes come with the body.
}

bool AVCEssenceAnalyzer::Impl::decodeHeader(DataIO::Slice const&)
{
    // If nothing is waiting even after the fill, there is no further unit to decode.
    if (lookAhead_.units().empty())
        return false;
    // A stream without timing information leaves frameRate_ at 0, so its headers are decoded for
    // each unit in spite of processParameterSetsOnce.
    if (frameRate_ == 0 || !options.processParameterSetsOnce)
        decodeSequenceHeader(lookAhead_.units().front().picture);
    if (options.rp2027) {
        // This covers the units that are still waiting, so a unit is checked before it is handed
        // out, and possibly more than once.
        for (AccessUnit const& unit : lookAhead_.units())
            enforceRP2027(unit.picture);
    }
    return true;
}

void AVCEssenceAnalyzer::Impl::readBody(DataIO::Chain& body)
{
    AccessUnit unit = lookAhead_.take(splitOptions());
    // This compares pointers, not contents: the same record means that the sets have not been
    // replaced since the previous unit. It must happen before picture_ is overwritten below. For
    // the first unit picture_ still holds a null pointer, so a unit that has a record keeps its
    // header.
    bool const repeatsParameterSets = unit.picture.parameterSets == picture_.parameterSets;
    if (options.stripMultipleSPSPPSHeaderData && repeatsParameterSets && hasParameterSetHeader(unit.bytes)) {
        DataIO::Chain header;
        // The chopped bytes go to a local chain and are dropped with it.
        unit.bytes.chopBegin(PARAMETER_SET_HEADER_SIZE, header);
    }
    picture_ = std::move(unit.picture);
    // The class depends on the SPS and the unit size, so picture_ must be up to date here. Once
    // determined, the class is kept for the rest of the stream.
    if (options.rp2027 && avcClass_ == RP2027_UNDETERMINED)
        avcClass_ = rp2027Class(*picture_.getActiveSPS(), unit.bytes.size());
    body.push_back(unit.bytes);
}

void AVCEssenceAnalyzer::Impl::setEditUnitParams(signed char& temporalReference, unsigned char& flags)
{
    TemporalOffsetInformation const& display = lookAhead_.displayOfTakenUnit();
    // The delay never shrinks: offsets of 0, 2 and 1 give delays of 0, 2 and 2.
    decodingDelay_ = std::max(decodingDelay_, display.temporalOffset);
    index_ = indexBuilder_.next(picture_, display);
    temporalReference = index_.temporalReference;
    flags = index_.flags;
}

Templates::Rational<int> AVCEssenceAnalyzer::Impl::calculateEditUnitDuration(DataIO::Chain const&)
{
    // At 25 frames per second a frame, a unit with both fields and an unpaired field last 1/25 s
    // each, and a first or second field in its own unit lasts 1/50 s.
    return narrowed<Exceptions::InvalidFormat>(widened(periodOf(editRate_)) / (picture_.isHalfFrame() ? 2 : 1));
}

void AVCEssenceAnalyzer::Impl::updateMetadata(DataIO::Chain const& unit)
{
    if (auto* const metadata = collector<AVCVideoMetadataCollector>()) {
        // The delay and the class are handed over first, so that the collector has them when it
        // receives the headers.
        metadata->setDecodingDelay(static_cast<unsigned char>(decodingDelay_));
        metadata->setRP2027Class(avcClass_);
        metadata->receiveHeaders(picture_, editRate_, unit.size());
    }
}

std::unique_ptr<MetadataBuilder> AVCEssenceAnalyzer::Impl::makeCollector(MetadataBuilder::Setup const& setup)
{
    // These are copies, so options that change later do not reach a collector that exists already.
    AVCVideoMetadataCollector::Options const collectorOptions{
        .containerLabel = getUniversalLabel(),
        .geometry = {options.rp2027, options.forceRP2027SampledHeight},
        .useAVCSubDescriptor = options.useAVCSubDescriptor,
        .applicationSignalledRGBADescriptor = options.applicationSignalledRGBADescriptor,
        .validate = owner().validate(),
    };
    return std::make_unique<AVCVideoMetadataCollector>(setup, collectorOptions);
}

/// Returns the options for the next read. It sets a missing jump size as soon as the AVC-Intra class is known.
SplitOptions AVCEssenceAnalyzer::Impl::splitOptions()
{
    // The class is unknown until the first unit has been read, so the look-ahead is first filled
    // without a computed jump. A size from the host is not replaced. For a frame size of 100000
    // bytes the jump is 100000 - 12288 = 87712.
    if (options.throttling && options.throttlingJumpSize == 0 && options.rp2027 && avcClass_ != RP2027_UNDETERMINED) {
        int const frameSize = rp2027FrameSize(avcClass_, *picture_.getActiveSPS());
        options.throttlingJumpSize = static_cast<unsigned long long>(frameSize - THROTTLING_MARGIN);
    }
    return {options.processParameterSetsOnce, options.checkForParameterSetsPresenceAtIFrames,
        options.throttling ? options.throttlingJumpSize : 0};
}

void AVCEssenceAnalyzer::Impl::decodeSequenceHeader(AVCCodedPictureData const& picture)
{
    if (options.rp2027) {
        for (auto const& [id, sps] : lookAhead_.parameterSets().contextSPSs)
            enforceRP2027(*sps);
        // A later SPS of the same identifier may have replaced the picture's own in the look-ahead.
        enforceRP2027(*picture.getActiveSPS());
    }
    // Under the constraints the rate comes from the SPS alone; otherwise the whole picture record
    // is used.
    frameRate_ = options.rp2027 ? rp2027FrameRate(*picture.getActiveSPS()) : frameRateOf(picture);
    reconcileEditRate(editRate_, frameRate_);
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
