#pragma once

#include <Quorvel/IndexTables/IndexTableSegment.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>
#include <Support/Header.h>
#include <Support/Reading.h>

#include <gmock/gmock.h>

#include <optional>

/// Makes the files that no program at hand writes. Their header metadata is built in memory and not written.
namespace Quorvel::Tests {

using Fraction = Templates::Rational<long long>;
using Rate = Templates::Rational<int>;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

inline constexpr std::uint32_t BODY_SID = 1;
inline constexpr std::uint32_t INDEX_SID = 2;
inline constexpr std::uint32_t SYSTEM = 0x04010100;
inline constexpr std::uint32_t PICTURE = 0x15010501;
inline constexpr std::uint32_t SOUND = 0x16010101;
inline constexpr std::uint32_t COMPOUND = 0x18010101;
/// The key and length of every packet take this many bytes.
inline constexpr std::uint32_t KL = 20;

inline constexpr KLV::ValueLabel<"01.0d.01.03.01.02.06.01.00"> FRAME_WRAPPED;
inline constexpr KLV::ValueLabel<"01.0d.01.03.01.02.06.02.00"> CLIP_WRAPPED;
inline constexpr KLV::ValueLabel<"01.0d.01.03.01.02.06.08.00"> CUSTOM_WRAPPED;
inline constexpr KLV::ValueLabel<"01.0e.01.02.03.04.05.06.07"> UNKNOWN_WRAPPING;

Bytes packet(std::uint32_t trackNumber, std::string const& value);
/// Returns a packet of the element for each value.
Bytes packets(std::uint32_t trackNumber, std::vector<std::string> const& values);
Bytes fill(std::size_t valueLength);
/// Returns a packet whose key no standard has. The last bytes of that are a track number.
Bytes darkPacket(std::uint32_t trackNumber = PICTURE);

struct Segment {
    long long start = 0;
    /// Without a duration, the segment is as long as its entries.
    std::optional<long long> duration = {};
    std::uint32_t editUnitByteCount = 0;
    std::vector<IndexTables::IndexEntry> entries = {};
    std::vector<IndexTables::DeltaEntry> deltas = {};
    Rate rate = 25;
    std::uint32_t bodySID = BODY_SID;
    std::uint32_t indexSID = INDEX_SID;

    Bytes bytes() const;
};
/// Returns entries of random access points at these offsets.
std::vector<IndexTables::IndexEntry> entriesAt(std::vector<std::uint64_t> const& offsets);

struct MadePartition {
    /// A partition with a body has a BodySID, and one with an index an IndexSID.
    Bytes body = {};
    Bytes index = {};
    std::optional<std::uint32_t> bodySID = {};
    /// Without this, the BodyOffset is the size of the earlier bodies.
    std::optional<std::uint64_t> bodyOffset = {};
    /// This is added to the true IndexByteCount.
    int indexByteCountError = 0;
    std::uint32_t indexSID = INDEX_SID;
};

struct MadeFile {
    /// The first is the header and, with `hasFooter`, the last is the footer.
    std::vector<MadePartition> partitions;
    bool hasFooter = true;
    bool hasRIP = true;
    bool headerNamesFooter = true;
    std::size_t runIn = 0;

    Bytes bytes() const;
    /// Returns the ThisPartition of each partition.
    std::vector<std::uint64_t> offsets() const;
};

/// These are the places of fields in a partition pack, counted from its key.
enum PackField { THIS_PARTITION = 28, PREVIOUS_PARTITION = 36, FOOTER_PARTITION = 44, HEADER_BYTE_COUNT = 52 };
void patch(Bytes& file, std::uint64_t partitionOffset, PackField field, std::uint64_t value);
/// Lets the first set in a file of ffmpeg end with half a local tag.
void damageFirstSet(Bytes& file);

/// This is a source over bytes that counts its calls, and fails on demand.
class WatchedSource final : public DataIO::Memory::MemoryDataSource {
public:
    explicit WatchedSource(Bytes const& bytes) : MemoryDataSource(bytes.data(), bytes.size()) {}

    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;
    std::uint64_t skip(std::uint64_t size) override;
    std::uint64_t seek(std::uint64_t position) override;

    std::uint64_t bytesRead = 0;
    std::uint64_t seeks = 0;
    bool failsToRead = false;
    bool failsToSkip = false;
    /// After so many reads, one fails.
    std::optional<int> readsBeforeFailure;
    std::uint64_t largestRead = UINT64_MAX;
};

/// This is a reader of a made file that counts the partition packs which it reads.
template <typename Base = MXFIO::Reader2>
class ReaderOf final : private std::unique_ptr<WatchedSource>, public Base {
public:
    explicit ReaderOf(Bytes const& bytes, MXFIO::Partition::Flags flags = MXFIO::Partition::DEFAULT_FLAGS)
        : unique_ptr(new WatchedSource(bytes)),
          Base(*get(), standardDictionary(), MAX_SKIP, flags)
    {
    }

