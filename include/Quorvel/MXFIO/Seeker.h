#pragma once

#include <Quorvel/KLV/PacketHeader.h>
#include <Quorvel/MXFIO/ContentStorageProfile.h>
#include <Quorvel/MXFIO/IndexTableCache.h>
#include <Quorvel/MXFIO/PartitionProvider.h>

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

namespace Quorvel::MXFIO {

class PosTableFixingDecisionListener;
class Reader;
class Reader2;

/// A seeker knows where things are in one essence container: the byte offset of each edit unit, the partition that
/// holds an offset, the elements of a content package, and what the index says about decoding.
///
/// Offsets count from the start of the container. An answer of false means "not available", which in a file that grows
/// may change. The seeker borrows the reader and leaves the position of its source as it was. Only `fillTrackNumbers`
/// waits for a source that grows.
class Seeker {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// `streaming` tells that the file has no footer yet. The profile may be null.
    Seeker(Reader& reader, bool loadRIP, std::uint32_t bodySID, std::uint32_t indexSID, bool streaming,
        Templates::SharedPtr<ContentStorageProfile> const& profile);
    Seeker(Seeker const&) = delete;
    Seeker& operator=(Seeker const&) = delete;
    virtual ~Seeker();

    void setContentStorageProfile(Templates::SharedPtr<ContentStorageProfile> const& profile);
    PosTableFixingDecisionListener* posTableFixingDecisionListener() const { return posTableListener_; }
    void setPosTableFixingDecisionListener(PosTableFixingDecisionListener* listener) { posTableListener_ = listener; }

    // ---- Offsets ----

    /// Without any index, the offset is estimated from the average size of an edit unit. Throws NotImplemented for an
    /// index in which segments of constant size follow others.
    bool byteOffsetForEditUnit(long long editUnit, std::uint64_t& offset) const;
    /// Answers only from index entries and delta entries. Throws KeyNotFound for an element that is not there.
    bool byteOffsetForElement(long long editUnit, std::uint32_t trackNumber, std::uint64_t& offset) const;
    /// Returns the EditUnitByteCount of the first segment, which is 0 when edit units vary in size.
    std::uint32_t editUnitByteCount() const { return editUnitByteCount_; }
    /// Returns the most bytes that the element takes in an edit unit of constant size, or 0.
    std::uint32_t maximumEditUnitSize(std::uint32_t trackNumber, long long editUnit);

    /// Returns -1/1 while there is no average.
    Templates::Rational<long long> averageEditUnitByteCount() const;
    /// Takes the average from the size of the container and its duration in edit units, unless there is one already.
    void recalculateAverageEditUnit(long long containerByteCount, Templates::Rational<long long> const& duration);
    /// Takes the average from the news that `editUnitCount` edit units end at this offset.
    void editUnitCompleted(std::uint64_t editUnitCount, std::uint64_t byteOffset);

    /// Returns the IndexEditRate of the first segment, or 0/1.
    Templates::Rational<int> indexEditRate() const { return indexEditRate_; }
    bool containsIndexInformation() const;
    /// Tells whether the index has an entry for each edit unit.
    bool containsFramePredictionInformation() const;
    /// Returns the edit unit at which the index ends, 0 when it has no end, and -1 when there is no index. This also
    /// takes the average size of an edit unit from the last index entry.
    long long getDurationFromIndexTable() const;

    // ---- Partitions ----

    /// With `addIgnoredKL` the offset is one into custom-wrapped essence, which may not count keys and lengths.
    Partition* partitionContainingRelativeOffset(std::uint64_t offset, std::uint64_t editUnit, bool addIgnoredKL);
    /// Tells whether the BodyOffsets of custom-wrapped essence count the key and length of its packets.
    bool partitionBodyOffsetIncludesKL();
    /// Returns the number of bytes of key and length that the BodyOffsets leave out.
    std::uint64_t ignoredKLByteSizeInBodyOffset();

    // ---- Elements ----

