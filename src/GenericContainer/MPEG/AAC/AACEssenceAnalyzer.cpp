/*
 * Splits an ADTS AAC stream into frames and reports their rate, size and duration to the
 * framework. The decoding of a header has to come before the reading of its body, because header_
 * gives the body length. The first body creates stream_, which then serves as the reference for
 * every later frame. Durations and metadata depend on stream_ too, so they can only be asked for
 * once a body has been read.
 */
#include <Quorvel/GenericContainer/MPEG/AAC/AACEssenceAnalyzer.h>

#include "AACMetadataCollector.h"
#include "AACStream.h"

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/Essence/MPEG/AAC/FrameWalk.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/MPEG/Mapping.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>

#include <optional>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::AAC {

using namespace Essence::MPEG::AAC;
using Templates::Rational;

namespace {

constexpr KLV::ValueLabel<"0d.0d.01.03.01.02.17.ff.00"> ESSENCE_CONTAINER;

constexpr std::uint32_t SYNC_WORD = 0xF0FF; // These are twelve bits that are set, read as a little-endian number.
constexpr std::uint64_t SYNC_WORD_SIZE = 4; // The finder looks at as many bytes.
constexpr int LOW_COMPLEXITY_PROFILE = 1;
constexpr std::size_t MPEG2_FREQUENCY_COUNT = 12; // MPEG-4 has added 7350 Hz.

/// Loads a header, and throws InvalidFormat for one that the analyzer cannot take.
ADTSHeader toHeader(DataIO::Slice const& bytes)
{
    DataIO::MemoryBitReader bits({bytes.data(), bytes.size()});
    ADTSHeader header;
    header.load(bits);
    if (header.profile_ObjectType != LOW_COMPLEXITY_PROFILE)
        QUORVEL_THROW(InvalidFormat, L"Invalid profile_ObjectType: " + std::to_wstring(header.profile_ObjectType));
    // When ID is set, only indexes 0 to 11 pass; index 12, for 7350 Hz, needs ID to be 0. The
    // check also keeps later lookups in the frequency table within its bounds, since neither
    // hertzText nor AACStream tests the index again.
    if (header.sampling_frequency_index >= (header.ID ? MPEG2_FREQUENCY_COUNT : AAC_SAMPLING_FREQUENCIES_MPEG4.size()))
        QUORVEL_THROW(InvalidFormat,
            L"Invalid sampling_frequency_index value: " + std::to_wstring(header.sampling_frequency_index));
    // readBody subtracts the header size from this length, so a smaller value must not get
    // through. A length equal to the header size passes and stands for a frame without a body.
    if (header.aac_frame_length < ADTSHeader::SIZE)
        QUORVEL_THROW(InvalidFormat, L"Invalid aac_frame_length value: " + std::to_wstring(header.aac_frame_length));
    return header;
}

/// Tells whether the stream ends with the start of a frame that is too short for the finder to see.
bool isCutSyncWord(DataIO::SliceReader& reader)
{
    // With four bytes or more the finder had enough to look at, so its failure cannot be due to a
    // cut.
    if (reader.hasData(SYNC_WORD_SIZE))
        return false;
    // Needs at least one byte, which synchronize checks before the call. The cast keeps the low
    // byte of 0xF0FF, so the byte is compared with 0xFF, the first one of a sync word in the
    // stream. The byte is put back, which leaves the reader where it was.
    auto first = reader.readAligned(1);
    bool const beginsSyncWord = *first->data() == static_cast<std::uint8_t>(SYNC_WORD);
    reader.unget(std::move(first));
    return beginsSyncWord;
}

std::wstring hertzText(std::uint8_t sampling_frequency_index)
{
    return std::to_wstring(AAC_SAMPLING_FREQUENCIES_MPEG4[sampling_frequency_index].hertz);
}

FrameContents contentsOf(ADTSHeader const& header, DataIO::Chain const& body)
{
    // The walk takes one pointer and one size, so the whole body is requested as a single slice.
    auto const bytes = body.makeSlice(0, body.size());
    return walkFrame(header, {bytes->data(), bytes->size()});
}

} // namespace

class AACEssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source)
        : EssenceAnalyzer_impl(owner, std::move(source)),
          finder_(reader(), SYNC_WORD, SYNC_WORD)
    {
        wrappingScheme(WrappingSchemes::FRAME);
        validate(true);
    }

    // Returns 0 until the first frame has been read. With SBR this is twice the frequency that the
    // header names.
    Rational<int> audioSamplingRate() const { return stream_ ? stream_->audioSamplingRate() : 0; }

    Types::UniversalLabel getUniversalLabel() const override
    {
        return withBytes(ESSENCE_CONTAINER(), WrappingSchemes::LABEL_BYTE, {wrappingScheme()});
    }
    bool isCBE() const override { return frameSizes_ == FrameSizes::CONSTANT; }
    int boundedEditUnitSize() const override
    {
        // frameSizes_ becomes CONSTANT only in continueStream, which runs when stream_ is set, so
        // a true isCBE implies that there is a first header to take the length from.
        return hostBoundedSizeOr(isCBE() ? stream_->header.aac_frame_length.data() : 0);
    }
    bool requiresPosTable() const override
    {
        // Before the first frame there is no frame rate to compare with the edit rate, and the
        // answer is false.
        return stream_ && framesStraddleEditUnits(editRate_, stream_->frameRate());
    }
    using EssenceAnalyzer_impl::editRate;
    void editRate(Rational<int> const& rate) override
    {
        acceptEditRate(rate, RateChange::BEFORE_THE_START_OR_AFTER_THE_END);
    }

