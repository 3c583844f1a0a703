#pragma once

#include <Quorvel/IndexTables/IndexTableSegmentEntry.h>
#include <Quorvel/Templates/Rational.h>

#include <array>
#include <memory>
#include <vector>

namespace Quorvel::IndexTables {

/// An index entry tells where one edit unit lies in the essence container and how it is decoded (SMPTE ST 377-1).
///
/// The functions that take the index of a slice offset or of a PosTable value throw IndexOutOfBounds for one that is
/// not there. Each of the two lists holds at most 255 values.
class IndexEntry final : public IndexTableSegmentEntry {
public:
    /// These are the bits of the Flags field that have a name.
    static constexpr std::uint8_t RANDOM_ACCESS = 0x80;
    static constexpr std::uint8_t SEQUENCE_HEADER = 0x40;
    static constexpr std::uint8_t FORWARD_PREDICTION = 0x20;
    static constexpr std::uint8_t BACKWARD_PREDICTION = 0x10;

    IndexEntry(signed char temporalOffset, signed char keyFrameOffset, bool randomAccess, bool sequenceHeader,
        bool forwardPrediction, bool backwardPrediction, std::uint64_t streamOffset);
    /// Makes the entry of a random access point that is stored where it is displayed.
    explicit IndexEntry(std::uint64_t streamOffset);
    /// Reads the entry from the value, and throws InvalidLength when that ends before.
    IndexEntry(KLV::Value& value, std::uint8_t sliceCount, std::uint8_t posTableCount);
    IndexEntry(IndexEntry const& other);
    IndexEntry(IndexEntry&&) noexcept = default;
    IndexEntry& operator=(IndexEntry const& other) { return *this = IndexEntry(other); }
    IndexEntry& operator=(IndexEntry&&) noexcept = default;

    /// The edit unit that is displayed at this entry's position is stored this many edit units later.
    signed char temporalOffset() const { return temporalOffset_; }
    void temporalOffset(signed char offset) { temporalOffset_ = offset; }
    /// The key frame of the edit unit that is stored at this entry's position lies this many edit units later.
    signed char keyFrameOffset() const { return keyFrameOffset_; }
    void keyFrameOffset(signed char offset) { keyFrameOffset_ = offset; }
    /// Returns the offset of the edit unit from the start of the essence container, in bytes.
    std::uint64_t streamOffset() const { return streamOffset_; }

    std::uint8_t flags() const { return flags_; }
    void flags(std::uint8_t flags) { flags_ = flags; }
    bool randomAccess() const { return flags_ & RANDOM_ACCESS; }
    void randomAccess(bool set) { setFlag(RANDOM_ACCESS, set); }
    bool sequenceHeader() const { return flags_ & SEQUENCE_HEADER; }
    void sequenceHeader(bool set) { setFlag(SEQUENCE_HEADER, set); }
    bool forwardPrediction() const { return flags_ & FORWARD_PREDICTION; }
    void forwardPrediction(bool set) { setFlag(FORWARD_PREDICTION, set); }
    bool backwardPrediction() const { return flags_ & BACKWARD_PREDICTION; }
    void backwardPrediction(bool set) { setFlag(BACKWARD_PREDICTION, set); }
    /// A key frame is an edit unit that is predicted in neither direction.
    bool isKeyFrame() const { return !forwardPrediction() && !backwardPrediction(); }

    /// Returns the offset of slice `index + 1` from the start of the edit unit, in bytes.
    std::uint32_t sliceOffset(std::uint8_t index) const;
    std::uint8_t sliceOffsetCount() const { return sliceOffsetCount_; }
    /// Inserts the offset before `position`, which may be the count.
    void addSliceOffset(std::uint8_t position, std::uint32_t offset);
    void removeSliceOffset(std::uint8_t position);

    /// Returns a fraction of an edit unit by which an element is presented later than its content package.
    Templates::Rational<int> posTable(std::uint8_t index) const;
    std::uint8_t posTableCount() const;
    /// Inserts the value before `position`, which may be the count.
    void addPosTable(std::uint8_t position, Templates::Rational<int> const& value);
    void removePosTable(std::uint8_t position);

    void serialize(DataIO::DataSink& sink) const override;
    std::uint16_t serializedSize() const override { return sizeFor(sliceOffsetCount(), posTableCount()); }
    /// Returns the number of bytes that an entry with lists of these lengths takes in a file.
    static std::uint16_t sizeFor(std::uint8_t sliceCount, std::uint8_t posTableCount);

private:
    friend class IndexTableSegmentCommonArray<IndexEntry>;

    // A long file has a million entries, so the usual ones allocate nothing.
    static constexpr std::size_t INLINE_SLICE_OFFSETS = 3;
    struct RareValues {
        std::vector<std::uint32_t> laterSliceOffsets;
        std::vector<Templates::Rational<int>> posTable;
    };

    IndexEntry(std::uint8_t const* bytes, std::uint8_t sliceCount, std::uint8_t posTableCount);

    void setFlag(std::uint8_t flag, bool set) { flags_ = set ? flags_ | flag : flags_ & ~flag; }
    RareValues& rareValues();
    std::uint32_t& sliceOffsetAt(std::size_t index);

    std::uint64_t streamOffset_;
    signed char temporalOffset_ = 0;
    signed char keyFrameOffset_ = 0;
    std::uint8_t flags_ = RANDOM_ACCESS;
    std::uint8_t sliceOffsetCount_ = 0;
    std::array<std::uint32_t, INLINE_SLICE_OFFSETS> firstSliceOffsets_{};
    std::unique_ptr<RareValues> rareValues_;
};

} // namespace Quorvel::IndexTables
