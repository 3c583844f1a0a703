/*
 * Writes a group of OP-Atom files, one of pictures and two of sound, and checks that other
 * programs take them for a single clip. Each file has its own builder, sink and creator. An
 * aggregator joins the builders before writing starts, so every file describes the tracks of all.
 * Essence is written to all files first, and only then is each one closed and its partitions
 * updated.
 */
#include <Support/Programs.h>
#include <Support/StandardDictionary.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/OPBuilders/OPAtomAggregator.h>
#include <Quorvel/OPBuilders/OPAtomBuilder.h>

#include <gmock/gmock.h>

#include <list>

namespace Quorvel::Tests {
namespace {

using namespace GenericContainer;
using testing::HasSubstr;

Types::UUID const PRODUCT_UID(KLV::Bytes<16>{}.values);

/// One file of a group.
struct Atom {
    // Sets up everything up to the first written byte. The analyzer is configured before it is
    // preloaded and handed to the wrapper, and the container's source package is entered in the
    // metadata before the container moves into the creator, since it is empty afterwards.
    template <typename Analyzer>
    Atom(Analyzer* essence, std::wstring const& file) : path(file)
    {
        auto const analyzer = share(essence);
        analyzer->wrappingScheme(2);
        analyzer->preload();
        ClipWrapper::Wrapper wrapper(builder.metadata(), analyzer->universalLabel(), 25, nullptr, 0);
        wrapper.addAnalyzer(analyzer, 0, false);
        auto container = wrapper.commit();
        material.addPackage(0, *container->sourcePackage());
        builder.topLevelFilePackage(*container->sourcePackage());
        creator.headerPartitionHasEssence(false);
        creator.addEssenceContainer(
            std::move(container), MXFIO::INDEX_NONE, MXFIO::INDEX_ALL_SEGMENTS, false, MXFIO::SEGMENT_AUTOMATIC);
    }

    // Stops just before the footer and leaves the file open, because the other files of the group
    // are not written yet.
    void writeEssence()
    {
        builder.update();
        while (creator.status() != MXFIO::Creator::BEFORE_FOOTER)
            creator.writeUnit(false);
    }

    // Writes the footer and then goes back to the partition packs already in the file, to bring
    // them up to date with the final metadata. The essence must be complete by then.
    void close()
    {
        builder.update();
        creator.writeUnit(true);
        creator.finishWork(sink);
        for (auto const& [offset, record] : creator.partitionPacks()) {
            sink.seek(offset);
            EXPECT_TRUE(creator.updatePartition(offset, true));
        }
    }

    std::wstring path;
    // The order of the members matters: material and creator are made from builder, and creator
    // also from sink, which needs path.
    OPBuilders::OPAtomBuilder builder{standardDictionary(), L"Host", L"Test", L"1", PRODUCT_UID, nullptr, nullptr, {}};
    OPBuilders::MaterialPackageProxy& material = *builder.createMaterialPackage(Utils::TimeCode(25), 25);
    DataIO::File::FileDataSink sink{path.c_str(), false, -1};
    MXFIO::Creator creator{builder.metadata(), sink, 4096, 0, {}};
};

TEST(OPAtomGroup, IsOneClipForOtherPrograms)
{
    TemporaryFolder folder;
    auto const pictures = ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25:d=2 -bf 2", folder / L"v.m2v");
    auto const plain = ffmpeg("-f lavfi -i sine=r=48000:d=2", folder / L"plain.wav");
    auto const broadcast = ffmpeg(
        "-f lavfi -i sine=r=48000:d=2 -write_bext 1 -metadata coding_history=A=PCM,F=48000", folder / L"broadcast.wav");

    // Atoms hold references to their own members, and the aggregator keeps their addresses. A list
    // builds them in place and does not move them when it grows.
    std::list<Atom> atoms;
    atoms.emplace_back(
        new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(fileSlices(pictures), false, 0xE0), folder / L"1.mxf");
    atoms.emplace_back(new Wave::WaveEssenceAnalyzer(fileSlices(plain)), folder / L"2.mxf");
    atoms.emplace_back(new Wave::WaveEssenceAnalyzer(fileSlices(broadcast)), folder / L"3.mxf");
    OPBuilders::OPAtomAggregator aggregator;
    for (Atom& atom : atoms)
        aggregator.addOPAtomBuilder(&atom.builder);
    aggregator.commit();
    for (Atom& atom : atoms)
        atom.writeEssence();
    // This must remain a second loop. The metadata of each file also covers the tracks of the
    // others, so their essence has to be written before the first file is closed.
    for (Atom& atom : atoms)
        atom.close();

    std::string const umidEntry = "-show_entries format_tags=material_package_umid";
    std::string const umid = ffprobe(umidEntry, atoms.front().path);
    // Two empty answers would be equal as well, so this makes sure that there is an identifier to
    // compare.
    EXPECT_THAT(umid, HasSubstr("0x060A2B34"));
    for (Atom const& atom : atoms) {
        auto const& package = *atom.material.materialPackage();
        // There are three tracks for the three files and one more, and each file lists all four.
        ASSERT_EQ(package.tracksCount(), 4u);
        for (unsigned int id = 0; id < 4; ++id) {
            EXPECT_EQ(package.track(id)->trackID()->value(), id);
            // Two seconds at 25 edit units a second are 50. The sound tracks are counted in these
            // units too, not in samples.
            EXPECT_EQ(package.track(id)->sequence()->duration()->value(), 50);
        }
        EXPECT_EQ(ffprobe(umidEntry, atom.path), umid);
        EXPECT_EQ(ffprobe("-show_entries format=duration", atom.path), "2.000000\n");
        EXPECT_THAT(ffprobe("-show_entries stream=codec_name", atom.path),
            HasSubstr(&atom == &atoms.front() ? "mpeg2video" : "pcm_s16le"));
        // MediaInfo calls a file closed and complete according to its partitions, so this shows
        // that the updates in close() have arrived.
        EXPECT_EQ(outputOf("mediainfo --Inform='General;%Format_Profile%,%Format_Settings%' " + shellWord(atom.path)),
            "OP-Atom,Closed / Complete\n");
    }
}

} // namespace
} // namespace Quorvel::Tests
