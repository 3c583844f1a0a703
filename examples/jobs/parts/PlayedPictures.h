#pragma once

#include "Common.h"
#include "PictureHeaders.h"

#include <Quorvel/MXFIO/EssenceReader.h>

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <vector>

namespace Jobs {

/// Pictures that are displayed behind the end have positions near this one, and those before the start near 0.
inline constexpr long long BEHIND_THE_END = -(1LL << 60);

/// What the first pictures of a track tell of all.
struct PictureStream {
    /// Some streams have the headers that a decoder needs only here.
    PictureHeaders headers;
    /// The `PictureHeader::order` of two neighbours differs by this much.
    long long orderStep = 2;
    /// The index tells in which order the pictures are displayed.
    bool hasIndexedOrder = false;
};

/// The pictures of a track that plays from one time to another. It knows which picture a packet holds, also where the
/// index does not, and which packets a decoder must not get.
class PlayedPictures {
public:
    /// An end below 0 stands for that of the track. The stream comes from `examine`, and must live as long.
    PlayedPictures(Quorvel::MXFIO::EssenceReader& essence, Quorvel::Metadata::Structural::TimelineTrack const& track,
        PictureStream const& stream, Seconds const& start, Seconds const& end);

    /// Reads the first pictures of a track.
    static PictureStream examine(Quorvel::MXFIO::EssenceReader& essence,
        Quorvel::Metadata::Structural::TimelineTrack const& track,
        Quorvel::Metadata::Structural::FileDescriptor const* descriptor);

    /// Tells whether decoding can begin where the reader stands, which was sent to that time. It reads on from there.
    bool canBeginAt(Seconds const& time);
    /// Returns how long a picture lasts.
    Seconds pictureDuration() const { return 1 / editRate_; }

    struct Picture {
        /// Counts from 0, which is the picture at the start. It is negative for one that is not shown.
        long long position = 0;
        Seconds time; // from the start
        bool startsClip = false;
        bool isDecodable = true;
        /// The decoder needs those of the stream in front of this picture.
        bool lacksDecoderHeaders = false;
    };
    /// `next` needs so many bytes from the start of each packet, or all that it has.
    std::uint64_t headerSize() const;
    Picture next(Quorvel::MXFIO::EssenceReader::ElementEditUnit const& unit, std::span<std::uint8_t const> packet);

    /// All pictures before the end have come.
    bool isComplete() const { return missing_ <= 0; }
    /// Returns how many pictures would be shown, but need others that the file does not have.
    long long undecodableCount() const { return undecodableCount_; }

private:
    long long clipBegin() const { return clip_ > 0 ? clipEnds_[clip_ - 1] : 0; }
    bool entersClip(bool plays, long long number);
    long long beginDecoding(std::optional<PictureHeader> const& header, long long number);
    long long count(PictureHeader const& header);
    long long closeUp(long long number);

    // All numbers count pictures from the start of the track, in the order in which they are displayed.
    Quorvel::MXFIO::EssenceReader& essence_;
    std::uint32_t const trackID_;
    Seconds const editRate_;
    Seconds const startTime_;
    long long const start_;
    long long const end_;
    std::vector<long long> clipEnds_;
    PictureStream const& stream_;
    PictureHeaders headers_;
    bool const countsByHeaders_; // The index does not tell all numbers.
    long long const endOfEssence_;

    long long sought_ = 0;
    std::optional<long long> foundKeyFrame_; // by `canBeginAt`
    std::size_t clip_ = 0;
    long long leftInClip_ = 0;
    long long missing_;
    long long undecodableCount_ = 0;

    // The decoder has begun with this picture.
    std::optional<long long> keyFrame_;
    bool isClosed_ = false;
    long long sequenceStart_ = 0;             // This picture has the order 0.
    long long nextSequenceStart_ = 0;         // All pictures so far are displayed before this one.
    std::map<long long, long long> closedUp_; // These have got another number than the headers tell.
};

} // namespace Jobs
