/*
 * Joins ranges of frames from MXF files by copying their stored content packages. The constructor
 * opens the inputs and lays the parts end to end; write() then feeds copied and new tracks to a
 * Mux, describes the source package and the programme, writes the file and collects the notes. Two
 * counts run through the code: packages, from the first one stored, and frames of the programme,
 * from the first one that plays; they differ by the precharge of the first part. Describing the
 * copied tracks fills sourceTracks_, which the programme needs, so the order in write() matters.
 */
#include "Cutting.h"

#include "Wrapping.h"
#include "parts/CopiedMetadata.h"
#include "parts/CopiedTrack.h"
#include "parts/CutInput.h"
#include "parts/EssenceTracks.h"
#include "parts/WatchedAnalyzer.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>

#include <algorithm>
#include <map>
#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using GenericContainer::Multiplexer::Mux;
using Metadata::PartitionMetadata;

namespace {

constexpr int SECONDS_PER_PARTITION = 10;
constexpr unsigned int TIMECODE_TRACK_ID = 1;
constexpr unsigned int TRACK_ID_STEP = 256;

/// A part with its place in the new file.
struct PlacedPart {
    // Refers to an element of inputs_, so the inputs must live as long as the parts.
    CutInput const& input;
    long long first;
    long long duration;
    // What has to be copied so that the frames can be decoded: the precharge before them, the
    // frames, and possibly more after them. With a precharge of 2, a duration of 10 and a size of
    // 15, three packages follow the last frame that plays.
    StoredPart stored;
    // Counts hidden packages too. If the first part has a size of 15, the second starts at 15, and
    // with a precharge of 1 its first frame stands at 16.
    long long start; // So many content packages come before it.

    /// Returns where the first frame stands.
    long long position() const { return start + stored.precharge; }
};

/// The new file. Its position 0 is the first frame that plays, and the precharge of the first part lies before that.
class Cut {
public:
    Cut(std::vector<Part> const& parts, Dictionary const& dictionary, CutOptions const& options);

    Notes write(wchar_t const* output, Dictionary const& dictionary);

private:
    /// These are tracks that have their essence in the same element, such as the pictures and the sound of DV.
    using Element = std::vector<std::size_t>;

    // Settles the rate and the number of tracks for the whole file. It needs at least one part.
    CutInput const& firstInput() const { return parts_[0].input; }
    Rate const& rate() const { return firstInput().rate(); }
    long long precharge() const { return parts_[0].stored.precharge; }
    /// Returns the number of content packages up to the last frame that plays.
    long long size() const { return parts_.back().position() + parts_.back().duration; }
    // Counts the frames of the programme, without precharge or other hidden packages, so it can be
    // less than size().
    long long played() const;
    Seconds timeOf(long long frames) const { return Seconds(frames) / Seconds(rate()); }

    void place(CutInput const& input, Part const& part);
    std::vector<Element> elements() const;
    CopiedEssence essenceOf(Element const& element);
    std::vector<WatchedAnalyzer*> addCopies(Mux& mux);
    void addNewTracks(Mux& mux, std::vector<WatchedAnalyzer*> const& pictures);
    bool isReplaced(GenericContainer::EssenceAnalyzer& track) const;
    bool plays(long long package) const;
    void describe(Element const& element, PartitionMetadata& metadata, SourcePackage& package,
        Types::UniversalLabel const& label, std::uint32_t trackNumber, std::uint32_t trackID);
    std::vector<Stretch> stretches(
        std::size_t track, std::function<TimelineTrack const*(CutInput const& input)> const& trackOf) const;
    void addTimecode(PartitionMetadata& metadata, SourcePackage& package) const;
    void describeSource(PartitionMetadata& metadata, SourcePackage& source) const;
    Utils::TimeCode start() const;
    void addProgramme(OPBuilders::GenericOPBuilder& builder, SourcePackage const& source) const;
    Notes notes() const;

