/*
 * Plays a stretch of a clip by handing the packets of its tracks to a Player. The constructor
 * finds a place from which the first picture can be decoded, which may lie before the start that
 * was asked for, and sets up the tracks. run then reads unit after unit, and play sends each to
 * its picture track or its timed track, which decide what of it is played. All paths end in the
 * player, whose refusal stops the run. What goes wrong on the way is kept in flags that tell turns
 * into notes at the end.
 */
#include "Playback.h"

#include "EssenceTracks.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;

namespace {

/// Tells whether all that plays of these tracks has come.
template <typename Track>
bool areComplete(std::map<std::uint32_t, Track> const& tracks)
{
    // Without any tracks this is true, so a clip that lacks one kind does not wait for it.
    return std::all_of(tracks.begin(), tracks.end(), [](auto const& track) { return track.second.isComplete(); });
}

bool isCompressedSound(FileDescriptor const* descriptor)
{
    return dynamic_cast<GenericSoundEssenceDescriptor const*>(descriptor) && pcmFormatOf(descriptor).sampleSize == 0;
}

} // namespace

Rate frameRateOf(MaterialPackage const& package)
{
    auto const descriptors = descriptorsOf(package);
    Rate rate = 25;
    for (TimelineTrack const* const track : essenceTracksOf(package)) {
        if (!track->trackID() || !track->editRate() || countsSamples(Seconds(track->editRate()->value())))
            continue;
        // The first picture track decides. Without one, the last track that does not count samples
        // does, and 25 remains if there is none.
        rate = track->editRate()->value();
        auto const descriptor = descriptors.find(track->trackID()->value());
        if (descriptor != descriptors.end() && dynamic_cast<GenericPictureEssenceDescriptor const*>(descriptor->second))
            return rate;
    }
    return rate;
}

Playback::Playback(Clip& clip, Seconds const& start, Seconds const& end, Player& player)
    : clip_(clip),
      start_(start),
      end_(end),
      player_(player),
      descriptors_(descriptorsOf(clip.package)),
      frameRate_(frameRateOf(clip.package)),
      decodingStart_(start)
{
    goToStart(); // A wrong start throws before anything else is read.
    // findDecodingStart asks the tracks in pictures_, so these must be there first. Only when
    // decodingStart_ is settled is the essence sent there for good and the timed tracks told the
    // same place.
    addTracks();
    findDecodingStart();
    seek();
    for (auto& [trackID, track] : timed_)
        track.seek(decodingStart_);
}

/// Goes to the start, or to the nearest place before it that can be reached.
void Playback::goToStart()
{
    // Sound can be passed over where no index leads to the start.
    bool const hasPictures = std::any_of(descriptors_.begin(), descriptors_.end(),
        [](auto const& track) { return dynamic_cast<GenericPictureEssenceDescriptor const*>(track.second); });
    if (!hasPictures && clip_.essence.indexableDuration() <= 0)
        decodingStart_ = 0;
    // Where a file stops behind a P picture, the index leads behind its end for the last frame.
    if (start_ < clip_.duration().value_or(0) && !clip_.essence.seek(decodingStart_))
        decodingStart_ = start_ - 1 / frameRate_;
    // Throws if the place one frame earlier cannot be reached either.
    seek();
}

void Playback::addTracks()
{
    std::vector<std::uint32_t> const delivered = clip_.essence.essenceTrackIDs();
    std::map<std::pair<GenericPackage const*, std::uint32_t>, std::uint32_t> trackOfElement;
    for (TimelineTrack const* const track : essenceTracksOf(clip_.package)) {
        SourceClip const* const clip = sourceClipOf(*track);
        if (!clip || !track->trackID() || !track->editRate() || track->editRate()->value() <= 0)
            continue;
        Track const* const source = clip->sourcePackage()->track(*clip->sourceTrack());
        if (!source || !source->trackNumber())
            continue;
        std::pair const element(clip->sourcePackage(), source->trackNumber()->value());
        std::uint32_t const trackID = track->trackID()->value();
        FileDescriptor const* const descriptor = descriptors_.at(trackID);
        // An element is a source package with a track number. A track that the essence delivers
        // claims its element, and a later track that names the same one is taken for sound within
        // its packets. That works only if the delivered track comes first.
        if (std::count(delivered.begin(), delivered.end(), trackID) > 0) {
            trackOfElement[element] = trackID;
            addTrack(*track, descriptor);
        } else if (trackOfElement.contains(element)) {
            soundOfDV_[trackOfElement[element]].emplace(trackID, descriptor);
            addTrack(*track, descriptor);
        }
    }
}

