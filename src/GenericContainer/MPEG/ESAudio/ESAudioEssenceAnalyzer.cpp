/*
 * Splits a stream of MPEG audio into frames and reports each accepted header to the metadata
 * collector. Impl supplies the steps for finding, reading and checking a frame to
 * EssenceAnalyzer_impl, and the public class forwards to it. The steps share header_: decodeHeader
 * sets it, synchronize uses it to find further frames that fit, and the frame length, edit unit
 * size and sampling rate are computed from it. Body reading and metadata updates therefore need a
 * header that was accepted before.
 */
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>

#include "AudioHeader.h"
#include "ESAudioMetadataCollector.h"
#include "FrameSearch.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/MPEG/Mapping.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>

#include <optional>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::ESAudio {

using Templates::Rational;

namespace {

constexpr KLV::ValueLabel<"02.0d.01.03.01.02.04.01.01"> MPEG_AUDIO_UNIVERSALLABEL_BUFFER;
// The low byte comes first in the stream: 0xFF, followed by the top three bits of the next byte.
constexpr std::uint32_t SYNC_WORD = 0xE0FF; // These are eleven bits that are set, read as a little-endian number.

/// A transport stream has no label for sound, but its item type is that of a program stream.
constexpr auto TRANSPORT_STREAM = static_cast<ESAudioEssenceAnalyzer::WrappingKind>(9);

} // namespace

class ESAudioEssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    /// The input is a slice source or a reader.
    template <typename Input>
    Impl(EssenceAnalyzer& owner, Input&& input, bool constantFrameSize, std::uint8_t streamId)
        : EssenceAnalyzer_impl(owner, std::forward<Input>(input)),
          finder_(reader(), SYNC_WORD, SYNC_WORD),
          constantFrameSize_(constantFrameSize),
          streamId_(streamId)
    {
        wrappingScheme(WrappingSchemes::FRAME);
    }

    Rational<int> audioSamplingRate() const;

    Types::UniversalLabel getUniversalLabel() const override;
    // Padding makes some frames one slot longer than others, so even a constant bit rate gives no
    // constant size at 44100 Hz and its fractions. Before the first header the answer is false.
    bool isCBE() const override { return constantFrameSize_ && header_ && !needsPadding(&*header_); }
    int boundedEditUnitSize() const override;
    bool requiresPosTable() const override { return framesStraddleEditUnits(editRate_, frameRate_); }
    using EssenceAnalyzer_impl::editRate;
    // A nonzero rate set before the first header is kept, because decodeHeader puts in the frame
    // rate only where the edit rate is 0.
    void editRate(Rational<int> const& rate) override { editRate_ = rate; }

    WrappingKind wrappingKind = WrappingKind::ElementaryStream;

private:
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    std::unique_ptr<DataIO::Slice> readHeader() override { return reader().readAligned(AudioHeader::SIZE); }
    bool decodeHeader(DataIO::Slice const& bytes) override;
    // readHeader has already consumed the first four bytes, so only the rest of the frame is read.
    void readBody(DataIO::Chain& body) override { reader().read(frameLength() - AudioHeader::SIZE, body); }
    // A frame that the end of the stream cuts short is smaller than its header says and is refused
    // here.
    bool validateBody(DataIO::Chain const& frame) override { return frame.size() == frameLength(); }
    Rational<int> calculateEditUnitDuration(DataIO::Chain const&) override { return periodOf(frameRate_); }
    void updateMetadata(DataIO::Chain const&) override;
    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        // The collector stores its own copy of the label, so the wrapping kind and scheme must be
        // set before it is made.
        return std::make_unique<ESAudioMetadataCollector>(setup, getUniversalLabel());
    }

    std::uint64_t distanceToFrame(std::uint64_t limit) const;
    bool endEssence();
    std::uint32_t frameLength() const { return getFrameLength(&*header_, header_->padding_bit); }

    DataIO::SyncWordFinder finder_;
    bool constantFrameSize_;
    std::uint8_t streamId_;
    std::optional<AudioHeader> header_; // This is the latest header that was accepted.
    // This is the sampling rate over the samples per frame, for example 48000/1152 = 125/3 for
    // Layer II of MPEG-1.
    Rational<int> frameRate_;
};

bool ESAudioEssenceAnalyzer::Impl::synchronize(unsigned long long maxSkip, DataIO::SyncResult& result)
{
    // Bytes already in result.skipped count against maxSkip: with a limit of 100 and 40 bytes
    // skipped, 60 remain. The subtraction is unsigned, so the skipped bytes must never exceed the
    // limit.
    while (finder_.find(maxSkip - result.skipped.size(), result)) {
        std::uint64_t const distance = distanceToFrame(maxSkip - result.skipped.size());
        if (distance == 0)
            return true;
        // The syncword was a chance match inside other data. The bytes up to the likely frame join
        // the skipped ones, and the loop then searches and checks again from there.
        reader().read(distance, result.skipped);
    }
    return endEssence();
}

/// Returns the distance from a syncword to the next true frame. Where no bytes may be skipped, that is the syncword's.
std::uint64_t ESAudioEssenceAnalyzer::Impl::distanceToFrame(std::uint64_t limit) const
{
    if (limit == 0)
        return 0;
    // Before any header is accepted a frame of any valid kind will do; afterwards the accepted
    // header guides the search.
    return header_ ? distanceToNextFrame(reader(), limit, *header_) : distanceToFirstFrame(reader(), limit);
}

