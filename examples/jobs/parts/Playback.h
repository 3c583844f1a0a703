#pragma once

#include "../Playing.h"
#include "PlayedPictures.h"
#include "PlayedSound.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

namespace Jobs {

/// Returns the rate of the pictures. Sound on its own gets the one of its track, unless that counts samples.
Rate frameRateOf(Quorvel::Metadata::Structural::MaterialPackage const& package);

/// Plays a clip once.
class Playback {
public:
    Playback(Clip& clip, Seconds const& start, Seconds const& end, Player& player);
    Notes run();

private:
    using Unit = Quorvel::MXFIO::EssenceReader::ElementEditUnit;

    void goToStart();
    void addTracks();
    void addTrack(Quorvel::Metadata::Structural::TimelineTrack const& track,
        Quorvel::Metadata::Structural::FileDescriptor const* descriptor);
    void seek();
    void findDecodingStart();
    bool hasEnded() const;
    bool read(Unit& unit);
    Notes tell() const;

    // These return false when the player has enough.
    bool play(Unit& unit);
    bool playPicture(Unit& unit, PlayedPictures& track);
    bool playSoundOfDV(Unit const& unit, std::map<std::uint32_t, SoundOfDV>& sounds);
    bool playTimed(Unit& unit, PlayedTime& track);
    bool playDecoded(std::uint32_t trackID, std::optional<DecodedSound> const& sound);
    bool playPacket(Unit const& unit, Seconds const& time, long long position, Quorvel::KLV::Value& rest,
        std::uint64_t sampleSize = 1);
    bool readsWhole(Quorvel::KLV::Value& rest);

    static constexpr std::uint64_t PIECE_SIZE = 256 * 1024;

    Clip& clip_;
    Seconds const start_;
    Seconds const end_;
    Player& player_;
    std::map<std::uint32_t, Quorvel::Metadata::Structural::FileDescriptor const*> const descriptors_;
    Seconds const frameRate_;
    std::map<std::uint32_t, PlayedPictures> pictures_;
    std::map<std::uint32_t, PlayedTime> timed_; // sound and data
    /// The first TrackID is that of pictures whose packets have the sound of other tracks.
    std::map<std::uint32_t, std::map<std::uint32_t, SoundOfDV>> soundOfDV_;
    Seconds decodingStart_;
    std::vector<std::uint8_t> begun_; // These bytes of the packet have been read, and come before the rest.
    std::unique_ptr<std::uint8_t[]> const piece_ = std::make_unique_for_overwrite<std::uint8_t[]>(PIECE_SIZE);
    Seconds missing_ = 0; // The clip ends so much earlier than it was to play.
    bool isCutShort_ = false;
    bool isDamaged_ = false;
    bool hasUnknownSound_ = false;
};

} // namespace Jobs
