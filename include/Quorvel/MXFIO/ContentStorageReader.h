#pragma once

#include <Quorvel/KLV/PacketHeader.h>
#include <Quorvel/MXFIO/ContentStorageProfile.h>
#include <Quorvel/MXFIO/ElementReader.h>

#include <map>
#include <memory>
#include <optional>
#include <vector>

namespace Quorvel::Metadata::Structural {
class EssenceContainerData;
class TimelineTrack;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::MXFIO {

class ContainerWalker;
class Partition;
class PosTableFixingDecisionListener;
class Reader;
class Reader2;
class Seeker;
class SystemItemKLVPacketListener;
struct ElementSetup;

/// This reads one essence container of a file, packet by packet or through an element reader for each track. It borrows
/// the reader and the header metadata, and must outlive its element readers.
///
/// Its edit units are content packages. A clip-wrapped container is a single edit unit as long as the clip.
class ContentStorageReader {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// `loadRIP` lets the reader load the random index pack. `scanContainerSize` allows a walk through all partitions
    /// to learn the average size of an edit unit. The profile may be null. On a source that grows, this waits for the
    /// first content package and, when that lacks an element, for those behind it.
    ContentStorageReader(Reader& reader, Metadata::Structural::EssenceContainerData& containerData, bool loadRIP,
        bool scanContainerSize, Templates::SharedPtr<ContentStorageProfile> profile);
    ContentStorageReader(ContentStorageReader const&) = delete;
    ContentStorageReader& operator=(ContentStorageReader const&) = delete;
    ~ContentStorageReader();

    /// Returns a new reader for a range of a track of the source package. `start` and `duration`, which is -1 when
    /// unknown, count edit units of `editRate`. Throws NotFound for a track that the package or the container does not
    /// have, InvalidElement for a range that is longer than the track, and NotImplemented when a content package has
    /// several packets of the track, unless they are sound or data and each is an edit unit.
    std::unique_ptr<ElementReader> elementReader(
        std::uint32_t trackID, long long start, long long duration, Templates::Rational<int> const& editRate);

    /// Returns the number of edit units, or -1/1 when it is unknown. While streaming it is an estimate.
    Templates::Rational<long long> duration() const { return duration_; }
    /// Returns the number of edit units that the index reaches, which is 0 without an index.
    Templates::Rational<long long> indexableDuration() const;
    Templates::Rational<int> editRate() const { return editRate_; }
    /// Returns the edit rate of the source package's last track that has a duration.
    Templates::Rational<int> indexEditRate() const { return metadataInfo_.lastTrackEditRate; }
    /// Returns the size of every edit unit in bytes, or 0 when it varies.
    std::uint32_t editUnitByteCount() const;
    bool hasIndexingInformation() const;
    /// Returns the track numbers, without their element counts, in the order of the content package.
    std::vector<std::uint32_t> elements() const;
    /// Returns the track number of the element that is stored out of display order, or 0.
    std::uint32_t temporalReordering() const;
    /// Throws NotFound for a track number that the source package does not have.
    std::uint32_t trackNumber2TrackID(std::uint32_t trackNumber) const;

    /// Tells whether the file has no footer yet, or its source may still grow.
    bool streamingMode() const { return streaming_; }
    /// While streaming with a Reader2, this looks at what has arrived and estimates the duration anew.
    void refreshSource();

    /// Returns the next packet of the container, fill items included, or null at its end. The packet's value must be
    /// read before the next call on any reader of the source.
    std::unique_ptr<KLV::Packet> nextKLV(std::uint64_t maxSkip) const;
    /// Drops a packet, or hands it to the listener if it is a system item.
    void discardKLVPacket(std::unique_ptr<KLV::Packet> packet);
    /// Returns the content package that `nextKLV` is in. It rises with the last element of each.
    long long editUnit() const;
    /// Returns the position in the content package of the element that is expected next.
    std::uint32_t nextElementIndex() const;
    /// Goes to the start of a content package, and returns false when it cannot be found. Without an index it goes by
    /// the average size of the content packages, and is approximate.
    bool seek(long long editUnit);
    /// Goes to one element of a content package, and returns false when the index does not tell where it is.
    bool fineSeek(long long editUnit, std::uint32_t trackNumber);

