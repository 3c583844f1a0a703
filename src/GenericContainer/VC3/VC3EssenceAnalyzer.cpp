#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>

#include "StreamValidator.h"
#include "VC3MetadataCollector.h"
#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/GenericContainer/VC3/Compression.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>

#include <limits>
#include <optional>
#include <utility>

namespace Quorvel::GenericContainer::VC3 {

using Templates::Rational;

namespace {

constexpr KLV::ValueLabel<"0a.0d.01.03.01.02.11.01.00"> ESSENCE_CONTAINER;
constexpr unsigned char FRAME_WRAPPED_ELEMENT = 0x0C;
constexpr unsigned char CLIP_WRAPPED_ELEMENT = 0x0D;

constexpr std::uint32_t LARGEST_HEADER_SIZE = headerSizeFor(std::numeric_limits<std::uint16_t>::max());
constexpr wchar_t TOO_LARGE[] = L"Maximum frame size exceeded, according to ST 2019-1:2016 Equation 7.1.";

/// Returns a finder of the four bytes with which a header of that size begins.
DataIO::SyncWordFinder headerFinder(DataIO::SliceReader& reader, std::uint32_t headerSize)
{
    std::uint8_t bytes[sizeof headerSize];
    ByteCoders::storeBigEndian(headerSize, bytes);
    return {reader, ByteCoders::loadLittleEndian<std::uint32_t>(bytes), 0xFFFFFFFF};
}

} // namespace

class VC3EssenceAnalyzer::Impl : public EssenceAnalyzer_impl {
public:
    Impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> source, Rational<int> const& rate,
        SYNCHRONIZATION_SYNC_WORD_STRATEGY strategy)
        : EssenceAnalyzer_impl(owner, std::move(source)),
          searches_(strategy != DONT_SEARCH_SYNC_WORD)
    {
        editRate_ = rate;
        wrappingScheme(WrappingSchemes::FRAME);
        validate(true);
    }

    Types::UniversalLabel getUniversalLabel() const override
    {
        return withBytes(ESSENCE_CONTAINER(), WrappingSchemes::LABEL_BYTE, {wrappingScheme()});
    }
    bool isCBE() const override { return !image_.variableBitRateFlag; }
    int boundedEditUnitSize() const override
    {
        return hostBoundedSizeOr(unitsPerFrame() * static_cast<int>(unitSize_));
    }

    VC3ImageInformation const& image() const { return image_; }
    StreamValidator& validator() { return validator_; }

private:
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    std::unique_ptr<DataIO::Slice> readHeader() override;
    bool decodeHeader(DataIO::Slice const& header) override;
    void readBody(DataIO::Chain& body) override;
    bool validateBody(DataIO::Chain const& unit) override;

    Rational<int> calculateEditUnitDuration(DataIO::Chain const&) override
    {
        return periodOf(editRate_) / (secondFieldFollows_ || isSecondField_ ? 2 : 1);
    }
    Utils::TimeCode decodeTimecode(DataIO::Slice const&, DataIO::Chain const&) override;

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<VC3MetadataCollector>(setup, getUniversalLabel(), editRate_);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const describer = collector<VC3MetadataCollector>())
            describer->processEditUnit(image_, !isSecondField_);
    }

    int unitsPerFrame() const { return image_.frameEncoding ? 1 : 2; }
    bool isResolutionIndependent() const { return compressionOf(image_.compressionID).isResolutionIndependent(); }
    void readVariableSizeBody(DataIO::Chain& body);
    VC3Header peekPictureFormat();
    bool standsAtMatchingHeader();
    std::optional<unsigned int> nextFieldCount();
    bool comesSoon(unsigned int fieldCount);

    bool searches_;
    StreamValidator validator_;

    // These describe the coding unit that was read last.
    VC3Header header_;
    VC3ImageInformation image_;
    std::uint32_t lastScanIndexEntry_ = 0;
    std::uint64_t unitSize_ = 0; // At a variable bit rate this is the most that it may have.
    bool secondFieldFollows_ = false;
    bool isSecondField_ = false;

    /// This is the FFC of the field with which the stream, and so each of its frames, begins.
    std::optional<unsigned int> firstFieldCount_;
    bool fieldCountsAreAlike_ = false;
};

bool VC3EssenceAnalyzer::Impl::synchronize(unsigned long long maxSkip, DataIO::SyncResult& result)
{
    if (!searches_)
        return true;
    DataIO::SyncWordFinder finder = headerFinder(reader(), STANDARD_HEADER_SIZE);
    if (finder.find(maxSkip, result))
        return true;
    if (image_.compressionID != 0) {
        reader().unget(result.skipped); // The damage begins where the search began.
        enforceNoLaterFrame(reader(), finder, L"VC-3");
    }
    return false;
}

