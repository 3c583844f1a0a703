#include <Quorvel/IndexTables/IndexTableSegmentCommonArray.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/IndexTables/DeltaEntryArray.h>
#include <Quorvel/IndexTables/IndexEntryArray.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/KLV/Value.h>

#include <limits>
#include <type_traits>
#include <utility>

namespace Quorvel::IndexTables {

namespace {

// An array begins with the number of its entries and the length of each.
constexpr std::size_t NUMBER_SIZE = sizeof(std::uint32_t);
constexpr std::size_t HEADER_SIZE = 2 * NUMBER_SIZE;
constexpr std::uint64_t MAX_ITEM_LENGTH = std::numeric_limits<std::uint16_t>::max();

/// Each of the two arrays has its own words for the same failures.
struct Messages {
    char const* constAt;
    char const* at;
    char const* appendedEntry;
    char const* insertedEntry;
    char const* insertPosition;
    char const* removePosition;
    char const* entryLength;
};

template <typename Entry>
constexpr Messages MESSAGES{};

template <>
constexpr Messages MESSAGES<DeltaEntry>{
    .constAt = "Trying to access a element beyond the end of data",
    .at = "Trying to access a element beyond the end of data",
    .appendedEntry = "Trying to append an invalid entry.",
    .insertedEntry = "Trying to append an invalid entry.",
    .insertPosition = "Trying to access a element beyond the end of data",
    .removePosition = "Trying to access a element beyond the end of data",
    .entryLength = "Mismatch between Delta Entry Array size and size based on number of entries (NIE/NDE).",
};

template <>
constexpr Messages MESSAGES<IndexEntry>{
    .constAt = "IndexEntryArray::at() IndexOutOfBonds",
    .at = "Trying to access an element beyond the end of the data",
    .appendedEntry = "Trying to append an invalid element",
    .insertedEntry = "TRying to insert an invalid element",
    .insertPosition = "Trying to insert an element beyond the end of the data",
    .removePosition = "Trying to remove an element beyond the end of the data",
    .entryLength = "Mismatch between Index Entry Array size and size based on SliceCount, PosTableCount and number of "
                   "entries (NIE/NDE).",
};

[[noreturn]] void throwInvalidLength(std::vector<std::uint8_t>& bytesRead, char const* message)
{
    throw Exceptions::InvalidLength(std::move(bytesRead), message, __FILE__, __LINE__);
}

} // namespace

template <typename Entry>
IndexTableSegmentCommonArray<Entry>::IndexTableSegmentCommonArray(
    KLV::Value const& item, KLV::Value& set, std::uint8_t sliceCount, std::uint8_t posTableCount)
{
    constexpr bool IS_DELTA = std::is_same_v<Entry, DeltaEntry>;

    std::uint64_t const itemLength = item.remaining();
    std::vector<std::uint8_t> bytes(NUMBER_SIZE);
    set.readValue(bytes.data(), NUMBER_SIZE);
    if (!KLV::readMore(set, NUMBER_SIZE, bytes))
        throwInvalidLength(
            bytes, "Invalid data size in the Index Table collection. Not enough data to read element entry size");
    auto const count = ByteCoders::loadBigEndian<std::uint32_t>(bytes.data());
    elementSize_ = ByteCoders::loadBigEndian<std::uint32_t>(bytes.data() + NUMBER_SIZE);

    // The item cannot state the length of a longer array, which then is bounded by the set alone.
    std::uint64_t const length = std::uint64_t{count} * elementSize_;
    bool const isStated = HEADER_SIZE + length <= MAX_ITEM_LENGTH;
    if (isStated ? itemLength < HEADER_SIZE + length : set.remaining() < length)
        throwInvalidLength(
            bytes, "Number of expected values differ from the size of the local KLV value field. Index Table Segment");
    std::uint32_t const entrySize = IS_DELTA ? DeltaEntry::SIZE : IndexEntry::sizeFor(sliceCount, posTableCount);
    QUORVEL_ENFORCE(InvalidLength, count == 0 || elementSize_ == entrySize,
        "expectedArrayLength == calculatedArrayLength", MESSAGES<Entry>.entryLength);
    if (!KLV::readMore(set, length, bytes))
        throwInvalidLength(bytes, "Invalid data size in Value to create an element in the Index Table collections.");

    entries_.reserve(count);
    for (std::size_t offset = HEADER_SIZE; offset < bytes.size(); offset += entrySize) {
        if constexpr (IS_DELTA)
            entries_.push_back(Entry(&bytes[offset]));
        else
            entries_.push_back(Entry(&bytes[offset], sliceCount, posTableCount));
    }
}

template <typename Entry>
Entry const& IndexTableSegmentCommonArray<Entry>::at(std::uint32_t index) const
{
    if (index >= size())
        QUORVEL_THROW(IndexOutOfBounds, MESSAGES<Entry>.constAt);
    return entries_[index];
}

template <typename Entry>
Entry& IndexTableSegmentCommonArray<Entry>::at(std::uint32_t index)
{
    if (index >= size())
        QUORVEL_THROW(IndexOutOfBounds, MESSAGES<Entry>.at);
    return entries_[index];
}

template <typename Entry>
void IndexTableSegmentCommonArray<Entry>::append(Entry const& entry)
{
    if (entry.serializedSize() != elementSize_)
        QUORVEL_THROW(InvalidElement, MESSAGES<Entry>.appendedEntry);
    entries_.push_back(entry);
}

template <typename Entry>
void IndexTableSegmentCommonArray<Entry>::insertAt(std::uint32_t position, Entry const& entry)
{
    if (entry.serializedSize() != elementSize_)
        QUORVEL_THROW(InvalidElement, MESSAGES<Entry>.insertedEntry);
    if (position > size())
        QUORVEL_THROW(IndexOutOfBounds, MESSAGES<Entry>.insertPosition);
    entries_.insert(entries_.begin() + position, entry);
}

template <typename Entry>
void IndexTableSegmentCommonArray<Entry>::remove(std::uint32_t position)
{
    if (position >= size())
        QUORVEL_THROW(IndexOutOfBounds, MESSAGES<Entry>.removePosition);
    entries_.erase(entries_.begin() + position);
}

template <typename Entry>
std::uint64_t IndexTableSegmentCommonArray<Entry>::serializedSize() const
{
    return HEADER_SIZE + std::uint64_t{size()} * elementSize_;
}

template <typename Entry>
void IndexTableSegmentCommonArray<Entry>::serialize(DataIO::DataSink& sink) const
{
    for (Entry const& entry : entries_) {
        if (entry.serializedSize() != elementSize_)
            QUORVEL_THROW(InvalidLength, "An entry does not have the entry length of its array.");
    }
    std::uint8_t header[HEADER_SIZE];
    ByteCoders::storeBigEndian(size(), header);
    ByteCoders::storeBigEndian(elementSize_, header + NUMBER_SIZE);
    sink.write(header, HEADER_SIZE);
    for (Entry const& entry : entries_)
        entry.serialize(sink);
}

template class IndexTableSegmentCommonArray<DeltaEntry>;
template class IndexTableSegmentCommonArray<IndexEntry>;

} // namespace Quorvel::IndexTables
