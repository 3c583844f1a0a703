/*
 * Builds an OP-Atom file in memory from three AVC-Intra 50 frames and checks that both kinds of
 * reader give the frames back, first from the start and then after seeks. `p2File` takes the
 * stream through an analyzer, a wrapper and a file creator. The test cuts the frames it expects
 * straight out of the same stream, so the two sides meet only in the comparison.
 */
#include "Streams.h"

#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>
#include <Quorvel/GenericContainer/MPEG/AVC/P2AVCIntraIndexTableGenerator.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/OPBuilders/OPAtomBuilder.h>
#include <Support/Essence.h>
#include <Support/MemoryFile.h>
#include <Support/Reading.h>
#include <Support/StandardDictionary.h>
#include <Support/Wrapping.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests::AVC {
namespace {

using GenericContainer::MPEG::AVC::P2AVCIntraIndexTableGenerator;
using namespace Metadata::Structural;

// In the encoder's stream each frame takes 512 + 280576 = 281088 bytes, so frame i starts at i *
// 281088. The expected frames and the byte count given to the generator both rest on these sizes.
constexpr std::size_t HEADER_SIZE = 512;
constexpr std::size_t FRAME_SIZE = 280'576;

/// Returns an OP-Atom file in which only the first frame keeps its header. The generator is told `essenceByteCount`.
std::vector<std::uint8_t> p2File(std::string const& stream, std::uint64_t essenceByteCount)
{
    auto const analyzer = share(new AVCEssenceAnalyzer(inPieces(stream), 0xE0, false));
    asAVCIntra(*analyzer);
    analyzer->wrappingScheme(2);
    analyzer->stripMultipleSPSPPSHeaderData(true);

    OPBuilders::WrappingContext const version(1, 3);
    OPBuilders::OPAtomBuilder builder(standardDictionary(), L"Company", L"Product", L"1",
        Types::UUID(std::array<std::uint8_t, 16>{1}.data()), nullptr, nullptr, version);
    GenericContainer::ClipWrapper::Wrapper wrapper(builder.metadata(), analyzer->universalLabel(), 25, nullptr, 0);
    wrapper.addAnalyzer(analyzer, 0, false);
    auto container = wrapper.commit();
    // This and the linking of the packages come before the container is moved into the creator,
    // because `container` must not be used after that.
    container->indexTableGenerator(std::make_unique<P2AVCIntraIndexTableGenerator>(*analyzer, essenceByteCount));

    SourcePackage const& package = *container->sourcePackage();
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(package, tracks);
    builder.createMaterialPackage(Utils::TimeCode(25), 25)->addTrack(0, nullptr)->addClip(package, *tracks.front());
    builder.topLevelFilePackage(package);

    MemoryFile file;
    MXFIO::Creator creator(builder.metadata(), file, 4096, 0, version);
    creator.addEssenceContainer(
        std::move(container), MXFIO::INDEX_NEW_SEGMENTS, MXFIO::INDEX_NEW_SEGMENTS, false, MXFIO::SEGMENT_AUTOMATIC);
    builder.update();
    while (creator.status() != MXFIO::Creator::BEFORE_FOOTER)
        creator.writeUnit(false);
    builder.update();
    creator.writeUnit(true);
    creator.finishWork(file);
    // An MXF partition pack names the offset of the footer, which is known only once the file is
    // laid out, so the packs are updated at the end.
    for (auto const& [offset, record] : creator.partitionPacks()) {
        file.seek(offset);
        EXPECT_TRUE(creator.updatePartition(offset, true));
    }
    return {file.bytes.begin(), file.bytes.end()};
}

TEST(P2AVCIntraIndex, LeadsTheReaderToEveryFrame)
{
    std::string const& stream = intra50Stream();
    auto const laterFrame = [&](int i) {
        return stream.substr(i * (HEADER_SIZE + FRAME_SIZE) + HEADER_SIZE, FRAME_SIZE);
    };
    // Only the first frame has its header, so the essence takes 281088 + 2 * 280576 = 842240
    // bytes, the same as HEADER_SIZE + 3 * FRAME_SIZE below.
    std::vector<std::string> const frames = {stream.substr(0, HEADER_SIZE + FRAME_SIZE), laterFrame(1), laterFrame(2)};

    constexpr std::uint64_t UNKNOWN = 0;
    for (std::uint64_t const essenceByteCount : {HEADER_SIZE + 3 * FRAME_SIZE, UNKNOWN}) {
        std::vector<std::uint8_t> const bytes = p2File(stream, essenceByteCount);
        for (ReaderKind const kind : {ReaderKind::READER, ReaderKind::READER2}) {
            SCOPED_TRACE(std::to_string(essenceByteCount) + (kind == ReaderKind::READER ? ", Reader" : ", Reader2"));
            OpenFile const file(bytes, kind);
            auto const reader = file.essence();
            EXPECT_TRUE(each(readAll(*reader), &Delivery::bytes) == frames);
            // One reader goes to the last frame, back to the first and then to the middle one.
            // Each read runs to the end, so the seek to frame 1 must yield two frames.
            for (int const frame : {2, 0, 1}) {
                ASSERT_TRUE(reader->seek({frame, 25})) << "frame " << frame;
                EXPECT_TRUE(
                    each(readAll(*reader), &Delivery::bytes) == std::vector(frames.begin() + frame, frames.end()))
                    << "from frame " << frame;
            }
        }
    }
}

} // namespace
} // namespace Quorvel::Tests::AVC
