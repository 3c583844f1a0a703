/*
 * Checks the window that Value lays over a data source, and Packet and LocalElement, which hand
 * out such values. A Value shares the position of its source, stops reading at its own end or that
 * of a value around it, and moves the source to its end when it is destroyed. Many tests therefore
 * use inner blocks: the position is checked after the block, when the destructors have run. Helper
 * sources that grow, fail or promise too much show what happens when bytes come late or not at
 * all.
 */
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/KeyPatterns.h>
#include <Quorvel/KLV/LocalElement.h>
#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Support/Failure.h>
#include <Support/GrowingSource.h>

#include <gmock/gmock.h>

#include <limits>
#include <numeric>
#include <optional>
#include <utility>

using namespace Quorvel;
using namespace Quorvel::KLV;
using DataIO::Memory::MemoryDataSource;
using testing::ElementsAre;
using Tests::failureOf;
using Tests::GrowingSource;

namespace {

using Bytes = std::vector<std::uint8_t>;

constexpr std::uint64_t MAXIMUM = std::numeric_limits<std::uint64_t>::max();
// The same failure is expected whether the value, a value around it or the source ends too early.
std::wstring const TOO_SHORT = L"InvalidLength: Invalid data size in Value";

/// 0, 1, 2, ...
Bytes counting(std::size_t size)
{
    Bytes bytes(size);
    std::iota(bytes.begin(), bytes.end(), std::uint8_t{0});
    return bytes;
}

Bytes readValue(Value& value, std::size_t size)
{
    Bytes bytes(size);
    // readValue wants exactly this many bytes and throws if they are not there, unlike read, which
    // returns how many it got.
    value.readValue(bytes.data(), size);
    return bytes;
}

TEST(Value, EndsWhereItsLengthEnds)
{
    MemoryDataSource source(counting(20).data(), 20);
    source.skip(2);
    {
        // The value covers offsets 2 to 6, so the source has to stand at 7 after the block.
        Value value(source, 5);
        EXPECT_THAT(readValue(value, 2), ElementsAre(2, 3));
        EXPECT_EQ(value.remaining(), 3u);
        Bytes rest(10);
        EXPECT_EQ(value.read(rest.data(), 10), 3u);
        EXPECT_TRUE(value.endOfStream());
        EXPECT_EQ(value.skip(1), 0u);
        readValue(value, 0);
        EXPECT_EQ(failureOf([&] { readValue(value, 1); }), TOO_SHORT);
    }
    EXPECT_EQ(source.absoluteOffset(), 7u);
    {
        Value const unread(source, 10);
    }
    EXPECT_EQ(source.absoluteOffset(), 17u);
    {
        // The destructor stops at the end of the source, at 20, and does not throw for the missing
        // bytes.
        Value const truncated(source, 100);
    }
    EXPECT_EQ(source.absoluteOffset(), 20u);
}

TEST(Value, LeavesASourceThatWentBeyondItsEnd)
{
    MemoryDataSource source(counting(20).data(), 20);
    {
        Value const value(source, 5);
        // Offset 10 lies behind the value's end at 5. What remains must be 0 and not a wrapped
        // difference, and the destructor must not move the source back.
        source.seek(10);
        EXPECT_EQ(value.remaining(), 0u);
    }
    EXPECT_EQ(source.absoluteOffset(), 10u);
}

TEST(Value, FailureCarriesWhatWasRead)
{
    MemoryDataSource source(counting(3).data(), 3);
    Value value(source, 100);
    try {
        readValue(value, 5);
        FAIL();
    } catch (Exceptions::InvalidLength const& failure) {
        // The exception hands over the three bytes that were there, although five were asked for.
        EXPECT_THAT(Bytes(failure.readData(), failure.readData() + failure.readDataLength()), ElementsAre(0, 1, 2));
    }
}

TEST(Value, LengthsUpToTheLargestAreNoEmptyValues)
{
    MemoryDataSource source(counting(20).data(), 20);
    source.skip(4);
    // The value starts at offset 4, and 4 + MAXIMUM would wrap to 3, an end before the start. The
    // end stays at MAXIMUM instead, which leaves MAXIMUM - 4; klvLength stops at MAXIMUM in the
    // same way.
    Packet const packet(Key(INDEXTABLE_SEGMENT_KEY), 9, MAXIMUM, source, 0);
    EXPECT_EQ(packet.length(), MAXIMUM);
    EXPECT_EQ(packet.klvLength(), MAXIMUM);
    EXPECT_EQ(packet.value().remaining(), MAXIMUM - 4);
}

TEST(Value, StaysInsideTheValuesAroundIt)
{
    MemoryDataSource source(counting(20).data(), 20);
    Value outer(source, 10);
    {
        Value middle(outer, 4);
        // The inner value reports the 100 it was given, but reading ends with middle at offset 4.
        // It is destroyed first, and its skip may not leave middle either.
        Value inner(middle, 100);
        EXPECT_EQ(inner.remaining(), 100u); // what the file claims
        EXPECT_THAT(readValue(inner, 3), ElementsAre(0, 1, 2));
        EXPECT_EQ(failureOf([&] { readValue(inner, 2); }), TOO_SHORT);
    }
    EXPECT_EQ(source.absoluteOffset(), 4u);
    {
        Value const beyond(outer, MAXIMUM);
    }
    EXPECT_EQ(source.absoluteOffset(), 10u);
}

TEST(Value, WaitsForASourceThatGrows)
{
    // The nine bytes arrive in steps, so one read has to be carried on several times, and leaving
    // the block has to wait until offset 8 is there.
    GrowingSource source(counting(9), {0, 2, 3, 9});
    {
        Value outer(source, 8);
        Value inner(outer, 5);
        EXPECT_THAT(readValue(inner, 4), ElementsAre(0, 1, 2, 3));
    }
    EXPECT_EQ(source.absoluteOffset(), 8u);
    Value value(source, 2);
    EXPECT_EQ(failureOf([&] { readValue(value, 2); }), TOO_SHORT); // complete now, one byte short
}

/// Gives or skips two bytes at a time, and fails once when the fifth is read. It may lose bytes by that.
class FailingSource final : public MemoryDataSource {
public:
    explicit FailingSource(int lost = 0) : MemoryDataSource(counting(8).data(), 8), lost_(lost) {}

    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        // The offset is tested first, so the flag stays unset until byte 4 is asked for. From then
        // on it is set, and a second attempt succeeds.
        if (absoluteOffset() == 4 && !std::exchange(hasFailed_, true)) {
            // Moves on before throwing, so that with lost_ = 1 byte 4 is gone and the next read
            // would begin at 5.
            skip(lost_);
            QUORVEL_THROW(IOError, "The network is gone.");
        }
        // At most two bytes per call force the caller to loop, and let its reads from the start
        // arrive at offset 4 exactly.
        return MemoryDataSource::read(buffer, std::min<std::uint64_t>(size, 2));
    }
    std::uint64_t skip(std::uint64_t size) override { return MemoryDataSource::skip(std::min<std::uint64_t>(size, 2)); }

private:
    int lost_;
    bool hasFailed_ = false;
};