    /// Passes the options for seeking on. The others stay as they were at construction.
    void setContentStorageProfile(Templates::SharedPtr<ContentStorageProfile> const& profile);
    /// Listeners are borrowed. A second one of a kind throws InvalidState.
    void registerKLVPacketListener(SystemItemKLVPacketListener* listener);
    void unregisterKLVPacketListener();
    void registerPosTableFixingDecisionListener(PosTableFixingDecisionListener* listener);
    void unregisterPosTableFixingDecisionListener();

private:
    friend class EssenceReader;        // It turns times into edit units of the tracks.
    friend class ElementEssenceReader; // It looks on its own whether the index has led to a packet.

    enum class Wrapping { FRAME, CLIP, CUSTOM };

    /// This is what the header metadata says about the container.
    struct MetadataInfo {
        /// This is the IndexEditRate or, without one, the rate that the tracks suggest. The two numbers below count it.
        Templates::Rational<int> unitRate;
        Templates::Rational<long long> duration = -1;
        Templates::Rational<long long> origin;
        Templates::Rational<int> lastTrackEditRate;
        std::map<std::uint32_t, std::uint32_t> trackNumber2TrackID;
    };

    static MetadataInfo readMetadataInfo(
        Metadata::Structural::EssenceContainerData const& containerData, Templates::Rational<int> const& indexEditRate);
    static void addTrackInfo(Metadata::Structural::TimelineTrack const& track, MetadataInfo& info);
    bool isStreaming() const;
    void learnWrappingAndElements();
    std::optional<Wrapping> labelledWrapping() const;
    Wrapping evidentWrapping(bool isLabelled);
    /// These go where the index leads, whatever stands there.
    bool goTo(long long editUnit);
    bool goToElement(long long editUnit, std::uint32_t trackNumber);
    bool goToOffset(std::uint64_t offset, long long editUnit, std::uint32_t element);

    void makeClipOneEditUnit();
    void measureAverageEditUnitSize();
    Templates::Rational<long long> inEditUnits(Templates::Rational<long long> const& units) const;
    std::uint64_t sizeSoFar() const;
    long long estimateDuration(long long size, Partition const* footer) const;
    long long durationFromFooter(Partition const& footer) const;

    void checkRequestedDuration(Metadata::Structural::TimelineTrack const& track, long long duration,
        Templates::Rational<int> const& editRate) const;
    /// Returns the edit unit of a track that plays at a place, which is given in edit units of another rate. Any
    /// negative place gives -1, which stands for "unknown".
    long long editUnitAt(Templates::Rational<long long> const& place, Templates::Rational<int> const& editRate,
        Templates::Rational<int> const& trackEditRate) const;
    /// Returns how many edit units of a track lie between `start` and a place behind it. A distance of -1 is unknown.
    long long distanceOnTrack(long long start, long long distance, Templates::Rational<int> const& editRate,
        Templates::Rational<int> const& trackEditRate) const;
    /// Tells whether a content package has a packet for each edit unit of the track that starts in it, and not one in
    /// all. Throws NotImplemented when it is neither.
    bool hasPacketPerEditUnit(ElementSetup const& setup) const;
    std::unique_ptr<ElementReader> createElementReader(ElementSetup const& setup) const;

    Reader& reader_;
    Reader2* reader2_; // This is the same reader, or null.
    Metadata::Structural::EssenceContainerData& containerData_;
    Templates::SharedPtr<ContentStorageProfile> profile_;
    std::uint32_t bodySID_;
    bool streaming_ = false;
    std::unique_ptr<Seeker> seeker_;
    std::unique_ptr<ContainerWalker> walker_;

    MetadataInfo metadataInfo_;
    Wrapping wrapping_ = Wrapping::FRAME;
    std::optional<KLV::PacketHeader> firstPacket_;
    Templates::Rational<int> editRate_;
    Templates::Rational<long long> duration_;
    std::uint64_t sizeAtLastEstimate_ = 0;
};

/// The three conversions turn any negative number into -1/1, which stands for "unknown". A rate that is divided by must
/// be positive, or InvalidValue is thrown.
Templates::Rational<long long> editUnits2Seconds(
    Templates::Rational<long long> const& editUnits, Templates::Rational<int> const& editRate);
Templates::Rational<long long> seconds2EditUnits(
    Templates::Rational<long long> const& seconds, Templates::Rational<int> const& editRate);
Templates::Rational<long long> editUnitsConverter(Templates::Rational<long long> const& editUnits,
    Templates::Rational<int> const& currentEditRate, Templates::Rational<int> const& newEditRate);

} // namespace Quorvel::MXFIO
