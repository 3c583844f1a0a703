// The whole road from essence analyzers to a closed and complete file.

#include "Wrap.h"

#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/OPBuilders/GenericOPBuilder.h>
#include <Quorvel/OPBuilders/OPAtomBuilder.h>
#include <Quorvel/Version.h>

#include <algorithm>

namespace Wrap {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Container = std::unique_ptr<GenericContainer::Source>;
using HeaderMetadata = Templates::SharedPtr<Metadata::PartitionMetadata>;

namespace {

constexpr wchar_t COMPANY[] = L"Quorvel";
constexpr wchar_t PRODUCT[] = L"wrap";
Types::UUID const PRODUCT_UID(KLV::Bytes("7b.1c.52.0e.93.6a.4d.21.b8.5f.0c.e4.71.a9.36.d2").values);
constexpr OPBuilders::WrappingContext FORMAT_VERSION(1, 3);

/// The header metadata grows a little while the essence is written, since descriptors learn statistics.
constexpr std::uint64_t SPARE_BYTES = 4096;
constexpr int SECONDS_PER_PARTITION = 10;
constexpr unsigned int TIMECODE_TRACK_ID = 1;
/// An analyzer may make several tracks, so the IDs of two analyzers lie this far apart.
constexpr unsigned int TRACK_ID_STEP = 256;

/// Lets the timecode of the essence start the file's, or else 00:00:00:00, and run on without jumps.
template <typename ContainerBuilder>
void makeTimecodeContinuous(ContainerBuilder& builder)
{
    builder.defaultStartTimecode(/*overrideEssence*/ false, 0, 0, 0, 0);
    builder.suppressTimecodeDiscontinuities(true);
}

/// Sound may have a single sample for its edit unit, as is usual in OP-Atom files. To take 1/25 s at a time is much
/// faster then, and gives the same file.
void groupSamples(GenericContainer::EssenceAnalyzer& analyzer, Rate const& editRate)
{
    auto* const sound = dynamic_cast<GenericContainer::SoundAnalyzer*>(&analyzer);
    if (sound && sound->audioSamplingRate() == editRate)
        sound->groupEditUnits(std::max(editRate.numerator() / 25, 1));
}

/// Makes the essence container, and its source package in the header metadata.
Container makeContainer(HeaderMetadata const& metadata, std::vector<Analyzer> const& analyzers, Options const& options)
{
    // Only the multiple descriptor has this label. The label of each track comes from its analyzer.
    auto const& label = Wrappings::multipleWrapping();
    if (options.layout == Layout::FRAME_WRAPPED) {
        GenericContainer::Multiplexer::Mux mux(metadata, label, options.editRate, /*packageUID*/ nullptr, 0,
            TIMECODE_TRACK_ID, TRACK_ID_STEP, TRACK_ID_STEP);
        makeTimecodeContinuous(mux);
        for (Analyzer const& analyzer : analyzers)
            mux.addAnalyzer(analyzer, /*pad*/ false, /*temporalOffset*/ 0, /*precharge*/ false);
        return mux.commit();
    }
    GenericContainer::ClipWrapper::Wrapper wrapper(metadata, label, options.editRate, nullptr, /*clipLength*/ 0);
    makeTimecodeContinuous(wrapper);
    for (Analyzer const& analyzer : analyzers) {
        groupSamples(*analyzer, options.editRate);
        wrapper.addAnalyzer(analyzer, /*temporalOffset*/ 0, /*precharge*/ false);
    }
    return wrapper.commit();
}

/// The start and the rate of the material package's timecode track.
struct Timecode {
    Utils::TimeCode start;
    Rate rate;
};

/// A package has no timecode at an audio sampling rate, which a sound file may have as its edit rate.
Timecode timecodeOf(SourcePackage const& package, Rate const& editRate)
{
    Utils::TimeCode const start = startTimecode(package);
    return start.isDefined() ? Timecode{start, editRate} : Timecode{Utils::TimeCode(25), 25};
}

/// A content package has its pictures first, but the TrackIDs follow the order in which the analyzers were added.
void addTracks(OPBuilders::MaterialPackageProxy& material, SourcePackage const& source)
{
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(source, tracks);
    tracks.sort([](Track const* a, Track const* b) { return a->trackID()->value() < b->trackID()->value(); });
    for (Track const* const track : tracks)
        material.addTrack(0, nullptr)->addClip(source, *track);
}

/// Rewrites what was not known when it was written: the lengths of clips, the durations and the footer's offset.
void close(MXFIO::Creator& creator, DataIO::RandomAccessDataSink& sink)
{
    creator.finishWork(sink);
    for (auto const& [offset, record] : creator.partitionPacks()) {
        sink.seek(creator.startOffset() + offset);
        if (!creator.updatePartition(offset, /*closed*/ true))
            throw Exceptions::InvalidState("The header metadata has outgrown its space.", __FILE__, __LINE__);
    }
}

template <typename Builder>
void write(Builder& builder, Container container, DataIO::RandomAccessDataSink& sink, Layout layout)
{
    MXFIO::Creator creator(builder.metadata(), sink, SPARE_BYTES, 0, FORMAT_VERSION);
    creator.headerPartitionHasEssence(false);
    creator.masterSecondsPerPartition(SECONDS_PER_PARTITION);
    // Each partition has the index of the essence before it. A clip is never cut, so its index stands in the footer.
    auto const bodyIndex = layout == Layout::FRAME_WRAPPED ? MXFIO::INDEX_NEW_SEGMENTS : MXFIO::INDEX_NONE;
    creator.addEssenceContainer(
        std::move(container), bodyIndex, MXFIO::INDEX_NEW_SEGMENTS, /*external*/ false, MXFIO::SEGMENT_AUTOMATIC);

    builder.update();
    while (creator.status() != MXFIO::Creator::BEFORE_FOOTER)
        creator.writeUnit(/*closed*/ false);
    builder.update();                   // The essence has ended, so the material package gets its durations now.
    creator.writeUnit(/*closed*/ true); // This writes the footer.
    close(creator, sink);
}

} // namespace

HeaderMetadata wrap(Templates::SharedPtr<MetaMetadata::Dictionary> const& dictionary,
    std::vector<Analyzer> const& analyzers, DataIO::RandomAccessDataSink& sink, Options const& options)
{
    if (options.layout == Layout::OP_ATOM) {
        OPBuilders::OPAtomBuilder builder(
            dictionary, COMPANY, PRODUCT, Version::versionString(), PRODUCT_UID, nullptr, nullptr, FORMAT_VERSION);
        Container container = makeContainer(builder.metadata(), analyzers, options);
        SourcePackage const& source = *container->sourcePackage();
        auto const [start, rate] = timecodeOf(source, options.editRate);
        addTracks(*builder.createMaterialPackage(start, rate), source);
        builder.topLevelFilePackage(source);
        write(builder, std::move(container), sink, options.layout);
        return builder.metadata();
    }
    OPBuilders::GenericOPBuilder builder(dictionary, COMPANY, PRODUCT, Version::versionString(), PRODUCT_UID, nullptr,
        nullptr, /*externalEssence*/ false, /*nonStream*/ false, FORMAT_VERSION);
    Container container = makeContainer(builder.metadata(), analyzers, options);
    SourcePackage const& source = *container->sourcePackage();
    auto const [start, rate] = timecodeOf(source, options.editRate);
    addTracks(*builder.createMaterialPackage(start, rate, 0, TIMECODE_TRACK_ID), source);
    write(builder, std::move(container), sink, options.layout);
    return builder.metadata();
}

} // namespace Wrap