    WatchedSource& watched() const { return *get(); }
    std::unique_ptr<Packs::PartitionPack> loadPartitionPack(KLV::Packet& pack) override
    {
        ++packsRead;
        return Base::loadPartitionPack(pack);
    }

    int packsRead = 0;
};

/// This is a profile that answers the options which are set.
struct Profile final : MXFIO::ContentStorageProfile {
    std::optional<std::uint64_t> unitsPerPartition;
    std::optional<std::uint64_t> window;
    std::optional<std::uint32_t> interval;
    std::optional<bool> delayParsing;
    std::optional<bool> checksRandomAccessFlag;
    std::optional<bool> ignoresDuration;
    std::optional<Types::UniversalLabel> essenceDefinition; // Tracks with this data definition are essence too.
    MXFIO::CustomElementReaderFactory* factory = nullptr;

    template <typename T>
    static Answer answer(std::optional<T> const& option, T* value)
    {
        *value = option.value_or(*value);
        return option ? ANSWERED : NO_ANSWER;
    }
    Answer editUnitsPerPartition(std::uint64_t* count) const override { return answer(unitsPerPartition, count); }
    Answer editUnitsPerIndexTableSegment(std::uint64_t*) const override { return NO_ANSWER; }
    Answer lastPartitionSearchWindow(std::uint64_t* bytes) const override { return answer(window, bytes); }
    Answer lastPartitionSearchInterval(std::uint32_t* time) const override { return answer(interval, time); }
    MXFIO::CustomElementReaderFactory* customElementReaderFactory() const override { return factory; }
    Answer isEssenceDataDefinition(Types::UniversalLabel const& label, bool* isEssence) const override
    {
        *isEssence = label == essenceDefinition;
        return essenceDefinition ? ANSWERED : NO_ANSWER;
    }
    Answer ignoreOriginalDuration(bool* value) const override { return answer(ignoresDuration, value); }
    Answer forceRandomAccessFlagCheck(bool* value) const override { return answer(checksRandomAccessFlag, value); }
    Answer skipSeekingCapabilityComputation(bool*) const override { return NO_ANSWER; }
    Answer delayParseIndexTableSegments(bool* value) const override { return answer(delayParsing, value); }
};

/// Returns a profile that the action has set up.
template <typename Action>
Templates::SharedPtr<MXFIO::ContentStorageProfile> profileWith(Action action)
{
    auto* const profile = new Profile;
    action(*profile);
    return Templates::SharedPtr<MXFIO::ContentStorageProfile>(profile);
}

/// This is header metadata with one material package. The tracks of each package have the IDs 1, 2 and so on.
class MadeHeader {
public:
    struct SourceTrack {
        std::uint32_t trackNumber;
        long long duration;
        Rate rate = 25;
        long long origin = 0;
    };
    struct Clip {
        /// This is null for essence that is not in the file.
        Metadata::Structural::SourcePackage const* package;
        unsigned int trackID;
        long long start;
        long long duration;
    };

    MadeHeader();

    Metadata::Structural::SourcePackage* addContainer(Types::UniversalLabel const& wrapping,
        std::vector<SourceTrack> const& tracks, std::uint32_t bodySID = BODY_SID, std::uint32_t indexSID = INDEX_SID);
    void addMaterialTrack(std::vector<Clip> const& clips, Rate const& rate = 25);

    /// Opens the first container.
    std::unique_ptr<MXFIO::ContentStorageReader> container(
        MXFIO::Reader& reader, Templates::SharedPtr<MXFIO::ContentStorageProfile> const& profile = nullptr) const;
    /// Opens a source package, or else the material package.
    std::unique_ptr<MXFIO::EssenceReader> essence(MXFIO::Reader& reader,
        Metadata::Structural::GenericPackage const* package = nullptr,
        Templates::SharedPtr<MXFIO::ContentStorageProfile> const& profile = nullptr) const;

private:
    template <typename Set>
    Set* make(KLV::Key const& key);
    template <typename Package>
    Package* makePackage(KLV::Key const& key);

    std::unique_ptr<Metadata::PartitionMetadata> metadata_ = emptyPartition();
    Metadata::Structural::Preface* preface_;
    Metadata::Structural::MaterialPackage* material_;
};

} // namespace Quorvel::Tests