TEST(Value, ReturnsWhatCameBeforeTheSourceFailed)
{
    std::wstring const failure = L"IOError: The network is gone.";
    FailingSource source;
    Value value(source, 8);
    Bytes bytes(8);
    EXPECT_EQ(value.readUpTo(bytes.data(), 8), 4u);
    // The source fails only once and would now deliver. The failure must therefore have been kept
    // by the value when it returned the first four bytes, and it is thrown before reading goes on.
    EXPECT_EQ(failureOf([&] { value.readUpTo(bytes.data() + 4, 4); }), failure);
    EXPECT_EQ(value.readUpTo(bytes.data() + 4, 4), 4u);
    EXPECT_EQ(bytes, counting(8));

    FailingSource forWhole, forRest;
    Value whole(forWhole, 8), rest(forRest, 8);
    // A failure of the source must come through as it is and not be reported as a value that is
    // too short.
    EXPECT_EQ(failureOf([&] { readValue(whole, 8); }), failure);
    EXPECT_EQ(failureOf([&] { readRest(rest); }), failure);
    rest.discard();
    EXPECT_TRUE(rest.endOfStream());

    FailingSource losing(/*lost*/ 1);
    Value withGap(losing, 8);
    EXPECT_EQ(withGap.readUpTo(bytes.data(), 8), 4u);
    // After a gap the source stands at 5 while four bytes were delivered. Reading on would put
    // byte 5 in the place of byte 4, so every further call has to fail.
    for (int call = 0; call < 2; ++call)
        EXPECT_EQ(failureOf([&] { withGap.readUpTo(bytes.data() + 4, 4); }), failure);
}

