#pragma once

#include <Quorvel/MXFIO/EssenceReader.h>

namespace Quorvel::MXFIO {

/// This reads one track of a package, clip after clip, and keeps the time up to which it has been delivered.
class EssenceReader::TrackReader {
public:
    using Seconds = Templates::Rational<long long>;

    struct Clip {
        /// The clip starts at this edit unit of the track.
        long long start;
        /// It plays the source track from this place on, in edit units of the same rate.
        long long sourceStart;
        /// It lasts this many edit units. With -1 it goes on to the end of its container.
        long long length;
        std::unique_ptr<ElementReader> reader;
        ContentStorageReader* container;
    };

    /// There is at least one clip, and the clips are in the order of their starts.
    TrackReader(std::uint32_t trackID, Templates::Rational<int> const& editRate, std::vector<Clip> clips);

    std::uint32_t trackID() const { return trackID_; }
    std::vector<Clip> const& clips() const { return clips_; }
    /// Returns the container of the current clip.
    ContentStorageReader& container() const { return *clips_[currentClip_].container; }
    /// Returns the key of the element in the first clip.
    KLV::Key const& elementKey() const { return elementKey_; }
    bool isExhausted() const { return isExhausted_; }
    void markExhausted() { isExhausted_ = true; }
    Seconds const& position() const { return position_; }
    /// Returns the time at which the last clip of the container ends when that has so many seconds, or -1 when none has
    /// begun.
    Seconds endOfClips(ContentStorageReader const& container, Seconds const& containerDuration) const;

    /// Fills in the next unit, and returns false when the last clip has no more. With `countsRollout` the edit units
    /// behind the end of the last clip count in the unit's duration.
    bool deliver(std::uint64_t maximumToSkip, bool countsRollout, ElementEditUnit& unit);
    /// Fills in a packet that was found without the help of an element reader.
    void deliver(std::unique_ptr<KLV::Packet> packet, Seconds const& duration, ElementEditUnit& unit);
    void rewind();
    /// Moves the track to where decoding must start for that time. A track that has ended before is exhausted then, and
    /// one with a gap there goes on behind it. Returns false when the time cannot be found. With `readsRollout` the
    /// last clip has no end.
    bool seek(Seconds const& seconds, bool readsRollout);

private:
    void enterClip(std::size_t clip);
    void startClip(std::size_t clip);
    bool seekInClip(std::size_t clip, long long offset);
    void describe(Seconds const& duration, ElementEditUnit& unit);

    std::uint32_t trackID_;
    Templates::Rational<int> editRate_;
    std::vector<Clip> clips_;
    KLV::Key elementKey_;

    std::size_t currentClip_ = 0;
    long long soughtEditUnit_ = 0;
    // The reader of the current clip counts at this rate, which need not be the track's. The clip's start does too.
    Templates::Rational<int> clipEditRate_;
    long long clipStart_ = 0; // This counts from the edit unit that was sought, and is 0 when the clip holds that.
    bool isExhausted_ = false;
    Seconds position_;
};

} // namespace Quorvel::MXFIO
