#include <Quorvel/DataIO/BufferAlignDataSource.h>
#include <Quorvel/DataIO/RandomAccessDataSourceSlice.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <limits>
#include <numeric>
#include <utility>
#include <vector>

using namespace Quorvel;
using namespace Quorvel::DataIO;
using testing::ElementsAre;
using testing::Pair;

namespace {

constexpr auto MAX = std::numeric_limits<std::uint64_t>::max();

/// A source whose bytes are the low bytes of their positions. It notes what is read, and the last bytes come only after
/// the end was met once; `announced` says whether it counts them before.
class Media : public RandomAccessDataSource {
public:
    // The size includes the late bytes: Media(600, 100) ends at 500 at first and at 600 later.
    explicit Media(std::uint64_t size, std::uint64_t late = 0, bool announced = false)
        : size_(size - late),
          late_(late),
          announced_(announced)
    {
    }

    std::uint64_t absoluteOffset() const override { return position_; }
    bool endOfStream() const override
    {
        // With late bytes outstanding, the call made at position 500 answers false and releases
        // them. Only a call at 600 answers true. The sizes are mutable because this happens in a
        // const method.
        bool const end = position_ == size_ && late_ == 0;
        size_ += position_ == size_ ? std::exchange(late_, 0) : 0;
        return end;
    }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        // Noted before the failure is thrown and with the size asked for, so the list also holds
        // reads that failed or came up short.
        reads.emplace_back(position_, size);
        if (reads.size() == failingRead)
            throw Exceptions::IOError("The line is busy.", __FILE__, __LINE__);
        std::uint64_t const count = std::min({size, size_ - position_, mostAtOnce});
        // The value wraps at 256: the byte at position 1000 is 1000 - 3 * 256 = 232.
        std::iota(buffer, buffer + count, static_cast<std::uint8_t>(position_));
        position_ += count;
        return count;
    }
    // Skips are not noted, so the expected lists in the tests hold reads alone.
    std::uint64_t skip(std::uint64_t size) override
    {
        std::uint64_t const count = std::min(size, size_ - position_);
        position_ += count;
        return count;
    }
    std::uint64_t remaining() const override { return size_ - position_ + (announced_ ? late_ : 0); }
    void discard() override { position_ = size_; }
    std::uint64_t seek(std::uint64_t position) override { return position_ = std::min(position, size_); }

    std::vector<std::pair<std::uint64_t, std::uint64_t>> reads;
    // Zero means no failure, because the list is never empty when the two are compared.
    std::size_t failingRead = 0; // counted from 1
    std::uint64_t mostAtOnce = MAX;

private:
    mutable std::uint64_t size_;
    mutable std::uint64_t late_;
    bool announced_;
    std::uint64_t position_ = 0;
};

/// Reads, and checks that the bytes are those of the position.
std::uint64_t readChecked(RandomAccessDataSource& source, std::uint64_t size, std::uint64_t origin = 0)
{
    std::vector<std::uint8_t> bytes(size), expected(size);
    // Computed before the read moves the offset. The origin is where position 0 of the given
    // source lies in the medium.
    std::iota(expected.begin(), expected.end(), static_cast<std::uint8_t>(origin + source.absoluteOffset()));
    std::uint64_t const count = source.read(bytes.data(), size);
    // A short read is compared only as far as it got; the caller checks the count.
    bytes.resize(count);
    expected.resize(count);
    EXPECT_EQ(bytes, expected);
    return count;
}

