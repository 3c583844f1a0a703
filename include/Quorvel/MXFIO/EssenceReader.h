#pragma once

#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/Types/UMID.h>

#include <map>
#include <memory>
#include <vector>

namespace Quorvel::Metadata::Structural {
class GenericPackage;
class Preface;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::MXFIO {

/// This delivers the essence of one material or source package, edit unit by edit unit, and seeks in it. All times are
/// in seconds. It borrows the reader and the header metadata.
///
/// Tracks whose essence is not in this file are left out. An element that holds picture and sound together, as DV
/// does, comes once, through the first of its tracks.
///
/// Essence is read fastest through a source that buffers about 32 KiB: that gets the small packets between two pictures
/// with one call of the system, and large ones pass the buffer by.
///
/// A host with a slow source keeps several large blocks of it. Tracks whose clips start at different times are read in
/// turns from places that far apart, as happens when sound is cut together with the precharge of its pictures.
class EssenceReader {
public:
    QUORVEL_CLASS_ALLOCATION;

    using IndexTableHandlingMode = std::uint32_t;
    /// The tracks deliver one edit unit each in turn, whatever their rates. Precharge and rollout come on top of that.
    static constexpr IndexTableHandlingMode TIME_ORDER = 0;
    /// The packets come as they lie in the file, without regard to the ends of clips and without what the index says.
    static constexpr IndexTableHandlingMode FILE_ORDER = 1;

    /// This is what each delivery fills in.
    struct ElementEditUnit {
        std::uint32_t trackID = 0;
        /// This may be null.
        Metadata::Structural::FileDescriptor* descriptor = nullptr;
        /// The edit unit plays this many seconds, which are 0 when all of it is precharge or rollout.
        Templates::Rational<long long> duration;
        /// Its packet is null at the end of the essence. Its numbers count edit units of the source track, which may be
        /// samples where the track of the material package counts frames.
        ElementReader::EditUnit editUnit;
    };

    /// The first bool is not used. `scanContainerSize` and the profile, which may be null, are those of
    /// ContentStorageReader. Throws InvalidValue for a package without an essence track, and InvalidStructure for a
    /// track that has other components than source clips.
    ///
    /// On a source that grows, this waits for the first content package. If that lacks a track, it waits for the
    /// track's first packet, but for no more than about a thousand packets. A clip that is opened before its index has
    /// arrived stays one packet.
    EssenceReader(Reader& reader, Metadata::Structural::Preface const& preface,
        Metadata::Structural::GenericPackage const& package, bool, bool scanContainerSize,
        Templates::SharedPtr<ContentStorageProfile> profile);
    EssenceReader(EssenceReader const&) = delete;
    EssenceReader& operator=(EssenceReader const&) = delete;
    ~EssenceReader();

    /// Delivers the next edit unit. The value of its packet must be read before the next call on any reader of the
    /// source. At most `maximumToSkip` bytes that are no KLV packet are passed over; more throw KeyNotFound.
    void nextElementEditUnit(std::uint64_t maximumToSkip, ElementEditUnit& unit);
    /// Moves every track to where its decoding must start for that time. A time within an edit unit leads to the start
    /// of that, so sound may begin up to a frame early; where a track counts samples, it leads to the nearest one. A
    /// track that has ended before delivers nothing. Returns false for a time beyond the indexable duration, which
    /// changes nothing, when a track cannot get there, and when all have ended. Other tracks have moved by then, so the
    /// host must seek again or rewind before it reads on.
    ///
    /// While the header metadata are open, or with `readRollout`, nothing tells where a track ends. A seek behind the
    /// end of the shortest one may then return false too. In file order a seek to the very end returns true, but
    /// frame-wrapped essence goes on from the old place.
    bool seek(Templates::Rational<long long> const& seconds);
    void rewind();

    /// Returns the time up to which all tracks have been delivered.
    Templates::Rational<long long> position() const { return position_; }
    /// Returns -1/1 when the duration is unknown, as in a file that was written to a pipe.
    Templates::Rational<long long> duration() const { return duration_; }
    /// Returns the time up to which `seek` can go, which is 0 when the container has no index, or -1/1 when it is
    /// unknown. In a file that grows it lies some seconds before the end.
    Templates::Rational<long long> indexableDuration() const { return indexableDuration_; }
    /// Takes the durations anew from a file that grows.
    void refreshSource();
    /// Looks for a footer in the last 15 MiB, and takes the durations anew when there is one. It needs a Reader2.
    void loadLastPartition();

    Metadata::Structural::GenericPackage const& package() const { return package_; }
    std::uint32_t essenceTracks() const;
    /// Returns the TrackIDs in the order in which the tracks deliver, which is that of the content package.
    std::vector<std::uint32_t> essenceTrackIDs() const;

    /// Returns false, and keeps the mode, when the package has more than one essence container. A host that has begun
    /// to read must seek or rewind after a change, since essence may come twice otherwise.
    bool indexTableHandlingMode(IndexTableHandlingMode mode);
    /// Makes each packet of clip-wrapped and custom-wrapped essence last one edit unit of this rate. At first that is
    /// the rate of the first track, so sound on its own may come one sample at a time.
    void changeMasterEditRate(Templates::Rational<int> const& rate);
    /// True makes the last clip of each track go on to the end of its container. A recording that is not finished needs
    /// this, since its header metadata may have the durations so far.
    void readRollout(bool read);
    bool readRollout() const { return readRollout_; }

    /// These go to the ContentStorageReader of every container.
    void setContentStorageProfile(Templates::SharedPtr<ContentStorageProfile> profile);
    void registerKLVPacketListener(SystemItemKLVPacketListener* listener);
    void unregisterKLVPacketListener();
    void registerPosTableFixingDecisionListener(PosTableFixingDecisionListener* listener);
    void unregisterPosTableFixingDecisionListener();

private:
    class TrackReader;
    class PackageLoader;

    void deliverInTimeOrder(std::uint64_t maximumToSkip, ElementEditUnit& unit);
    void deliverInFileOrder(std::uint64_t maximumToSkip, ElementEditUnit& unit);
    bool isLastActive(std::size_t track) const;
    void updatePosition();
    template <typename Move>
    bool moveTracks(Move move);
    bool isIndexed() const;
    void takeDurationsFromContainers();

    Reader& reader_;
    Metadata::Structural::GenericPackage const& package_;
    std::map<Types::UMID32, std::unique_ptr<ContentStorageReader>> containers_; // The key is the source package.
    std::vector<TrackReader> tracks_;
    std::size_t currentTrack_ = 0;

    IndexTableHandlingMode mode_ = TIME_ORDER;
    bool readRollout_ = false;
    Templates::Rational<int> masterEditRate_;
    Templates::Rational<long long> position_;
    Templates::Rational<long long> duration_;
    Templates::Rational<long long> indexableDuration_;
    bool durationsAreProvisional_ = false;
    bool durationFollowsContainer_ = false; // The package's own duration is unknown, or its container was streaming.
};

} // namespace Quorvel::MXFIO
