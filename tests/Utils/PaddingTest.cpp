/*
 * Tests the fill items that pad a stream up to a grid: the size of the gap, the bytes of the item
 * and the two together. A sink that records each write on its own shows how the output is divided.
 */
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/KLV/Key.h>
#include <Quorvel/Utils/Padding.h>

#include <gmock/gmock.h>

#include <vector>

using namespace Quorvel;
using namespace Quorvel::Utils;
using testing::ElementsAre;
using Bytes = std::vector<std::uint8_t>;

namespace {

/// Keeps each write apart.
class Writes : public DataIO::DataSink {
public:
    // The start offset lets a test begin off the grid without writing anything first.
    explicit Writes(std::uint64_t offset = 0) : offset_(offset) {}

    void write(std::uint8_t const* data, std::uint64_t size) override
    {
        writes.emplace_back(data, data + size);
        offset_ += size;
    }
    std::uint64_t absoluteOffset() const override { return offset_; }

    std::vector<Bytes> writes;

private:
    std::uint64_t offset_;
};

TEST(Padding, AlignsPositions)
{
    // A gap that is too small for an item grows by whole grid steps: from 500 to 512 there are 12
    // bytes, less than 17, so 12 + 512 = 524. At the last position the sum of position and gap
    // exceeds 64 bits.
    struct {
        std::uint32_t kagSize;
        std::uint64_t position;
        std::uint32_t minimumSize;
        std::uint64_t gap;
    } const cases[] = {{0, 100, 17, 0}, {512, 1024, 600, 0}, {512, 100, 17, 412}, {512, 500, 12, 12},
        {512, 500, 17, 524}, {16, 1, 32, 47}, {512, ~0ull - 11, 17, 524}};
    for (auto const& [kagSize, position, minimumSize, gap] : cases)
        EXPECT_EQ(alignBytes(kagSize, position, minimumSize), gap) << position;
}

TEST(Padding, WritesFillItemsInPieces)
{
    Writes sink;
    // The length 65'537 is 0x010001, three bytes behind the 0x83 that announces them. The payload
    // goes out in pieces of at most 65'536 bytes.
    writeFillKLV(sink, 16 + 4 + 65'537, 4);
    Bytes const key(KLV::fillItemKey().rawBuffer(), KLV::fillItemKey().rawBuffer() + 16);
    EXPECT_THAT(sink.writes, ElementsAre(key, Bytes{0x83, 0x01, 0x00, 0x01}, Bytes(65'536), Bytes(1)));

    Writes shortest;
    writeFillKLV(shortest, 17, 1);
    EXPECT_THAT(shortest.writes, ElementsAre(key, Bytes{0x00}));
}

TEST(Padding, WritesNothingOfAnImpossibleItem)
{
    Writes sink;
    EXPECT_THROW(writeFillKLV(sink, 16, 1), Exceptions::InvalidValue);
    EXPECT_THROW(writeFillKLV(sink, 100, 0), Exceptions::InvalidValue);
    // The payload of 200 - 16 - 1 = 183 bytes exceeds the 127 that a one-byte length can tell.
    EXPECT_THROW(writeFillKLV(sink, 200, 1), Exceptions::InvalidFormat);
    EXPECT_THROW(writeFillKLV(sink, 200, 10), Exceptions::InvalidFormat);
    EXPECT_TRUE(sink.writes.empty());
}

TEST(Padding, FillsUpToTheGrid)
{
    for (auto const& [offset, end] : {std::pair{1000, 1024}, {1010, 1536}, {1024, 1024}}) {
        Writes sink(static_cast<std::uint64_t>(offset));
        // An item takes at least 16 + 4 = 20 bytes. From 1000 the gap of 24 will do, from 1010 the
        // gap of 14 will not.
        kagAlign(sink, 512, 4);
        EXPECT_EQ(sink.absoluteOffset(), static_cast<std::uint64_t>(end));
    }
}

} // namespace
