#include "Wrapping.h"

#include "parts/WatchedAnalyzer.h"
#include "parts/WaveHeader.h"

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/GenericContainer/AES3/S302M/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/ClipWrapper/Wrapper.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/GenericContainer/RP224UniversalLabels.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/OPBuilders/OPAtomAggregator.h>
#include <Quorvel/OPBuilders/OPAtomBuilder.h>

#include <algorithm>
#include <deque>
#include <list>
#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Container = std::unique_ptr<GenericContainer::Source>;
using GenericContainer::EssenceAnalyzer;
using OPBuilders::GenericOPBuilder, OPBuilders::OPAtomBuilder;

// Timecodes

namespace {

bool dropsFrames(Rate const& rate) { return rate == Rate(30000, 1001) || rate == Rate(60000, 1001); }

} // namespace

Utils::TimeCode atRate(Utils::TimeCode time, Rate const& rate)
{
    long long const frameRate = timecodeRateOf(rate);
    if (time.frameRate() == frameRate)
        return time;
    time.dropFrame(false);
    Utils::TimeCode converted(timecodeRateOf(rate), time.toFrameCounter() * frameRate / time.frameRate(), false);
    if (dropsFrames(rate)) {
        if (converted.seconds() == 0 && converted.minutes() % 10 != 0 && converted.frames() < 2)
            converted.frames(2); // Such a minute begins with this one.
        converted.dropFrame(true);
    }
    return converted;
}

void startAt(SourcePackage const& source, Utils::TimeCode const& start)
{
    TimelineTrack const* const track = getTimecodeTrack(source);
    if (!track)
        return;
    auto& timecode = dynamic_cast<TimecodeComponent&>(*track->sequence()->structuralComponent(0));
    Utils::TimeCode const converted = atRate(start, track->editRate()->value());
    Types::Position const frames(converted.toFrameCounter());
    Types::Boolean const dropFrame(converted.dropFrame());
    timecode.startTimecode(&frames);
    timecode.dropFrame(&dropFrame);
}

// New files

namespace {

constexpr unsigned int TIMECODE_TRACK_ID = 1;
/// An analyzer may make several tracks, so the IDs of two analyzers lie this far apart.
constexpr unsigned int TRACK_ID_STEP = 256;

struct NewFile : UnwrittenFile {
    std::shared_ptr<OPAtomBuilder> opAtomBuilder = nullptr;