    // Is not a copy: the caller's options must outlive this object.
    CutOptions const& options_;
    // A map keeps its elements in place when others are added, which the references in parts_ rely
    // on.
    std::map<std::wstring, CutInput> inputs_;
    // Must not change after the constructor, since the readers made in essenceOf() point into it.
    std::vector<PlacedPart> parts_;
    // The key is the first track of an element, so tracks that share an element have a single
    // entry. Replaced tracks have none.
    std::map<std::size_t, Templates::SharedPtr<CopiedTrack>> copies_; // by the numbers of the tracks in the old file
    std::map<std::size_t, TimelineTrack*> sourceTracks_; // of the new file, by their numbers in the old one
    std::vector<Analyzer> newTracks_;
    bool hasReplaced_ = false;
    bool hasDocuments_ = false;
};

// Placing the parts

Cut::Cut(std::vector<Part> const& parts, Dictionary const& dictionary, CutOptions const& options) : options_(options)
{
    constexpr int BUFFER_SIZE = 32 * 1024;
    for (Part const& part : parts) {
        // A file that several parts name in the same way is opened once and shared.
        auto found = inputs_.find(part.file);
        if (found == inputs_.end()) {
            std::unique_ptr<DataIO::RandomAccessDataSource> file;
            if (options.open)
                file = options.open(part.file);
            else
                file = std::make_unique<DataIO::File::FileDataSource>(part.file.c_str(), BUFFER_SIZE);
            found = inputs_.try_emplace(part.file, std::move(file), dictionary).first;
        }
        place(found->second, part);
    }
    // The other methods use the first and the last part without asking whether there is one.
    if (parts_.empty())
        throw std::runtime_error("There are no parts to join.");
}

void Cut::place(CutInput const& input, Part const& part)
{
    StoredPart const stored = input.find(part.first, part.duration);
    long long const start = parts_.empty() ? 0 : parts_.back().start + parts_.back().stored.size;
    // The part is added before it is checked, because rate() and firstInput() look at the first
    // part. That one is compared with itself and passes. If a later one fails, the constructor
    // throws and the whole cut is given up.
    parts_.push_back({input, part.first, part.duration, stored, start});
    if (input.rate() != rate() || input.tracks().size() != firstInput().tracks().size())
        throw std::runtime_error("The parts cannot be joined, since they have different frame rates or tracks.");
    // The first part may start with an open GOP, as no foreign pictures come before it.
    if (start > 0 && !stored.startsClosed && input.isAVC())
        throw std::runtime_error("H.264 can only be joined at closed GOPs, since players would mix up the pictures.");
}

long long Cut::played() const
{
    long long frames = 0;
    for (PlacedPart const& part : parts_)
        frames += part.duration;
    return frames;
}

// The essence

std::vector<Cut::Element> Cut::elements() const
{
    // Tracks with the same track number share an element. If tracks 0 and 1 have one number and
    // track 2 another, the result is {0, 1} and {2}. The first number of an element stands for it
    // wherever the essence is read.
    std::vector<InputTrack> const& tracks = firstInput().tracks();
    std::vector<Element> elements;
    for (std::size_t i = 0; i < tracks.size(); ++i) {
        auto const found = std::find_if(elements.begin(), elements.end(), [&](Element const& element) {
            return *tracks[element[0]].source->trackNumber() == *tracks[i].source->trackNumber();
        });
        if (found == elements.end())
            elements.push_back({i});
        else
            found->push_back(i);
    }
    return elements;
}

CopiedEssence Cut::essenceOf(Element const& element)
{
    std::size_t const track = element[0];
    InputTrack const& original = firstInput().tracks()[track];
    CopiedEssence essence{original.source->trackNumber()->value(), *original.descriptor->essenceContainer(), rate()};
    essence.isPredicted = firstInput().isPredicted(track);
    essence.size = firstInput().elementSize(track);
    // A constant element size can be promised only if all inputs have the same one. A single
    // difference clears it.
    for (auto const& [name, input] : inputs_)
        if (input.elementSize(track) != essence.size)
            essence.size = {};
    for (PlacedPart const& part : parts_)
        essence.parts.push_back(
            {[&part, track] { return part.input.read(track, part.first, part.stored, part.start); }, part.stored.size});
    // The element is captured by value, since the list it comes from is gone when the descriptors
    // are written.
    essence.describe = [this, element](PartitionMetadata& metadata, SourcePackage& package,
                           Types::UniversalLabel const& label, std::uint32_t trackNumber, std::uint32_t trackID) {
        describe(element, metadata, package, label, trackNumber, trackID);
    };
    return essence;
}

/// Adds the tracks of the parts. Returns those with pictures.
std::vector<WatchedAnalyzer*> Cut::addCopies(Mux& mux)
{
    // This includes the precharge, so it is longer than the programme by at least that much.
    Seconds const seconds = timeOf(size());
    std::vector<WatchedAnalyzer*> pictures;
    for (Element const& element : elements()) {
        Templates::SharedPtr<CopiedTrack> const copy(new CopiedTrack(essenceOf(element)));
        // The copy is made first because its type tells whether new data replace it. A replaced
        // track never reaches the Mux, so its essence is not read.
        if (isReplaced(*copy)) {
            hasReplaced_ = true;
            continue;
        }
        copies_[element[0]] = copy;
        Analyzer track = copy;
        if (hasPictures(*copy)) {
            // Pictures are watched so that new tracks can follow their length. The unwrapped copy
            // stays in copies_, where notes() asks it for its fillers.
            track = watch(track);
            pictures.push_back(dynamic_cast<WatchedAnalyzer*>(track.get()));
        }
        track->setDuration(Rate(static_cast<int>(seconds.numerator()), static_cast<int>(seconds.denominator())));
        // The negative offset puts the precharge before position 0. With 2 packages at 25 frames
        // per second, the track begins at -2/25 seconds and its first playing frame is at 0.
        mux.addAnalyzer(track, /*pad*/ true, -timeOf(precharge()), /*precharge*/ true);
    }
    return pictures;
}

/// Adds the host's tracks, which last as long as the pictures.
void Cut::addNewTracks(Mux& mux, std::vector<WatchedAnalyzer*> const& pictures)
{
    for (Analyzer const& analyzer : options_.newTracks) {
        Analyzer const watched = watch(analyzer);
        auto& track = dynamic_cast<WatchedAnalyzer&>(*watched);
        track.fillUpTo(pictures);
        // New tracks have no precharge, so their frame 0 is package precharge(). They pause over
        // hidden pictures to stay in step with the programme: with a first part of precharge 2,
        // duration 10 and size 15, frame 9 is package 11 and plays, while frame 10 is package 12
        // and pauses.
        track.pauseWhere([this](long long frame) { return !plays(frame + precharge()); });
        mux.addAnalyzer(watched, /*pad*/ false, /*temporalOffset*/ 0, /*precharge*/ false);
        newTracks_.push_back(watched);
    }
}

/// Tells whether new data take the place of a track. A content package has no room for two elements with ANC data.
bool Cut::isReplaced(GenericContainer::EssenceAnalyzer& track) const
{
    // Sound and pictures are never replaced. Data must also agree in item type and element type,
    // so other kinds of data are kept beside the new ones.
    return std::any_of(options_.newTracks.begin(), options_.newTracks.end(), [&](Analyzer const& analyzer) {
        return track.essenceAnalyzerType() == GenericContainer::EssenceAnalyzer::Data &&
               analyzer->itemTypeIdentifier() == track.itemTypeIdentifier() &&
               analyzer->essenceElementType() == track.essenceElementType();
    });
}

/// Tells whether a content package has a frame that plays.
bool Cut::plays(long long package) const
{
    return std::any_of(parts_.begin(), parts_.end(), [package](PlacedPart const& part) {
        // The end is exclusive. The precharge of a part and whatever is stored after its last
        // frame do not play.
        return package >= part.position() && package < part.position() + part.duration;
    });
}

// What the new file says

/// Returns what a track of the new source package is made of.
std::vector<Stretch> Cut::stretches(
    std::size_t track, std::function<TimelineTrack const*(CutInput const& input)> const& trackOf) const
{
    std::vector<Stretch> result;
    for (PlacedPart const& part : parts_) {
        // The precharge of the first part lies before position 0 and is left out here. Later ones
        // lie amid the essence and must be counted, or all that follows would refer to the wrong
        // place. With first 100, precharge 2 and size 15, a first part gives 13 packages from
        // frame 100, a later one 15 from frame 98.
        long long const hidden = &part == &parts_[0] ? 0 : part.stored.precharge;
        long long const size = part.stored.size - part.stored.precharge + hidden;
        Seconds const start = part.input.timeOnSource(track, part.first - hidden);
        result.push_back({*trackOf(part.input), start, timeOf(size)});
    }
    return result;
}

/// Moves the container constraints of a file with a single track. They are those of the whole file, so they stand on
/// the descriptor of all tracks.
void moveConstraints(FileDescriptor& track, MultipleDescriptor& all)
{
    // Goes backwards, since removing an entry moves those behind it.
    for (unsigned int i = track.linkedSubDescriptorsCount(); i-- > 0;)
        if (auto* const constraints = dynamic_cast<ContainerConstraintsSubDescriptor*>(track.linkedSubDescriptor(i))) {
            track.removeLinkedSubDescriptor(i);
            all.addLinkedSubDescriptor(all.linkedSubDescriptorsCount(), constraints);
        }
}

void Cut::describe(Element const& element, PartitionMetadata& metadata, SourcePackage& package,
    Types::UniversalLabel const& label, std::uint32_t trackNumber, std::uint32_t trackID)
{
    Types::UInt32 const number(trackNumber);
    for (std::size_t const i : element) {
        // The same number is used in all inputs. place() has made sure that they have equally many
        // tracks.
        auto const trackOf = [i](CutInput const& input) { return input.tracks()[i].source; };
        TimelineTrack& track = joinStretches(metadata, stretches(i, trackOf), rate());
        // Tracks of one element get consecutive IDs from the given one on: 256 and 257 for two
        // tracks that begin at 256.
        Types::UInt32 const id(trackID++);
        track.trackID(&id);
        // The track number names the element in the container, so tracks that share the element
        // share the number as well.
        track.trackNumber(&number);
        package.addTrack(package.tracksCount(), &track);
        // addProgramme() uses this to find the old track whose properties fit the new one.
        sourceTracks_[i] = &track;

        std::vector<FileDescriptor const*> originals;
        // One descriptor per part goes in, in the order of the parts, so that the copy can take
        // account of them all.
        for (PlacedPart const& part : parts_)
            originals.push_back(part.input.tracks()[i].descriptor);
        FileDescriptor& descriptor = copyDescriptor(metadata, originals);
        descriptor.essenceContainer(&label);
        descriptor.linkedTrack(&track);
        // Several tracks need a MultipleDescriptor around their descriptors. The clone is shallow,
        // since the descriptors below it are built anew in this loop. An existing one is kept, so
        // this happens at most once.
        if (!package.descriptor() && element.size() > 1)
            package.descriptor(
                dynamic_cast<GenericDescriptor*>(firstInput().source().descriptor()->clone(/*deep*/ false, &metadata)));
        // Without a MultipleDescriptor there is one track, and its descriptor is that of the
        // package. Its constraints then stay where they are.
        if (auto* const multiple = dynamic_cast<MultipleDescriptor*>(package.descriptor())) {
            multiple->addSubDescriptor(multiple->subDescriptorsCount(), &descriptor);
            moveConstraints(descriptor, *multiple);
        } else {
            package.descriptor(&descriptor);
        }
    }
}

void Cut::addTimecode(PartitionMetadata& metadata, SourcePackage& package) const
{
    auto const timecodeOf = [](CutInput const& input) { return timecodeTrackOf(input.source()); };
    // A timecode track must cover the whole file. If a single part has none, or one without an
    // edit rate, the source package gets none.
    for (PlacedPart const& part : parts_)
        if (!timecodeOf(part.input) || !timecodeOf(part.input)->editRate())
            return;
    Rate const timecodeRate = timecodeOf(firstInput())->editRate()->value();
    TimelineTrack& track = joinStretches(metadata, stretches(firstInput().pictures(), timecodeOf), timecodeRate);
    Types::UInt32 const id(TIMECODE_TRACK_ID);
    // The origin counts in units of the timecode track, not in frames. A precharge of 2 at 25
    // frames per second is 2/25 seconds, which gives 2 for a timecode rate of 25 and 4 for 50.
    Types::Position const origin(wholePart(timeOf(precharge()) * Seconds(timecodeRate)));
    track.trackID(&id);
    track.origin(&origin);
    package.addTrack(0, &track);
}

void Cut::describeSource(PartitionMetadata& metadata, SourcePackage& source) const
{
    // Names and the like come from the first input, even if other files follow. Referred packages,
    // further down, come from all parts.
    takeProperties(source, firstInput().source());
    if (auto const* const multiple = dynamic_cast<MultipleDescriptor const*>(firstInput().source().descriptor()))
        takeProperties(*source.descriptor(), *multiple);
    addTimecode(metadata, source);
    for (PlacedPart const& part : parts_)
        copyReferredPackages(metadata, source, part.input.metadata());
}

/// Returns the timecode of the first frame.
Utils::TimeCode Cut::start() const
{
    Utils::TimeCode const start = timecodeAt(firstInput().programme(), timeOf(parts_[0].first));
    // Without a timecode in the programme, one made from the frame rate alone takes its place.
    return start.isDefined() ? start : Utils::TimeCode(timecodeRateOf(rate()));
}

void Cut::addProgramme(OPBuilders::GenericOPBuilder& builder, SourcePackage const& source) const
{
    MaterialPackage const& original = firstInput().programme();
    TimelineTrack const* const timecode = timecodeTrackOf(original);
    auto& programme = *builder.createMaterialPackage(
        start(), timecode && timecode->editRate() ? timecode->editRate()->value() : rate(), 0, TIMECODE_TRACK_ID);
    takeProperties(*programme.materialPackage(), original);

    // Hidden pictures between parts make size() larger. With precharge 2, duration 10 and size 15,
    // then precharge 1 and duration 5, size() is 21 but 2 + 15 is 17, so each part gets its own
    // clip.
    bool const playsAll = size() == precharge() + played(); // No other pictures lie between the parts.
    auto const addTrack = [&](TimelineTrack const& track) -> TimelineTrack& {
        OPBuilders::TrackProxy& timeline = *programme.addTrack(0, &rate());
        if (playsAll)
            timeline.addClip(source, track);
        else
            for (PlacedPart const& part : parts_)
                timeline.addClip(source, track, part.position() - precharge(), part.duration);
        return *timeline.track();
    };
    // Starts with all essence tracks of the new file. The loop takes out the copied ones, and what
    // is left are the host's tracks, which have no old track to take properties from.
    std::list<TimelineTrack*> newTracks = essenceTracksOf(source);
    for (auto const& [number, track] : sourceTracks_) {
        takeProperties(addTrack(*track), *firstInput().tracks()[number].programme);
        newTracks.remove(track);
    }
    for (TimelineTrack const* const track : newTracks)
        addTrack(*track);
}

// Writing

Notes Cut::write(wchar_t const* output, Dictionary const& dictionary)
{
    auto const builder = newFile(dictionary, options_.file.application);
    Mux mux(builder->metadata(), Wrappings::multipleWrapping(), rate(), nullptr, 0, TIMECODE_TRACK_ID, TRACK_ID_STEP,
        TRACK_ID_STEP);
    // The timecode comes from the originals, in addTimecode(), and may jump where parts meet.
    mux.generateTimecodeTrack(false);
    // The copies go in first, because the new tracks need to know the pictures that they follow.
    addNewTracks(mux, addCopies(mux));
    if (firstInput().hasSystemItems())
        mux.addAnalyzer(Analyzer(new GenericContainer::Multiplexer::SystemItemGenerator(
                            rate(), start() - precharge(), Wrappings::multipleWrapping())),
            /*pad*/ true, 0, false);
    std::unique_ptr<GenericContainer::Source> container = mux.commit();
    // These two calls need the tracks and descriptors of the committed source package. The
    // programme comes second, as it refers to that package.
    describeSource(*builder->metadata(), *container->sourcePackage());
    addProgramme(*builder, *container->sourcePackage());

    FileOptions fileOptions = options_.file;
    fileOptions.mayBeIncomplete = true; // The copy cannot know more than the original.
    fileOptions.prepare = [&](MXFIO::Creator& creator) {
        for (auto const& [name, input] : inputs_)
            for (std::unique_ptr<GenericStream::Source>& document : input.documents()) {
                // Read before the call, since the document is moved away within it. The inputs no
                // longer have their documents afterwards.
                unsigned int const kagSize = document->kagSize();
                creator.addGenericStream(std::move(document), kagSize);
                hasDocuments_ = true;
            }
        // The host's own preparation runs after the documents have been added.
        if (options_.file.prepare)
            options_.file.prepare(creator);
    };
    OutputFile file(output, fileOptions);
    writeContainer(
        builder->metadata(), [&] { builder->update(); }, std::move(container), SECONDS_PER_PARTITION, file.sink(),
        fileOptions);
    // Compares the written programme with what was asked for. This stands before finish(), so a
    // file that came out with another length throws and is not finished.
    if (packageDurationInSeconds(materialPackageOf(builder->metadata().get())) != timeOf(played()))
        throw std::runtime_error("The essence has ended before its time.");
    file.finish();
    // The notes depend on counts that are complete only after writing, such as fillers and the
    // length of new tracks.
    return notes();
}

/// Tells what is not as in the original.
Notes Cut::notes() const
{
    Notes notes;
    for (auto const& [name, input] : inputs_)
        for (std::string const& note : input.notes())
            if (std::find(notes.begin(), notes.end(), note) == notes.end())
                notes.push_back(note);
    for (auto const& [number, track] : copies_)
        if (track->fillerCount() > 0)
            notes.push_back("Track " + std::to_string(number + 1) + " lacks " +
                            inSeconds(timeOf(track->fillerCount())) + " at the end of the file. It was filled up.");
    for (Analyzer const& analyzer : newTracks_) {
        auto const* const track = dynamic_cast<WatchedAnalyzer const*>(analyzer.get());
        if (track->hadMore())
            notes.push_back("A new track is longer than the programme. Its end was left out.");
        else if (Seconds const missing = timeOf(played()) - track->essenceSeconds(); missing >= timeOf(1))
            notes.push_back("A new track ends " + inSeconds(missing) + " before the programme. It was filled up.");
    }
    if (hasReplaced_)
        notes.push_back("New data have taken the place of those in the file.");
    if (hasDocuments_)
        notes.push_back(
            "Documents, such as subtitles, were copied whole. Their times still count from the start of the "
            "original.");
    // Unlike size(), this also counts what is stored after the last frame of the last part. Parts
    // of 15 and 7 packages that play 10 and 5 frames have 7 hidden pictures.
    if (long long const hidden = parts_.back().start + parts_.back().stored.size - played(); hidden > 0)
        notes.push_back("The file has " + std::to_string(hidden) +
                        " pictures that do not play, since its parts begin or end within a GOP. Programs that do not "
                        "follow clips, such as ffmpeg, show them too.");
    return notes;
}

} // namespace

Notes cut(
    std::vector<Part> const& parts, wchar_t const* output, Dictionary const& dictionary, CutOptions const& options)
{
    // The Cut lives until write() returns, so the inputs and the options stay valid while the
    // essence is copied.
    return Cut(parts, dictionary, options).write(output, dictionary);
}

long long frameAt(wchar_t const* file, Dictionary const& dictionary, int hours, int minutes, int seconds, int frames)
{
    DataIO::File::FileDataSource source(file, 32 * 1024);
    MXFIO::Reader2 reader(source, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    // The local variable keeps the metadata alive while the package is used in the next line.
    HeaderMetadata const metadata = reader.backwardFirstPartitionWithFinalMetadata()->metadata();
    return frameAt(startTimecodeOf(materialPackageOf(metadata.get())), hours, minutes, seconds, frames);
}

} // namespace Jobs