void Playback::addTrack(TimelineTrack const& track, FileDescriptor const* descriptor)
{
    std::uint32_t const trackID = track.trackID()->value();
    if (!dynamic_cast<GenericPictureEssenceDescriptor const*>(descriptor)) {
        timed_.try_emplace(trackID, track, descriptor, start_, end_);
        return;
    }
    // The result of examining a stream is kept in the clip, so another Playback of the same clip
    // does not examine it again.
    auto stream = clip_.pictureStreams.find(trackID);
    if (stream == clip_.pictureStreams.end())
        stream = clip_.pictureStreams.emplace(trackID, PlayedPictures::examine(clip_.essence, track, descriptor)).first;
    pictures_.try_emplace(trackID, clip_.essence, track, stream->second, start_, end_);
}

void Playback::seek()
{
    if (!clip_.essence.seek(decodingStart_))
        throw std::runtime_error("The clip does not play at that time, or its index does not reach so far.");
}

/// Goes back until the picture at the start can be decoded. Where the index lacks the display order, it may lead to a
/// key frame that is displayed too late.
void Playback::findDecodingStart()
{
    // A frame of compressed sound that lasts longer than a picture may be stored with the picture before.
    constexpr int SOUND_FRAMES_PER_SECOND = 41;
    bool const hasCompressedSound = std::any_of(
        descriptors_.begin(), descriptors_.end(), [](auto const& track) { return isCompressedSound(track.second); });
    // At 50 frames per second a picture lasts 0.02 s, less than 1/41 s, so a start at 10 s moves
    // to 9.98 s. At 25 nothing changes.
    if (hasCompressedSound && frameRate_ > SOUND_FRAMES_PER_SECOND)
        decodingStart_ = std::max<Seconds>(decodingStart_ - 1 / frameRate_, 0);
    constexpr int MOST_STEPS = 64;
    // Each check begins with a seek of its own. If a track cannot begin here, the start moves back
    // by one of its pictures, and the search begins anew with the first track, since the new place
    // must suit all of them. After 64 steps the place is taken as it is, and playPicture leaves
    // out what cannot be decoded.
    for (int stepsLeft = MOST_STEPS;; --stepsLeft) {
        auto const late = std::find_if(pictures_.begin(), pictures_.end(), [&](auto& track) {
            seek();
            return !track.second.canBeginAt(decodingStart_);
        });
        if (late == pictures_.end() || stepsLeft == 0)
            return;
        decodingStart_ = decodingStart_ - late->second.pictureDuration();
    }
}

bool Playback::hasEnded() const
{
    constexpr int LONGEST_DELAY = 1; // What has not come after so many seconds is missing.
    Seconds const& place = clip_.essence.position();
    bool const hasAll = areComplete(pictures_) && areComplete(timed_);
    // A negative end_ means that there is none. With an end_ of 10, reading stops at 10 if all
    // tracks are complete, and otherwise when the place reaches 11.
    return end_ >= 0 && place >= end_ + (hasAll ? 0 : LONGEST_DELAY);
}

bool Playback::read(Unit& unit)
{
    if (readNext(clip_.essence, unit, isDamaged_))
        return true;
    Seconds const place = clip_.essence.position();
    bool const hadFooter = clip_.reader.headerPartition()->partitionPack().footerPartition() > 0;
    // A header partition that names a footer belongs to a file that was once finished, so a footer
    // that was not found shows that the end is gone.
    isCutShort_ |= hadFooter && !clip_.reader.footerPartition();
    bool const hasAllPictures = !pictures_.empty() && areComplete(pictures_);
    // The limit of 0 also covers a negative end_, for which nothing can be missing.
    missing_ = hasAllPictures ? 0 : std::max<Seconds>(end_ - place, 0);
    return false;
}

Notes Playback::run()
{
    for (Unit unit; !hasEnded() && read(unit) && play(unit);) {
    }
    return tell();
}

