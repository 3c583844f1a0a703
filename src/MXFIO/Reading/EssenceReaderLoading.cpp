/*
 * Turns the timeline tracks of one package into the tracks of an essence reader. The constructor
 * runs a PackageLoader, which lays the source clips of each essence track end to end on a time
 * line and gives those whose container is in this file an element reader. The loader writes
 * straight into the reader that owns it: the master edit rate, the containers, the tracks and the
 * duration. The constructor uses these only after loadTracks has returned, to order the tracks and
 * to decide whether the durations may still change.
 */
#include <Quorvel/MXFIO/EssenceReader.h>

#include "FileLayout.h"
#include "ProfileOptions.h"
#include "TrackNumbers.h"
#include "TrackReader.h"

#include <Quorvel/DataIO/StreamingDataSource.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/EssenceContainerData.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/SourceClip.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Types/ValueOr.h>

#include <algorithm>
#include <utility>

namespace Quorvel::MXFIO {

namespace {

using namespace Metadata::Structural;
using Templates::Rational;

} // namespace

/// This follows the clips of a package to their essence containers, and gives an essence reader its tracks.
class EssenceReader::PackageLoader {
public:
    PackageLoader(EssenceReader& owner, Preface const& preface, bool scanContainerSize,
        Templates::SharedPtr<ContentStorageProfile> profile)
        : owner_(owner),
          contentStorage_(preface.contentStorage()),
          isMaterialPackage_(dynamic_cast<MaterialPackage const*>(&owner.package_)),
          scanContainerSize_(scanContainerSize),
          profile_(std::move(profile))
    {
    }

    void loadTracks();
    /// Tells whether the source is one that grows, and has not reached its final size.
    bool sourceIsUnfinished() const;

private:
    /// This is a track while its clips are added.
    struct Timeline {
        TimelineTrack const& track;
        Rational<int> editRate;
        // Clips without a container here, or with a refused element, are not in this list, but
        // they still move `end`.
        std::vector<TrackReader::Clip> clips = {};
        Rational<long long> end = 0; // The clips so far take this many edit units of the track.
    };

    bool isEssenceTrack(TimelineTrack const& track) const;
    void loadTrack(TimelineTrack const& track);
    void addClip(SourceClip const& clip, Timeline& timeline);
    bool hasOpenEnd(ContentStorageReader const& container, long long length) const;
    long long restOf(ContentStorageReader const& container, long long start, Rational<int> const& editRate);
    ContentStorageReader* containerOf(GenericPackage const* package);
    bool takeElement(ContentStorageReader const& container, std::uint32_t trackNumber, Timeline const& timeline);
    void addTrackDuration(Timeline const& timeline);

