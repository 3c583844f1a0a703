#include "Wrapping.h"

#include "WatchedAnalyzer.h"

#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/OPBuilders/OPAtomBuilder.h>

#include <algorithm>
#include <list>
#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Container = std::unique_ptr<GenericContainer::Source>;
using GenericContainer::EssenceAnalyzer;

namespace {

constexpr int SECONDS_PER_PARTITION = 10;
constexpr unsigned int TIMECODE_TRACK_ID = 1;
/// An analyzer may make several tracks, so the IDs of two analyzers lie this far apart.
constexpr unsigned int TRACK_ID_STEP = 256;

/// Lets the timecode of the essence start the file's, or else that of the options.
template <typename ContainerBuilder>
void setTimecode(ContainerBuilder& builder, WrapOptions const& options)
{
    Utils::TimeCode const start =
        options.start.isDefined() ? options.start : Utils::TimeCode(25, 10, 0, 0, 0, false, false);
    builder.defaultStartTimecode(
        /*overrideEssence*/ false, start.hours(), start.minutes(), start.seconds(), start.frames());
    builder.suppressTimecodeDiscontinuities(!options.keepsTimecodeJumps);
}

/// Returns the rate of the container. To take 1/25 s of single samples at a time is much faster, and gives the same
/// file.
Rate groupSamples(EssenceAnalyzer& analyzer, WrapOptions const& options)
{
    auto* const sound = dynamic_cast<GenericContainer::SoundAnalyzer*>(&analyzer);
    if (!sound || !options.countsSamples)
        return options.rate;
    Rate const rate = sound->audioSamplingRate();
    sound->groupEditUnits(static_cast<unsigned int>(std::max(rate.numerator() / 25, 1)));
    return rate;
}

/// Makes the essence container, and its source package in the header metadata.
Container makeContainer(
    HeaderMetadata const& metadata, std::vector<Analyzer> const& analyzers, WrapOptions const& options)
{
    // Only the multiple descriptor has this label. The label of each track comes from its analyzer.
    auto const& label = Wrappings::multipleWrapping();
    if (options.layout == Layout::FRAME_WRAPPED) {
        GenericContainer::Multiplexer::Mux mux(
            metadata, label, options.rate, /*packageUID*/ nullptr, 0, TIMECODE_TRACK_ID, TRACK_ID_STEP, TRACK_ID_STEP);
        setTimecode(mux, options);
        for (Analyzer const& analyzer : analyzers)
            mux.addAnalyzer(analyzer, /*pad*/ false, /*temporalOffset*/ 0, /*precharge*/ false);
        return mux.commit();
    }
    Rate const rate = groupSamples(*analyzers.at(0), options);
    GenericContainer::ClipWrapper::Wrapper wrapper(metadata, label, rate, nullptr, /*clipLength*/ 0);
    setTimecode(wrapper, options);
    for (Analyzer const& analyzer : analyzers)
        wrapper.addAnalyzer(analyzer, /*temporalOffset*/ 0, /*precharge*/ false);
    return wrapper.commit();
}

/// The start and the rate of the material package's timecode track.
struct Timecode {
    Utils::TimeCode start;
    Rate rate;
};

/// A source package has no timecode where its track counts samples.
Timecode timecodeOf(SourcePackage const& source, WrapOptions const& options)
{
    if (Utils::TimeCode const start = startTimecode(source); start.isDefined())
        return {start, options.rate};
    return options.countsSamples && options.start.isDefined() ? Timecode{options.start, options.rate}
                                                              : Timecode{Utils::TimeCode(25), 25};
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

/// Repeats what the disk has refused, for as long as the host wants it.
template <typename Action>
void patiently(FileOptions const& options, Action action)
{
    for (;;) {
        try {
            return action();
        } catch (Exceptions::IOError const& failure) {
            if (!options.triesAgain || !options.triesAgain(failure))
                throw;
        }
    }
}

} // namespace

std::unique_ptr<OPBuilders::GenericOPBuilder> newFile(Dictionary const& dictionary, Application const& application)
{
    return std::make_unique<OPBuilders::GenericOPBuilder>(dictionary, application.company.c_str(),
        application.product.c_str(), application.version.c_str(), application.productUID, nullptr, nullptr,
        /*externalEssence*/ false, /*nonStream*/ false, FORMAT_VERSION);
}

void writeContainer(HeaderMetadata const& metadata, std::function<void()> const& update, Container container,
    Seconds const& secondsPerPartition, DataIO::RandomAccessDataSink& sink, FileOptions const& options)
{
    constexpr std::uint64_t SPARE_BYTES = 4096; // The header metadata grows while the essence is written.
    MXFIO::Creator creator(metadata, sink, SPARE_BYTES, 0, FORMAT_VERSION);
    creator.headerPartitionHasEssence(false);
    creator.masterSecondsPerPartition(secondsPerPartition);
    creator.addEssenceContainer(std::move(container), MXFIO::INDEX_NEW_SEGMENTS, MXFIO::INDEX_NEW_SEGMENTS,
        /*external*/ false, MXFIO::SEGMENT_AUTOMATIC);

    update();
    while (creator.status() != MXFIO::Creator::BEFORE_FOOTER) // This lasts until the essence has ended.
        patiently(options, [&] { creator.writeUnit(/*closed*/ false); });

    update(); // The material package gets its durations now.
    if (Metadata::verifyPartitionMetadataStatus(*metadata, true) != Packs::PartitionPack::CLOSED_COMPLETE)
        throw std::runtime_error("The header metadata lacks a required property, so the file would stay open.");

    // This closes the file: it writes the footer and the lengths of clips, and each partition once more.
    patiently(options, [&] { creator.writeUnit(/*closed*/ true); });
    patiently(options, [&] { creator.finishWork(sink); });
    for (auto const& [offset, record] : creator.partitionPacks())
        patiently(options, [&, offset = offset] {
            sink.seek(creator.startOffset() + offset);
            if (!creator.updatePartition(offset, /*closed*/ true))
                throw std::runtime_error("The header metadata has outgrown its space.");
        });
}

void writeContainer(HeaderMetadata const& metadata, std::function<void()> const& update, Container container,
    Seconds const& secondsPerPartition, wchar_t const* output, FileOptions const& options)
{
    OutputFile file(output, options.isLive);
    writeContainer(metadata, update, std::move(container), secondsPerPartition, file.sink(), options);
    file.finish();
}

HeaderMetadata wrapInto(std::vector<Analyzer> const& analyzers, DataIO::RandomAccessDataSink& sink,
    Dictionary const& dictionary, WrapOptions const& options)
{
    auto const describe = [&](SourcePackage& source) {
        if (options.describe)
            options.describe(source);
    };
    if (options.layout == Layout::OP_ATOM) {
        Application const& application = options.file.application;
        OPBuilders::OPAtomBuilder builder(dictionary, application.company.c_str(), application.product.c_str(),
            application.version.c_str(), application.productUID, nullptr, nullptr, FORMAT_VERSION);
        Container container = makeContainer(builder.metadata(), analyzers, options);
        SourcePackage& source = *container->sourcePackage();
        describe(source);
        auto const [start, rate] = timecodeOf(source, options);
        addTracks(*builder.createMaterialPackage(start, rate), source);
        builder.topLevelFilePackage(source);
        writeContainer(
            builder.metadata(), [&] { builder.update(); }, std::move(container), 0, sink, options.file);
        return builder.metadata();
    }
    auto const builder = newFile(dictionary, options.file.application);
    Container container = makeContainer(builder->metadata(), analyzers, options);
    SourcePackage& source = *container->sourcePackage();
    describe(source);
    auto const [start, rate] = timecodeOf(source, options);
    addTracks(*builder->createMaterialPackage(start, rate, 0, TIMECODE_TRACK_ID), source);
    writeContainer(
        builder->metadata(), [&] { builder->update(); }, std::move(container), SECONDS_PER_PARTITION, sink,
        options.file);
    return builder->metadata();
}

// What `wrap` knows beyond that

namespace {

/// The tracks of a new file, and those among them that decide how long it lasts.
struct Tracks {
    std::vector<Analyzer> analyzers;
    std::vector<WatchedAnalyzer*> watched; // all but the system items
    std::vector<WatchedAnalyzer*> leading;
};

bool hasPictures(EssenceAnalyzer& analyzer)
{
    auto const type = analyzer.essenceAnalyzerType();
    return type == EssenceAnalyzer::Picture || type == EssenceAnalyzer::Compound;
}

/// Lets all other tracks last as long as the pictures, or without any as long as the longest.
Tracks watchAll(std::vector<Analyzer> const& analyzers)
{
    Tracks tracks;
    for (Analyzer const& analyzer : analyzers) {
        bool const isWatched = dynamic_cast<WatchedAnalyzer*>(analyzer.get());
        bool const isSystem = analyzer->essenceAnalyzerType() == EssenceAnalyzer::System;
        tracks.analyzers.push_back(isWatched || isSystem ? analyzer : watch(analyzer, nullptr));
        if (isSystem)
            continue;
        tracks.watched.push_back(dynamic_cast<WatchedAnalyzer*>(tracks.analyzers.back().get()));
        if (hasPictures(*analyzer))
            tracks.leading.push_back(tracks.watched.back());
    }
    auto const& others = tracks.leading.empty() ? tracks.watched : tracks.leading;
    for (WatchedAnalyzer* const track : tracks.watched)
        if (!hasPictures(*track))
            track->fillUpTo(others);
    return tracks;
}

/// Returns the rate of the pictures, which preload() finds out.
Rate rateOf(std::vector<WatchedAnalyzer*> const& pictures, Rate const& rateWithoutPictures)
{
    for (WatchedAnalyzer* const track : pictures) {
        if (!track->preload())
            throw std::runtime_error("The pictures cannot be read.");
        if (track->editRate() != pictures[0]->editRate())
            throw std::runtime_error("The pictures have different rates.");
    }
    return pictures.empty() ? rateWithoutPictures : pictures[0]->editRate();
}

/// Throws when pictures are missing in a file of that duration, and tells of all else that differs from the inputs.
Notes compare(Tracks const& tracks, Seconds const& duration, Rate const& rate)
{
    Notes notes;
    Seconds const editUnit = 1 / Seconds(rate);
    for (std::size_t i = 0; i < tracks.watched.size(); ++i) {
        WatchedAnalyzer& track = *tracks.watched[i];
        std::string const name = "Track " + std::to_string(i + 1);
        bool const isPicture = hasPictures(track);
        Seconds const missing = duration - track.essenceSeconds();
        bool const goesOn = track.hadMore() || -missing >= editUnit;
        if (isPicture && (goesOn || missing >= editUnit))
            throw std::runtime_error(name + " has not arrived as a whole.");
        if (goesOn)
            notes.push_back(name + " goes on behind the end of the pictures. That part was left out.");
        else if (missing >= editUnit)
            notes.push_back(name + " ends " + inSeconds(missing) + " before the file. It was filled up.");

        std::uint64_t const unused = goesOn ? 0 : track.unusedBytes();
        if (unused > track.largestEditUnit())
            throw std::runtime_error(name + " is damaged " + inSeconds(track.essenceSeconds()) + " behind its start.");
        if (unused > 0)
            notes.push_back(
                name + " ends with " + std::to_string(unused) + " bytes that are no whole frame. They were left out.");
        notes.append(track.notes());
    }
    return notes;
}

} // namespace

Analyzer watch(Analyzer const& analyzer, Bytes const& stream)
{
    return Analyzer(new WatchedAnalyzer(analyzer, stream));
}

Notes wrap(std::vector<Analyzer> const& analyzers, wchar_t const* output, Dictionary const& dictionary,
    WrapOptions const& options)
{
    Tracks const tracks = watchAll(analyzers);
    WrapOptions known = options;
    known.rate = rateOf(tracks.leading, options.rate);
    OutputFile file(output, options.file.isLive);
    HeaderMetadata const metadata = wrapInto(tracks.analyzers, file.sink(), dictionary, known);
    Notes notes = compare(tracks, packageDurationInSeconds(materialPackageOf(metadata.get())), known.rate);
    file.finish();
    return notes;
}

} // namespace Jobs