    /// Learns the elements from the first content package, which starts in this partition. Those of `trackNumbers` that
    /// it lacks are looked for in the next packages. Throws InvalidFormat when the first package contradicts the index,
    /// and NotImplemented when the index names more than one system element, or when a clip is not alone.
    void fillTrackNumbers(Partition* partition, std::uint32_t maximumToSkip, bool clipWrapped, bool customWrapped,
        bool wrappingUndetermined, std::vector<std::uint32_t> const& trackNumbers = {});
    /// Returns the track numbers, without their element counts, in the order of the content package.
    std::vector<std::uint32_t> elements() const;
    std::uint64_t elementsCount() const { return elements_.size(); }
    /// Returns the position in the content package of the element with this key. All system packets count as the
    /// system element, unless they are elements themselves.
    std::optional<std::uint32_t> findElement(KLV::Key const& key) const;
    /// Returns the same, or with `next` the position of the element that comes next. An unknown key gives 0.
    std::uint32_t elementIndexForTrack(KLV::Key const& key, bool next) const;
    bool trackNumberExists(std::uint32_t trackNumber) const { return positionOf(trackNumber).has_value(); }
    /// Returns how many packets of the element at this position the first content package has. That is 0 for an element
    /// that comes later.
    std::uint32_t packetsInFirstPackage(std::uint32_t position) const { return elements_.at(position).packets; }
    /// Tells whether each content package may have several packets of the element at this position.
    bool mayComeAgain(std::uint32_t position) const { return firstPackageEnds_ && packetsInFirstPackage(position) > 1; }
    /// Tells whether the first content package is known to end. Otherwise all packets count for it that go on when the
    /// other elements have ended, as with a still picture.
    bool firstPackageEnds() const { return firstPackageEnds_; }
    /// Tells whether the element is stored in another order than it is displayed.
    bool temporalReordering(std::uint32_t trackNumber) const;
    /// Returns the track number of that element, or 0.
    std::uint32_t temporalReorderingTrackNumber() const { return temporalReorderingTrackNumber_; }

    // ---- Random access ----

    /// Gives the position at which the edit unit that is displayed as `editUnit` is stored.
    bool seekPosition(long long editUnit, long long& position) const;
    /// Gives the stored position at which decoding must start to display the edit unit.
    bool seekToRandomAccessPosition(long long editUnit, long long& position) const;
    /// Gives the fields of the index entry. `gopDistance` tells how many edit units later than `editUnit` the one that
    /// is stored there is displayed. `closedGop` keeps its value when the GOP is not known.
    bool fillEditUnitData(long long editUnit, signed char& temporalOffset, std::uint8_t& flags,
        signed char& keyFrameOffset, signed char& gopDistance, std::uint16_t& displayGopPosition,
        bool& closedGop) const;
    /// Returns by how many seconds the element is presented later than its content package.
    Templates::Rational<long long> posTableValueInSeconds(long long editUnit, std::uint32_t trackNumber);

private:
    using Segment = IndexTables::IndexTableSegmentWithGOPInfo;

    struct Element {
        std::uint32_t trackNumber; // The element count is cleared.
        IndexTables::DeltaEntry deltaEntry;
        std::optional<std::uint32_t> deltaIndex; // There is none for an entry that is made up.
        std::uint32_t packets;                   // The first content package has so many of the element.
        std::optional<bool> posTableIsInSeconds = std::nullopt;
    };

    /// This is how far the walk through the first content packages has come.
    struct PackageWalk {
        Partition* partition;
        std::uint32_t maximumToSkip;
        std::vector<std::uint32_t> const& trackNumbers; // These elements are looked for.
        std::optional<std::uint64_t> packageSize = {};  // This is what the index says of the first package.
        std::uint64_t packageOffset = 0;                // It counts the bytes of the first package.
        std::uint64_t firstKLSize = 0;
        std::uint32_t deltaIndex = 0; // The delta entries before this one lead to earlier packets.
    };

    /// This is how BodyOffsets count custom-wrapped essence, as far as the file has been looked at.
    struct CustomWrapping {
        bool analysisDue = true;
        bool isFinal = false;
        std::uint64_t validUpTo = 0;
        std::uint64_t ignoredKL = 0;
    };

