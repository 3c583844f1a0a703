#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>

#include "D10Format.h"
#include "MPEG2VideoMetadataCollector.h"
#include "MPEGHeaders.h"
#include "PictureReader.h"
#include "TimeCodeTracker.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/D10/Mapping.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/MPEG/Mapping.h>
#include <Quorvel/GenericContainer/MPEG/VideoChecks.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>
#include <limits>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

using namespace Essence::MPEG;
using Templates::Rational;

namespace {

constexpr KLV::ValueLabel<"02.0d.01.03.01.02.04.00.01"> MPEG2_VIDEOUNIVERSAL_LABEL_BUFFER;
constexpr unsigned char D10_ELEMENT_TYPE = 0x01;

} // namespace

class MPEG2VideoEssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    // The setters of the public class write straight into these fields. makeCollector hands
    // checkLastGopContinuity and forceSingleSequence on by value, so a change after that does not
    // reach the collector.
    struct Options {
        WrappingKind wrappingKind = WrappingKind::ElementaryStream;
        UserDataListener* userDataListener = nullptr;
        bool ignoreS328timecodes = false;
        bool checkLastGopContinuity = false;
        bool forceSingleSequence = false;
        bool forceNoSequenceEndCode = false;
        bool throttling = false;
        // Zero stands for the jump size of the stream's own D-10 format.
        std::uint64_t throttlingJumpSize = 0;
    };

    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, bool d10, std::uint8_t streamId)
        : EssenceAnalyzer_impl(owner, std::move(source)),
          pictures_(reader()),
          mpegHeader_(d10),
          streamId_(streamId)
    {
        wrappingScheme(WrappingSchemes::FRAME);
    }

    bool isD10() const { return mpegHeader_.d10; }
    std::uint64_t bitrate() const { return mpegHeader_.bitRate; }

    Types::UniversalLabel getUniversalLabel() const override;
    bool isCBE() const override { return false; }
    int boundedEditUnitSize() const override;
    bool containsTemporalDependencies() const override { return !isD10(); }
    Utils::TimeCode currentTimeCode() const override { return timeCodes_.current(); }

    Options options;

private:
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    std::unique_ptr<DataIO::Slice> readHeader() override;
    bool decodeHeader(DataIO::Slice const&) override;
    void readBody(DataIO::Chain& body) override;
    bool validateBody(DataIO::Chain const& unit) override;
    void setEditUnitParams(signed char& temporalReference, unsigned char& flags) override;
    Rational<int> calculateEditUnitDuration(DataIO::Chain const&) override;
    Utils::TimeCode decodeTimecode(DataIO::Slice const&, DataIO::Chain const&) override;
    void updateMetadata(DataIO::Chain const&) override;
    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override;

    bool decodeSequenceHeader();
    bool decodeD10BitRate();
    unsigned char pictureFlags() const;
    bool refuse(std::wstring const& message) const;
    // Throws Assertion while the bit rate matches no D-10 format, so a sequence header must have
    // been decoded before this is called.
    D10Format const& format() const { return d10Format(bitrate(), mpegHeader_.sixtyHertzFamily); }

    PictureReader pictures_;
    MPEGHeaders mpegHeader_;
    TimeCodeTracker timeCodes_;
    std::uint8_t streamId_;
    bool backwardOnly_ = true; // The B pictures that lead a closed GOP do not predict from the GOP before.
};

// Reading a picture

bool MPEG2VideoEssenceAnalyzer::Impl::synchronize(unsigned long long maxSkip, DataIO::SyncResult& result)
{
    return pictures_.synchronize(maxSkip, result.skipped);
}

std::unique_ptr<DataIO::Slice> MPEG2VideoEssenceAnalyzer::Impl::readHeader()
{
    pictures_.readHeaders(mpegHeader_, options.userDataListener);
    return nullptr; // The headers are no single slice, so they go in front of the body.
}

