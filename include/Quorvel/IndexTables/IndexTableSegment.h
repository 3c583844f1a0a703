#pragma once

#include <Quorvel/IndexTables/DeltaEntryArray.h>
#include <Quorvel/IndexTables/IndexEntryArray.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/KLV/Key.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Types/Rational.h>
#include <Quorvel/Types/UUID.h>

#include <optional>
#include <vector>

namespace Quorvel::KLV {
class Packet;
}

namespace Quorvel::IndexTables {

class IndexTableSegmentListener;

inline constexpr KLV::Key INDEXTABLESEGMENT_KEY{KLV::Bytes("06.0e.2b.34.02.53.01.01.0d.01.02.01.01.10.01.00").values};
/// Files that are older than the standard have this key. It is read, but never written.
inline constexpr KLV::Key INDEXTABLESEGMENTV10_KEY{
    KLV::Bytes("06.0e.2b.34.02.53.01.01.0d.01.02.01.01.10.00.00").values};

/// An index table segment tells where a run of edit units lies in an essence container (SMPTE ST 377-1). Either all of
/// them have the size EditUnitByteCount, or each has an index entry.
///
/// The getter of an optional item returns null while the item is absent, and its setter makes it present.
class IndexTableSegment {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// An item whose tag the segment does not know is kept as one of these, but is not written back.
    struct UnknownElement {
        Types::LocalTag localTag{KLV::Bytes("00.00").values};
        Templates::SharedPtr<Types::SimpleDataType> value;
    };

    /// Makes an empty segment with a new InstanceID. Its length field will take `berLength` bytes.
    explicit IndexTableSegment(std::uint8_t berLength);
    /// Reads the segment from its packet. Throws InvalidIndexSegment for another key, and InvalidLength for an item of
    /// the wrong length. Only an IndexEntryArray of more than 65,535 bytes is read whole, whatever length its item has.
    /// The listener is borrowed and may be null.
    IndexTableSegment(KLV::Packet& packet, IndexTableSegmentListener* listener);
    IndexTableSegment(IndexTableSegment const&) = delete;
    IndexTableSegment& operator=(IndexTableSegment const&) = delete;
    virtual ~IndexTableSegment() = default;

    static KLV::Key const& key() { return INDEXTABLESEGMENT_KEY; }
    /// Returns the number of bytes that the length field takes.
    std::uint8_t berLength() const { return berLength_; }
    void listener(IndexTableSegmentListener* listener) { listener_ = listener; }

    Types::UUID const& instanceUID() const { return instanceUID_.value; }
    void instanceUID(Types::UUID const& uid) { instanceUID_.set(uid); }
    Types::Rational const& indexEditRate() const { return indexEditRate_.value; }
    void indexEditRate(Types::Rational const& rate) { indexEditRate_.set(rate); }
    Types::Position const& indexStartPosition() const { return indexStartPosition_.value; }
    void indexStartPosition(Types::Position const& position) { indexStartPosition_.set(position); }
    /// An IndexDuration of 0 stands for all edit units from the start position on.
    Types::Length const& indexDuration() const { return indexDuration_.value; }
    void indexDuration(Types::Length const& duration) { indexDuration_.set(duration); }
    Types::UInt32 const& bodySID() const { return bodySID_.value; }
    void bodySID(Types::UInt32 const& sid) { bodySID_.set(sid); }

    Types::UInt32 const* editUnitByteCount() const { return editUnitByteCount_.get(); }
    void editUnitByteCount(Types::UInt32 const& count) { editUnitByteCount_.set(count); }
    void resetEditUnitByteCount() { editUnitByteCount_.present = false; }
    Types::UInt32 const* indexSID() const { return indexSID_.get(); }
    void indexSID(Types::UInt32 const& sid) { indexSID_.set(sid); }
    void resetIndexSID() { indexSID_.present = false; }
    Types::UInt8 const* sliceCount() const { return sliceCount_.get(); }
    /// Throws InvalidIndexSegment while there is an IndexEntryArray, even an empty one.
    void sliceCount(Types::UInt8 const& count);
    Types::UInt8 const* posTableCount() const { return posTableCount_.get(); }
    /// Throws InvalidIndexSegment while there is an IndexEntryArray, even an empty one.
    void posTableCount(Types::UInt8 const& count);
    Types::UInt64 const* extStartOffset() const { return extStartOffset_.get(); }
    void extStartOffset(Types::UInt64 const& offset) { extStartOffset_.set(offset); }
    Types::UInt64 const* vbeByteCount() const { return vbeByteCount_.get(); }
    void vbeByteCount(Types::UInt64 const& count) { vbeByteCount_.set(count); }
    void clearVBEByteCount() { vbeByteCount_.present = false; }
    Types::Boolean const* singleIndexLocation() const { return singleIndexLocation_.get(); }
    void singleIndexLocation(Types::Boolean const& single) { singleIndexLocation_.set(single); }
    Types::Boolean const* singleEssenceLocation() const { return singleEssenceLocation_.get(); }
    void singleEssenceLocation(Types::Boolean const& single) { singleEssenceLocation_.set(single); }
    Types::Boolean const* forwardIndexDirection() const { return forwardIndexDirection_.get(); }
    void forwardIndexDirection(Types::Boolean const& forward) { forwardIndexDirection_.set(forward); }

