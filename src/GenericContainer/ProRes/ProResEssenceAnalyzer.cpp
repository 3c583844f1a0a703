/*
 * Cuts a ProRes stream into frames and has them checked and described. For each frame synchronize
 * finds the identifier and puts back the size field before it, readHeader loads the two headers,
 * decodeHeader settles the edit rate and compares the headers, and readBody gathers headers,
 * pictures and stuffing into one chain. These steps share `current_`, which readHeader fills anew,
 * so none of the later ones can run before it.
 */
#include <Quorvel/GenericContainer/ProRes/ProResEssenceAnalyzer.h>

#include <Quorvel/DataIO/CompareBytes.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/ProRes/ProResMetadataCollector.h>
#include <Quorvel/GenericContainer/ProRes/ProResValidation.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Saturating.h>

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

namespace Quorvel::GenericContainer::ProRes {

using namespace Essence::ProRes;
using Templates::Rational;

namespace {

constexpr KLV::ValueLabel<"0d.0d.01.03.01.02.1c.01.00"> ESSENCE_CONTAINER;
constexpr unsigned char FRAME_WRAPPED_ELEMENT = 0x17;

// The first letter stands in the lowest byte, which makes the value 0x66706369.
constexpr std::uint32_t FRAME_IDENTIFIER = 'i' | 'c' << 8 | 'p' << 16 | 'f' << 24;
/// The bytes of frame_size stand before the identifier.
constexpr std::uint64_t FRAME_SIZE_BYTES = 4;

/// Returns 0 for a frame_rate_code that states no rate or is reserved.
Rational<int> parseFrameRate(FrameHeader const& header)
{
    // The code is the index: 1 gives 24000/1001, 4 gives 30000/1001 and 11 gives 120. Codes from
    // 12 on lie past the end and yield 0, like code 0.
    static constexpr Rational<int> RATES[] = {
        0, {24'000, 1001}, 24, 25, {30'000, 1001}, 30, 50, {60'000, 1001}, 60, 100, {120'000, 1001}, 120};
    return header.frame_rate_code < std::size(RATES) ? RATES[header.frame_rate_code] : 0;
}

/// Reads the one or two pictures of a frame whose headers `body` holds, and appends their bytes.
void readPictures(DataIO::SliceReader& reader, ProResFrameData& data, DataIO::Chain& body)
{
    auto const read = [&](Picture& picture, Picture::TemporalOrder order) {
        // Each picture is told how many bytes of the frame come before it, so the first must be
        // appended before the second is loaded.
        picture.load(reader, order, data.header, data.frame, body.size());
        body.push_back(picture.chain);
    };
    read(data.firstPicture, Picture::FIRST);
    // In a progressive frame `secondPicture` stays empty, because readHeader starts each frame
    // with fresh data.
    if (data.header.isInterlaced())
        read(data.secondPicture.emplace(), Picture::SECOND);
}

} // namespace

class ProResEssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, unsigned int componentDepth)
        : EssenceAnalyzer_impl(owner, std::move(source)),
          componentDepth_(componentDepth)
    {
        wrappingScheme(WrappingSchemes::FRAME);
        validate(true);
    }

    Types::UniversalLabel getUniversalLabel() const override
    {
        // The label carries the wrapping scheme of the moment. A collector receives it when it is
        // made, so a later change of scheme does not reach that call.
        return withBytes(ESSENCE_CONTAINER(), WrappingSchemes::LABEL_BYTE, {wrappingScheme()});
    }
    bool isCBE() const override { return false; }
    int boundedEditUnitSize() const override { return 0; }
    unsigned char desiredBERSize() const override { return 5; }
    using EssenceAnalyzer_impl::editRate;
    // A rate of 0 leaves the choice to the stream: the next frame header then has to state one.
    void editRate(Rational<int> const& rate) override { editRate_ = rate; }

private:
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    std::unique_ptr<DataIO::Slice> readHeader() override;
    bool decodeHeader(DataIO::Slice const&) override;
    void readBody(DataIO::Chain& body) override;
    // The checks of this class are made in decodeHeader and readStuffing while the bytes come in,
    // so nothing is left to test on the whole frame.
    bool validateBody(DataIO::Chain const&) override { return true; }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<ProResMetadataCollector>(setup, getUniversalLabel(), componentDepth_);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const describer = collector<ProResMetadataCollector>())
            describer->processEditUnit(*current_, editRate_);
    }

    void reconcileEditRate();
    void readStuffing(DataIO::Chain& body);

    unsigned int componentDepth_;
    DataIO::SyncWordFinder finder_{reader(), FRAME_IDENTIFIER, 0xFFFFFFFF};
    std::optional<ProResFrameData> current_;
    // This is empty during the first frame, so comparing headers starts with the second.
    std::optional<ProResFrameData> previous_;
};