bool MPEG2VideoEssenceAnalyzer::Impl::decodeHeader(DataIO::Slice const&)
{
    // setEditUnitParams and pictureFlags use the picture header without a test of their own, so
    // they need this one to have passed. It returns false even with validation, where refuse would
    // throw.
    if (!mpegHeader_.picture)
        return false;
    int const type = mpegHeader_.picture->picture_coding_type;
    if (isD10() && type != I_PICTURE)
        return refuse(L"Unsupported picture coding type of " + std::to_wstring(type) +
                      L". D10 constrained bit streams have only I pictures.");
    // A picture without a sequence header leaves the edit rate and the bit rate as they were.
    return !mpegHeader_.sequence || decodeSequenceHeader();
}

bool MPEG2VideoEssenceAnalyzer::Impl::decodeSequenceHeader()
{
    auto const frameRate = mpegHeader_.frameRate();
    if (!frameRate)
        return refuse(L"Unrecognized sequence header frame rate value of " +
                      std::to_wstring(mpegHeader_.sequence->frame_rate_code) + L".");
    // The family is set only while there is no edit rate yet, so a later sequence header cannot
    // move a D-10 stream to the other rows of the format table.
    if (editRate_ == 0)
        mpegHeader_.sixtyHertzFamily = mpegHeader_.hasSixtyHertzCode();
    if (!keepFrameRate(editRate_, *frameRate, validate()))
        return false;
    // The metadata collector sees only the headers and counts its units at the rate found in them.
    mpegHeader_.editRate = editRate_;
    if (isD10())
        return decodeD10BitRate();
    mpegHeader_.bitRate = mpegHeader_.codedBitRate();
    return true;
}

bool MPEG2VideoEssenceAnalyzer::Impl::decodeD10BitRate()
{
    std::uint64_t const coded = mpegHeader_.codedBitRate();
    D10Format const* const found = findD10Format(coded, mpegHeader_.sixtyHertzFamily);
    if (!found)
        return refuse(L"Unsupported sequence header bitratevalue of " + std::to_wstring(coded) +
                      L". It does not fall into neither 30, 40 nor 50 Mbps category for D10 constrained bit streams.");
    // A stored rate of 0 means that there is nothing to compare with yet. Without validation a new
    // D-10 rate simply replaces the old one.
    QUORVEL_ENFORCE(InvalidFormat, !validate() || bitrate() == 0 || bitrate() == found->bitRate,
        "this -> validate () == false || bitrate_ == 0|| bitrate_ == bitrate",
        L"Bitstream bitrate information has changed and D10 constraints were set. It was '" +
            std::to_wstring(bitrate()) + L"' and changed to '" + std::to_wstring(found->bitRate) + L"'.");
    // The nominal rate is kept, not the coded one: 49,999,600 is stored as 50,000,000. Sequence
    // headers that differ within the tolerance therefore do not count as a change above.
    mpegHeader_.bitRate = found->bitRate;
    return true;
}

void MPEG2VideoEssenceAnalyzer::Impl::readBody(DataIO::Chain& body)
{
    body.push_back(mpegHeader_.bytes);
    // The jump takes a fixed number of bytes without looking at them and leaves the rest of the
    // picture to readSlices. It must end before the picture does, or bytes of the next one would
    // land in this body. At 50 Mbit/s with 625 lines a picture has 250,000 bytes and the jump
    // 245,845, and the headers pushed above come on top of the jump.
    if (isD10() && options.throttling)
        reader().read(options.throttlingJumpSize != 0 ? options.throttlingJumpSize : format().throttlingJumpSize, body);
    pictures_.readSlices(mpegHeader_, body);
}

bool MPEG2VideoEssenceAnalyzer::Impl::validateBody(DataIO::Chain const& unit)
{
    // The limit is that of 50 Mbit/s at the lower rates too: with 625 lines, a picture of 200,000
    // bytes passes at 30 Mbit/s, where the nominal size is 150,000.
    if (isD10() && unit.size() > format().maxPictureSize())
        return refuse(L"Unsupported picture size of " + std::to_wstring(unit.size()) +
                      L" bytes. D10 constrained bit streams allow at most " +
                      std::to_wstring(format().maxPictureSize()) + L".");
    return true;
}

