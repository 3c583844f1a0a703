/*
 * Uses MetadataAS11Helper the way a host does that has its own multiplexer and creator. The
 * fixture builds the metadata for a picture and a sound track and gives it to the helper. A test
 * then adds tracks, segments and values, and either calls postProcess() and looks at the metadata
 * in memory, or calls write() and reads the finished file back. The helper takes metadata once and
 * post-processes once, and the partitions may be processed only after that, so the order of the
 * calls is itself under test.
 */
#include "Programme.h"

#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/MXFIO/AS11/MetadataAS11Helper.h>
#include <Quorvel/Metadata/AS11/CoreMetadataKeys.h>
#include <Quorvel/Metadata/AS11/SegmentationMetadataKeys.h>
#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>
#include <Quorvel/Types/Values.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::AS11;
using namespace Metadata::Structural;
using namespace MXFIO::AS11;
using testing::ElementsAre;
using testing::HasSubstr;
using Types::UniversalLabel;

/// This is a host that writes one second of pictures and sound by itself, behind a run-in. Its source tracks have the
/// IDs 0 for the timecode, 1 and 2, and its material tracks 3 for the timecode, 4 and 5.
struct AS11Helper : testing::Test {
    AS11Helper()
    {
        using namespace GenericContainer;
        Multiplexer::Mux mux(metadata, Wrappings::multipleWrapping(), 25, nullptr, 0, 0, 1, 1);
        auto const pictures = inPieces(dataBytes(L"mpeg2-open-gop.m2v"));
        mux.addAnalyzer(share(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(pictures, false, 0xE0)), false, 0, false);
        mux.addAnalyzer(share(new Wave::WaveEssenceAnalyzer(inPieces(wave(440)))), false, 0, false);
        essence = mux.commit();
        filePackage = essence->sourcePackage();
        builder.createMaterialPackage(Utils::TimeCode(25), 25, 0, 3)->addPackage(0, *filePackage);
        // The builder completes the packages before the helper sees the metadata.
        builder.update();
        helper.setMetadata(metadata);
    }

    // The segment is made first and is still empty. The visitor then puts the framework on it.
    void addSegment(Track* track, unsigned int start, unsigned int duration, Visitor const& visitor)
    {
        visitor->visit(metadata.get(), helper.createSegment(start, duration, track));
    }

    // A static track has no timeline, so its segment starts at 0 and has the duration 0.
    void addStaticTrack(wchar_t const* name, Visitor const& visitor)
    {
        addSegment(helper.createDescriptiveMetadataTrack(name, Metadata::STATIC_TRACK), 0, 0, visitor);
    }

    Track* addSegmentationTrack()
    {
        return helper.createDescriptiveMetadataTrack(L"AS_11_Segmentation", Metadata::TIMELINE_TRACK);
    }

    // Writes the whole file and lets the helper finish it. It moves the essence away, so a test
    // can call it only once, after everything has been added.
    void write(std::uint64_t spareSpace)
    {
        // The run-in shifts everything by 100 bytes. Offsets of partitions do not include it, so
        // startOffset() has to be added before each seek, or the loop below would write to the
        // wrong places.
        std::vector<std::uint8_t> const runIn(100, 'r');
        file.write(runIn.data(), runIn.size());
        MXFIO::Creator creator(metadata, file, spareSpace, 0, {});
        creator.footerHasMetadata(false);
        creator.addEssenceContainer(
            std::move(essence), MXFIO::INDEX_NONE, MXFIO::INDEX_ALL_SEGMENTS, false, MXFIO::SEGMENT_AUTOMATIC);
        while (creator.writeUnit(false) != MXFIO::Creator::BEFORE_FOOTER) {
        }
        // The essence is complete at this point, so the builder can bring the metadata up to date
        // before the footer is written.
        builder.update();
        creator.writeUnit(true);
        helper.setCreator(&creator);
        // The metadata must be final before the loop rewrites the partitions. The helper changes
        // the partition packs in the file after that, as the loop would otherwise write over its
        // changes.
        helper.postProcess();
        for (auto const& [offset, record] : creator.partitionPacks()) {
            file.seek(creator.startOffset() + offset);
            creator.updatePartition(offset, true);
        }
        helper.postProcessPartitions(file);
        EXPECT_EQ(file.bytes.substr(0, 100), std::string(100, 'r'));
        // Nothing has touched the run-in. It is removed so that the tests can read the file from
        // its header on.
        file.bytes.erase(0, 100);
    }

