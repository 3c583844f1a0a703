#include <Quorvel/IndexTables/IndexTableSegment.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/IndexTables/IndexTableLocalTag.h>
#include <Quorvel/IndexTables/IndexTableSegmentListener.h>
#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/PacketBuffer.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Types/OpaqueValues.h>

#include <limits>
#include <string>
#include <utility>

namespace Quorvel::IndexTables {

namespace {

constexpr std::uint64_t TAG_AND_LENGTH_SIZE = 4;

Types::UUID newInstanceUID() { return Types::Factories::UID::generateUUID(Types::Factories::UID::TIME_SNAP_VERSION_1); }

void append(std::vector<std::uint8_t>& bytes, Types::SimpleDataType const& value)
{
    bytes.insert(bytes.end(), value.rawBuffer(), value.rawBuffer() + value.serializedSize());
}

std::wstring countMismatch(std::wstring const& name, int inSegment, int inEntry)
{
    return L"Error: " + name + L" in segment has value: " + std::to_wstring(inSegment) + L" while IndexEntry has " +
           name + L": " + std::to_wstring(inEntry);
}

} // namespace

template <typename Self, typename Action>
void IndexTableSegment::forEachItem(Self& segment, Action action)
{
    namespace Tag = IndexTableLocalTag;
    action(Tag::instanceID(), segment.instanceUID_);
    action(Tag::indexEditRate(), segment.indexEditRate_);
    action(Tag::indexStartPosition(), segment.indexStartPosition_);
    action(Tag::indexDuration(), segment.indexDuration_);
    action(Tag::editUnitByteCount(), segment.editUnitByteCount_);
    action(Tag::indexSID(), segment.indexSID_);
    action(Tag::bodySID(), segment.bodySID_);
    action(Tag::sliceCount(), segment.sliceCount_);
    action(Tag::posTableCount(), segment.posTableCount_);
    action(Tag::deltaEntryArray(), segment.deltaEntryArray_);
    action(Tag::indexEntryArray(), segment.indexEntryArray_);
    action(Tag::extStartOffset(), segment.extStartOffset_);
    action(Tag::vbeByteCount(), segment.vbeByteCount_);
    action(Tag::singleIndexLocation(), segment.singleIndexLocation_);
    action(Tag::singleEssenceLocation(), segment.singleEssenceLocation_);
    action(Tag::forwardIndexDirection(), segment.forwardIndexDirection_);
}

template <typename Action>
void IndexTableSegment::forEachPresentItem(Action action) const
{
    forEachItem(*this, [&](Types::LocalTag const& tag, auto const& item) {
        if constexpr (requires { item.present; }) {
            if (item.present)
                action(tag, item.value);
        } else if (item) {
            action(tag, *item);
        }
    });
}

IndexTableSegment::IndexTableSegment(std::uint8_t berLength) : berLength_(berLength) { instanceUID(newInstanceUID()); }

IndexTableSegment::IndexTableSegment(KLV::Packet& packet, IndexTableSegmentListener* listener)
    : berLength_(packet.berLength()),
      listener_(listener)
{
    if (packet.key() != INDEXTABLESEGMENT_KEY && packet.key() != INDEXTABLESEGMENTV10_KEY)
        QUORVEL_THROW(InvalidIndexSegment, "Trying to load a Index Segment with an invalid key");
    while (packet.value().remaining() > 0)
        readItem(packet.value());
    if (!instanceUID_.present)
        instanceUID(newInstanceUID());
}

void IndexTableSegment::readItem(KLV::Value& set)
{
    Types::LocalTag const tag(set);
    std::vector<std::uint8_t> bytesRead;
    std::vector<std::uint8_t> excess;
    append(bytesRead, tag);
    try {
        Types::UInt16 const length(set);
        append(bytesRead, length);
        KLV::Value value(set, length.value());
        interpretItem(tag, value, set);
        if (value.remaining() == 0)
            return;
        KLV::readMore(value, value.remaining(), excess);
    } catch (Exceptions::InvalidLength const& failure) {
        bytesRead.insert(bytesRead.end(), failure.readData(), failure.readData() + failure.readDataLength());
        throw Exceptions::InvalidLength(
            std::move(bytesRead), "Invalid data size in Value in the IndexTable Segment", __FILE__, __LINE__);
    }
    throw Exceptions::InvalidLength(std::move(excess),
        "Invalid data size in Local Value. Value still contains data to be read.", __FILE__, __LINE__);
}

void IndexTableSegment::interpretItem(Types::LocalTag const& tag, KLV::Value& value, KLV::Value& set)
{
    if (listener_)
        listener_->localItem(tag, value);

    bool known = false;
    forEachItem(*this, [&]<typename Member>(Types::LocalTag const& itemTag, Member& item) {
        if (itemTag != tag)
            return;
        known = true;
        if constexpr (std::is_same_v<Member, std::optional<DeltaEntryArray>>)
            item.emplace(value);
        else if constexpr (std::is_same_v<Member, std::optional<IndexEntryArray>>)
            item.emplace(value, set, sliceCount_.value.value(), posTableCount_.value.value());
        else
            item.set(decltype(item.value)(value));
    });
    if (!known)
        unknownElements_.push_back({tag, Templates::SharedPtr<Types::SimpleDataType>(new Types::Unknown(value))});
}

void IndexTableSegment::sliceCount(Types::UInt8 const& count)
{
    if (indexEntryArray_)
        QUORVEL_THROW(InvalidIndexSegment,
            "IndexEntryArray still contains value. Please empty IndexEntryArray before setting sliceCount");
    sliceCount_.set(count);
}

void IndexTableSegment::posTableCount(Types::UInt8 const& count)
{
    if (indexEntryArray_)
        QUORVEL_THROW(InvalidIndexSegment,
            "IndexEntryArray still contains value. Please empty IndexEntryArray before setting posTableCount");
    posTableCount_.set(count);
}

DeltaEntry const& IndexTableSegment::deltaEntry(std::uint32_t index) const
{
    if (index >= deltaEntryCount())
        QUORVEL_THROW(IndexOutOfBounds, "IndexTableSegment::deltaEntry IndexOutOfBounds");
    return deltaEntryArray_->at(index);
}

void IndexTableSegment::addDeltaEntry(std::uint32_t position, DeltaEntry const& entry)
{
    if (deltaEntryArray_)
        return deltaEntryArray_->insertAt(position, entry);
    DeltaEntryArray array;
    array.insertAt(position, entry);
    deltaEntryArray_ = std::move(array);
}

void IndexTableSegment::removeDeltaEntry(std::uint32_t position)
{
    if (!deltaEntryArray_)
        QUORVEL_THROW(IndexOutOfBounds, "Trying to remove element from empty deltaEntryArray.");
    deltaEntryArray_->remove(position);
}

IndexEntry const& IndexTableSegment::indexEntry(std::uint32_t index) const
{
    if (index >= indexEntryCount())
        QUORVEL_THROW(IndexOutOfBounds, "IndexTableSegment::indexEntry IndexOutOfBounds");
    return indexEntryArray_->at(index);
}

IndexEntry& IndexTableSegment::indexEntry(std::uint32_t index)
{
    return const_cast<IndexEntry&>(std::as_const(*this).indexEntry(index));
}

void IndexTableSegment::addIndexEntry(std::uint32_t position, IndexEntry const& entry)
{
    if (indexEntryArray_)
        return indexEntryArray_->insertAt(position, entry);

    std::uint8_t const slices = sliceCount_.value.value();
    std::uint8_t const posTableValues = posTableCount_.value.value();
    if (slices != entry.sliceOffsetCount() || posTableValues != entry.posTableCount())
        QUORVEL_THROW(InvalidElement, countMismatch(L"NSL", slices, entry.sliceOffsetCount()) + L"\n" +
                                          countMismatch(L"NPE", posTableValues, entry.posTableCount()));
    IndexEntryArray array(slices, posTableValues);
    array.insertAt(position, entry);
    indexEntryArray_ = std::move(array);
    // Nobody could read the entries without these counts.
    sliceCount_.present |= slices != 0;
    posTableCount_.present |= posTableValues != 0;
}

void IndexTableSegment::removeIndexEntry(std::uint32_t position)
{
    if (!indexEntryArray_)
        QUORVEL_THROW(IndexOutOfBounds, "Trying to remove element from empty indexEntryArray.");
    indexEntryArray_->remove(position);
}

void IndexTableSegment::resetIndexEntryArray()
{
    indexEntryArray_.reset();
    sliceCount_.present = false;
    posTableCount_.present = false;
}

std::uint64_t IndexTableSegment::valueLength() const
{
    std::uint64_t length = 0;
    forEachPresentItem(
        [&](Types::LocalTag const&, auto const& value) { length += TAG_AND_LENGTH_SIZE + value.serializedSize(); });
    return length;
}

std::uint64_t IndexTableSegment::serializedSize() const { return key().size() + berLength_ + valueLength(); }

void IndexTableSegment::serialize(DataIO::DataSink& sink) const
{
    KLV::PacketBuffer buffer(key(), berLength_, valueLength());
    forEachPresentItem([&](Types::LocalTag const& tag, auto const& value) {
        if (value.serializedSize() > std::numeric_limits<std::uint16_t>::max())
            QUORVEL_THROW(InvalidLength, "An array of the Index Table Segment is too long for its local length.");
        tag.serialize(buffer);
        buffer.writeNumber(static_cast<std::uint16_t>(value.serializedSize()));
        value.serialize(buffer);
    });
    buffer.writeTo(sink);
}

} // namespace Quorvel::IndexTables
