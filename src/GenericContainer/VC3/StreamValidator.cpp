/*
 * Checks each VC-3 header against the table row of its compression ID, against rules between its
 * own fields, and against the picture before it. StreamValidator::validateStream settles the
 * compression ID first, then runs the HeaderRules, which collect their findings into one text that
 * is thrown as a whole. Only a header without findings is compared with the previous picture. The
 * expected field count is carried from one call to the next, so headers must be passed in stream
 * order and once each.
 */
#include "StreamValidator.h"

#include <Quorvel/GenericContainer/VC3/Compression.h>
#include <Quorvel/Templates/Enforcement.h>

#include <string>

namespace Quorvel::GenericContainer::VC3 {

namespace {

using enum VC3CodingControlA::FieldFrameCount;
using FieldFrameCount = VC3CodingControlA::FieldFrameCount;

// These write the values that messages show.

std::wstring shown(unsigned int number) { return std::to_wstring(number); }
// String literals decay to this overload. A bool has no overload of its own and converts to
// unsigned int, so messages show flags as 0 or 1.
std::wstring shown(wchar_t const* text) { return text; }

std::wstring shown(Templates::Rational<int> const& ratio)
{
    // A ratio of 4 to 3 is written as 4:3.
    return std::to_wstring(ratio.numerator()) + L":" + std::to_wstring(ratio.denominator());
}

std::wstring shown(ColorSpace space)
{
    // The enumerator's value is the index, without a range check. The names must therefore keep
    // the order of the enum's values, and a new enumerator needs its name here.
    constexpr wchar_t const* NAMES[] = {L"Undefined", L"YCBCR", L"RGB"};
    return NAMES[static_cast<std::size_t>(space)];
}

std::wstring shown(ChromaSubSampling sampling)
{
    constexpr wchar_t const* NAMES[] = {L"Undefined", L"4:2:0", L"4:2:2", L"4:4:4"};
    return NAMES[static_cast<std::size_t>(sampling)];
}

/// The rules for one header. Each function adds a line to the findings for every rule that is broken.
class HeaderRules {
public:
    // compressionOf throws InvalidFormat for an ID without a table row, so the rules can rely on
    // compression_ without testing it again.
    HeaderRules(VC3Header const& header, VC3ImageInformation const& image)
        : header_(header),
          image_(image),
          compression_(compressionOf(image.compressionID)),
          id_(image.compressionID)
    {
    }

    void validateHeaderSize();
    void validateHeaderVersion();
    void validateRIRasterConstraints();
    void validateBitDepth();
    void validateChannelSubsampling();
    void validateSourceScanType();
    void validateFrameOrFieldEncoding();
    void validateFieldFrameCountEncoding();
    /// Holds a field to the FFC that is expected, and replaces that by the one of the next field.
    void validateFieldOrder(std::optional<FieldFrameCount>& expected);
    void validateMacroblockAdaptiveControlFlag();
    void validateAlphaSignalling();
    void validateColorSignalling();

    // An empty text means that none of the rules run so far was broken, which is how
    // validateStream decides whether to throw.
    std::wstring const& findings() const { return findings_; }

private:
    /// Adds a finding that is made of the pieces, unless the rule holds.
    template <typename... Pieces>
    void require(bool holds, Pieces const&... pieces)
    {
        // The fold joins the pieces in order, each through the shown overload for its type, and
        // only for a broken rule. At least one piece is needed, because a fold over + has no value
        // for an empty pack.
        if (!holds)
            findings_ += L"\n" + (shown(pieces) + ...);
    }
    template <typename... Pieces>
    void requireByTable(bool holds, Pieces const&... pieces)
    {
        // The pieces follow the ID directly, so the first must begin with a space. With 8 bits
        // under ID 1235 the line ends in "Compression ID 1235 signal bit depth must be 10 bit."
        require(holds, L"According to ST 2019-1:2016 Table C.", compression_.isResolutionIndependent() ? L"2" : L"1",
            L" Compression ID ", id_, pieces...);
    }
    void requireFFC(bool holds, wchar_t const* kind)
    {
        require(holds, L"Expecting ", kind, L" FFC (Field/Frame Count) indication for compression ID ", id_,
            L". See ST 2019-1:2016 - 7.2.2 FFC definition for details.");
    }