Notes Playback::tell() const
{
    Notes notes;
    for (auto const& [trackID, track] : pictures_) {
        if (track.undecodableCount() > 0)
            notes.push_back(std::to_string(track.undecodableCount()) + " pictures of track " + std::to_string(trackID) +
                            " were left out, since they need others that the file does not have.");
    }
    if (hasUnknownSound_)
        notes.emplace_back("Some sound of D-10 or within DV is of a kind that cannot be played, and was left out.");
    if (isDamaged_)
        notes.emplace_back("The file is damaged. Bytes that belong to no packet were left out.");
    // A file that is cut short explains an early end, so only one of these notes appears. A lack
    // of less than one frame, which is 0.04 s at 25 frames per second, is not told.
    if (isCutShort_)
        notes.emplace_back("The file is cut short. It was played as far as it goes.");
    else if (missing_ * frameRate_ >= 1)
        notes.push_back("The clip ends " + inSeconds(missing_) + " before the end that was asked for.");
    return notes;
}

bool Playback::play(Unit& unit)
{
    // playPacket hands on begun_ before the rest of a packet, so bytes of the unit before must be
    // gone.
    begun_.clear();
    if (auto const track = pictures_.find(unit.trackID); track != pictures_.end())
        return playPicture(unit, track->second);
    if (auto const track = timed_.find(unit.trackID); track != timed_.end())
        return playTimed(unit, track->second);
    return true;
}

bool Playback::playPicture(Unit& unit, PlayedPictures& track)
{
    if (track.isComplete())
        return true; // Only other tracks go on.
    constexpr std::uint64_t LARGEST_DV_PICTURE = 1'000'000;
    auto const sounds = soundOfDV_.find(unit.trackID);
    KLV::Value& value = unit.editUnit.packet->value();
    // Usually the headers are enough here and the rest stays in the value. With DV the sound lies
    // within the picture, so as much as the limit allows is read. The second resize cuts off what
    // the file did not give.
    begun_.resize(std::min(value.remaining(), sounds == soundOfDV_.end() ? track.headerSize() : LARGEST_DV_PICTURE));
    begun_.resize(value.readUpTo(begun_.data(), begun_.size()));
    PlayedPictures::Picture const picture = track.next(unit, begun_);
    if (picture.startsClip)
        player_.beginClip(unit.trackID);
    if (!picture.isDecodable)
        return true;
    if (sounds != soundOfDV_.end() && value.remaining() == 0 && !playSoundOfDV(unit, sounds->second))
        return false;
    // This must come after the sound of DV, which is decoded from begun_ and would otherwise find
    // these headers in front.
    if (picture.lacksDecoderHeaders) {
        std::vector<std::uint8_t> const& headers = clip_.pictureStreams.at(unit.trackID).headers.decoderHeaders();
        begun_.insert(begun_.begin(), headers.begin(), headers.end());
    }
    return playPacket(unit, picture.time, picture.position, value);
}

bool Playback::playSoundOfDV(Unit const& unit, std::map<std::uint32_t, SoundOfDV>& sounds)
{
    // Stops at the first track for which the player refuses, and that result ends the run.
    return unit.duration == 0 || std::all_of(sounds.begin(), sounds.end(), [&](auto& track) {
        return playDecoded(track.first, track.second.next(begun_, unit.duration));
    });
}