bool ESAudioEssenceAnalyzer::Impl::decodeHeader(DataIO::Slice const& bytes)
{
    DataIO::MemoryBitReader bits({bytes.data(), bytes.size()});
    AudioHeader header;
    header.load(bits);
    // A change of sampling frequency ends the essence, as the frame rate depends on it. The bit
    // rate may differ from frame to frame.
    if (!validHeader(&header) || (header_ && getSamplingRate(&header) != getSamplingRate(&*header_))) {
        // The header goes back before endEssence runs, so that the reported offset and the search
        // for later frames start at this header and not behind it.
        reader().unget(std::make_unique<DataIO::Slice>(bytes));
        return endEssence();
    }
    header_ = header;
    frameRate_ = {getSamplingRate(&header), getSamplesPerFrame(&header)};
    if (editRate_ == 0)
        editRate_ = frameRate_;
    return true;
}

/// Returns false. With validation it throws InvalidFormat when that would lose frames.
bool ESAudioEssenceAnalyzer::Impl::endEssence()
{
    // The offset is taken first because findLaterFrame moves the reader forward.
    std::uint64_t const offset = reader().absoluteOffset();
    // The search consumes input, so it runs only with validation and after at least one accepted
    // frame. Input without any valid frame just gives false.
    if (validate() && header_ && findLaterFrame(reader(), finder_))
        QUORVEL_THROW(InvalidFormat, L"The MPEG audio stream is damaged or changes its sampling frequency at offset " +
                                         std::to_wstring(offset) + L", and more frames follow.");
    return false;
}

void ESAudioEssenceAnalyzer::Impl::updateMetadata(DataIO::Chain const&)
{
    // There may be no collector, and then the header is simply not reported.
    if (auto* const metadata = collector<ESAudioMetadataCollector>())
        metadata->receiveAudioHeader(&*header_, editRate_, frameRate_);
}

Rational<int> ESAudioEssenceAnalyzer::Impl::audioSamplingRate() const
{
    QUORVEL_ENFORCE(
        InvalidState, header_, "impl_ -> audioSamplingRate_ != 0", "MPEG Essence analyzer not initialized.");
    return getSamplingRate(&*header_);
}

int ESAudioEssenceAnalyzer::Impl::boundedEditUnitSize() const
{
    if (!constantFrameSize_ || !header_)
        return hostBoundedSizeOr(0);
    // This is an upper bound, so it counts padding wherever some frames have it: 418 bytes for
    // Layer III at 128 kbit/s and 44100 Hz, though many frames have 417.
    return hostBoundedSizeOr(
        static_cast<int>(getFrameLength(&*header_, header_->padding_bit || needsPadding(&*header_))));
}

Types::UniversalLabel ESAudioEssenceAnalyzer::Impl::getUniversalLabel() const
{
    // TRANSPORT_STREAM matches none of these cases and ends in the Assertion below, although
    // itemTypeIdentifier accepts it.
    switch (wrappingKind) {
    case WrappingKind::ElementaryStream:
    case WrappingKind::PacketizedElementaryStream:
    case WrappingKind::ProgramStream:
    case WrappingKind::AVCNALUnitStream:
    case WrappingKind::AVCByteStream:
        // The numeric value of the wrapping kind becomes part of the label, so the enumerators
        // can't be renumbered freely.
        return streamLabel(
            MPEG_AUDIO_UNIVERSALLABEL_BUFFER(), static_cast<std::uint8_t>(wrappingKind), streamId_, wrappingScheme());
    }
    QUORVEL_THROW(Assertion, "Unknown wrapping kind for audio");
}

ESAudioEssenceAnalyzer::ESAudioEssenceAnalyzer(
    Templates::SharedPtr<DataIO::SliceSource> source, bool constantFrameSize, std::uint8_t streamId)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), constantFrameSize, streamId)
{
}

ESAudioEssenceAnalyzer::ESAudioEssenceAnalyzer(
    DataIO::SliceReader& reader, bool constantFrameSize, std::uint8_t streamId)
    : AnalyzerFacade(std::in_place_type<Impl>, reader, constantFrameSize, streamId)
{
}

unsigned char ESAudioEssenceAnalyzer::itemTypeIdentifier() const
{
    WrappingKind const kind = impl<Impl>().wrappingKind;
    bool const isMultiplex = kind == WrappingKind::ProgramStream || kind == TRANSPORT_STREAM;
    // Only a clip-wrapped multiplex counts as data; with frame wrapping the same multiplex is
    // still a sound item.
    return isMultiplex && impl().wrappingScheme() == WrappingSchemes::CLIP ? ItemType::GC_DATA : ItemType::GC_SOUND;
}

unsigned char ESAudioEssenceAnalyzer::essenceElementType() const { return elementTypeOf(impl().wrappingScheme()); }

Rational<int> ESAudioEssenceAnalyzer::audioSamplingRate() const { return impl<Impl>().audioSamplingRate(); }

void ESAudioEssenceAnalyzer::groupEditUnits(unsigned int) {}

void ESAudioEssenceAnalyzer::wrappingScheme(std::uint8_t scheme) { impl().wrappingScheme(scheme); }

void ESAudioEssenceAnalyzer::wrappingKind(WrappingKind kind) { impl<Impl>().wrappingKind = kind; }

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
