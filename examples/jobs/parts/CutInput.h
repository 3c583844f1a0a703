#pragma once

// Finds the frames of a programme, and reads what is stored of them. `cut` stands on it.

#include "Documents.h"
#include "PictureGroups.h"
#include "StoredElements.h"

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/MXFIO/Reader2.h>

#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace Jobs {

/// A track of a programme, and the track of stored essence that it plays.
struct InputTrack {
    Quorvel::Metadata::Structural::TimelineTrack const* programme;
    Quorvel::Metadata::Structural::SourceClip const* clip;
    Quorvel::Metadata::Structural::TimelineTrack const* source;
    Quorvel::Metadata::Structural::FileDescriptor const* descriptor;
};

/// So many content packages are stored of a part. Most pictures of a long GOP are predicted from others, so there are
/// some more than play.
struct StoredPart {
    long long start; // is the position of the first picture that is stored.
    long long size;
    long long precharge; // So many pictures are displayed before the first frame.
    bool startsClosed;   // No picture of the part needs one from before it.
};

/// An open file. Frames are numbers of its programme, and positions those of content packages.
class CutInput {
public:
    CutInput(std::unique_ptr<Quorvel::DataIO::RandomAccessDataSource> file, Dictionary const& dictionary);

    Quorvel::Metadata::PartitionMetadata const& metadata() const { return *metadata_; }
    Quorvel::Metadata::Structural::MaterialPackage const& programme() const { return programme_; }
    Quorvel::Metadata::Structural::SourcePackage const& source() const { return *source_; }
    std::vector<InputTrack> const& tracks() const { return tracks_; }
    /// Returns the number of frames per second.
    Rate const& rate() const { return rate_; }
    /// Tells what of the file cannot be copied.
    Notes const& notes() const { return notes_; }
    /// Returns the documents that stand beside the essence, such as subtitles.
    std::vector<std::unique_ptr<Quorvel::GenericStream::Source>> documents() const { return copyDocuments(reader_); }
    /// Tells whether each content package has a system item of SMPTE ST 385.
    bool hasSystemItems() const;
    /// Returns the size of the track's elements, which counts where all content packages have one size.
    ElementSize elementSize(std::size_t track) const;

    /// Returns the number of the track with the pictures.
    std::size_t pictures() const { return pictures_; }
    /// Tells whether pictures of the track are predicted from each other.
    bool isPredicted(std::size_t track) const { return track == pictures_ && prediction_; }
    bool isAVC() const { return prediction_ && prediction_->isAVC(); }
    /// Returns the time at which the source package has a frame of a track.
    Seconds timeOnSource(std::size_t track, long long frame) const;

    /// Throws when the file does not have all of these frames.
    StoredPart find(long long first, long long duration) const;

    /// Returns a function that reads the stored pictures of a part, or what belongs to them of another track. That is
    /// filled up where it ends earlier. PCM is cut anew, for frames from `number` on.
    Elements read(std::size_t track, long long first, StoredPart const& part, long long number) const;

private:
    void addTrack(Quorvel::Metadata::Structural::TimelineTrack const& track,
        Quorvel::Metadata::Structural::ContentStorage const& storage);
    void tellWhatIsLeftOut();
    std::unique_ptr<Quorvel::MXFIO::ElementReader> open(InputTrack const& track) const;
    long long positionOf(std::size_t track, long long frame) const;
    /// Returns the first edit unit of the track that begins in a content package.
    long long editUnitOf(InputTrack const& track, long long position) const;
    std::pair<long long, long long> findSample(InputTrack const& track, long long position) const;

    std::unique_ptr<Quorvel::DataIO::RandomAccessDataSource> const file_;
    Quorvel::MXFIO::Reader2 mutable reader_;
    Quorvel::MXFIO::Partition const& partition_;
    HeaderMetadata const metadata_;
    Quorvel::Metadata::Structural::MaterialPackage const& programme_;
    Quorvel::Metadata::Structural::SourcePackage const* source_ = nullptr;
    std::unique_ptr<Quorvel::MXFIO::ContentStorageReader> container_;
    std::vector<InputTrack> tracks_;
    std::size_t pictures_ = 0; // This is the track that has them.
    std::optional<PredictedPictures> prediction_;
    Rate rate_;
    Notes notes_;
};

} // namespace Jobs
