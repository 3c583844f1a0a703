/*
 * Packets of an MXF file, finished or still growing, are passed to a `Player`. `playFile` opens a
 * source and a `Clip`, and `play` gives the clip to a `Playback` that does the work; `join` first
 * works out a start near the end of what is there. `Recording` is the source for a growing file:
 * it keeps its own position and asks for the file size afresh, so that readers see what has been
 * added. `PictureNumbers` stands apart, for players whose decoder gives no time stamps.
 */
#include "Playing.h"

#include "parts/Playback.h"

#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <stdexcept>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
namespace fs = std::filesystem;

namespace {

/// Brings the tracks with pictures to the front. Of tracks that share their packets, such as the pictures and the sound
/// of DV, the reader names only the first.
MaterialPackage& withPicturesFirst(MaterialPackage& package)
{
    // The map goes by TrackID, so it stays right while the tracks move. `place` is never above
    // `i`, so a move shifts only tracks that the loop has passed, and the pictures keep their
    // order: sound, A, B becomes A, sound, B and then A, B, sound.
    auto const descriptors = descriptorsOf(package);
    unsigned int place = 0;
    for (unsigned int i = 0; i < package.tracksCount(); ++i) {
        Track const* const track = package.track(i);
        auto const found = descriptors.find(track && track->trackID() ? track->trackID()->value() : 0);
        if (found == descriptors.end() || !dynamic_cast<GenericPictureEssenceDescriptor const*>(found->second))
            continue;
        package.removeTrack(i);
        package.addTrack(place++, track);
    }
    return package;
}

} // namespace

// The members are built in the order of their declaration, and each needs earlier ones. So the
// tracks are in their new order before `essence` gets the package.
Clip::Clip(DataIO::RandomAccessDataSource& source, Dictionary const& dictionary)
    : reader(source, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS),
      partition(*reader.backwardFirstPartitionWithFinalMetadata()),
      metadata(partition.metadata()),
      package(withPicturesFirst(materialPackageOf(metadata.get()))),
      essence(reader, *findPreface(*metadata), package, false, /*scanContainerSize*/ false,
          Templates::SharedPtr<MXFIO::ContentStorageProfile>(new EditorProfile))
{
    // A recording that is not finished goes on behind the durations in its header metadata.
    essence.readRollout(partition.partitionPack().isOpen());
    // Sound on its own may count samples, and would come one at a time.
    essence.changeMasterEditRate(frameRateOf(package));
}

std::optional<Seconds> Clip::duration() const
{
    Seconds const total = essence.readRollout() ? Seconds(-1) : essence.duration();
    // The first positive value wins. The total is left out as -1 where the file goes on behind its
    // metadata.
    for (Seconds const& duration : {total, essence.indexableDuration(), packageDurationInSeconds(package)}) {
        if (duration > 0)
            return duration;
    }
    return std::nullopt;
}

std::map<std::uint32_t, FileDescriptor const*> descriptorsOf(MaterialPackage const& package)
{
    std::map<std::uint32_t, FileDescriptor const*> descriptors;
    for (TimelineTrack const* const track : essenceTracksOf(package)) {
        if (SourceClip const* const clip = track->trackID() ? sourceClipOf(*track) : nullptr)
            descriptors[track->trackID()->value()] = fileDescriptorForTrack(
                dynamic_cast<SourcePackage const&>(*clip->sourcePackage()), clip->sourceTrack()->value());
    }
    return descriptors;
}

Notes play(Clip& clip, Seconds const& start, Player& player, Seconds const& end)
{
    return Playback(clip, start, end, player).run();
}

Notes playFile(
    wchar_t const* path, Dictionary const& dictionary, Seconds const& start, Player& player, Seconds const& end)
{
    constexpr int BUFFER_SIZE = 32 * 1024; // Small packets go through it.
    DataIO::File::FileDataSource file(path, BUFFER_SIZE);
    // The clip borrows the file, so it is declared later and destroyed first.
    Clip clip(file, dictionary);
    return play(clip, start, player, end);
}

bool PictureNumbers::add(long long position)
{
    // The first packet is taken in any case. If 0, 3, 1 and 2 are added, `next` gives 0, 1, 2 and
    // 3, while -2 would be refused. LAST sorts pictures behind the end after the others.
    first_ = first_.value_or(position);
    bool const isBehindTheEnd = position < BEHIND_THE_END / 2;
    if (position < *first_ && *first_ <= 0 && !isBehindTheEnd)
        return false; // Its picture needs an earlier GOP.
    positions_.insert(isBehindTheEnd ? LAST : position);
    return true;
}

long long PictureNumbers::next()
{
    long long const position = positions_.empty() ? LAST : positions_.extract(positions_.begin()).value();
    return position == LAST ? BEHIND_THE_END : position;
}

Recording::Recording(std::wstring const& path, std::atomic<bool> const& hasEnded)
    : Recording(Utils::wstringToString(path), hasEnded)
{
}

Recording::Recording(std::string const& path, std::atomic<bool> const& hasEnded)
    : path_(path),
      file_(path, std::ios::binary),
      hasEnded_(hasEnded)
{
    if (!file_)
        throw std::runtime_error("The recording cannot be opened. It may not have begun yet.");
}

std::uint64_t Recording::read(std::uint8_t* buffer, std::uint64_t size)
{
    file_.clear(); // It may have met the end, which has moved since.
    file_.seekg(position_);
    file_.read(reinterpret_cast<char*>(buffer), size);
    if (file_.bad())
        throw std::runtime_error("The recording cannot be read.");
    // A read at the present end gives fewer bytes or none, which is no failure.
    position_ += file_.gcount();
    return file_.gcount();
}

std::uint64_t Recording::remaining() const { return fs::file_size(path_) - position_; }

std::uint64_t Recording::seek(std::uint64_t position)
{
    // Only the number changes here. The next `read` moves the stream itself.
    return position_ = std::min<std::uint64_t>(position, fs::file_size(path_));
}

std::uint64_t Recording::skip(std::uint64_t size)
{
    size = std::min(size, remaining());
    position_ += size;
    return size;
}

bool Recording::finalSize(std::uint64_t& size)
{
    bool const isFinal = hasEnded_; // This is asked first, since the file may grow in between.
    size = fs::file_size(path_);
    return isFinal;
}

Notes join(Clip& recording, Player& player)
{
    Seconds end = recording.essence.indexableDuration();
    if (Seconds const soFar = packageDurationInSeconds(recording.package); soFar >= 0)
        end = std::min(end, soFar);
    Seconds const rate(frameRateOf(recording.package));
    // At least one frame is assumed, so an empty index gives a start of 0. With 10 seconds at 25
    // Hz there are 250 frames, and playing starts with number 249, at 9.96 seconds.
    long long const frames = roundedUp(std::max<Seconds>(end * rate, 1));
    return play(recording, Seconds(frames - 1) / rate, player);
}

} // namespace Jobs
