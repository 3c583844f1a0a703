/*
 * Builds frames whose data is a grid of H.264 tiles and checks how the analyzer describes, passes
 * on and refuses them. encodeTile() makes real access units, tile() keeps one set of them for the
 * whole run, and gridOf() repeats a unit over the six tiles of a frame. The tests look at the
 * descriptor of the whole picture, at the frame count when metadata is set early or late, and at
 * the messages for grids that cannot form one picture.
 */
#include <Quorvel/GenericContainer/PelluxPacked/PelluxPackedEssenceAnalyzer.h>

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/GenericContainer/PelluxPacked/Labels.h>
#include <Quorvel/GenericContainer/PelluxPacked/StitchedDescriptor.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/PackedFrames.h>
#include <Support/Slices.h>
#include <Support/Wrapping.h>

#include <gmock/gmock.h>

namespace Quorvel::GenericContainer::PelluxPacked {
namespace {

using namespace Tests;
using namespace Metadata::Structural;
using testing::EndsWith;
using testing::HasSubstr;
using Units = std::vector<std::string>;

/// Returns the five access units of an intra-coded tile.
Units encodeTile(std::string const& size)
{
    // -g 1 makes every picture an intra picture, and aud=1 starts each access unit with a
    // delimiter, which the split below depends on. The pixel format gives the 10 bits and 4:2:2
    // sampling that the descriptor is expected to show.
    std::string const stream =
        encoded("-f lavfi -i testsrc2=size=" + size +
                " -frames:v 5 -c:v libx264 -g 1 -pix_fmt yuv422p10le -x264-params aud=1 -f h264");
    std::string const delimiter{0, 0, 0, 1, 9};
    Units units;
    // Searching from start + 1 skips the delimiter at start itself. When no further one is found,
    // end is npos and substr() takes the rest as the last unit.
    for (std::size_t start = 0, end = 0; start != std::string::npos; start = end) {
        end = stream.find(delimiter, start + 1);
        units.push_back(stream.substr(start, end - start));
    }
    return units;
}

Units const& tile()
{
    static Units const units = encodeTile("128x96");
    return units;
}

std::string frameOf(std::string const& data, std::string const& furtherBoxes = "")
{
    // 384x192 is the size of 3 by 2 tiles of 128x96; some tests put other grids into a frame of
    // this size.
    return packedFrame({{"stch", 384, 192, 0, data}}, furtherBoxes);
}

/// Returns a frame of 3 by 2 equal tiles for each unit.
std::string gridOf(Units const& units, std::string const& furtherBoxes = "")
{
    std::string stream;
    for (std::string const& unit : units)
        stream += frameOf(stitchedData(3, 2, Units(6, unit)), furtherBoxes);
    return stream;
}

Analysis analyse(std::string const& stream)
{
    PelluxPackedEssenceAnalyzer analyzer(inPieces(stream, 997), 25, PackedAnalyzerType::Plain);
    return Analysis(analyzer);
}

TEST(StitchedPictures, HaveTheirTrackAndDescriptorWhenTheMultiplexerIsCommitted)
{
    Multiplexer::Mux mux(newHeaderMetadata(), PICTURE_ESSENCE_CONTAINER, 25, nullptr, 0, 1, 256, 256);
    mux.addAnalyzer(share(new PelluxPackedEssenceAnalyzer(inPieces(gridOf(tile())), 25, PackedAnalyzerType::Plain)),
        false, 0, false);
    auto const container = mux.commit();
    auto const& descriptor = dynamic_cast<CDCIEssenceDescriptor const&>(*container->sourcePackage()->descriptor());
    EXPECT_THAT(rasterOf(descriptor), testing::StartsWith("384x192, 2/1, layout 0,"));
    EXPECT_THAT(samplingOf(descriptor), testing::StartsWith("10 bits, subsampling 2 1"));
    EXPECT_EQ(endOf(*descriptor.pictureEssenceCoding()), "03.0e.04.41.01.01.06.01.00");
    EXPECT_EQ(descriptor.displayWidth()->value(), 384);
    EXPECT_NE(descriptor.linkedTrack(), nullptr);
}

TEST(StitchedPictures, ComeOutUnchangedAndAreCountedOnce)
{
    Units withoutLaterParameterSets = tile();
    for (std::size_t i = 1; i < 5; ++i) {
        std::string& unit = withoutLaterParameterSets[i];
        // Keeps the first 6 bytes, a 4-byte start code and the 2-byte delimiter, and removes what
        // stands before the first IDR slice (0x65), parameter sets included.
        unit.erase(6, unit.find(std::string{0, 0, 1, 0x65}) - 6);
    }
    // The units between the first and the last stay empty strings, so 49,998 frames have six tiles
    // without data and must still be counted.
    Units withGaps(50'000);
    withGaps.front() = withGaps.back() = tile()[0];
    struct Row {
        char const* label;
        std::string stream;
        long long frames;
        std::string cutFrame{};
    } const rows[] = {
        {"five frames", gridOf(tile()), 5},
        {"one frame", gridOf({tile()[0]}), 1},
        {"boxes behind the tiles", gridOf(tile(), box("note", "text")), 5},
        {"a cut frame behind", gridOf({tile()[0]}), 1, gridOf({tile()[1]}).substr(0, 1000)},
        {"parameter sets only at the start", gridOf(withoutLaterParameterSets), 5},
        {"many frames of empty tiles", gridOf(withGaps), 50'000},
    };
    for (Row const& row : rows) {
        Analysis const analysis = analyse(row.stream + row.cutFrame);
        // Compared inside EXPECT_TRUE so that a failure does not print whole streams.
        EXPECT_TRUE(analysis.essence() == row.stream) << row.label;
        EXPECT_EQ(analysis.units.size(), row.frames) << row.label;
        EXPECT_EQ(analysis.duration(), row.frames) << row.label;
    }
}

TEST(StitchedPictures, AreCountedOnceWhenTheMetadataIsSetBeforeTheFirstRead)
{
    for (auto const type : {PackedAnalyzerType::Plain, PackedAnalyzerType::PelluxStitched}) {
        auto const metadata = newHeaderMetadata();
        auto* const package =
            dynamic_cast<SourcePackage*>(metadata->createMetadataSet(StructuralMetadataKeys::sourcePackage()));
        PelluxPackedEssenceAnalyzer analyzer(inPieces(gridOf(tile())), 25, type);
        ASSERT_TRUE(analyzer.setMetadata(*metadata, package, 1, 2));
        // The stitched type describes the package already in setMetadata(); the plain one has its
        // descriptor after preload().
        EXPECT_EQ(package->descriptor() != nullptr, type == PackedAnalyzerType::PelluxStitched);
        ASSERT_TRUE(analyzer.preload());
        ASSERT_NE(package->descriptor(), nullptr);

        std::string essence;
        // The unit is reset after each round because nextEditUnit() adds to the data it is given.
        for (EditUnit unit; analyzer.nextEditUnit(unit); unit = {})
            essence += bytesOf(unit.data);
        analyzer.finalize();
        EXPECT_TRUE(essence == gridOf(tile()));
        // The frame read by preload() must not count twice: 5, not 6.
        EXPECT_EQ(dynamic_cast<FileDescriptor&>(*package->descriptor()).containerDuration()->value(), 5);
    }
}

TEST(StitchedPictures, AreRefusedWhenTheirTilesMakeNoPicture)
{
    std::string const& unit = tile()[0];
    std::string const pair = stitchedData(2, 1, {unit, unit});
    // "Found" gives the tiles that could be read whole: cutting one byte from pair leaves 1 of 2,
    // and a tile size of 7 is less than the tile's own header, so 0. In "another coding" the label
    // starts at offset 15 of the data, and its eighth byte becomes 0b.
    struct Row {
        char const* label;
        std::string data;
        wchar_t const* message;
    } const rows[] = {
        {"a short stitching box", pair.substr(0, 30), L"Failed to parse the stitching box from the source."},
        {"another coding", std::string(pair).replace(15 + 7, 1, "\x0B"),
            L"in PelluxStitched stream: 06.0e.2b.34.04.01.01.0b.04.01.02.02.01.32.30.01."},
        {"a claim of many tiles", stitchedData(255, 255, {unit}), L"number of tiles: 65025 (255x255). Found 1."},
        {"a tile beyond the plane", pair.substr(0, pair.size() - 1), L"2 (2x1). Found 1."},
        {"a tile smaller than its header", stitchedData(1, 1, {}) + std::string{7, 0, 0, 0} + "tile", L"Found 0."},
        {"no AVC", stitchedData(2, 1, {unit, "text"}), L"inner bitstream in tile 1 of PelluxStitched stream."},
        {"tiles of two sizes", stitchedData(2, 1, {unit, encodeTile("64x96")[0]}),
            L"Picture descriptor inconsistency between tiles: storedWidth differs between descriptors; sampledWidth"},
    };
    for (Row const& row : rows)
        EXPECT_THAT(failureOf([&] { analyse(frameOf(row.data)); }), HasSubstr(row.message)) << row.label;

    // The second frame is complete in itself with 1 x 1 tiles, but is measured against the 2 x 1
    // grid of the first.
    EXPECT_THAT(failureOf([&] { analyse(frameOf(pair) + frameOf(stitchedData(1, 1, {unit}))); }), EndsWith(L"Found 1."))
        << "The first grid holds for all frames.";
    EXPECT_EQ(analyse(frameOf(stitchedData(0, 3, {}))).package->descriptor(), nullptr) << "a grid of no tiles";
}

TEST(StitchedPictures, NameEachPropertyInWhichTilesDiffer)
{
    auto const metadata = newHeaderMetadata();
    // The return type must be spelled out; a deduced one would drop the reference and return a
    // copy instead of the set in metadata.
    auto const descriptorWith = [&](PictureValues const& values) -> CDCIEssenceDescriptor& {
        auto* const set = metadata->createMetadataSet(StructuralMetadataKeys::cdciEssenceDescriptor());
        describe(dynamic_cast<CDCIEssenceDescriptor&>(*set), values);
        return dynamic_cast<CDCIEssenceDescriptor&>(*set);
    };
    auto& one = descriptorWith({.sampledWidth = 8, .videoLineMap = {{42, 605}}, .aspectRatio = {{16, 9}}});
    auto& other = descriptorWith({.videoLineMap = {{43, 606}}});
    // 32/18 equals 16/9, so the aspect ratio must stay out of the report although the numbers
    // differ.
    setProperty(other, &CDCIEssenceDescriptor::aspectRatio, Types::Rational(32, 18));
    // Leaves one line of two, which gives the difference in count; 43 against 42 gives the one in
    // values.
    other.removeVideoLineMap(1);
    describe(other, CDCIValues{.colorRange = 1});
    EXPECT_EQ(PelluxStitchedExtension::comparePictureDescriptors(one, other),
        L"sampledWidth differs between descriptors; videoLineMapCount differs between descriptors; "
        L"videoLineMap differs between descriptors; colorRange differs between descriptors; ");
}

} // namespace
} // namespace Quorvel::GenericContainer::PelluxPacked