    DeltaEntryArray const* deltaEntryArray() const { return deltaEntryArray_ ? &*deltaEntryArray_ : nullptr; }
    DeltaEntryArray* deltaEntryArray() { return deltaEntryArray_ ? &*deltaEntryArray_ : nullptr; }
    std::uint32_t deltaEntryCount() const { return deltaEntryArray_ ? deltaEntryArray_->size() : 0; }
    DeltaEntry const& deltaEntry(std::uint32_t index) const;
    /// Inserts the entry before `position`, which may be the count. The first entry brings the array into being.
    void addDeltaEntry(std::uint32_t position, DeltaEntry const& entry);
    void removeDeltaEntry(std::uint32_t position);
    void resetDeltaEntryArray() { deltaEntryArray_.reset(); }

    IndexEntryArray const* indexEntryArray() const { return indexEntryArray_ ? &*indexEntryArray_ : nullptr; }
    IndexEntryArray* indexEntryArray() { return indexEntryArray_ ? &*indexEntryArray_ : nullptr; }
    std::uint32_t indexEntryCount() const { return indexEntryArray_ ? indexEntryArray_->size() : 0; }
    IndexEntry const& indexEntry(std::uint32_t index) const;
    IndexEntry& indexEntry(std::uint32_t index);
    /// Inserts the entry before `position`, which may be the count. The first entry brings the array into being. Throws
    /// InvalidElement for an entry whose lists do not agree with SliceCount and PosTableCount.
    void addIndexEntry(std::uint32_t position, IndexEntry const& entry);
    void removeIndexEntry(std::uint32_t position);
    /// Drops the array, and SliceCount and PosTableCount become absent.
    void resetIndexEntryArray();

    std::vector<UnknownElement> const& unknownElements() const { return unknownElements_; }

    virtual std::uint64_t serializedSize() const;
    /// Writes the whole packet or nothing. Throws InvalidLength for an array of more than 65,535 bytes or with entries
    /// of different sizes, and InvalidFormat when the packet's length does not fit its length field.
    void serialize(DataIO::DataSink& sink) const;

private:
    /// An item keeps its value while it is absent.
    template <typename T>
    struct Item {
        T value;
        bool present = false;

        T const* get() const { return present ? &value : nullptr; }
        void set(T const& newValue)
        {
            value = newValue;
            present = true;
        }
    };

    /// Calls `action` with the tag and the member of each item, in the order in which they are written.
    template <typename Self, typename Action>
    static void forEachItem(Self& segment, Action action);
    /// Calls `action` with the tag and the value of each item that is present.
    template <typename Action>
    void forEachPresentItem(Action action) const;

    void readItem(KLV::Value& set);
    void interpretItem(Types::LocalTag const& tag, KLV::Value& value, KLV::Value& set);
    std::uint64_t valueLength() const;

    std::uint8_t berLength_;
    IndexTableSegmentListener* listener_ = nullptr;
    Item<Types::UUID> instanceUID_{Types::UUID(KLV::Bytes<16>().values)};
    Item<Types::Rational> indexEditRate_{Types::Rational(0, 1), true};
    Item<Types::Position> indexStartPosition_{Types::Position(0), true};
    Item<Types::Length> indexDuration_{Types::Length(0), true};
    Item<Types::UInt32> editUnitByteCount_{Types::UInt32(0)};
    Item<Types::UInt32> indexSID_{Types::UInt32(0)};
    Item<Types::UInt32> bodySID_{Types::UInt32(0), true};
    Item<Types::UInt8> sliceCount_{Types::UInt8(0)};
    Item<Types::UInt8> posTableCount_{Types::UInt8(0)};
    std::optional<DeltaEntryArray> deltaEntryArray_;
    std::optional<IndexEntryArray> indexEntryArray_;
    Item<Types::UInt64> extStartOffset_{Types::UInt64(0)};
    Item<Types::UInt64> vbeByteCount_{Types::UInt64(0)};
    Item<Types::Boolean> singleIndexLocation_{Types::Boolean(false)};
    Item<Types::Boolean> singleEssenceLocation_{Types::Boolean(false)};
    Item<Types::Boolean> forwardIndexDirection_{Types::Boolean(false)};
    std::vector<UnknownElement> unknownElements_;
};

} // namespace Quorvel::IndexTables
