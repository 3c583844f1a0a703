/*
 * Splits a stream of OpenEXR frames into edit units and checks each against the one before. A
 * frame starts at the magic number; its header fills current_, from which the size of the pixel
 * data is computed, and whatever follows up to the next magic number is kept as filler. The steps
 * depend on one another through current_, previous_, editRate_ and cutShort_: the header must be
 * read before it is decoded, the rate settled before the timecode, and the body read before it is
 * validated.
 */
#include <Quorvel/GenericContainer/ACES/ACESEssenceAnalyzer.h>

#include <Quorvel/GenericContainer/ACES/ACESHeader.h>
#include <Quorvel/GenericContainer/ACES/ACESImageInformation.h>
#include <Quorvel/GenericContainer/ACES/ACESMetadataCollector.h>
#include <Quorvel/GenericContainer/ACES/ACESValidation.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/Timecode12M.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/SafeCast.h>

#include <limits>
#include <utility>

namespace Quorvel::GenericContainer::ACES {

using Templates::Rational;

namespace {

constexpr KLV::ValueLabel<"0d.0d.01.03.01.02.19.01.00"> ACES_VIDEOUNIVERSAL_LABEL_BUFFER;
constexpr unsigned char FRAME_WRAPPED_ELEMENT = 0x12;
constexpr unsigned char CLIP_WRAPPED_ELEMENT = 0x13;

// 1,048,576 bytes, the furthest that readBody searches for the next frame.
constexpr std::uint64_t MAXIMUM_FILLER_SIZE = 1 << 20;

/// The number of bytes in the line offset table and the scan lines.
std::uint64_t pixelDataSize(ACESImageInformation const& image)
{
    constexpr std::uint64_t LINE_OFFSET_SIZE = 8;
    constexpr std::uint64_t LINE_HEADER_SIZE = 8;
    constexpr std::uint64_t SAMPLE_SIZE = 2;

    std::uint64_t const height = image.parseStoredHeight();
    std::uint64_t const width = image.parseStoredWidth();
    auto const* const channels = image.find<ChList>("channels");
    QUORVEL_ENFORCE(InvalidFormat, channels, "channelList != nullptr", missingAttribute("channels"));

    // A line of 1920 pixels with 3 channels takes 8 + 8 + 1920 * 3 * 2 = 11536 bytes, and 1080
    // such lines take 12,458,880.
    std::uint64_t const line = LINE_OFFSET_SIZE + LINE_HEADER_SIZE + width * channels->m_channels.size() * SAMPLE_SIZE;
    // Dividing avoids the overflow that multiplying first would cause. The height is at least 2
    // here, because parseStoredHeight rejects a window whose maximum does not exceed its minimum.
    if (line > std::numeric_limits<std::uint64_t>::max() / height)
        QUORVEL_THROW(InvalidFormat, "The dataWindow of the EXR frame is too large.");
    return height * line;
}

} // namespace

class ACESEssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source)
        : EssenceAnalyzer_impl(owner, std::move(source))
    {
        wrappingScheme(WrappingSchemes::FRAME);
        validate(true);
    }

    Types::UniversalLabel getUniversalLabel() const override
    {
        // Built at each call from the present wrapping scheme, so a label fetched before a change
        // of scheme does not follow it.
        return withBytes(ACES_VIDEOUNIVERSAL_LABEL_BUFFER(), WrappingSchemes::LABEL_BYTE, {wrappingScheme()});
    }
    // Every edit unit has the same size; validateBody compares each frame with its predecessor to
    // hold the stream to that.
    bool isCBE() const override { return true; }
    int boundedEditUnitSize() const override { return hostBoundedSizeOr(0); }
    Utils::TimeCode currentTimeCode() const override { return current_.m_timeCode; }
    using EssenceAnalyzer_impl::editRate;
    // Declaring this overload hides those of the base class, which is why the using declaration
    // above is needed.
    void editRate(Rational<int> const& rate) override
    {
        acceptEditRate(rate, RateChange::AFTER_THE_END,
            "Cannot change EditRate in AcesEssenceAnalyzer after the analyzer starts.");
    }

private:
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override
    {
        return finder_.find(maxSkip, result);
    }
    std::unique_ptr<DataIO::Slice> readHeader() override;
    bool decodeHeader(DataIO::Slice const&) override;
    void readBody(DataIO::Chain& body) override;
    bool validateBody(DataIO::Chain const& frame) override;
    Utils::TimeCode decodeTimecode(DataIO::Slice const&, DataIO::Chain const&) override;

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<ACESMetadataCollector>(setup, getUniversalLabel());
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        // Without a collector there is nothing to describe, and the frame is passed over.
        if (auto* const describer = collector<ACESMetadataCollector>())
            describer->processEditUnit(current_, editRate_);
    }

    void checkCaptureRate();

    // The mask makes all 32 bits of the magic number count. The same finder serves
    // synchronization, the search for the end of the filler and the check after a cut header.
    DataIO::SyncWordFinder finder_{reader(), MAGIC_NUMBER, 0xFFFFFFFF};
    ACESImageInformation current_;
    ACESImageInformation previous_;
    bool cutShort_ = false; // The stream has ended inside the pixel data of the current frame.
};

std::unique_ptr<DataIO::Slice> ACESEssenceAnalyzer::Impl::readHeader()
{
    // The last frame becomes the reference, and current_ must start empty because appendAttribute
    // keeps an attribute that is already there.
    previous_ = std::exchange(current_, {});
    try {
        return readFrameHeader(reader(), current_);
    } catch (Exceptions::NotEnoughData const&) {
        // Either the stream is cut, or the damaged size of an attribute reaches beyond its end.
        if (state() != STATE_UNKNOWN)
            enforceNoLaterFrame(reader(), finder_, L"ACES");
        throw;
    }
}