std::unique_ptr<DataIO::Slice> VC3EssenceAnalyzer::Impl::readHeader()
{
    auto prefix = reader().readAligned(VC3_HEADER_PREFIX);
    auto const size = ByteCoders::loadBigEndian<std::uint32_t>(prefix->data());
    QUORVEL_ENFORCE(InvalidFormat, size >= VC3Header::SIZE && size <= LARGEST_HEADER_SIZE,
        "headerSize_ > VC3_HEADER_PREFIX",
        L"Invalid header size extracted from VC-3 payload: '" + std::to_wstring(size) + L"'.");
    reader().unget(std::move(prefix));
    return reader().readAligned(size);
}

bool VC3EssenceAnalyzer::Impl::decodeHeader(DataIO::Slice const& header)
{
    std::span<std::uint8_t const> const bytes(header.data(), header.size());
    VC3ImageInformation const previous = image_;
    header_.load(bytes);
    image_.update(header_, validate());
    lastScanIndexEntry_ = lastScanIndexEntry(header_.macroblockIndexesControl, bytes);
    std::uint64_t const unitSize = image_.codingUnitSize();
    if (validate())
        validator_.validateStream(header_, image_, previous);
    if (std::cmp_greater(unitSize, std::numeric_limits<int>::max() / unitsPerFrame()))
        QUORVEL_THROW(InvalidFormat, TOO_LARGE);
    unitSize_ = unitSize;
    return true;
}

void VC3EssenceAnalyzer::Impl::readBody(DataIO::Chain& body)
{
    if (!isResolutionIndependent())
        return DataIO::readExactly(reader(), unitSize_ - STANDARD_HEADER_SIZE, body);
    if (std::uint64_t{header_.headerSize} + lastScanIndexEntry_ > unitSize_)
        QUORVEL_THROW(InvalidFormat, TOO_LARGE);
    if (image_.variableBitRateFlag)
        readVariableSizeBody(body);
    else
        DataIO::readExactly(reader(), unitSize_ - header_.headerSize, body);
}

/// No field states the size of such a frame, so it ends where the next header begins. The scan indices tell where its
/// last row of macroblocks begins, and only that row is searched.
void VC3EssenceAnalyzer::Impl::readVariableSizeBody(DataIO::Chain& body)
{
    QUORVEL_ENFORCE(InvalidFormat, image_.frameEncoding, "imageInformation_ -> frameEncoding",
        L"Expecting frame encoding for compression ID " + std::to_wstring(image_.compressionID) + L".");
    DataIO::readExactly(reader(), lastScanIndexEntry_, body);

    std::uint64_t const largestBody = unitSize_ - header_.headerSize;
    std::uint64_t const searchEnd = largestBody + sizeof(std::uint32_t);
    DataIO::SyncWordFinder finder = headerFinder(reader(), header_.headerSize);
    while (body.size() < searchEnd) {
        DataIO::SyncResult search;
        finder.find(searchEnd - body.size(), search);
        body.push_back(search.skipped);
        if (!search.foundSync)
            break;
        if (!reader().hasData(VC3Header::PICTURE_FORMAT_SIZE)) {
            // Nothing shows that the last few bytes begin a frame, unless this one has no room for them.
            if (body.size() + reader().cachedSize() <= largestBody)
                reader().read(reader().cachedSize(), body);
            return;
        }
        if (standsAtMatchingHeader())
            return;
        reader().read(1, body);
    }
    QUORVEL_ENFORCE(InvalidFormat, !reader().hasData(), "reader_ -> endOfStream () || foundSync", TOO_LARGE);
}

/// Reads the next bytes as the start of a header, and consumes none.
VC3Header VC3EssenceAnalyzer::Impl::peekPictureFormat()
{
    auto bytes = reader().readAligned(VC3Header::PICTURE_FORMAT_SIZE);
    DataIO::MemoryBitReader bits({bytes->data(), bytes->size()});
    VC3Header header;
    header.loadPictureFormat(bits);
    reader().unget(std::move(bytes));
    return header;
}

/// Tells whether the next bytes describe a picture like the present one, and consumes none.
bool VC3EssenceAnalyzer::Impl::standsAtMatchingHeader()
{
    VC3ImageInformation next = image_;
    next.update(peekPictureFormat(), false);
    return next == image_;
}