bool Playback::playTimed(Unit& unit, PlayedTime& track)
{
    constexpr int ITEM_TYPE = 12, D10_SOUND = 6;
    KLV::Packet& packet = *unit.editUnit.packet;
    FileDescriptor const* const descriptor = descriptors_.at(unit.trackID);
    if (packet.key()[ITEM_TYPE] == D10_SOUND)
        return unit.duration == 0 || playDecoded(unit.trackID, soundOfD10(packet.value(), descriptor));

    PCMFormat const format = pcmFormatOf(descriptor);
    if (isCompressedSound(descriptor))
        return !track.nextCompressed(unit) || playPacket(unit, track.time(), track.position(), packet.value());

    // Where the file does not know how long it is, a clip may come as one packet of unknown duration.
    Seconds const storedDuration =
        format.sampleSize > 0 ? Seconds(packet.length() / format.sampleSize) / format.samplingRate : 0;
    // A sampleSize of 6 at 48000 samples per second makes 288000 bytes last 1 s. If the unit
    // claims 0.04 s at 25 frames per second, the stored duration is longer by more than a frame
    // and is used instead.
    Seconds const duration = storedDuration > unit.duration + 1 / frameRate_ ? storedDuration : unit.duration;
    PlayedTime::Part const part = track.next(duration);
    if (part.begin >= part.end)
        return true;
    // Compressed sound has returned above, so this is a track without a sound descriptor. Its
    // packet cannot be divided into samples and goes out whole.
    if (format.sampleSize == 0)
        return playPacket(unit, track.time(), track.position(), packet.value());
    PlayedBytes const bytes = playedSamples(playedBytes(unit, clip_.essence.readRollout()), format, part, duration);
    if (bytes.begin >= bytes.end)
        return true;
    // Skips the samples before the part, and the new value ends where the part does, so playPacket
    // cannot read beyond it.
    packet.value().skip(bytes.begin);
    KLV::Value samples(packet.value(), bytes.end - bytes.begin);
    return playPacket(unit, track.time(), track.position(), samples, format.sampleSize);
}

/// Plays sound that has become PCM.
bool Playback::playDecoded(std::uint32_t trackID, std::optional<DecodedSound> const& sound)
{
    // No value means an unknown kind of sound, and a value without samples means that the file
    // ended too early. Both are noted, and the run goes on.
    hasUnknownSound_ |= !sound;
    isCutShort_ |= sound && sound->samples.empty();
    if (!sound || sound->samples.empty())
        return true;
    PlayedTime& track = timed_.at(trackID);
    PlayedTime::Part const part = track.next(sound->duration());
    PlayedBytes const bytes = playedSamples({0, sound->samples.size()}, sound->format, part, sound->duration());
    if (part.begin >= part.end || bytes.begin >= bytes.end)
        return true;
    player_.beginPacket(trackID, track.time());
    player_.take(trackID, sound->samples.data() + bytes.begin, bytes.end - bytes.begin);
    return player_.endPacket(trackID, track.position());
}

/// Tells whether the file has the rest of a packet. Where only reading can tell, it reads the packet in advance.
bool Playback::readsWhole(KLV::Value& rest)
{
    // If the number of available bytes is known, nothing needs to be read. Otherwise the packet is
    // moved into begun_, from which playPacket hands it on, so no byte is lost.
    if (std::uint64_t const available = rest.available(); available > 0)
        return available == rest.remaining();
    while (std::uint64_t const size = rest.readUpTo(piece_.get(), PIECE_SIZE))
        begun_.insert(begun_.end(), piece_.get(), piece_.get() + size);
    return rest.remaining() == 0;
}

/// Hands on what has been read of a packet, and the rest.
bool Playback::playPacket(
    Unit const& unit, Seconds const& time, long long position, KLV::Value& rest, std::uint64_t sampleSize)
{
    bool const isFrame = unit.duration < 2 / frameRate_; // A whole clip is worth something without its end.
    if (isFrame && !readsWhole(rest)) {
        isCutShort_ = true;
        return true;
    }
    std::uint64_t const pieceSize = PIECE_SIZE / sampleSize * sampleSize;
    // Rounds down to whole samples, so the player never gets part of one: 100 bytes with a
    // sampleSize of 6 count as 96.
    auto const readPiece = [&] { return rest.readUpTo(piece_.get(), pieceSize) / sampleSize * sampleSize; };
    // The first piece is read before beginPacket, so that an empty packet can be dropped without
    // the player hearing of it.
    std::uint64_t size = readPiece();
    if (begun_.empty() && size == 0) {
        isCutShort_ |= rest.remaining() > 0;
        return true; // Decoders take an empty packet for the end. One of compressed sound may have no frame.
    }
    player_.beginPacket(unit.trackID, time);
    if (!begun_.empty())
        player_.take(unit.trackID, begun_.data(), begun_.size());
    for (; size > 0; size = readPiece())
        player_.take(unit.trackID, piece_.get(), size);
    // Only a packet longer than a frame can still lack its end here, since shorter ones were
    // checked by readsWhole.
    isCutShort_ |= rest.remaining() > 0;
    return player_.endPacket(unit.trackID, position);
}

} // namespace Jobs