bool ACESEssenceAnalyzer::Impl::decodeHeader(DataIO::Slice const&)
{
    validateRequiredAttributes(current_);
    // The first frame has no predecessor to compare with.
    if (previous_.hasAttributes())
        validateBitstreamConsistency(previous_, current_);
    checkCaptureRate();
    return true;
}

void ACESEssenceAnalyzer::Impl::checkCaptureRate()
{
    auto const* const captureRate = current_.find<Rational<int>>("captureRate");
    // Without the attribute, the rate can only come from the caller or from an earlier frame; zero
    // means that neither has set it.
    if (!captureRate) {
        QUORVEL_ENFORCE(InvalidFormat, editRate_ != 0, "editRate_ != 0",
            "ACES bitstream doesn't contain the optional 'captureRate' attribute. The edit rate needs to be set "
            "externally.");
        return;
    }
    if (captureRate->numerator() <= 0 || captureRate->denominator() == 0)
        QUORVEL_THROW(InvalidFormat, L"The captureRate of " + fractionText(*captureRate) + L" is no frame rate.");
    QUORVEL_ENFORCE(EditRateMismatch, editRate_ == 0 || editRate_ == *captureRate,
        "editRate_ == 0 || (*captureRate) == editRate_",
        L"The ACESEssenceAnalyzer was configured with an editRate of " + fractionText(editRate_) +
            L" which is different from the one present in the bitstream, of " + fractionText(*captureRate) + L".");
    // From here on the rate counts as configured: if the first frame says 24/1, a later one with
    // 25/1 ends in EditRateMismatch.
    editRate_ = *captureRate;
}

void ACESEssenceAnalyzer::Impl::readBody(DataIO::Chain& body)
{
    std::uint64_t const size = pixelDataSize(current_);
    reader().read(size, body);
    // Only noted here and reported by validateBody. The comparison takes body to be empty on entry
    // and must come before the filler is added.
    cutShort_ = body.size() < size;

    DataIO::SyncResult filler;
    // Not finding another magic number is fine only when the stream has ended, as it has after the
    // last frame.
    QUORVEL_ENFORCE(InvalidFormat, finder_.find(MAXIMUM_FILLER_SIZE, filler) || !reader().hasData(),
        "result.foundSync || reader_ -> endOfStream ()",
        "Filler at the end of OpenEXR frame exceeds the maximum permitted value.");
    // The filler becomes part of the body, so no byte between two frames is lost.
    body.push_back(filler.skipped);
}

bool ACESEssenceAnalyzer::Impl::validateBody(DataIO::Chain const& frame)
{
    // Kept for the next frame, for which readHeader moves it into previous_. A previous size of 0
    // means that there is nothing to compare.
    current_.m_frameSize = frame.size();
    QUORVEL_ENFORCE(InvalidFormat, previous_.m_frameSize == 0 || previous_.m_frameSize == frame.size(),
        "m_previousImageInformation.m_frameSize == 0 || "
        "m_previousImageInformation.m_frameSize == m_imageInformation.m_frameSize",
        L"OpenEXR frame has a different size than before. Previously was '" + std::to_wstring(previous_.m_frameSize) +
            L"' bytes and now is '" + std::to_wstring(frame.size()) + L"' bytes.");
    // Comes after the size check, so a cut frame that differs in size from its predecessor gives
    // InvalidFormat, while a cut first frame gives NotEnoughData.
    if (cutShort_)
        QUORVEL_THROW(NotEnoughData, "The stream ends inside the scan lines of an OpenEXR frame.");
    return true;
}

Utils::TimeCode ACESEssenceAnalyzer::Impl::decodeTimecode(DataIO::Slice const&, DataIO::Chain const&)
{
    auto const* const timeCode = current_.find<ACESTimeCode>("timeCode");
    if (!timeCode)
        return {};
    int const* const timecodeRate = current_.find<int>("timecodeRate");
    // An edit rate of 24000/1001 counts as 24. A rate that does not fit into an unsigned char,
    // such as 300, is refused.
    auto const rate = Templates::safeCast<unsigned char, Exceptions::InvalidValue>(
        timecodeRate ? *timecodeRate : roundedToNearest(editRate_));

    Timecode12M packed;
    // The two words fill bytes 0 to 3 and 4 to 7, lowest byte first, whatever the byte order of
    // the machine.
    ByteCoders::storeLittleEndian(timeCode->timeAndFlags, &packed.bytes[0]);
    ByteCoders::storeLittleEndian(timeCode->userData, &packed.bytes[4]);
    // Stored as well as returned, because currentTimeCode and the metadata collector read it from
    // current_.
    current_.m_timeCode = readTimecode12M(packed, rate);
    return current_.m_timeCode;
}

ACESEssenceAnalyzer::ACESEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source))
{
}

unsigned char ACESEssenceAnalyzer::itemTypeIdentifier() const { return ItemType::GC_PICTURE; }

unsigned char ACESEssenceAnalyzer::essenceElementType() const
{
    return elementTypeFor(impl().wrappingScheme(), FRAME_WRAPPED_ELEMENT, CLIP_WRAPPED_ELEMENT, L"ACESEssenceAnalyzer");
}

void ACESEssenceAnalyzer::wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); }

} // namespace Quorvel::GenericContainer::ACES
