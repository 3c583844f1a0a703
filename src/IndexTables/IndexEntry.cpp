#include <Quorvel/IndexTables/IndexEntry.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Types/Rational.h>

namespace Quorvel::IndexTables {

namespace {

using ByteCoders::loadBigEndian;
using ByteCoders::storeBigEndian;

enum FieldOffset { TEMPORAL_OFFSET = 0, KEY_FRAME_OFFSET = 1, FLAGS = 2, STREAM_OFFSET = 3, LISTS = 11 };
constexpr int SLICE_OFFSET_SIZE = 4;
constexpr int POS_TABLE_VALUE_SIZE = 8;
constexpr int MAX_LIST_LENGTH = 255;
constexpr int MAX_ENTRY_SIZE = LISTS + MAX_LIST_LENGTH * (SLICE_OFFSET_SIZE + POS_TABLE_VALUE_SIZE);

void requireInBounds(bool inBounds)
{
    if (!inBounds)
        QUORVEL_THROW(IndexOutOfBounds, "Trying to access a element beyond the end of data");
}

std::vector<std::uint8_t> readBytes(KLV::Value& value, std::size_t size)
{
    std::vector<std::uint8_t> bytes(size);
    value.readValue(bytes.data(), size);
    return bytes;
}

} // namespace

IndexEntry::IndexEntry(signed char temporalOffset, signed char keyFrameOffset, bool randomAccess, bool sequenceHeader,
    bool forwardPrediction, bool backwardPrediction, std::uint64_t streamOffset)
    : streamOffset_(streamOffset),
      temporalOffset_(temporalOffset),
      keyFrameOffset_(keyFrameOffset)
{
    setFlag(RANDOM_ACCESS, randomAccess);
    setFlag(SEQUENCE_HEADER, sequenceHeader);
    setFlag(FORWARD_PREDICTION, forwardPrediction);
    setFlag(BACKWARD_PREDICTION, backwardPrediction);
}

IndexEntry::IndexEntry(std::uint64_t streamOffset) : streamOffset_(streamOffset) {}

IndexEntry::IndexEntry(KLV::Value& value, std::uint8_t sliceCount, std::uint8_t posTableCount)
    : IndexEntry(readBytes(value, sizeFor(sliceCount, posTableCount)).data(), sliceCount, posTableCount)
{
}

IndexEntry::IndexEntry(std::uint8_t const* bytes, std::uint8_t sliceCount, std::uint8_t posTableCount)
    : streamOffset_(loadBigEndian<std::uint64_t>(bytes + STREAM_OFFSET)),
      temporalOffset_(static_cast<signed char>(bytes[TEMPORAL_OFFSET])),
      keyFrameOffset_(static_cast<signed char>(bytes[KEY_FRAME_OFFSET])),
      flags_(bytes[FLAGS])
{
    std::uint8_t const* next = bytes + LISTS;
    for (std::uint8_t i = 0; i < sliceCount; ++i, next += SLICE_OFFSET_SIZE)
        addSliceOffset(i, loadBigEndian<std::uint32_t>(next));
    for (std::uint8_t i = 0; i < posTableCount; ++i, next += POS_TABLE_VALUE_SIZE)
        addPosTable(i, Types::Rational(loadBigEndian<int>(next), loadBigEndian<int>(next + sizeof(int))).value());
}

IndexEntry::IndexEntry(IndexEntry const& other)
    : IndexTableSegmentEntry(other),
      streamOffset_(other.streamOffset_),
      temporalOffset_(other.temporalOffset_),
      keyFrameOffset_(other.keyFrameOffset_),
      flags_(other.flags_),
      sliceOffsetCount_(other.sliceOffsetCount_),
      firstSliceOffsets_(other.firstSliceOffsets_),
      rareValues_(other.rareValues_ ? std::make_unique<RareValues>(*other.rareValues_) : nullptr)
{
}

IndexEntry::RareValues& IndexEntry::rareValues()
{
    if (!rareValues_)
        rareValues_ = std::make_unique<RareValues>();
    return *rareValues_;
}

std::uint32_t& IndexEntry::sliceOffsetAt(std::size_t index)
{
    return index < INLINE_SLICE_OFFSETS ? firstSliceOffsets_[index]
                                        : rareValues_->laterSliceOffsets[index - INLINE_SLICE_OFFSETS];
}

std::uint32_t IndexEntry::sliceOffset(std::uint8_t index) const
{
    if (index >= sliceOffsetCount_)
        QUORVEL_THROW(IndexOutOfBounds, "Trying to access a element beyond the end of data.");
    return const_cast<IndexEntry*>(this)->sliceOffsetAt(index);
}

void IndexEntry::addSliceOffset(std::uint8_t position, std::uint32_t offset)
{
    requireInBounds(position <= sliceOffsetCount_ && sliceOffsetCount_ < MAX_LIST_LENGTH);
    if (sliceOffsetCount_ >= INLINE_SLICE_OFFSETS)
        rareValues().laterSliceOffsets.emplace_back();
    for (std::size_t i = sliceOffsetCount_++; i > position; --i)
        sliceOffsetAt(i) = sliceOffsetAt(i - 1);
    sliceOffsetAt(position) = offset;
}

void IndexEntry::removeSliceOffset(std::uint8_t position)
{
    requireInBounds(position < sliceOffsetCount_);
    --sliceOffsetCount_;
    for (std::size_t i = position; i < sliceOffsetCount_; ++i)
        sliceOffsetAt(i) = sliceOffsetAt(i + 1);
    if (sliceOffsetCount_ >= INLINE_SLICE_OFFSETS)
        rareValues_->laterSliceOffsets.pop_back();
}

std::uint8_t IndexEntry::posTableCount() const
{
    return rareValues_ ? static_cast<std::uint8_t>(rareValues_->posTable.size()) : 0;
}

Templates::Rational<int> IndexEntry::posTable(std::uint8_t index) const
{
    requireInBounds(index < posTableCount());
    return rareValues_->posTable[index];
}

void IndexEntry::addPosTable(std::uint8_t position, Templates::Rational<int> const& value)
{
    requireInBounds(position <= posTableCount() && posTableCount() < MAX_LIST_LENGTH);
    auto& posTable = rareValues().posTable;
    posTable.insert(posTable.begin() + position, value);
}

void IndexEntry::removePosTable(std::uint8_t position)
{
    requireInBounds(position < posTableCount());
    rareValues_->posTable.erase(rareValues_->posTable.begin() + position);
}

std::uint16_t IndexEntry::sizeFor(std::uint8_t sliceCount, std::uint8_t posTableCount)
{
    return static_cast<std::uint16_t>(LISTS + SLICE_OFFSET_SIZE * sliceCount + POS_TABLE_VALUE_SIZE * posTableCount);
}

void IndexEntry::serialize(DataIO::DataSink& sink) const
{
    std::uint8_t bytes[MAX_ENTRY_SIZE];
    bytes[TEMPORAL_OFFSET] = static_cast<std::uint8_t>(temporalOffset_);
    bytes[KEY_FRAME_OFFSET] = static_cast<std::uint8_t>(keyFrameOffset_);
    bytes[FLAGS] = flags_;
    storeBigEndian(streamOffset_, bytes + STREAM_OFFSET);
    std::uint8_t* next = bytes + LISTS;
    for (std::uint8_t i = 0; i < sliceOffsetCount(); ++i, next += SLICE_OFFSET_SIZE)
        storeBigEndian(sliceOffset(i), next);
    for (std::uint8_t i = 0; i < posTableCount(); ++i, next += POS_TABLE_VALUE_SIZE) {
        storeBigEndian(posTable(i).numerator(), next);
        storeBigEndian(posTable(i).denominator(), next + sizeof(int));
    }
    sink.write(bytes, serializedSize());
}

} // namespace Quorvel::IndexTables