bool VC3EssenceAnalyzer::Impl::validateBody(DataIO::Chain const& unit)
{
    QUORVEL_ENFORCE(InvalidFormat, !isResolutionIndependent() || unit.size() <= unitSize_,
        "actualFrameSize <= totalFrameSize_",
        std::wstring(TOO_LARGE) + L" Expecting a maximum of " + std::to_wstring(unitSize_) +
            L" bytes per frame but received one unit with " + std::to_wstring(unit.size()) + L".");

    isSecondField_ = std::exchange(secondFieldFollows_, false);
    if (image_.frameEncoding || isSecondField_)
        return true;
    std::optional<unsigned int> const next = nextFieldCount();
    if (!next)
        return false;
    unsigned int const count = header_.codingControlA.fieldFrameCount;
    unsigned int const other = count ^ VC3CodingControlA::FIRST_FIELD ^ VC3CodingControlA::SECOND_FIELD;
    firstFieldCount_ = firstFieldCount_.value_or(count);
    // Some cameras give both fields of a frame the same FFC. Where the other one comes soon, fields were lost.
    fieldCountsAreAlike_ = count == next && (fieldCountsAreAlike_ || !comesSoon(other));
    // A field whose partner is lost stands for its frame, so that the fields behind it still come in the right pairs.
    secondFieldFollows_ = fieldCountsAreAlike_ || (count == firstFieldCount_ && count != next);
    return true;
}

/// Returns the FFC of the next field, or nothing when the stream ends before that is whole. Consumes nothing.
std::optional<unsigned int> VC3EssenceAnalyzer::Impl::nextFieldCount()
{
    std::optional<unsigned int> count;
    DataIO::SyncResult gap;
    if (synchronize(maximumToSkip(), gap) && reader().hasData(unitSize_))
        count = peekPictureFormat().codingControlA.fieldFrameCount;
    reader().unget(gap.skipped);
    return count;
}

/// Tells whether one of the next few fields has that FFC. Consumes nothing.
bool VC3EssenceAnalyzer::Impl::comesSoon(unsigned int fieldCount)
{
    // A take whose fields all have one FFC may be joined to a normal one, where a longer look would find the other.
    constexpr int FEW = 8;
    DataIO::SyncWordFinder finder = headerFinder(reader(), STANDARD_HEADER_SIZE);
    DataIO::SyncResult search;
    DataIO::Chain& passed = search.skipped;
    bool found = false;
    for (int i = 0; i < FEW && !found && finder.find(maximumToSkip(), search) && reader().hasData(unitSize_); ++i) {
        found = peekPictureFormat().codingControlA.fieldFrameCount == fieldCount;
        reader().read(unitSize_, passed);
    }
    reader().unget(passed);
    return found;
}

Utils::TimeCode VC3EssenceAnalyzer::Impl::decodeTimecode(DataIO::Slice const&, DataIO::Chain const&)
{
    VC3TimeCode const& time = header_.timeCode;
    if (!time.present || editRate_ == 0)
        return {};
    try {
        auto const rate = Templates::safeCast<unsigned char, Exceptions::InvalidValue>(roundedToNearest(editRate_));
        return {rate, time.hours, time.minutes, time.seconds, time.frames, time.dropFrame, false};
    } catch (Exceptions::InvalidValue const&) {
        if (validate())
            throw;
        return {};
    }
}

VC3EssenceAnalyzer::VC3EssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, Rational<int> const& editRate,
    SYNCHRONIZATION_SYNC_WORD_STRATEGY strategy)
    : AnalyzerFacade(std::in_place_type<Impl>, std::move(source), editRate, strategy)
{
}

unsigned char VC3EssenceAnalyzer::itemTypeIdentifier() const { return ItemType::GC_PICTURE; }

unsigned char VC3EssenceAnalyzer::essenceElementType() const
{
    return elementTypeFor(impl().wrappingScheme(), FRAME_WRAPPED_ELEMENT, CLIP_WRAPPED_ELEMENT, L"VC3EssenceAnalyzer");
}

void VC3EssenceAnalyzer::wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); }

void VC3EssenceAnalyzer::dontValidate(bool dontValidate) { validate(!dontValidate); }

void VC3EssenceAnalyzer::skipHeaderVersionValidation(bool skip)
{
    impl<Impl>().validator().skipHeaderVersionValidation = skip;
}

void VC3EssenceAnalyzer::allowPelluxGX(bool allow) { impl<Impl>().validator().allowPelluxGX = allow; }

unsigned int VC3EssenceAnalyzer::compressionID() const { return impl<Impl>().image().compressionID; }

bool VC3EssenceAnalyzer::alphaPremultiplied() const { return impl<Impl>().image().preMultipliedAlphaFlag; }

} // namespace Quorvel::GenericContainer::VC3