    OPBuilders::GenericOPBuilder builder{standardDictionary(), L"Host", L"Test", L"1",
        Types::UUID(Wrappings::multipleWrapping().rawBuffer()), nullptr, nullptr, false, false, {}};
    Header const metadata = builder.metadata();
    std::unique_ptr<GenericContainer::Source> essence;
    // Points into the metadata, which owns the package.
    SourcePackage* filePackage = nullptr;
    MetadataAS11Helper helper;
    MemoryFile file;
};

TEST_F(AS11Helper, MakesAHostsFileAClosedAS11File)
{
    metadata->addMetadataListener(share(new Metadata::Listeners::MetadataSetRelationshipManager(metadata.get())), true);
    std::wstring title = L"Title";
    helper.setTitle(title.c_str());
    // The buffer changes after the call. The report must still show "Title", so the helper has to
    // keep a copy of the text.
    title = L"Other";
    // This is the UK DPP scheme as text. It is the only one in the preface at the end, although
    // core and segmentation frameworks are present too: the helper lists what the host names.
    helper.addScheme(L"06.0e.2b.34.04.01.01.01.0d.0c.01.01.01.00.00.00");
    helper.reOrderTrack(1);
    addStaticTrack(L"AS_11_Core", coreFramework());
    addSegment(addSegmentationTrack(), 5, 10, partFramework(1, 1)); // It has no rate yet when the next track needs one.
    addStaticTrack(L"UKDPP", ukdppFramework());
    write(4096);

    EXPECT_THAT(
        mediaInfoOf(file.bytes), testing::AllOf(HasSubstr("Closed / Complete"), HasSubstr("Format version: 1.3"),
                                     HasSubstr("Programme Title: Title"), HasSubstr("Ident Clock Start: 00:01:30:00"),
                                     HasSubstr("1: 00:00:00:05 + 00:00:00:10")));
    EXPECT_THAT(partitionsOf(file.bytes), testing::Each(HasSubstr("closed complete 1.3")));

    auto const header = headerIn(file.bytes);
    // The 9 is the next free number after the three tracks that were added as 6, 7 and 8. In the
    // source package the timecode track leaves the ID 0 and takes 3, while pictures and sound keep
    // 1 and 2.
    EXPECT_THAT(trackIDsOf(materialOf(*header)), ElementsAre(4, 5, 9, 6, 7, 8));
    SourcePackage const& source = *packagesOf<SourcePackage>(*header).at(0);
    EXPECT_THAT(trackIDsOf(source), testing::UnorderedElementsAre(1, 2, 3));
    EXPECT_THAT(soundOrderOf(*header), ElementsAre(1));
    // The pictures last 25 frames. The part ends at 5 + 10 = 15, so a filler of 10 has to complete
    // the sequence.
    EXPECT_THAT(segmentationOf(*header), ElementsAre("filler 5, part 10, filler 10 = 25"));
    EXPECT_EQ(dynamic_cast<TimelineTrack&>(trackNamed(*header, L"AS_11_Segmentation")).editRate()->value(), 25);
    EXPECT_EQ(
        dynamic_cast<CDCIEssenceDescriptor&>(*fileDescriptorForTrack(source, 1)).activeFormatDescriptor()->value(), 20);
    EXPECT_EQ(existingPreface(*header).version()->minor(), 3);
    ASSERT_EQ(existingPreface(*header).dmSchemesCount(), 1U);
    EXPECT_EQ(*existingPreface(*header).dmScheme(0), UniversalLabel(UKDPPMetadataKeys::udkpp_scheme()));
}

TEST_F(AS11Helper, AHeaderThatWasNotRewrittenIsNotCalledClosed)
{
    addStaticTrack(L"AS_11_Core", coreFramework());
    // With no spare space, metadata that has grown since the header was written cannot take its
    // place. The helper may then raise the version to 1.3, but the header has to stay open and
    // incomplete.
    helper.setTitle(L"A title that does not fit into the header");
    write(0);
    EXPECT_THAT(partitionsOf(file.bytes).front(), HasSubstr("header open incomplete 1.3"));
}