    // These refer to the caller's objects, so the rules must not outlive the header and the image.
    VC3Header const& header_;
    VC3ImageInformation const& image_;
    Compression const& compression_;
    std::uint32_t id_;
    std::wstring findings_;
};

void HeaderRules::validateHeaderSize()
{
    // The expected size follows from the raster height alone, so either a wrong size or a wrong
    // line count leads to this finding.
    std::uint32_t const expected = headerSizeFor(image_.activeLinesPerFrame);
    require(header_.headerSize == expected, L"Incorrect header size of ", header_.headerSize.data(),
        L" for the Compression ID ", id_, L" with raster height of ", image_.activeLinesPerFrame, L". Expecting ",
        expected, L" according to ST 2019-1:2016 - 7.2.");
}

void HeaderRules::validateHeaderVersion()
{
    require(image_.version == compression_.headerVersion,
        L"According to ST 2019-1:2016 - 7.2.1 header version number for Compression ID ", id_, L" shall be ",
        compression_.headerVersion, L" and not ", image_.version, L" as encoded in the bitstream.");
}

void HeaderRules::validateRIRasterConstraints()
{
    constexpr unsigned int LARGEST_SIDE = 16'384;
    // IDs with a fixed raster leave here, so none of the checks below apply to them, the one for
    // NAL included.
    if (!compression_.isResolutionIndependent())
        return;
    unsigned int const width = image_.samplesPerLine;
    unsigned int const height = image_.activeLinesPerFrame;
    bool const is420 = image_.chromaSubSampling == ChromaSubSampling::CHROMA_420;
    bool const is422 = image_.chromaSubSampling == ChromaSubSampling::CHROMA_422;
    require(width <= LARGEST_SIDE && height <= LARGEST_SIDE,
        L"According to ST 2019-1:2016 - 6.2 the raster size cannot be bigger than 16384x16384 for RI.");
    require(width != 0 && height != 0,
        L"According to ST 2019-1:2016 - 6.2 the raster size cannot be smaller than 1x1 for RI.");
    // Each side has its own rule: 1921x1081 gives two findings in 4:2:0, one in 4:2:2 and none in
    // 4:4:4. A side of 0 counts as even and is reported only by the rule above.
    require(!(is420 || is422) || width % 2 == 0,
        L"According to ST 2019-1:2016 - 6.2 For YCbCr 4:2:2 or 4:2:0 video the number of samples per line shall be "
        L"even.");
    require(!is420 || height % 2 == 0,
        L"According to ST 2019-1:2016 - 6.2 For YCbCr 4:2:0 video the number of lines shall be even.");
    // The table rows without a raster are all progressive, so one coding unit holds all lines of
    // the frame.
    require(header_.imageGeometry.numberOfActiveLines == height,
        L"According to ST 2019-1:2016 - 7.2.3 NAL (Number of Active Lines) shall be equal to ALPF (Active Lines Per "
        L"Frame).");
}

void HeaderRules::validateBitDepth()
{
    Compression::Depths const& depths = compression_.depths;
    // For ID 1270 a depth of 8 fails, while 10 and 12 pass.
    requireByTable(image_.bit_depth >= depths.least && image_.bit_depth <= depths.most, L" signal bit depth must be ",
        depths.text, L" bit.");
}

void HeaderRules::validateChannelSubsampling()
{
    bool const is420 = image_.chromaSubSampling == ChromaSubSampling::CHROMA_420;
    bool const is444 = image_.chromaSubSampling == ChromaSubSampling::CHROMA_444;
    // Unlike the other rules this one throws at once, so its message appears alone and the
    // findings gathered before it are not shown.
    QUORVEL_ENFORCE(InvalidFormat, !is420 || image_.version > 2, "imageInformation_ -> version > 2",
        "Channel sub sampling 4:2:0 can only be signalled in files whose version is > 2, as per SMPTE ST 2019-1:2016 - "
        "7.2.5.");
    Compression::Samplings const& samplings = compression_.samplings;
    // 4:2:0 needs the row's explicit permission; everything else only has to agree with the row on
    // being 4:4:4 or not. So 4:2:2 passes for 1271 (false == false) and fails for 1270 (false ==
    // true).
    requireByTable(is420 ? samplings.allows420 : is444 == samplings.is444, L" channel sub sampling must be ",
        samplings.text, L".");
}

void HeaderRules::validateSourceScanType()
{
    bool const interlaced = isScanTypeInterlaced(id_);
    requireByTable(
        image_.interlaced == interlaced, L" source scan type must be ", interlaced ? L"interlaced." : L"progressive.");
}

void HeaderRules::validateFrameOrFieldEncoding()
{
    // Scan type and encoding are separate matters, since 1260 is interlaced but coded by frame.
    // There is no default case, so a compiler that checks enum switches can point here when a scan
    // kind is added.
    switch (compression_.scan) {
    case Compression::PROGRESSIVE:
        return require(image_.frameEncoding,
            L"According to ST 2019-1:2016 - 7.2.5 Frame encoding must be used when source scan type is progressive.");
    case Compression::FIELD_CODED:
        return require(!image_.frameEncoding,
            L"According to ST 2019-1:2016 - 7.2.5 Field encoding must be used when source scan type is interlaced for "
            L"compression ID ",
            id_, L".");
    case Compression::INTERLACED_FRAME_CODED:
        return require(image_.frameEncoding,
            L"According to ST 2019-1:2016 - 7.2.5 Frame encoding must be used for interlaced compression ID ", id_,
            L".");
    }
}

void HeaderRules::validateFieldFrameCountEncoding()
{
    unsigned int const count = header_.codingControlA.fieldFrameCount;
    // Each branch only rules out the counts of the other kind. Which of the two fields is due is
    // left to validateFieldOrder, and 0 gets a finding of its own below.
    if (compression_.scan == Compression::FIELD_CODED)
        requireFFC(count != FRAME, L"interlaced");
    else
        requireFFC(count != FIRST_FIELD && count != SECOND_FIELD, L"progressive");
    require(count != 0, L"Unexpected value of ", count,
        L"for FFC (Field/Frame Count). See ST 2019-1:2016 - 7.2.2 FFC definition for details.");
}

void HeaderRules::validateFieldOrder(std::optional<FieldFrameCount>& expected)
{
    unsigned int const count = header_.codingControlA.fieldFrameCount;
    // Without an expectation the stream may start with either field. A first count that is
    // neither, such as 0, is held to FIRST_FIELD and so reported.
    FieldFrameCount const field = expected.value_or(count == SECOND_FIELD ? SECOND_FIELD : FIRST_FIELD);
    requireFFC(count == field, field == FIRST_FIELD ? L"interlaced first field" : L"interlaced second field");
    // The next expectation follows from the field that was due, not from the count that was read.
    // One mislabelled field thus gives one finding and does not shift the fields after it.
    expected = field == FIRST_FIELD ? SECOND_FIELD : FIRST_FIELD;
}

void HeaderRules::validateMacroblockAdaptiveControlFlag()
{
    // In the table only 1260 has this scan kind, so the flag must be 1 there and 0 for all other
    // IDs.
    bool const adaptive = compression_.scan == Compression::INTERLACED_FRAME_CODED;
    require(image_.macroblockAdaptiveControlFlag == adaptive,
        L"According to ST 2019-1:2016 - 7.2.2 MACF (Macroblock Adaptive Control Flag) shall be ", adaptive,
        L" for Compression ID ", id_, L".");
}

void HeaderRules::validateAlphaSignalling()
{
    // This test must come first: 1274 has no fixed raster either, and the next branch would let it
    // have alpha from version 3 on.
    if (id_ == VC3COMPRESSIONIDVALUE_1253 || id_ == VC3COMPRESSIONIDVALUE_1274) {
        require(!image_.alphaFlag,
            L"According to SMPTE ST 2019-1:2016 - 7.2.2 Alpha channel shall not be present for LB compressions.");
    } else if (compression_.isResolutionIndependent()) {
        require(!image_.alphaFlag || image_.version >= 3,
            L"According to SMPTE ST 2019-1:2016 - 7.2.1 and 7.2.2 Alpha channel shall not be present for HVN < 0x03.");
    } else {
        // The table gives these IDs version 1 or 2, so a header with version 4 and alpha passes
        // here but is still reported by validateHeaderVersion unless skipHeaderVersionValidation
        // is set.
        require(!image_.alphaFlag || image_.version >= 4,
            L"According to upcoming SMPTE ST 2019-1:20xx - 7.2.1 Alpha channel allowed for HD profiles only when HVN "
            L">= 0x04.");
    }
    if (image_.losslessAlphaFlag) {
        require(image_.alphaFlag, L"According to ST 2019-1:2016 - 7.2.2 having LLA (Lossless Alpha Flag) set to 1b is "
                                  L"meaningless if ALP (Alpha Flag) is not set.");
        // This is independent of the rule above, so a lossless flag without alpha under ID 1235
        // gives two findings.
        require(id_ == VC3COMPRESSIONIDVALUE_1270 || (id_ == VC3COMPRESSIONIDVALUE_1256 && image_.version > 3),
            L"According to ST 2019-1:2016 - 7.2.2 LLA (Lossless Alpha Flag) shall be 0 for Compression ID ", id_, L".");
    }
    if (image_.preMultipliedAlphaFlag) {
        require(image_.alphaFlag, L"According to ST 2019-1:2016 - 7.2.2 having PMA (Pre-multiplied Alpha Flag) set to "
                                  L"1b is meaningless if ALP (Alpha Flag) is not set.");
        require(image_.colorVolume == ColorVolume::OUT_OF_BAND,
            L"According to ST 2019-1:2016 - 7.2.2 PMA (Pre-multiplied Alpha) requires that CLV (Color Volume) is "
            L"carried out of band.");
    }
}

void HeaderRules::validateColorSignalling()
{
    bool const isRGB = image_.colorSpace == ColorSpace::RGB;
    // RGB needs a 4:4:4 row, and 1256 takes nothing but RGB, while 1270 takes both. The message
    // shows the opposite of what was read as the value wanted: 0 for RGB under 1235, 1 for YCbCr
    // under 1256.
    require(isRGB ? compression_.samplings.is444 : id_ != VC3COMPRESSIONIDVALUE_1256,
        L"According to ST 2019-1:2016 - 7.2.5 CLF (Color Format) shall be ", !isRGB, L" for Compression ID ", id_,
        L".");
    require(!image_.hasBT2020Colors() || compression_.isResolutionIndependent(),
        L"According to ST 2019-1:2016 - 7.2.5 CLV (Color Volume) cannot be ITU-R BT 2020 NCL or ITU-R BT 2020 CL for "
        L"Compression ID ",
        id_, L".");
    require(!isRGB || image_.colorVolume != ColorVolume::BT_2020_CL,
        L"According to ST 2019-1:2016 - 7.2.5 CLV (Color Volume) ITU-R BT 2020-CL cannot be paired with CLF (Color "
        L"Format) RGB for Compression ID ",
        id_, L".");
}

void validateBitstreamConsistency(VC3ImageInformation const& previous, VC3ImageInformation const& current)
{
    using Image = VC3ImageInformation;
    // The member pointer picks the field in both pictures, and its type picks the shown overload.
    // The first difference throws, so later ones go unreported. A changed scan type reads "changed
    // from interlaced 0 to 1."
    auto const check = [&](auto Image::*field, char const* name, wchar_t const* what, wchar_t const* lead = L"") {
        QUORVEL_ENFORCE(InvalidFormat, previous.*field == current.*field,
            (std::string("previousInformation.") + name + " == imageInformation_ -> " + name).c_str(),
            L"Inconsistent " + shown(what) + L" received in bitstream, changed from " + lead + shown(previous.*field) +
                L" to " + shown(current.*field) + L".");
    };
    check(&Image::activeLinesPerFrame, "activeLinesPerFrame", L"ActiveLinesPerFrame");
    check(&Image::samplesPerLine, "samplesPerLine", L"SamplesPerLine");
    check(&Image::bit_depth, "bit_depth", L"ComponentDepth");
    check(&Image::interlaced, "interlaced", L"FrameLayout", L"interlaced ");
    check(&Image::pixelAspectRatio, "pixelAspectRatio", L"PixelAspectRatio");
    check(&Image::colorSpace, "colorSpace", L"Colorspace");
    // An undefined sampling in the previous picture may still become a known one. The reverse is
    // refused, as is a change between two known ones.
    if (previous.chromaSubSampling != ChromaSubSampling::UNDEFINED)
        check(&Image::chromaSubSampling, "chromaSubSampling", L"Colorspace");
    check(&Image::alphaFlag, "alphaFlag", L"AlphaFlag", L"flag value ");
    check(&Image::preMultipliedAlphaFlag, "preMultipliedAlphaFlag", L"AlphaPremultiplied flag", L"flag value ");
}

} // namespace

void StreamValidator::validateStream(
    VC3Header const& header, VC3ImageInformation const& current, VC3ImageInformation const& previous)
{
    // This runs before the table lookup, so that a forbidden or changed ID is reported as such and
    // the header is not judged by the wrong row.
    validateCompressionID(current.compressionID, previous.compressionID);

    HeaderRules rules(header, current);
    rules.validateHeaderSize();
    if (!skipHeaderVersionValidation)
        rules.validateHeaderVersion();
    rules.validateRIRasterConstraints();
    rules.validateBitDepth();
    rules.validateChannelSubsampling();
    rules.validateSourceScanType();
    rules.validateFrameOrFieldEncoding();
    rules.validateFieldFrameCountEncoding();
    // Units coded by frame leave the expectation untouched.
    if (!current.frameEncoding)
        rules.validateFieldOrder(expectedField_);
    rules.validateMacroblockAdaptiveControlFlag();
    rules.validateAlphaSignalling();
    rules.validateColorSignalling();
    // By now expectedField_ has already moved on, so a caller that continues after this exception
    // meets the next field with the right expectation.
    if (!rules.findings().empty())
        QUORVEL_THROW(InvalidFormat,
            L"The following inconsistencies were found while validating the bitstream:" + rules.findings());

    // An ID of 0 means that no header came before, so the first one has nothing to be compared
    // with.
    if (previous.compressionID != 0)
        validateBitstreamConsistency(previous, current);
}

void StreamValidator::validateCompressionID(std::uint32_t compressionID, std::uint32_t previousID) const
{
    bool const isPelluxGX = compressionID == VC3COMPRESSIONIDVALUE_1300 || compressionID == VC3COMPRESSIONIDVALUE_1301;
    // Both IDs have table rows, so without this check they would be accepted like any other. The
    // flag must be set before the first header is validated.
    QUORVEL_ENFORCE(OperationNotAllowed, allowPelluxGX || !isPelluxGX,
        "allowPelluxGX_ || (compressionID_ != VC3COMPRESSIONIDVALUE_1300 && compressionID_ != "
        "VC3COMPRESSIONIDVALUE_1301)",
        L"PelluxGX compression ID value of " + shown(compressionID) + L" not allowed. allowPelluxGX must be set.");
    QUORVEL_ENFORCE(InvalidFormat, previousID == 0 || compressionID == previousID,
        "previousCompressionID == 0 || compressionID_ == previousCompressionID",
        L"Compression ID changed in bitstream from " + shown(previousID) + L" to " + shown(compressionID) + L".");
}

} // namespace Quorvel::GenericContainer::VC3