/// Ends the essence: with validation by throwing InvalidFormat, and without it by returning false.
bool MPEG2VideoEssenceAnalyzer::Impl::refuse(std::wstring const& message) const
{
    QUORVEL_ENFORCE(InvalidFormat, !validate(), "this -> validate () == false", message);
    return false;
}

// Indexing and timing a picture

void MPEG2VideoEssenceAnalyzer::Impl::setEditUnitParams(signed char& temporalReference, unsigned char& flags)
{
    // This state must be up to date before pictureFlags reads it. In a closed GOP coded as I B B P
    // B B, the first two B pictures are marked as predicted backward only, and the P picture ends
    // that for the last two. A picture without a GOP header keeps the state of the one before.
    if (mpegHeader_.gop)
        backwardOnly_ = mpegHeader_.gop->closed_gop;
    if (mpegHeader_.picture->picture_coding_type == P_PICTURE)
        backwardOnly_ = false;

    flags = pictureFlags();
    if (mpegHeader_.sequence)
        flags |= IndexFlags::SEQUENCE_HEADER;
    // The index holds the reference in a signed byte, while MPEG codes it in 10 bits. A reference
    // of 127 is stored as it is, and 200 is stored as 127 with the flag for offsets out of range.
    constexpr int LARGEST_REFERENCE = std::numeric_limits<signed char>::max();
    int const reference = mpegHeader_.picture->temporal_reference;
    temporalReference = static_cast<signed char>(std::min(reference, LARGEST_REFERENCE));
    if (reference > LARGEST_REFERENCE)
        flags |= IndexFlags::OFFSETS_OUT_OF_RANGE;
}

unsigned char MPEG2VideoEssenceAnalyzer::Impl::pictureFlags() const
{
    switch (mpegHeader_.picture->picture_coding_type) {
    case I_PICTURE:
    case D_PICTURE:
        return mpegHeader_.gop && !mpegHeader_.gop->closed_gop ? 0 : IndexFlags::RANDOM_ACCESS;
    case P_PICTURE:
        return P_PICTURE_FLAGS | IndexFlags::FORWARD_PREDICTION;
    case B_PICTURE:
        return B_PICTURE_FLAGS | (backwardOnly_ ? IndexFlags::BACKWARD_PREDICTION : IndexFlags::PREDICTION);
    default:
        return 0;
    }
}

Rational<int> MPEG2VideoEssenceAnalyzer::Impl::calculateEditUnitDuration(DataIO::Chain const&)
{
    // A picture shown for three fields, as in 3:2 pulldown, lasts one and a half frame periods.
    return periodOf(editRate_) * Rational<int>(mpegHeader_.shownFields(), FIELDS_PER_FRAME);
}

Utils::TimeCode MPEG2VideoEssenceAnalyzer::Impl::decodeTimecode(DataIO::Slice const&, DataIO::Chain const&)
{
    // The tracker moves on only here, so currentTimeCode gives the time code of this picture until
    // the next one is decoded.
    timeCodes_.receive(mpegHeader_, options.ignoreS328timecodes);
    return timeCodes_.current();
}

// Describing the essence

Types::UniversalLabel MPEG2VideoEssenceAnalyzer::Impl::getUniversalLabel() const
{
    if (isD10())
        return D10::essenceContainerOf(format().labelByte);
    return videoLabel(MPEG2_VIDEOUNIVERSAL_LABEL_BUFFER(), options.wrappingKind, streamId_, wrappingScheme());
}

int MPEG2VideoEssenceAnalyzer::Impl::boundedEditUnitSize() const
{
    // The test for a bit rate keeps format() from throwing before the first sequence header. Until
    // then D-10 passes on 0, as other streams do throughout.
    return hostBoundedSizeOr(isD10() && bitrate() != 0 ? format().boundedEditUnitSize : 0);
}

