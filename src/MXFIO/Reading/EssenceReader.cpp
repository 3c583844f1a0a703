/*
 * Delivers the edit units of several essence tracks through one call, and seeks and rewinds the
 * tracks together. In time order the tracks take turns, each with its own place; in file order the
 * packets come as the first container stores them, and each goes to the track with its element
 * key. Both ways share the current track and the position in seconds, which seeking and rewinding
 * set anew. The durations taken from the containers limit how far a seek may go.
 */
#include <Quorvel/MXFIO/EssenceReader.h>

#include "ContainerWalker.h"
#include "FileLayout.h"
#include "TrackNumbers.h"
#include "TrackReader.h"

#include <Quorvel/MXFIO/Reader2.h>

#include <algorithm>
#include <functional>

namespace Quorvel::MXFIO {

namespace {

using Seconds = Templates::Rational<long long>;

constexpr std::uint64_t LAST_PARTITION_WINDOW = 15 * 1024 * 1024;

} // namespace

EssenceReader::~EssenceReader() = default;

void EssenceReader::nextElementEditUnit(std::uint64_t maximumToSkip, ElementEditUnit& unit)
{
    unit.editUnit.reset();
    if (tracks_.empty())
        return;
    if (mode_ == TIME_ORDER)
        deliverInTimeOrder(maximumToSkip, unit);
    else
        deliverInFileOrder(maximumToSkip, unit);
}

// The turn is kept between calls, so each call goes on where the last one stopped. One call tries
// each track once at most; when none delivers, the edit unit stays empty as the caller has reset
// it.
void EssenceReader::deliverInTimeOrder(std::uint64_t maximumToSkip, ElementEditUnit& unit)
{
    for (std::size_t attempt = 0; attempt < tracks_.size(); ++attempt) {
        TrackReader& track = tracks_[currentTrack_];
        bool const delivered = !track.isExhausted() && track.deliver(maximumToSkip, readRollout_, unit);
        // A track stays first until it has delivered more than precharge or rollout.
        if (delivered && unit.duration == 0)
            return;
        // The position moves once per round, after the last track that is still active. With three
        // tracks of which the third is exhausted, that is after the second.
        if (!track.isExhausted() && isLastActive(currentTrack_))
            updatePosition();
        currentTrack_ = (currentTrack_ + 1) % tracks_.size();
        if (delivered)
            return;
        // The mark comes after the position is updated, so that the place of a track that has just
        // run dry still counts there.
        track.markExhausted();
    }
}

// Only the tracks behind the given one are looked at, not that one itself.
bool EssenceReader::isLastActive(std::size_t track) const
{
    return std::all_of(tracks_.begin() + track + 1, tracks_.end(), std::mem_fn(&TrackReader::isExhausted));
}

// The slowest active track decides: with tracks at 2 and 1.96 seconds, the position is 1.96.
// Exhausted tracks are left out, as they would hold it back for good.
void EssenceReader::updatePosition()
{
    position_ = tracks_[currentTrack_].position();
    for (TrackReader const& track : tracks_) {
        if (!track.isExhausted())
            position_ = std::min(position_, track.position());
    }
}

void EssenceReader::deliverInFileOrder(std::uint64_t maximumToSkip, ElementEditUnit& unit)
{
    ContentStorageReader const& container = *containers_.begin()->second;
    Seconds const packageDuration = editUnits2Seconds(1, container.editRate());
    while (std::unique_ptr<KLV::Packet> packet = container.nextKLV(maximumToSkip)) {
        auto const track = std::find_if(tracks_.begin(), tracks_.end(),
            [&](TrackReader const& candidate) { return isSameElement(candidate.elementKey(), packet->key()); });
        // Packets of elements that no track reads are passed over.
        if (track == tracks_.end())
            continue;
        currentTrack_ = track - tracks_.begin();
        track->deliver(std::move(packet), packageDuration, unit);
        // The packet of the last track completes a content package. With two tracks at an edit
        // rate of 25, the position grows by 1/25 second with each packet of the second track.
        if (currentTrack_ + 1 == tracks_.size())
            position_ = position_ + packageDuration;
        return;
    }
}

// The tracks move in reverse, so that a container ends up at its first element, from which file order goes on. There no
// element reader looks whether the index has led to a packet.
template <typename Move>
bool EssenceReader::moveTracks(Move move)
{
    bool succeeded = true;
    // A failure does not end the loop, so the other tracks are moved all the same and do not stay
    // behind at the old time.
    for (auto track = tracks_.rbegin(); track != tracks_.rend(); ++track)
        succeeded &= move(*track);
    // In time order each track finds its own place, so where the container stands does not matter.
    if (mode_ == TIME_ORDER || containers_.empty())
        return succeeded;
    ContentStorageReader& container = *containers_.begin()->second;
    return succeeded && (container.walker_->isAtPacket() || container.seek(container.editUnit()));
}

void EssenceReader::rewind()
{
    position_ = 0;
    currentTrack_ = 0;
    bool const succeeded = moveTracks([](TrackReader& track) {
        track.rewind();
        return true;
    });
    // The tracks report no failure here, so only the check in file order can have failed, and that
    // implies a container. Edit unit 0 is then sought directly.
    if (!succeeded)
        containers_.begin()->second->seek(0);
}

// A clip that has no index comes whole. For other essence, the average size of an edit unit leads only near a time.
bool EssenceReader::isIndexed() const
{
    auto const isExact = [](TrackReader::Clip const& clip) {
        return clip.container->wrapping_ == ContentStorageReader::Wrapping::CLIP ||
               clip.container->hasIndexingInformation();
    };
    return std::all_of(tracks_.begin(), tracks_.end(),
        [&](TrackReader const& track) { return std::all_of(track.clips().begin(), track.clips().end(), isExact); });
}

bool EssenceReader::seek(Seconds const& seconds)
{
    // An index of constant size in a file of unknown duration reaches everywhere.
    bool const reachesEverywhere =
        indexableDuration_ <= 0 && containers_.size() == 1 && containers_.begin()->second->hasIndexingInformation();
    // Time 0 is exempt from both conditions, so the start can be reached without an index. A seek
    // refused here changes nothing, whereas one that fails further down has already moved the
    // tracks and the position.
    if (seconds > 0 && ((seconds > indexableDuration_ && !reachesEverywhere) || !isIndexed()))
        return false;
    position_ = seconds;
    currentTrack_ = 0;
    bool const succeeded = moveTracks([&](TrackReader& track) { return track.seek(seconds, readRollout_); });
    // A seek that leaves all tracks exhausted counts as failed, even if each track has moved as
    // asked. Without any tracks there is nothing that could have ended.
    bool const haveAllEnded = !tracks_.empty() && tracks_.front().isExhausted() && isLastActive(0);
    return succeeded && !haveAllEnded;
}

void EssenceReader::refreshSource()
{
    if (durationsAreProvisional_)
        takeDurationsFromContainers();
}

void EssenceReader::loadLastPartition()
{
    auto* const reader2 = dynamic_cast<Reader2*>(&reader_);
    // Only a footer brings new durations. With another kind of reader, or another partition at the
    // end, they stay as they are.
    if (reader2 && isFooter(reader2->lastPartition(LAST_PARTITION_WINDOW)))
        takeDurationsFromContainers();
}

void EssenceReader::takeDurationsFromContainers()
{
    if (containers_.empty())
        return;
    // The clips of several containers may follow one another, and then end later than any container.
    auto const endOf = [&](ContentStorageReader const& container, Seconds const& editUnits) {
        Seconds const containerDuration = editUnits2Seconds(editUnits, container.editRate());
        Seconds end = containerDuration;
        if (containers_.size() > 1)
            for (TrackReader const& track : tracks_)
                end = std::max(end, track.endOfClips(container, containerDuration));
        return end;
    };
    Seconds duration = -1;
    indexableDuration_ = -1;
    bool areComplete = true;
    for (auto const& [packageUID, container] : containers_) {
        // The mode is asked before the refresh, which may end it. Once a container has been
        // streaming, the flag stays set, so the final duration is still taken over when the file
        // is complete.
        durationFollowsContainer_ |= container->streamingMode();
        container->refreshSource();
        areComplete &= !container->streamingMode();
        duration = std::max(duration, endOf(*container, container->duration()));
        indexableDuration_ = std::max(indexableDuration_, endOf(*container, container->indexableDuration()));
    }
    // Otherwise duration_ keeps the value it had, and only the indexable duration is renewed.
    if (durationFollowsContainer_)
        duration_ = duration;
    // A container that is one clip comes whole, so it can be sought without an index.
    if (containers_.size() > 1 && areComplete)
        indexableDuration_ = std::max(indexableDuration_, duration_);
}

std::uint32_t EssenceReader::essenceTracks() const { return static_cast<std::uint32_t>(tracks_.size()); }

std::vector<std::uint32_t> EssenceReader::essenceTrackIDs() const
{
    std::vector<std::uint32_t> trackIDs;
    for (TrackReader const& track : tracks_)
        trackIDs.push_back(track.trackID());
    return trackIDs;
}

bool EssenceReader::indexTableHandlingMode(IndexTableHandlingMode mode)
{
    // File order reads the first container only, so it cannot serve several. The mode then stays
    // as it was, whichever is asked for.
    if (containers_.size() > 1)
        return false;
    mode_ = mode;
    return true;
}

void EssenceReader::changeMasterEditRate(Templates::Rational<int> const& rate)
{
    // The check comes first, so that a bad rate leaves the old one in force everywhere.
    QUORVEL_ENFORCE(InvalidValue, rate > 0, "editRate > 0", "Edit rate non-greater than zero.");
    masterEditRate_ = rate;
    for (TrackReader const& track : tracks_) {
        // All clips get the rate, not just the current one, so that it does not change where a
        // track passes from one clip to the next.
        for (TrackReader::Clip const& clip : track.clips())
            clip.reader->masterEditRate(rate);
    }
}

void EssenceReader::readRollout(bool read)
{
    readRollout_ = read;
    // Rollout lies behind the end of a track, so only the reader of its last clip is told; behind
    // an earlier clip the next one follows. Each track must have a clip here.
    for (TrackReader const& track : tracks_)
        track.clips().back().reader->readRollout(read);
}

void EssenceReader::setContentStorageProfile(Templates::SharedPtr<ContentStorageProfile> profile)
{
    for (auto const& [packageUID, container] : containers_)
        container->setContentStorageProfile(profile);
}

void EssenceReader::registerKLVPacketListener(SystemItemKLVPacketListener* listener)
{
    // The same listener goes to each container and no note of it is kept here, which is why
    // unregistering goes through all containers too.
    for (auto const& [packageUID, container] : containers_)
        container->registerKLVPacketListener(listener);
}

void EssenceReader::unregisterKLVPacketListener()
{
    for (auto const& [packageUID, container] : containers_)
        container->unregisterKLVPacketListener();
}

void EssenceReader::registerPosTableFixingDecisionListener(PosTableFixingDecisionListener* listener)
{
    for (auto const& [packageUID, container] : containers_)
        container->registerPosTableFixingDecisionListener(listener);
}

void EssenceReader::unregisterPosTableFixingDecisionListener()
{
    for (auto const& [packageUID, container] : containers_)
        container->unregisterPosTableFixingDecisionListener();
}

} // namespace Quorvel::MXFIO