    /// Returns the package that describes the essence, as long as the file is unwritten.
    SourcePackage& source() const { return *container->sourcePackage(); }
};

bool isClip(Layout layout) { return layout == Layout::CLIP_WRAPPED || layout == Layout::OP_ATOM; }
bool isOPAtom(Layout layout) { return layout == Layout::OP_ATOM || layout == Layout::FRAME_WRAPPED_OP_ATOM; }

/// Returns null for essence that cannot be cut between any two samples.
GenericContainer::SoundAnalyzer* analyzerOfPCM(EssenceAnalyzer& analyzer)
{
    using Labels = GenericContainer::RP224UniversalLabels;
    EssenceAnalyzer* const original = &originalOf(analyzer);
    bool const isWave = dynamic_cast<GenericContainer::Wave::WaveEssenceAnalyzer*>(original);
    bool const isPCM =
        (isWave && Labels::essenceContainerInfo(original->universalLabel()).essenceKind != Labels::ESSENCE_MPEG_ES) ||
        dynamic_cast<GenericContainer::AES3::S302M::EssenceAnalyzer*>(original);
    return isPCM ? dynamic_cast<GenericContainer::SoundAnalyzer*>(original) : nullptr;
}

/// Returns the rate of the container. To take 1/25 s of single samples at a time is much faster, and gives the same
/// file.
Rate groupSamples(EssenceAnalyzer& analyzer, WrapOptions const& options)
{
    auto* const sound = analyzerOfPCM(analyzer);
    Rate const rate = sound && options.countsSamples ? sound->audioSamplingRate() : options.rate;
    if (!sound || rate != sound->audioSamplingRate())
        return rate;
    unsigned int const group = std::max(rate.numerator() / 25, 1);
    if (auto* const watched = dynamic_cast<WatchedAnalyzer*>(&analyzer))
        watched->groupEditUnits(group);
    else
        sound->groupEditUnits(group);
    return rate;
}

/// Makes the essence container, and its source package in the header metadata.
Container makeContainer(
    HeaderMetadata const& metadata, std::vector<Analyzer> const& analyzers, WrapOptions const& options)
{
    // Only the multiple descriptor has this label. The label of each track comes from its analyzer.
    auto const& label = Wrappings::multipleWrapping();
    auto const setTimecode = [&](auto& builder) { // It also makes the track for essence without a timecode.
        builder.defaultStartTimecode(/*overrideEssence*/ false, 0, 0, 0, 0);
        builder.suppressTimecodeDiscontinuities(!options.keepsTimecodeJumps);
    };
    if (!isClip(options.layout)) {
        GenericContainer::Multiplexer::Mux mux(
            metadata, label, options.rate, /*packageUID*/ nullptr, 0, TIMECODE_TRACK_ID, TRACK_ID_STEP, TRACK_ID_STEP);
        setTimecode(mux);
        mux.kagSize(options.kagSize);
        for (Analyzer const& analyzer : analyzers)
            mux.addAnalyzer(analyzer, options.padsElements, /*temporalOffset*/ 0, /*precharge*/ false);
        return mux.commit();
    }
    Rate const rate = groupSamples(*analyzers.at(0), options);
    GenericContainer::ClipWrapper::Wrapper wrapper(metadata, label, rate, /*buffer*/ nullptr, options.clipLength);
    setTimecode(wrapper);
    for (Analyzer const& analyzer : analyzers)
        wrapper.addAnalyzer(analyzer, /*temporalOffset*/ 0, /*precharge*/ false);
    return wrapper.commit();
}

/// Returns the analyzer whose timecode the container takes: that of the system items, or else the first one.
EssenceAnalyzer& timecodeSourceOf(std::vector<Analyzer> const& analyzers)
{
    auto const system = std::find_if(analyzers.begin(), analyzers.end(),
        [](Analyzer const& analyzer) { return analyzer->essenceAnalyzerType() == EssenceAnalyzer::System; });
    return system == analyzers.end() ? *analyzers.front() : **system;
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

/// The start and the rate of the material package's timecode track.
struct Timecode {
    Utils::TimeCode start;
    Rate rate;
};

/// A source package has no timecode where its track counts samples.
Timecode timecodeOf(SourcePackage const& source, Utils::TimeCode const& start, WrapOptions const& options)
{
    if (Utils::TimeCode const own = startTimecode(source); own.isDefined())
        return {own, options.rate};
    Rate const rate = options.countsSamples ? options.rate : 25;
    return {atRate(start, rate), rate};
}

/// Makes the essence container, and describes it as far as that can be done before it is written. Returns the timecode
/// for the material package.
Timecode prepareEssence(NewFile& file, std::vector<Analyzer> const& analyzers, WrapOptions const& options)
{
    Utils::TimeCode const start =
        options.start.isDefined() ? options.start : Utils::TimeCode(25, 10, 0, 0, 0, false, false);
    file.container = makeContainer(file.metadata, analyzers, options);
    if (!timecodeSourceOf(analyzers).currentTimeCode().isDefined())
        startAt(file.source(), start);
    if (options.describe)
        options.describe(file.source());
    return timecodeOf(file.source(), start, options);
}

NewFile makeFile(std::vector<Analyzer> const& analyzers, Dictionary const& dictionary, WrapOptions const& options)
{
    Application const& application = options.file.application;
    NewFile file;
    file.hasIndexInBody = !isClip(options.layout);
    if (isOPAtom(options.layout)) {
        auto const builder =
            std::make_shared<OPAtomBuilder>(dictionary, application.company.c_str(), application.product.c_str(),
                application.version.c_str(), application.productUID, nullptr, nullptr, FORMAT_VERSION);
        file.opAtomBuilder = builder;
        file.metadata = builder->metadata();
        file.update = [builder] { builder->update(); };
        Timecode const timecode = prepareEssence(file, analyzers, options);
        addTracks(*builder->createMaterialPackage(timecode.start, timecode.rate), file.source());
        builder->topLevelFilePackage(file.source());
    } else {
        std::shared_ptr<GenericOPBuilder> const builder = newFile(dictionary, application);
        file.secondsPerPartition = options.secondsPerPartition;
        file.metadata = builder->metadata();
        file.update = [builder] { builder->update(); };
        Timecode const timecode = prepareEssence(file, analyzers, options);
        addTracks(*builder->createMaterialPackage(timecode.start, timecode.rate, 0, TIMECODE_TRACK_ID), file.source());
    }
    return file;
}

} // namespace

HeaderMetadata wrapInto(std::vector<Analyzer> const& analyzers, DataIO::DataSink& sink, Dictionary const& dictionary,
    WrapOptions const& options)
{
    if (isClip(options.layout) && options.clipLength == 0 && !dynamic_cast<DataIO::RandomAccessDataSink*>(&sink))
        throw std::runtime_error("A clip needs its length in advance, or a sink that can seek.");
    NewFile file = makeFile(analyzers, dictionary, options);
    HeaderMetadata const metadata = file.metadata;
    FileWriter writer(std::move(file), sink, options.file);
    writer.writeEssence();
    writer.close();
    return metadata;
}

// What `wrap` knows beyond that

namespace {

/// The tracks of a new file, and those among them that decide how long it lasts.
struct Tracks {
    std::vector<Analyzer> analyzers;
    std::vector<WatchedAnalyzer*> watched; // all but the system items
    std::vector<WatchedAnalyzer*> leading;
};

Tracks watchAll(std::vector<Analyzer> const& analyzers)
{
    Tracks tracks;
    for (Analyzer const& analyzer : analyzers) {
        tracks.analyzers.push_back(watch(analyzer));
        if (analyzer->essenceAnalyzerType() == EssenceAnalyzer::System)
            continue;
        tracks.watched.push_back(dynamic_cast<WatchedAnalyzer*>(tracks.analyzers.back().get()));
        if (hasPictures(*analyzer))
            tracks.leading.push_back(tracks.watched.back());
    }
    return tracks;
}

/// Lets sound and data last as long as the longest of the others.
void fillUp(Tracks const& tracks, std::vector<WatchedAnalyzer*> const& others)
{
    for (WatchedAnalyzer* const track : tracks.watched)
        if (!hasPictures(*track))
            track->fillUpTo(others);
}

/// Returns the rate that all pictures have.
Rate rateOf(std::vector<WatchedAnalyzer*> const& pictures, Rate const& rateWithoutPictures)
{
    for (WatchedAnalyzer* const track : pictures) {
        preloadPictures(*track);
        if (track->editRate() != pictures[0]->editRate())
            throw std::runtime_error("The pictures have different rates.");
    }
    return pictures.empty() ? rateWithoutPictures : pictures[0]->editRate();
}

/// Returns the timecode of the pictures, or that at which the sound was recorded. It is undefined if there is none.
Utils::TimeCode startOf(Tracks const& tracks, Rate const& rate)
{
    for (WatchedAnalyzer const* const track : tracks.leading)
        if (track->currentTimeCode().isDefined())
            return track->currentTimeCode();
    for (WatchedAnalyzer const* const track : tracks.watched)
        if (track->timeOfDay()) {
            Seconds const frames = *track->timeOfDay() * Seconds(rate) + Seconds(1, 2);
            return Utils::TimeCode(timecodeRateOf(rate), wholePart(frames), dropsFrames(rate));
        }
    return {};
}

/// Throws when an analyzer was set to another wrapping than that of the file. Other programs believe the label, which
/// some analyzers know only when they have read their essence.
void checkWrapping(Tracks const& tracks, Layout layout)
{
    using GenericContainer::RP224UniversalLabels;
    auto const wrong = isClip(layout) ? RP224UniversalLabels::WRAP_FRAME : RP224UniversalLabels::WRAP_CLIP;
    for (WatchedAnalyzer const* const track : tracks.watched)
        if (RP224UniversalLabels::essenceContainerInfo(track->universalLabel()).wrapKind == wrong)
            throw std::runtime_error("An analyzer is set to another wrapping than the file has.");
}

/// Adds to the options what the inputs tell.
WrapOptions complete(WrapOptions options, Tracks const& tracks)
{
    constexpr std::uint64_t SPACE_FOR_TIMECODES = 65536; // Each stretch takes 111 bytes.
    options.rate = rateOf(tracks.leading, options.rate);
    if (!options.start.isDefined())
        options.start = startOf(tracks, options.rate);
    if (options.keepsTimecodeJumps)
        options.file.spareBytes = std::max(options.file.spareBytes, SPACE_FOR_TIMECODES);
    return options;
}

/// The packages that tell when a track starts and how long it lasts.
struct WrittenFile {
    MaterialPackage const& programme;
    GenericPackage const& essence;
};

/// Returns how long a track should last. Sound in a file of its own may have ended before the pictures.
Seconds durationOf(WatchedAnalyzer& track, WrittenFile const& file, std::vector<WatchedAnalyzer*> const& pictures)
{
    Seconds duration = packageDurationInSeconds(file.essence);
    for (WatchedAnalyzer const* const other : pictures)
        if (!hasPictures(track))
            duration = std::max(duration, other->essenceSeconds());
    return duration;
}

/// Throws when pictures are missing in a file, and tells of all else that differs from the input.
Notes compare(WatchedAnalyzer& track, std::string const& name, MaterialPackage const& programme,
    Seconds const& duration, WrapOptions const& options)
{
    Notes notes = compareStart(
        name, track.timeOfDay(), startTimecode(programme), getTimecodeTrack(programme)->editRate()->value());
    Seconds const editUnit = 1 / Seconds(options.rate);
    Seconds const missing = duration - track.essenceSeconds();
    bool const goesOn = track.hadMore() || -missing >= editUnit;
    if (hasPictures(track) && (goesOn || missing >= editUnit))
        throw std::runtime_error(name + " has not arrived as a whole.");
    if (goesOn)
        notes.push_back(name + " goes on behind the end of the pictures. That part was left out.");
    else if (missing >= editUnit)
        notes.push_back(name + " ends " + inSeconds(missing) + " before the file." +
                        (track.canBeFilled() ? " It was filled up." : ""));

    if (!goesOn)
        notes.append(track.checkEnd(name));
    notes.append(track.notes());
    return notes;
}

/// Compares all tracks with the files that they are in.
Notes compare(Tracks const& tracks, std::vector<WrittenFile> const& files, WrapOptions const& options)
{
    Notes notes;
    for (std::size_t i = 0; i < tracks.watched.size(); ++i)
        notes.append(compare(*tracks.watched[i], "Track " + std::to_string(i + 1), files[i].programme,
            durationOf(*tracks.watched[i], files[i], tracks.leading), options));
    if (!options.keepsTimecodeJumps)
        notes.append(dynamic_cast<WatchedAnalyzer&>(timecodeSourceOf(tracks.analyzers)).timecodeNotes());
    return notes;
}

} // namespace

Notes wrap(std::vector<Analyzer> const& analyzers, DataIO::DataSink& sink, Dictionary const& dictionary,
    WrapOptions const& options)
{
    Tracks const tracks = watchAll(analyzers);
    fillUp(tracks, tracks.leading.empty() ? tracks.watched : tracks.leading);
    WrapOptions const known = complete(options, tracks);
    HeaderMetadata const metadata = wrapInto(tracks.analyzers, sink, dictionary, known);
    checkWrapping(tracks, known.layout);
    MaterialPackage const& programme = materialPackageOf(metadata.get());
    return compare(tracks, std::vector(tracks.watched.size(), WrittenFile{programme, programme}), known);
}

Notes wrap(std::vector<Analyzer> const& analyzers, wchar_t const* output, Dictionary const& dictionary,
    WrapOptions const& options)
{
    OutputFile file(output, options.file);
    Notes notes = wrap(analyzers, file.sink(), dictionary, options);
    file.finish();
    return notes;
}

Notes wrapSeparately(std::vector<AtomFile> const& atoms, Dictionary const& dictionary, WrapOptions const& options)
{
    std::vector<Analyzer> analyzers;
    for (AtomFile const& atom : atoms)
        analyzers.push_back(atom.analyzer);
    Tracks const tracks = watchAll(analyzers);
    fillUp(tracks, tracks.leading);
    WrapOptions known = complete(options, tracks);

    std::vector<NewFile> newFiles;
    OPBuilders::OPAtomAggregator aggregator;
    for (std::size_t i = 0; i < atoms.size(); ++i) {
        known.layout = atoms[i].layout;
        newFiles.push_back(makeFile({tracks.analyzers[i]}, dictionary, known));
        aggregator.addOPAtomBuilder(newFiles[i].opAtomBuilder.get());
    }
    if (atoms.size() > 1)
        aggregator.commit();

    std::deque<OutputFile> files;
    std::deque<FileWriter> writers;
    std::vector<WrittenFile> written;
    for (std::size_t i = 0; i < atoms.size(); ++i) {
        files.emplace_back(atoms[i].output, options.file);
        written.push_back({materialPackageOf(newFiles[i].metadata.get()), newFiles[i].source()});
        writers.emplace_back(std::move(newFiles[i]), files[i].sink(), known.file);
    }
    for (bool const isPicture : {true, false}) // The sound is filled up to the end of the pictures.
        for (std::size_t i = 0; i < atoms.size(); ++i)
            if (hasPictures(*analyzers[i]) == isPicture)
                writers[i].writeEssence();
    for (FileWriter& writer : writers) // Each file also has the durations of the others.
        writer.close();

    Notes notes = compare(tracks, written, known);
    for (OutputFile& file : files)
        file.finish();
    return notes;
}

} // namespace Jobs
