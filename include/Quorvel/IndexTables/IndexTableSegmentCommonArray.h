#pragma once

#include <Quorvel/IndexTables/IndexTableSegmentEntry.h>

#include <vector>

namespace Quorvel::IndexTables {

/// This is what the two arrays of an index table segment have in common. An array owns its entries, which all take the
/// same number of bytes in a file.
///
/// An index or position that is not there throws IndexOutOfBounds, and an entry of another size InvalidElement.
template <typename Entry>
class IndexTableSegmentCommonArray {
public:
    QUORVEL_CLASS_ALLOCATION;

    virtual ~IndexTableSegmentCommonArray() = default;

    std::uint32_t size() const { return static_cast<std::uint32_t>(entries_.size()); }
    /// Returns the number of bytes that each entry takes in a file.
    std::uint32_t elementSize() const { return elementSize_; }

    Entry const& at(std::uint32_t index) const;
    Entry& at(std::uint32_t index);
    void append(Entry const& entry);
    /// Inserts the entry before `position`, which may be the size.
    void insertAt(std::uint32_t position, Entry const& entry);
    void remove(std::uint32_t position);

    virtual std::uint64_t serializedSize() const;
    /// Throws InvalidLength, and writes nothing, when an entry has been given another size through `at`.
    virtual void serialize(DataIO::DataSink& sink) const;

protected:
    explicit IndexTableSegmentCommonArray(std::uint32_t elementSize) : elementSize_(elementSize) {}
    /// Reads the array of an item, at which the set stands. Both may be the same value.
    IndexTableSegmentCommonArray(
        KLV::Value const& item, KLV::Value& set, std::uint8_t sliceCount, std::uint8_t posTableCount);
    IndexTableSegmentCommonArray(IndexTableSegmentCommonArray const&) = default;
    IndexTableSegmentCommonArray(IndexTableSegmentCommonArray&&) noexcept = default;
    IndexTableSegmentCommonArray& operator=(IndexTableSegmentCommonArray const&) = default;
    IndexTableSegmentCommonArray& operator=(IndexTableSegmentCommonArray&&) noexcept = default;

private:
    std::vector<Entry> entries_;
    std::uint32_t elementSize_;
};

} // namespace Quorvel::IndexTables
