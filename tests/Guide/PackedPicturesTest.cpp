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
    std::uint32_t width, height;
    Templates::Rational<int> rate;
    Templates::Rational<int> aspectRatio;
    FrameLayoutModes layout; // FrameLayoutModes::FullFrame, or MixedFields for interlaced pictures
    // These are the first lines of both fields in the video signal: {42, 0} for 1080p, {26, 0} for 720p, {21, 584} for
    // 1080i, {23, 336} for 576i, {23, 286} for 480i, and else {0, 0}.
    int firstLines[2];
};

class UYVYCollector : public MetadataBuilder {
public:
    using MetadataBuilder::MetadataBuilder;

    void receive(PictureFormat const& format, Types::UniversalLabel const& container)
    {
        if (!countUnit(DataDefinitionULs::picture(), format.rate))
            return;
        constexpr KLV::ValueLabel<"0a.04.01.02.01.01.02.01.01"> UYVY;
        auto& descriptor = createDescriptor<CDCIEssenceDescriptor>(
            StructuralMetadataKeys::cdciEssenceDescriptor(), container, format.rate);
        Types::UInt8 const layout(static_cast<unsigned char>(format.layout));
        Types::UInt32 const width(format.width), height(format.height), depth(8), horizontal(2), vertical(1);
        Types::UInt32 const black(16), white(235), colors(225);
        Types::Rational const aspectRatio(format.aspectRatio);
        descriptor.pictureEssenceCoding(&UYVY());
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

class UYVYCodec : public EssenceAnalyzer_impl {
public:
    UYVYCodec(EssenceAnalyzer& owner, SharedPtr<DataIO::SliceSource> input, PictureFormat const& format)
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
    int boundedEditUnitSize() const override { return static_cast<int>(2 * format_.width * format_.height); }

private:
    bool synchronize(unsigned long long, DataIO::SyncResult&) override { return reader().hasData(); }
    std::unique_ptr<DataIO::Slice> readHeader() override { return nullptr; }
    bool decodeHeader(DataIO::Slice const&) override { return true; }
    void readBody(DataIO::Chain& body) override { body.push_back(reader().readAligned(boundedEditUnitSize())); }
    bool validateBody(DataIO::Chain const&) override { return true; }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<UYVYCollector>(setup);
    }
    void updateMetadata(DataIO::Chain const&) override
    {
        if (auto* const pictures = collector<UYVYCollector>())
            pictures->receive(format_, getUniversalLabel());
    }

    PictureFormat format_;
};

class UYVYAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    UYVYAnalyzer(SharedPtr<DataIO::SliceSource> input, PictureFormat const& format)
        : AnalyzerFacade(std::in_place_type<UYVYCodec>, std::move(input), format)
    {
    }
    void wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); } // 1: frame wrapping, 2: clip wrapping

    unsigned char itemTypeIdentifier() const override { return 0x15; }
    unsigned char essenceElementType() const override { return impl().wrappingScheme() == 2 ? 0x03 : 0x02; }
};

// The tests begin here.

using namespace Tests;

TEST(PackedPictures, HaveAnAlternativeThatOtherProgramsShow)
{
    TemporaryFolder const folder;
    std::wstring const input = folder / L"frames.uyvy";
    ffmpeg("-f lavfi -i testsrc2=s=320x240 -frames:v 4 -pix_fmt uyvy422 -f rawvideo", input);
    std::string const frames = readString(input);
    writeString(input, frames + "a last frame that is cut short");

    std::wstring const output = folder / L"pictures.mxf";
    for (Layout const layout : {Layout::FRAME_WRAPPED, Layout::CLIP_WRAPPED}) {
        for (auto const& [rate, text] :
            {std::pair(Templates::Rational<int>(25), "25/1"), {{30000, 1001}, "30000/1001"}}) {
            SCOPED_TRACE(text);
            SharedPtr<UYVYAnalyzer> const analyzer(new UYVYAnalyzer(
                openFile(input.c_str()), {320, 240, rate, {4, 3}, FrameLayoutModes::FullFrame, {0, 0}}));
            analyzer->wrappingScheme(layout == Layout::CLIP_WRAPPED ? 2 : 1);
            wrapIntoFile({analyzer}, output, {.editRate = rate, .layout = layout});

            EXPECT_EQ(ffprobe("-count_packets -show_entries stream=width,height,pix_fmt,r_frame_rate,nb_read_packets",
                          output),
                "320,240,uyvy422," + std::string(text) + ",4\n");
            EXPECT_TRUE(readString(ffmpeg("-i " + shellWord(output) + " -f rawvideo", folder / L"decoded")) == frames);
        }
    }
}

} // namespace