TEST_F(AS11Helper, OnlyTheClipsOfARenumberedTrackFollowIt)
{
    Sequence& sequence = *materialOf(*metadata).track(0U)->sequence();
    // Both clips name track 0, but only the second refers to the file package. When the timecode
    // track there changes from 0 to 3, the second clip has to follow, and the first must keep its
    // 0.
    SourceClip* const blank = addSourceClip(*metadata, &sequence, *sequence.dataDefinition(), 0, 1);
    SourceClip* const follower = addSourceClip(*metadata, &sequence, *sequence.dataDefinition(), 0, 1);
    follower->sourcePackage(filePackage);
    auto& sound = dynamic_cast<WAVEAudioEssenceDescriptor&>(*fileDescriptorForTrack(*filePackage, 2));
    // The helper must replace the sampling rate by the edit rate of 25 and remove the two levels.
    setProperty(sound, &WAVEAudioEssenceDescriptor::sampleRate, Types::Rational(48000, 1));
    setProperty(sound, &WAVEAudioEssenceDescriptor::audioRefLevel, Types::Int8(-18));
    setProperty(sound, &WAVEAudioEssenceDescriptor::dialNorm, Types::Int8(-23));
    helper.postProcess();

    EXPECT_EQ(follower->sourceTrack()->value(), 3U);
    EXPECT_EQ(blank->sourceTrack()->value(), 0U);
    EXPECT_EQ(sound.sampleRate()->value(), 25);
    EXPECT_EQ(sound.audioRefLevel(), nullptr);
    EXPECT_EQ(sound.dialNorm(), nullptr);
}

// Nothing is written here, so the programme has no length that a last filler could reach up to.
TEST_F(AS11Helper, WithoutADurationTheSequenceEndsWithItsLastPart)
{
    helper.createSegment(5, 10, addSegmentationTrack());
    helper.postProcess();
    EXPECT_THAT(segmentationOf(*metadata), ElementsAre("filler 5, part 10 = 15"));
}

TEST_F(AS11Helper, ReportsAHostsMistakes)
{
    EXPECT_EQ(exceptionOf([&] { helper.setMetadata(metadata); }), L"OperationNotAllowed");
    EXPECT_EQ(exceptionOf([&] { helper.postProcessPartitions(file); }), L"OperationNotAllowed");
    // The package already has tracks, but the index counts only those that the helper has made.
    // After the first one is made, index 0 returns it.
    EXPECT_EQ(exceptionOf([&] { helper.getTrack(0); }), L"IndexOutOfBounds");
    EXPECT_EQ(exceptionOf([&] { MetadataAS11Helper().postProcess(); }), L"OperationNotAllowed");

    Track* const track = helper.createDescriptiveMetadataTrack(L"AS_11_Core", Metadata::STATIC_TRACK);
    EXPECT_EQ(helper.getTrack(0), track);
    DMSegment* const segment = helper.createSegment(0, 0, track);
    // This failed call does not use up the single post-processing: the call further down succeeds
    // once the framework exists.
    EXPECT_EQ(exceptionOf([&] { helper.postProcess(); }), L"NotFound") << "The segment has no framework.";
    UniversalLabel const abstract(SegmentationMetadataKeys::segmentationFramework());
    EXPECT_EQ(exceptionOf([&] { helper.createFramework(segment, abstract); }), L"NotFound");

    auto* const core = helper.createFramework(segment, UniversalLabel(CoreMetadataKeys::as11coreFramework()));
    UniversalLabel const genre(UKDPPMetadataKeys::ukdpp_genre());
    UniversalLabel const shim(CoreMetadataKeys::as_11_shim_name());
    // The genre belongs to the UK DPP framework, so the core framework does not know it. The shim
    // name is known but is a text, so a number is refused with another exception.
    EXPECT_EQ(exceptionOf([&] { helper.addValueToFramework(core, L"Drama", genre); }), L"NotFound");
    EXPECT_EQ(exceptionOf([&] { helper.addValueToFramework(core, 7U, shim); }), L"InvalidChange");
    helper.postProcess();
    EXPECT_EQ(exceptionOf([&] { helper.postProcess(); }), L"OperationNotAllowed");

    MetadataAS11Helper other;
    other.setMetadata(newHeaderMetadata());
    // On this bare metadata the result is null and no exception, so a host has to check it.
    EXPECT_EQ(other.createDescriptiveMetadataTrack(L"UKDPP", Metadata::STATIC_TRACK), nullptr);
    // The label is too short, but addScheme() accepts it. The fault is reported by postProcess().
    other.addScheme(L"06.0e");
    EXPECT_THAT(exceptionOf([&] { other.postProcess(); }), testing::AnyOf(L"InvalidLabel", L"InvalidLength"));
}

} // namespace
} // namespace Quorvel::Tests