private:
    /// It takes two frames to tell.
    enum class FrameSizes { UNKNOWN, CONSTANT, VARIABLE };

    bool synchronize(unsigned long long, DataIO::SyncResult& result) override;
    std::unique_ptr<DataIO::Slice> readHeader() override { return reader().readAligned(ADTSHeader::SIZE); }
    bool decodeHeader(DataIO::Slice const& bytes) override;
    void readBody(DataIO::Chain& body) override;
    bool validateBody(DataIO::Chain const&) override { return true; }
    Rational<int> calculateEditUnitDuration(DataIO::Chain const&) override
    {
        // A frame lasts as long as its raw data blocks together. At 48000 Hz a block of 1024
        // samples takes 1024/48000 = 8/375 s, so a frame with two blocks takes 16/375 s.
        return periodOf(stream_->frameRate()) * header_.rawDataBlockCount();
    }
    void updateMetadata(DataIO::Chain const&) override;
    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<AACMetadataCollector>(setup, getUniversalLabel());
    }

    void enforceSameFrequency() const;
    void startStream(DataIO::Chain const& body);
    void continueStream(DataIO::Chain const& body);

    DataIO::SyncWordFinder finder_;
    ADTSHeader header_;
    std::optional<AACStream> stream_;
    // With a single frame this stays UNKNOWN, and isCBE then returns false.
    FrameSizes frameSizes_ = FrameSizes::UNKNOWN;
};

bool AACEssenceAnalyzer::Impl::synchronize(unsigned long long, DataIO::SyncResult& result)
{
    if (finder_.find(0, result))
        return true;
    // Without a sync word, the stream may end quietly only if no data is left or if the rest,
    // shorter than four bytes, begins with 0xFF. Other data is rejected as something that is not
    // ADTS.
    if (reader().hasData() && !isCutSyncWord(reader()))
        QUORVEL_THROW(NotImplemented, "Only ADTS AAC supported");
    return false;
}

bool AACEssenceAnalyzer::Impl::decodeHeader(DataIO::Slice const& bytes)
{
    header_ = toHeader(bytes);
    // The first frame has nothing to be compared with. When validation is off, a change of
    // frequency passes, and the durations still follow the frequency of the first frame.
    if (validate() && stream_)
        enforceSameFrequency();
    return true;
}

/// Throws InvalidFormat unless the frame has the sampling frequency of the first one.
void AACEssenceAnalyzer::Impl::enforceSameFrequency() const
{
    std::uint8_t const before = stream_->header.sampling_frequency_index;
    std::uint8_t const now = header_.sampling_frequency_index;
    if (now != before)
        QUORVEL_THROW(InvalidFormat, L"The AAC stream changes its sampling frequency from " + hertzText(before) +
                                         L" to " + hertzText(now) + L" Hz at offset " +
                                         std::to_wstring(reader().absoluteOffset() - ADTSHeader::SIZE) + L".");
}

void AACEssenceAnalyzer::Impl::readBody(DataIO::Chain& body)
{
    // The frame length counts the header, which has been read already.
    DataIO::readExactly(reader(), header_.aac_frame_length - ADTSHeader::SIZE, body);
    if (stream_)
        continueStream(body);
    else
        startStream(body);
}

void AACEssenceAnalyzer::Impl::startStream(DataIO::Chain const& body)
{
    // Whether there is SBR is decided here, from the first frame alone; later frames do not change
    // it.
    FrameContents const contents = contentsOf(header_, body);
    stream_ = AACStream{header_, contents.hasSBR, contents.programChannelCount};
    // An edit rate of 0 means that none has been set, so a rate from the host is kept.
    if (editRate_ == 0)
        editRate_ = stream_->frameRate();
}

void AACEssenceAnalyzer::Impl::continueStream(DataIO::Chain const& body)
{
    // Each length is compared with that of the first frame, and VARIABLE is final. Lengths of 400,
    // 400, 380 and 400 give UNKNOWN, CONSTANT, VARIABLE and VARIABLE.
    if (header_.aac_frame_length != stream_->header.aac_frame_length)
        frameSizes_ = FrameSizes::VARIABLE;
    else if (frameSizes_ == FrameSizes::UNKNOWN)
        frameSizes_ = FrameSizes::CONSTANT;

    // The walk is slow, and a channel count that is still missing is all that a later frame can add.
    if (stream_->header.channel_configuration == 0 && stream_->programChannelCount == 0)
        stream_->programChannelCount = contentsOf(header_, body).programChannelCount;
}

void AACEssenceAnalyzer::Impl::updateMetadata(DataIO::Chain const&)
{
    if (auto* const metadata = collector<AACMetadataCollector>())
        metadata->processEditUnit(*stream_, header_.rawDataBlockCount(), editRate_);
}

AACEssenceAnalyzer::AACEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source))
{
}

unsigned char AACEssenceAnalyzer::itemTypeIdentifier() const { return ItemType::GC_SOUND; }

unsigned char AACEssenceAnalyzer::essenceElementType() const { return elementTypeOf(impl().wrappingScheme()); }

Rational<int> AACEssenceAnalyzer::audioSamplingRate() const { return impl<Impl>().audioSamplingRate(); }

void AACEssenceAnalyzer::groupEditUnits(unsigned int) {}

void AACEssenceAnalyzer::wrappingScheme(std::uint8_t scheme) { impl().wrappingScheme(scheme); }

} // namespace Quorvel::GenericContainer::MPEG::AAC