    /// This is the average size of an edit unit, as a fraction that is not reduced.
    struct Average {
        std::uint64_t bytes;
        std::uint64_t editUnits;
    };

    void chooseIndexTableProvider(bool streaming, ContentStorageProfile const* profile);
    bool loadEstimateProvider();
    bool loadDelayLoadEstimateProvider(Partition& partition);
    bool loadPositionEstimateProvider(Partition& partition);
    void learnPartitionsFromFooter();
    void choosePartitionProvider(bool streaming);
    void applyPartitionOptions(Templates::SharedPtr<ContentStorageProfile> const& profile);
    bool misplacesFirstEditUnit() const;
    void ignoreIndex();
    void loadFirstIndexSegmentInfo();
    Segment const* segmentOf(long long editUnit) const;
    void analyseCustomWrapping();

    std::optional<std::uint64_t> offsetInSegment(Segment const& segment, long long editUnit) const;
    std::optional<std::uint64_t> segmentStartByteOffset(Segment const& segment) const;
    void learnAverage(std::uint64_t editUnitCount, std::uint64_t byteOffset) const;

    std::optional<std::uint32_t> positionOf(std::uint32_t trackNumber) const;
    bool knowsAll(std::vector<std::uint32_t> const& trackNumbers) const;
    bool hasRepeatedElement() const;
    std::optional<KLV::PacketHeader> nextPacket(PackageWalk& walk);
    void fillTrackNumberOfClip(PackageWalk& walk);
    void walkFirstPackage(PackageWalk& walk);
    bool startsSecondPackage(KLV::PacketHeader const& header, PackageWalk const& walk) const;
    std::optional<std::uint64_t> firstPackageSize() const;
    std::optional<std::uint64_t> offsetInFirstPackage(std::uint32_t deltaIndex) const;
    /// Returns the delta entry that leads to the packet at which the walk has arrived. When the entries do not fit the
    /// package, this switches them off for good.
    std::optional<std::uint32_t> passDeltaEntries(PackageWalk& walk, bool isElement);
    void registerElement(std::uint32_t trackNumber, std::optional<std::uint32_t> deltaIndex);
    void findLateElements(PackageWalk& walk);
    void checkFirstPackageSize(Partition const& partition, PackageWalk const& walk, bool customWrapped);

    IndexTables::IndexEntry const* indexEntryOf(long long editUnit) const;
    long long keyFrameOf(long long position) const;
    long long keyFrameByFlags(long long position) const;
    bool walkBackToRandomAccessFlag(long long& position) const;
    void completeGOPInfo(Segment const& segment, std::uint32_t index) const;
    signed char searchGOPDistance(long long position) const;

    Reader& reader_;
    Reader2* reader2_; // This is the same reader, or null.
    std::uint32_t bodySID_;
    std::uint32_t indexSID_;
    bool delayParseIndexTableSegments_ = true;
    bool forceRandomAccessFlagCheck_ = false;
    PosTableFixingDecisionListener* posTableListener_ = nullptr;

    // The cache keeps every segment, so pointers to segments and their entries stay valid.
    Templates::SharedPtr<IndexTableCache> indexTableCache_;
    std::unique_ptr<IndexTableProvider> indexTableProvider_;
    std::unique_ptr<PartitionProvider> partitionProvider_;
    mutable Segment const* recentSegment_ = nullptr;
    mutable std::map<Segment const*, std::uint64_t> segmentStartOffsets_;
    mutable std::set<Segment const*> segmentsWithBordersTried_;

    Templates::Rational<int> indexEditRate_;
    std::uint32_t editUnitByteCount_ = 0;
    bool firstEditUnitDiffers_ = false;
    bool checkCBEEditUnitByteCount_ = false;
    IndexTables::DeltaEntryArray const* deltaEntryArray_ = nullptr;

    mutable std::optional<Average> average_;
    mutable Average largest_{0, 0};
    CustomWrapping customWrapping_;

    std::vector<Element> elements_;
    bool firstPackageEnds_ = false;
    std::uint32_t temporalReorderingTrackNumber_ = 0;
    std::optional<std::uint32_t> systemTrackNumber_;
};

} // namespace Quorvel::MXFIO