TEST(BufferAlignDataSource, ReadsAlignedBlocks)
{
    Media media(20'000);
    BufferAlignDataSource source(media, 512, 4096);
    EXPECT_EQ(source.seek(1000), 1000u);
    EXPECT_EQ(readChecked(source, 10), 10u);
    EXPECT_EQ(source.absoluteOffset(), 1010u);
    EXPECT_EQ(source.skip(2000), 2000u);
    EXPECT_EQ(source.seek(4608), 4608u);
    // Position 1000 is rounded down to 512, and one buffer of 4096 reaches to 4608. The read, the
    // skip and the second seek all stay within it.
    EXPECT_THAT(media.reads, ElementsAre(Pair(512, 4096)));

    media.reads.clear();
    EXPECT_EQ(readChecked(source, 10'000), 10'000u);
    // Of the 10,000 bytes, 19 whole blocks of 512, or 9728 bytes, are read in one request. The
    // remaining 272 come from a new buffer that starts at 14,336.
    EXPECT_THAT(media.reads, ElementsAre(Pair(4608, 9728), Pair(14'336, 4096)));
    EXPECT_EQ(source.remaining(), 20'000u - 14'608);
}

TEST(BufferAlignDataSource, NeedsNoSourceThatGivesAllAtOnce)
{
    Media media(20'000);
    // No request of a whole block is met in one go, so the buffer has to be filled and used in
    // portions.
    media.mostAtOnce = 100;
    BufferAlignDataSource source(media, 512, 4096);
    EXPECT_EQ(source.seek(990), 990u);
    EXPECT_EQ(source.skip(20), 20u);
    // One byte before 20 * 512, so the long read starts with the last byte of a block.
    EXPECT_EQ(source.seek(10'239), 10'239u);
    EXPECT_EQ(readChecked(source, 9000), 9000u);
}

TEST(BufferAlignDataSource, KeepsItsPlaceWhenTheSourceFailsOnce)
{
    Media media(20'000);
    BufferAlignDataSource source(media, 512, 4096);
    media.failingRead = 1;
    EXPECT_EQ(source.seek(1000), 1000u);
    EXPECT_EQ(readChecked(source, 10), 10u);
    // The failure of the first request reaches no caller; the same block is simply asked for
    // again.
    EXPECT_THAT(media.reads, ElementsAre(Pair(512, 4096), Pair(512, 4096)));

    media.failingRead = 4; // The one before it gets only a part.
    EXPECT_EQ(Tests::exceptionOf([&] { readChecked(source, 10'000); }), L"IOError");
    // Part of the bytes had already been fetched, but the offset stays where the failed call
    // began, so that repeating the call delivers everything from 1010 on.
    EXPECT_EQ(source.absoluteOffset(), 1010u);
    EXPECT_EQ(readChecked(source, 10'000), 10'000u);

    // Aims at the next request, which discard() makes. It fails, and the source must still stand
    // at its end.
    media.failingRead = media.reads.size() + 1;
    source.discard();
    EXPECT_EQ(media.reads.size(), media.failingRead);
    EXPECT_TRUE(source.endOfStream());
    EXPECT_EQ(source.seek(19'990), 19'990u);
    EXPECT_EQ(readChecked(source, 100), 10u);
}

TEST(BufferAlignDataSource, StopsAtTheEnd)
{
    Media media(1000);
    // A buffer of 511 bytes is the smallest that an alignment of 512 admits.
    BufferAlignDataSource source(media, 512, 511);
    EXPECT_EQ(source.seek(5000), 1000u);
    EXPECT_TRUE(source.endOfStream());
    EXPECT_EQ(source.seek(900), 900u);
    EXPECT_EQ(readChecked(source, 200), 100u);
    source.seek(10);
    // Adding this size to position 10 would wrap round to 9, so the skip has to be limited by what
    // is left.
    EXPECT_EQ(source.skip(MAX), 990u);
    source.seek(10);
    source.discard();
    EXPECT_EQ(source.remaining(), 0u);
}

TEST(BufferAlignDataSource, WaitsForASourceThatGrows)
{
    // Without a buffer only an alignment of 1 is allowed, hence that value for both sizes.
    for (unsigned int const bufferSize : {0, 600})
        for (bool const announced : {false, true}) {
            Media media(600, 100, announced);
            BufferAlignDataSource source(media, 1, bufferSize);
            // Only 500 bytes are there at first. The read has to go on past that end to the late
            // ones, whether or not they were announced.
            EXPECT_EQ(readChecked(source, 550), 550u);
            EXPECT_EQ(readChecked(source, 550), 50u);
        }
}

TEST(BufferAlignDataSource, RefusesBuffersThatAreTooSmall)
{
    // Each row breaks one rule: the alignment is at least 1, it is exactly 1 without a buffer, and
    // the buffer holds at least alignment - 1 bytes.
    struct {
        unsigned int alignment, bufferSize;
        wchar_t const* message;
    } const cases[] = {
        {0, 10, L"InvalidValue: align_ > 0: Alignment must be higher than zero"},
        {4, 0, L"InvalidValue: align_ == 1: Alignment must be one if no buffer."},
        {512, 510, L"InvalidValue: align_ - 1 <= bufferSize: Alignment size must be smaller than buffer size."},
    };
    Media media(0);
    for (auto const& expected : cases)
        EXPECT_EQ(Tests::failureOf([&] { BufferAlignDataSource(media, expected.alignment, expected.bufferSize); }),
            expected.message);
}

TEST(RandomAccessDataSourceSlice, StaysInItsWindow)
{
    Media media(1000);
    // The last number is the end of the window, not its length: it spans the positions 100 to 200,
    // so 100 bytes.
    RandomAccessDataSourceSlice window(media, 100, 200);
    EXPECT_EQ(window.seek(0), 0u);
    EXPECT_EQ(readChecked(window, 500, 100), 100u);
    EXPECT_TRUE(window.endOfStream());

    // MAX - 50 plus the start of 100 would wrap round to 49, so the position must be limited
    // before the start is added.
    for (std::uint64_t const position : {std::uint64_t{500}, MAX, MAX - 50}) {
        EXPECT_EQ(window.seek(position), 100u);
        EXPECT_EQ(window.remaining(), 0u);
    }
    window.seek(30);
    EXPECT_EQ(window.skip(20), 20u);
    EXPECT_EQ(window.absoluteOffset(), 50u);
    EXPECT_EQ(window.skip(MAX), 50u);

    // The window keeps no position of its own. With the medium moved behind it, nothing remains,
    // and a read does not touch the buffer.
    media.seek(300);
    EXPECT_EQ(window.remaining(), 0u);
    EXPECT_EQ(window.read(nullptr, 10), 0u);

    // The window asks for more than the medium has, so it ends with it after 1000 - 900 = 100
    // bytes.
    RandomAccessDataSourceSlice tooLong(media, 900, 2000);
    BufferAlignDataSource source(tooLong, 1, 10);
    // Brings the medium to the start of the window before anything is read.
    source.seek(0);
    EXPECT_EQ(source.remaining(), 100u);
    EXPECT_EQ(readChecked(source, 500, 900), 100u);
    EXPECT_TRUE(source.endOfStream());
}

} // namespace