    EssenceReader& owner_;
    ContentStorage const* contentStorage_;
    // This decides where the package, track ID and start of a clip come from: from the clip
    // itself, or from the package and track that hold it.
    bool isMaterialPackage_;
    bool scanContainerSize_;
    Templates::SharedPtr<ContentStorageProfile> profile_;
    // This tells which track delivers each data and compound element of each container.
    std::map<std::pair<ContentStorageReader const*, std::uint32_t>, TimelineTrack const*> takenElements_;
};

void EssenceReader::PackageLoader::loadTracks()
{
    for (unsigned int i = 0; i < owner_.package_.tracksCount(); ++i) {
        // A track with a missing property or a broken reference is left out.
        try {
            // Tracks of another type come out as null and are skipped. When loadTrack throws
            // halfway, the clips collected so far are dropped with its Timeline, but a master edit
            // rate or a container that it has set stays in the owner.
            auto const* const track = dynamic_cast<TimelineTrack const*>(owner_.package_.track(i));
            if (track && isEssenceTrack(*track))
                loadTrack(*track);
        } catch (Exceptions::NotFound const&) {
        } catch (Exceptions::BrokenLink const&) {
        }
    }
}

bool EssenceReader::PackageLoader::isEssenceTrack(TimelineTrack const& track) const
{
    // loadTrack and addTrackDuration dereference the sequence, the edit rate and the duration
    // without a check, so a track that lacks one must be turned away here.
    Sequence const* const sequence = track.sequence();
    if (!sequence || !track.editRate() || !sequence->duration() || !sequence->dataDefinition())
        return false;
    if (isDataDefinitionEssence(*sequence->dataDefinition()))
        return true;
    // The profile is asked only about labels that are not known as essence, and its result counts
    // only when it reports ANSWERED.
    bool isEssence = false;
    return profile_ &&
           profile_->isEssenceDataDefinition(*sequence->dataDefinition(), &isEssence) ==
               ContentStorageProfile::ANSWERED &&
           isEssence;
}

void EssenceReader::PackageLoader::loadTrack(TimelineTrack const& track)
{
    Timeline timeline{track, track.editRate()->value()};
    // The first essence track with a positive rate sets the master rate, even if it ends up
    // without clips. This comes before the clips are added, because addClip hands the rate to each
    // new element reader.
    if (owner_.masterEditRate_ == 0 && timeline.editRate > 0)
        owner_.masterEditRate_ = timeline.editRate;

    Sequence const& sequence = *track.sequence();
    for (unsigned int i = 0; i < sequence.structuralComponentsCount(); ++i) {
        auto const* const clip = dynamic_cast<SourceClip const*>(sequence.structuralComponent(i));
        // Skipping a component of another type would shift all later clips, since each position is
        // the sum of the lengths before it.
        QUORVEL_ENFORCE(InvalidStructure, clip, "clip != 0", "Package contains a invalid clip in the track.");
        addClip(*clip, timeline);
    }
    // Without a positive rate the length cannot be expressed in seconds.
    if (timeline.editRate > 0)
        addTrackDuration(timeline);
    // Tracks without readable clips get no TrackReader. The sort in the constructor relies on this
    // when it takes the front clip of each track.
    if (!timeline.clips.empty())
        owner_.tracks_.emplace_back(valueOr(track.trackID(), 0U), timeline.editRate, std::move(timeline.clips));
}

void EssenceReader::PackageLoader::addClip(SourceClip const& clip, Timeline& timeline)
{
    // Only whole lengths are added to `end`, so its numerator is the position itself. Clips of
    // 100, 50 and 25 edit units begin at 0, 100 and 150.
    long long const position = timeline.end.numerator();
    long long length = valueOr(clip.duration(), -1LL);
    // The clips of a source package say where its essence came from; they cut the container into consecutive parts.
    if (ContentStorageReader* const container =
            containerOf(isMaterialPackage_ ? clip.sourcePackage() : &owner_.package_)) {
        Types::UInt32 const* const trackID = isMaterialPackage_ ? clip.sourceTrack() : timeline.track.trackID();
        long long const start = isMaterialPackage_ ? valueOr(clip.startPosition(), 0LL) : position;
        // This must be settled before the next step, which may replace the negative length that
        // marks a clip without a stated one.
        bool const readsToEnd = hasOpenEnd(*container, length);
        if (length < 0)
            length = restOf(*container, start, timeline.editRate);

        // An open clip passes -1 on, while the time line still grows by the estimate. If a
        // streaming container reports 200 edit units at the rate of the track and the clip starts
        // at 50, `length` becomes 150, but the reader and the clip get -1.
        std::unique_ptr<ElementReader> reader =
            container->elementReader(valueOr(trackID, 0U), start, readsToEnd ? -1 : length, timeline.editRate);
        if (owner_.masterEditRate_ > 0)
            reader->masterEditRate(owner_.masterEditRate_);
        if (takeElement(*container, reader->trackNumber(), timeline))
            timeline.clips.push_back(
                {position, std::max(start, 0LL), readsToEnd ? -1 : length, std::move(reader), container});
    }
    // This also runs for clips that cannot be read, so that later ones keep their place: after an
    // external clip of 30 edit units, the next begins at 30. A length that is still unknown counts
    // as 0.
    timeline.end = timeline.end + std::max(length, 0LL);
}

// The duration of a container that is streaming is an estimate, at which reading must not stop.
bool EssenceReader::PackageLoader::hasOpenEnd(ContentStorageReader const& container, long long length) const
{
    // With a growing source, the profile can open even clips that do state a length.
    bool const sourceGrows = dynamic_cast<DataIO::StreamingDataSource*>(&owner_.reader_.source());
    return (length < 0 && container.streamingMode()) ||
           (sourceGrows && optionOr(profile_.get(), &ContentStorageProfile::ignoreOriginalDuration, false));
}

// Returns the length of a clip that does not state one, which is negative when the container does not tell either.
long long EssenceReader::PackageLoader::restOf(
    ContentStorageReader const& container, long long start, Rational<int> const& editRate)
{
    // The flag is set even when the container cannot tell its duration, and it makes the
    // constructor treat the durations as provisional.
    owner_.durationFollowsContainer_ = true;
    // The duration is first converted to the edit rate of the track, and a partial last edit unit
    // counts as a whole one. A container of 101 edit units at 50 per second lasts 50.5 at 25 per
    // second; from a start of 10 that leaves 40.5, which becomes 41.
    Rational<long long> const duration = editUnitsConverter(container.duration(), container.editRate(), editRate);
    return duration < 0 ? -1 : roundedUp(duration - start);
}

// Returns null for a package whose essence is not in this file.
ContentStorageReader* EssenceReader::PackageLoader::containerOf(GenericPackage const* package)
{
    Types::UMID32 const* const packageUID = package && contentStorage_ ? package->packageUID() : nullptr;
    EssenceContainerData* const data = packageUID ? contentStorage_->essenceContainerData(*packageUID) : nullptr;
    // Only a BodySID that is present and 0 marks the essence as external; a missing one does not.
    bool const isExternal = data && data->bodySID() && data->bodySID()->value() == 0;
    if (!data || isExternal)
        return nullptr;
    // Tracks and clips that refer to the same package share one container reader. The map owns it,
    // and the clips and takenElements_ hold plain pointers to it, so entries must stay in the map
    // while those are in use.
    if (auto const known = owner_.containers_.find(*packageUID); known != owner_.containers_.end())
        return known->second.get();
    auto container = std::make_unique<ContentStorageReader>(owner_.reader_, *data, true, scanContainerSize_, profile_);
    return owner_.containers_.emplace(*packageUID, std::move(container)).first->second.get();
}

// Returns false when the track would begin with an element that another track delivers already.
bool EssenceReader::PackageLoader::takeElement(
    ContentStorageReader const& container, std::uint32_t trackNumber, Timeline const& timeline)
{
    // Elements of other types may be delivered by several tracks.
    if (itemTypeOf(trackNumber) != ItemType::GC_DATA && itemTypeOf(trackNumber) != ItemType::GC_COMPOUND)
        return true;
    // try_emplace leaves an existing entry alone, so the first track to ask keeps the element.
    auto const taken =
        takenElements_.try_emplace({&container, withoutElementCount(trackNumber)}, &timeline.track).first;
    // Once a track has a clip, its later clips are accepted whoever holds the element.
    return taken->second == &timeline.track || !timeline.clips.empty();
}

void EssenceReader::PackageLoader::addTrackDuration(Timeline const& timeline)
{
    // Seconds make tracks with different edit rates comparable: 250 edit units at 25 and 500 at 50
    // both give 10. For a sequence that states its duration, the sum of the clips competes for the
    // longest. One with a negative duration counts only while nothing positive is known, and
    // leaves -1 if its clips have no length either.
    Rational<long long> const seconds = editUnits2Seconds(timeline.end, timeline.editRate);
    Rational<long long>& duration = owner_.duration_;
    if (timeline.track.sequence()->duration()->value() >= 0)
        duration = std::max(duration, seconds);
    else if (duration <= 0)
        duration = seconds > 0 ? seconds : -1;
}

bool EssenceReader::PackageLoader::sourceIsUnfinished() const
{
    auto* const growing = dynamic_cast<DataIO::StreamingDataSource*>(&owner_.reader_.source());
    std::uint64_t finalSize = 0;
    // A growing source whose final size is not known yet counts as unfinished. With a known size
    // of 1000 it is finished once the data reach 1000.
    return growing && !(growing->finalSize(finalSize) && finalSize <= dataEnd(owner_.reader_));
}

EssenceReader::EssenceReader(Reader& reader, Preface const& preface, GenericPackage const& package, bool,
    bool scanContainerSize, Templates::SharedPtr<ContentStorageProfile> profile)
    : reader_(reader),
      package_(package)
{
    PackageLoader loader(*this, preface, scanContainerSize, std::move(profile));
    // This is asked before loading, because opening the containers can take long enough for the
    // rest of the data to arrive. Comparing it with the later answer reveals that case.
    bool const wasUnfinished = loader.sourceIsUnfinished();
    loader.loadTracks();
    QUORVEL_ENFORCE(
        InvalidValue, masterEditRate_ != 0, "masterEditPeriod_ != 0", "Package does not have valid Essence Tracks.");
    // Tracks come in the order in which their first elements lie in the container; those with
    // equal positions keep the order of the package.
    std::stable_sort(tracks_.begin(), tracks_.end(), [](TrackReader const& a, TrackReader const& b) {
        return a.clips().front().reader->elementPosition() < b.clips().front().reader->elementPosition();
    });

    durationFollowsContainer_ |= duration_ < 0;
    // With a single container the durations stay provisional, whatever the source is.
    durationsAreProvisional_ = containers_.size() == 1 || durationFollowsContainer_ || loader.sourceIsUnfinished();
    if (containers_.size() > 1)
        indexableDuration_ = duration_;
    if (wasUnfinished && !durationsAreProvisional_) // The rest has arrived while the containers were opened.
        for (auto const& [packageUID, container] : containers_)
            container->refreshSource();
    refreshSource();
    rewind();
}

} // namespace Quorvel::MXFIO
