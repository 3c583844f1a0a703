#pragma once

#include "parts/Common.h"
#include "parts/EssenceTracks.h"
#include "parts/PlayedPictures.h"

#include <Quorvel/DataIO/File/FileDataSource.h> // is the usual source of a Clip
#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/DataIO/StreamingDataSource.h>
#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/Reader2.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <limits>
#include <map>
#include <optional>
#include <set>

namespace Jobs {

/// Derive your player from this. Tracks have the IDs of `descriptorsOf`.
class Player {
public:
    virtual ~Player() = default;

    /// Gets the bytes of a packet, which may come in pieces. Of PCM these are only the samples that play.
    virtual void take(std::uint32_t trackID, std::uint8_t const* bytes, std::uint64_t size) = 0;
    /// Ends the packet, and returns false to stop. `position` counts frames from the `start` of `play` on, or samples
    /// on a track that has no frames. A picture with a negative number is not shown, but the decoder needs it for
    /// others.
    virtual bool endPacket(std::uint32_t trackID, long long position) = 0;

    /// Tells before each packet when it begins to play, in seconds from that `start`. Compressed sound may begin within
    /// a frame.
    virtual void beginPacket(std::uint32_t /*trackID*/, Seconds const& /*time*/) {}
    /// Another clip follows on a track of pictures. The decoder has to put out all that it holds, and start anew.
    virtual void beginClip(std::uint32_t /*trackID*/) {}
};

/// An open file. It borrows the source.
struct Clip {
    Clip(Quorvel::DataIO::RandomAccessDataSource& source, Dictionary const& dictionary);

    /// Returns how long the file plays, or how much it has so far. It is null where nothing tells.
    std::optional<Seconds> duration() const;

    Quorvel::MXFIO::Reader2 reader;
    Quorvel::MXFIO::Partition& partition;
    HeaderMetadata metadata;
    Quorvel::Metadata::Structural::MaterialPackage& package;
    Quorvel::MXFIO::EssenceReader essence;

    std::map<std::uint32_t, PictureStream> pictureStreams; // by TrackID, as far as `play` has needed them
};

/// Plays a file from one time to another, or to its end. At 29.97 Hz, frame n starts at `{n * 1001, 30000}` seconds.
/// The notes tell what the file lacks.
Notes playFile(
    wchar_t const* path, Dictionary const& dictionary, Seconds const& start, Player& player, Seconds const& end = -1);
Notes play(Clip& clip, Seconds const& start, Player& player, Seconds const& end = -1);

/// Numbers the pictures of a decoder that does not hand out time stamps. Each start and each clip needs a new object.
class PictureNumbers {
public:
    /// Takes the `position` of each packet before it is decoded. Returns false for one that must not be, which `play`
    /// leaves out by itself.
    bool add(long long position);
    /// Returns the number of the next picture that the decoder puts out. It is negative when that is not shown.
    long long next();

private:
    static constexpr long long LAST = std::numeric_limits<long long>::max();

    std::optional<long long> first_;
    std::multiset<long long> positions_; // of the packets whose pictures have not come out
};

/// Returns what the tracks of a package hold, by TrackID. A descriptor tells the raster or the sampling rate, and
/// `containerInfoOf` its codec. ESSENCE_MPEG_ES stands for video and for sound, which the class of the descriptor
/// tells.
std::map<std::uint32_t, Quorvel::Metadata::Structural::FileDescriptor const*> descriptorsOf(
    Quorvel::Metadata::Structural::MaterialPackage const& package);

/// A file that grows until the host sets `hasEnded`, which it does when the recorder has stopped or failed. Readers
/// wait at its present end. Throws when the file is not there yet.
class Recording : public Quorvel::DataIO::RandomAccessDataSource, public Quorvel::DataIO::StreamingDataSource {
public:
    Recording(std::wstring const& path, std::atomic<bool> const& hasEnded);
    Recording(std::string const& path, std::atomic<bool> const& hasEnded);

    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return position_; }
    std::uint64_t remaining() const override;
    std::uint64_t seek(std::uint64_t position) override;
    std::uint64_t skip(std::uint64_t size) override;
    void discard() override { skip(remaining()); }

    bool complete() override { return hasEnded_; }
    bool endOfStream() const override { return hasEnded_ && remaining() == 0; }
    bool finalSize(std::uint64_t& size) override;

private:
    std::filesystem::path path_;
    std::ifstream file_;
    std::atomic<bool> const& hasEnded_;
    std::uint64_t position_ = 0;
};

/// Plays a recording from the latest picture that the index has, and goes on as it grows. With ffmpeg as the recorder
/// that is ten seconds and more ago, or the start of the file.
Notes join(Clip& recording, Player& player);

} // namespace Jobs