TEST(Value, WaitsForNoByteBeyondItsEnd)
{
    GrowingSource source(counting(4), {4}, false);
    Value outer(source, 3);
    // The outer value ends at 3, so the read must fail there and not turn to the source for more.
    Value inner(outer, 100);
    EXPECT_EQ(failureOf([&] { readValue(inner, 4); }), TOO_SHORT);
}

TEST(Value, TakesNoMemoryForBytesThatAreOnlyPromised)
{
    struct Promising final : MemoryDataSource, DataIO::StreamingDataSource {
        using MemoryDataSource::MemoryDataSource;
        // Both this and the length of the value promise far more than the three bytes that exist.
        // Reserving that much at once would fail with another error than the expected one.
        std::uint64_t remaining() const override { return MAXIMUM / 4; }
        bool finalSize(std::uint64_t&) override { return false; }
        bool complete() override { return true; }
    } source(counting(3).data(), 3);
    Value value(source, MAXIMUM);
    EXPECT_EQ(failureOf([&] { readRest(value); }), TOO_SHORT);
}

TEST(Value, SkipWaitsForASourceThatGrows)
{
    GrowingSource source(counting(9), {1, 9});
    {
        Value const value(source, 8);
    }
    EXPECT_EQ(source.absoluteOffset(), 8u);
    {
        Value const truncated(source, 8);
    }
    EXPECT_EQ(source.absoluteOffset(), 9u);
}

TEST(Packet, KnowsItsPlaceAndKeepsItsSource)
{
    Templates::SharedPtr<DataIO::DataSource> source(new MemoryDataSource(counting(120).data(), 120));
    source->skip(20);
    std::optional<Packet> packet;
    // The source stands at 20 because key and length field take 16 + 4 bytes; with the value of
    // 100 that makes 120.
    packet.emplace(Key(INDEXTABLE_SEGMENT_KEY), std::uint8_t{4}, std::uint64_t{100}, source, std::uint64_t{0});
    DataIO::DataSource const* const borrowed = source.get();
    // From here the packet alone keeps the source alive, and the borrowed pointer is valid only as
    // long as the packet is.
    source.reset();
    EXPECT_EQ(packet->klvLength(), 120u);
    EXPECT_THAT(readValue(packet->value(), 1), ElementsAre(20));
    EXPECT_EQ(borrowed->absoluteOffset(), 21u);
    // Destroying the packet still moves the source to the end of the value, so the source has to
    // be released after that.
    packet.reset();
}

TEST(Packet, NeedsASource)
{
    Templates::SharedPtr<DataIO::DataSource> const none;
    EXPECT_EQ(failureOf([&] { Packet(Key(INDEXTABLE_SEGMENT_KEY), 4, 100, none, 0); }),
        L"InvalidValue: ownedDataSource_.get () != nullptr: Null DataSource was passed to the constructor");
}

TEST(LocalElement, ReadsItemAfterItem)
{
    Bytes const items = {0x3C, 0x0A, 0, 3, 1, 2, 3, 0x3C, 0x0B, 0, 0, 0x3C, 0x0C, 0xFF, 0xFF, 9, 0x3C, 0x0D, 0};
    MemoryDataSource source(items.data(), items.size());
    // The set ends 3 bytes before the source does, behind the byte 9. The bytes that follow look
    // like the start of another item but do not belong to the set.
    Value set(source, items.size() - 3);
    {
        LocalElement item(set);
        EXPECT_EQ(item.tag().toString(Types::PREFERRED_REPRESENTATION), L"0x3c0a");
        EXPECT_EQ(item.length(), 3);
        EXPECT_THAT(readValue(item.value(), 1), ElementsAre(1));
    }
    EXPECT_EQ(LocalElement(set).length(), 0);
    {
        // The item claims 0xFFFF bytes and the set has one left, so reading two fails although the
        // source could supply them.
        LocalElement longer(set);
        EXPECT_EQ(longer.length(), 0xFFFF);
        EXPECT_EQ(failureOf([&] { readValue(longer.value(), 2); }), TOO_SHORT);
    }
    // The variable needs a name, since LocalElement(set); as a statement would declare a variable
    // called set.
    EXPECT_EQ(failureOf([&] { LocalElement none(set); }), TOO_SHORT);
}

} // namespace