std::unique_ptr<MetadataBuilder> MPEG2VideoEssenceAnalyzer::Impl::makeCollector(MetadataBuilder::Setup const& setup)
{
    // The label of a D-10 stream depends on its bit rate, so the collector can be made only after
    // a sequence header has been decoded.
    return std::make_unique<MPEG2VideoMetadataCollector>(setup, getUniversalLabel(),
        MPEG2VideoMetadataCollector::Options{options.checkLastGopContinuity, validate(), options.forceSingleSequence});
}

void MPEG2VideoEssenceAnalyzer::Impl::updateMetadata(DataIO::Chain const&)
{
    if (auto* const metadata = collector<MPEG2VideoMetadataCollector>())
        metadata->receiveHeaders(mpegHeader_);
}

// The public class

MPEG2VideoEssenceAnalyzer::MPEG2VideoEssenceAnalyzer(
    Templates::SharedPtr<DataIO::SliceSource> source, bool d10, std::uint8_t streamId)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), d10, streamId)
{
}

unsigned char MPEG2VideoEssenceAnalyzer::itemTypeIdentifier() const
{
    // This test comes first, so a clip-wrapped multiplex is a data item even where the D-10 flag
    // is set.
    if (isClipWrappedMultiplex(impl<Impl>().options.wrappingKind, impl().wrappingScheme()))
        return ItemType::GC_DATA;
    return impl<Impl>().isD10() ? ItemType::CP_PICTURE : ItemType::GC_PICTURE;
}

unsigned char MPEG2VideoEssenceAnalyzer::essenceElementType() const
{
    return impl<Impl>().isD10() ? D10_ELEMENT_TYPE : elementTypeOf(impl().wrappingScheme());
}

std::uint64_t MPEG2VideoEssenceAnalyzer::bitrate() const { return impl<Impl>().bitrate(); }

// For streams that are not D-10 this also changes the container label and the element type. A
// collector that was made before keeps the label it was given.
void MPEG2VideoEssenceAnalyzer::wrappingScheme(std::uint8_t scheme) { impl().wrappingScheme(scheme); }

void MPEG2VideoEssenceAnalyzer::wrappingKind(WrappingKind kind) { impl<Impl>().options.wrappingKind = kind; }

// The caller keeps ownership. The pointer is used again for each picture's headers, so the
// listener must live until reading ends or another one, or null, is set.
void MPEG2VideoEssenceAnalyzer::userDataListener(UserDataListener* listener)
{
    impl<Impl>().options.userDataListener = listener;
}

void MPEG2VideoEssenceAnalyzer::ignoreS328timecodes(bool ignore) { impl<Impl>().options.ignoreS328timecodes = ignore; }

void MPEG2VideoEssenceAnalyzer::checkLastGopContinuity(bool check)
{
    impl<Impl>().options.checkLastGopContinuity = check;
}

void MPEG2VideoEssenceAnalyzer::forceSingleSequence(bool force) { impl<Impl>().options.forceSingleSequence = force; }

bool MPEG2VideoEssenceAnalyzer::forceSingleSequence() const { return impl<Impl>().options.forceSingleSequence; }

void MPEG2VideoEssenceAnalyzer::forceNoSequenceEndCode(bool force)
{
    impl<Impl>().options.forceNoSequenceEndCode = force;
}

bool MPEG2VideoEssenceAnalyzer::forceNoSequenceEndCode() const { return impl<Impl>().options.forceNoSequenceEndCode; }

// readBody heeds this for D-10 streams only.
void MPEG2VideoEssenceAnalyzer::enableThrottling(bool enable) { impl<Impl>().options.throttling = enable; }

bool MPEG2VideoEssenceAnalyzer::throttling() const { return impl<Impl>().options.throttling; }

void MPEG2VideoEssenceAnalyzer::throttlingJumpSize(std::uint64_t size)
{
    impl<Impl>().options.throttlingJumpSize = size;
}

std::uint64_t MPEG2VideoEssenceAnalyzer::throttlingJumpSize() const { return impl<Impl>().options.throttlingJumpSize; }

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