bool ProResEssenceAnalyzer::Impl::synchronize(unsigned long long maxSkip, DataIO::SyncResult& result)
{
    // The size field before the identifier counts as skipped although it belongs to the frame, so
    // the limit is raised by its four bytes. Even with a `maxSkip` of 0, a frame that starts right
    // here is found. The sum saturates, so a limit near the maximum does not wrap round to a small
    // one.
    if (!finder_.find(Templates::saturatingSum(maxSkip, FRAME_SIZE_BYTES), result)) {
        if (state() != STATE_UNKNOWN) {
            reader().unget(result.skipped); // The damage begins where the search began.
            enforceNoLaterFrame(reader(), finder_, L"ProRes");
        }
        return false;
    }

    // An identifier with fewer than four bytes before it, as at the very start of a stream, has no
    // whole size field.
    QUORVEL_ENFORCE(InvalidFormat, result.skipped.size() >= FRAME_SIZE_BYTES,
        "proresResult.previousData.data_size () >= sizeof (Platform::UInt32)",
        "Expecting frame_size field before ProRes four-character code 'icpf' in frame_identifier.");
    // The last four skipped bytes go back to the reader, since readHeader loads the frame from its
    // size field on. Of 10 skipped bytes, 6 remain in the result as bytes outside the frame.
    DataIO::Chain frameSize;
    result.skipped.chopEnd(FRAME_SIZE_BYTES, frameSize);
    reader().unget(frameSize);
    return true;
}

std::unique_ptr<DataIO::Slice> ProResEssenceAnalyzer::Impl::readHeader()
{
    // The frame before moves to `previous_` and an empty one takes its place, so that no picture
    // of the old frame lingers in the new.
    previous_ = std::exchange(current_, ProResFrameData());
    current_->frame.load(reader());
    current_->header.load(reader());
    return nullptr; // The structures keep their bytes until readBody.
}

bool ProResEssenceAnalyzer::Impl::decodeHeader(DataIO::Slice const&)
{
    // This runs without validation too, because the collector is given the rate.
    reconcileEditRate();
    if (validate()) {
        validateFrameHeader(current_->header);
        if (previous_)
            validateBitstreamConsistency(previous_->header, current_->header);
    }
    return true;
}

void ProResEssenceAnalyzer::Impl::reconcileEditRate()
{
    Rational<int> const frameRate = parseFrameRate(current_->header);
    if (editRate_ == 0) {
        QUORVEL_ENFORCE(InvalidFormat, frameRate != 0, "frameRate != 0",
            "Edit rate is neither set explicitly (via ProResEssenceAnalyzer::editRate) nor found in the bitstream "
            "(frame_rate_code is unknown).");
        editRate_ = frameRate;
    }
    // A frame that states no rate goes with any edit rate, but a stated one must be equal: 25 in
    // the header against an edit rate of 50 throws. As a rate adopted from the stream stays in
    // `editRate_`, a change in a later frame is caught as well.
    QUORVEL_ENFORCE(EditRateMismatch, frameRate == 0 || frameRate == editRate_,
        "frameRate == 0 || frameRate == editRate_",
        L"Mismatching EditRate found in media. It was " + fractionText(editRate_) + L" and changed to " +
            fractionText(frameRate) + L".");
}

void ProResEssenceAnalyzer::Impl::readBody(DataIO::Chain& body)
{
    body.push_back(current_->frame.chain);
    body.push_back(current_->header.chain);
    readPictures(reader(), *current_, body);
    // Stuffing comes last, because its length is what `frame_size` leaves over after the headers
    // and pictures.
    readStuffing(body);
}

/// Reads in steps, so that a damaged frame_size shows in the first of them.
void ProResEssenceAnalyzer::Impl::readStuffing(DataIO::Chain& body)
{
    // One step is at most 1,048,576 bytes, so 2,500,000 bytes of stuffing take at least three
    // reads. A body that has already reached `frame_size` takes none.
    constexpr std::uint64_t STEP = 1 << 20;
    while (body.size() < current_->frame.frame_size) {
        DataIO::Chain stuffing;
        reader().read(std::min(current_->frame.frame_size - body.size(), STEP), stuffing);
        // A short read is no error, since the loop asks again for the rest. Only a read that
        // brings nothing is.
        QUORVEL_ENFORCE(InvalidFormat, !stuffing.empty(), "stuffingSlice.get () != nullptr",
            "Unable to read enough stuffing from bitstream to match given ProRes frame_size.");
        QUORVEL_ENFORCE(InvalidFormat, !validate() || DataIO::isAllZero(stuffing), "*stuffingByte == 0x00",
            "Found non 0x00 byte inside ProRes frame stuffing.");
        body.push_back(stuffing);
    }
}

ProResEssenceAnalyzer::ProResEssenceAnalyzer(
    Templates::SharedPtr<DataIO::SliceSource> source, unsigned int componentDepth)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), componentDepth)
{
}

unsigned char ProResEssenceAnalyzer::itemTypeIdentifier() const { return ItemType::GC_PICTURE; }

unsigned char ProResEssenceAnalyzer::essenceElementType() const
{
    if (impl().wrappingScheme() != WrappingSchemes::FRAME)
        QUORVEL_THROW(InvalidValue, "Unknown wrapping kind for ProResEssenceAnalyzer.");
    return FRAME_WRAPPED_ELEMENT;
}

void ProResEssenceAnalyzer::wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); }

} // namespace Quorvel::GenericContainer::ProRes
