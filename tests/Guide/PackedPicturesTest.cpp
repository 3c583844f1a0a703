// The first part of this file is the code of docs/packed-pictures.md. It uses the library as a host does.

#include "Guide.h"

#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <gtest/gtest.h>

namespace {

using namespace GenericContainer;

struct PictureFormat {
    std::uint32_t bits; // 8 for UYVY, 10 for v210
    std::uint32_t width, height;
    Templates::Rational<int> rate;
    Templates::Rational<int> aspectRatio;
    FrameLayoutModes layout; // FrameLayoutModes::FullFrame, or MixedFields for interlaced pictures
    // These are the first lines of both fields in the video signal: {42, 0} for 1080p, {26, 0} for 720p, {21, 584} for
    // 1080i, {23, 336} for 576i, {23, 286} for 480i, and else {0, 0}.
    int firstLines[2];
};

class RawCollector : public MetadataBuilder {
public:
    using MetadataBuilder::MetadataBuilder;

    void receive(PictureFormat const& format, Types::UniversalLabel const& container)
    {
        if (!countUnit(DataDefinitionULs::picture(), format.rate))
            return;
        constexpr KLV::ValueLabel<"0a.04.01.02.01.01.02.01.01"> UYVY;
        constexpr KLV::ValueLabel<"0a.04.01.02.01.01.02.02.01"> V210;
        auto& descriptor = createDescriptor<CDCIEssenceDescriptor>(
            StructuralMetadataKeys::cdciEssenceDescriptor(), container, format.rate);
        Types::UInt8 const layout(static_cast<unsigned char>(format.layout));
        Types::UInt32 const width(format.width), height(format.height), horizontal(2), vertical(1);
        std::uint32_t const scale = format.bits == 10 ? 4 : 1;
        Types::UInt32 const depth(format.bits), black(16 * scale), white(235 * scale), colors(224 * scale + 1);
        Types::Rational const aspectRatio(format.aspectRatio);
        descriptor.pictureEssenceCoding(format.bits == 10 ? &V210() : &UYVY());
        descriptor.frameLayout(&layout);
        descriptor.storedWidth(&width);
        descriptor.storedHeight(&height);
        descriptor.aspectRatio(&aspectRatio);
        descriptor.addVideoLineMap(0, Types::Int32(format.firstLines[0]));
        descriptor.addVideoLineMap(1, Types::Int32(format.firstLines[1]));
        descriptor.componentDepth(&depth);
        descriptor.horizontalSubsampling(&horizontal);
        descriptor.verticalSubsampling(&vertical);
        descriptor.blackRefLevel(&black);
        descriptor.whiteRefLevel(&white);
        descriptor.colorRange(&colors);
    }
};

class RawCodec : public EssenceAnalyzer_impl {
public:
    RawCodec(EssenceAnalyzer& owner, SharedPtr<DataIO::SliceSource> input, PictureFormat const& format)
        : EssenceAnalyzer_impl(owner, std::move(input)),
          format_(format)
    {
        editRate_ = format.rate;
    }

    Types::UniversalLabel getUniversalLabel() const override
    {
        constexpr KLV::ValueLabel<"0a.0d.01.03.01.02.05.00.01"> FRAME_WRAPPED;
        constexpr KLV::ValueLabel<"0a.0d.01.03.01.02.05.00.02"> CLIP_WRAPPED;
        return wrappingScheme() == 2 ? CLIP_WRAPPED() : FRAME_WRAPPED();
    }
    bool isCBE() const override { return true; }
    int boundedEditUnitSize() const override
    {
        std::uint32_t const lineSize = format_.bits == 10 ? (format_.width + 47) / 48 * 128 : 2 * format_.width;
        return static_cast<int>(lineSize * format_.height);
    }

private:
    bool synchronize(unsigned long long, DataIO::SyncResult&) override { return reader().hasData(); }
    std::unique_ptr<DataIO::Slice> readHeader() override { return nullptr; }
    bool decodeHeader(DataIO::Slice const&) override { return true; }
    void readBody(DataIO::Chain& body) override { body.push_back(reader().readAligned(boundedEditUnitSize())); }
    bool validateBody(DataIO::Chain const&) override { return true; }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<RawCollector>(setup);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const pictures = collector<RawCollector>())
            pictures->receive(format_, getUniversalLabel());
    }

    PictureFormat format_;
};

class RawAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    RawAnalyzer(SharedPtr<DataIO::SliceSource> input, PictureFormat const& format)
        : AnalyzerFacade(std::in_place_type<RawCodec>, std::move(input), format)
    {
    }
    void wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); } // 1: frame wrapping, 2: clip wrapping

    unsigned char itemTypeIdentifier() const override { return 0x15; }
    unsigned char essenceElementType() const override { return impl().wrappingScheme() == 2 ? 0x03 : 0x02; }
};

void wrapHD(wchar_t const* frames, wchar_t const* output, Dictionary const& dictionary)
{
    PictureFormat const format{8, 1920, 1080, 25, {16, 9}, FrameLayoutModes::FullFrame, {42, 0}};
    wrap({Analyzer(new RawAnalyzer(openFile(frames), format))}, output, dictionary);
}

// The tests begin here.

using namespace Tests;

/// Makes raw frames with a last one that is cut short, wraps them, and lets ffmpeg read size, rate and pictures.
template <typename Wrap>
void expectToBeShown(std::string const& source, std::string const& encoder, std::string const& pixels, Wrap const& wrap)
{
    SCOPED_TRACE(source + " " + encoder);
    TemporaryFolder const folder;
    std::wstring const frames = folder / L"frames";
    std::wstring const pictures = folder / L"pictures.mxf";
    std::string const sums = " -pix_fmt " + pixels + " -f framemd5";
    std::wstring const expected = ffmpeg("-f lavfi -i " + source + " -frames:v 2 -pix_fmt " + pixels + " -c:v " +
                                             encoder + " -f rawvideo " + shellWord(frames) + " -frames:v 2" + sums,
        folder / L"expected");
    writeString(frames, readString(frames) + "a last frame that is cut short");
    wrap(frames.c_str(), pictures.c_str());
    EXPECT_EQ(readString(ffmpeg("-i " + shellWord(pictures) + sums, folder / L"shown")), readString(expected));
}

TEST(PackedPictures, HaveAnAlternativeThatOtherProgramsShow)
{
    Dictionary const dictionary = loadDictionary(dictionaryFile().c_str());
    expectToBeShown("testsrc2=s=1920x1080:r=25", "rawvideo", "uyvy422",
        [&](wchar_t const* frames, wchar_t const* output) { wrapHD(frames, output, dictionary); });

    Templates::Rational<int> const rate(30000, 1001);
    auto const wrapClip = [&](unsigned int bits) {
        return [bits, rate](wchar_t const* frames, wchar_t const* output) {
            PictureFormat const format{bits, 320, 240, rate, {4, 3}, FrameLayoutModes::FullFrame, {0, 0}};
            SharedPtr<RawAnalyzer> const analyzer(new RawAnalyzer(openFile(frames), format));
            analyzer->wrappingScheme(2);
            wrapIntoFile({analyzer}, output, {.layout = Layout::CLIP_WRAPPED, .rate = rate});
        };
    };
    expectToBeShown("testsrc2=s=320x240:r=30000/1001", "rawvideo", "uyvy422", wrapClip(8));
    expectToBeShown("smptebars=s=320x240:r=30000/1001", "v210", "yuv422p10le", wrapClip(10));
}

} // namespace
