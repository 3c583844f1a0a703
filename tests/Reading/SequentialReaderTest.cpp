/*
 * Feeds made and real MXF bytes to a sequential reader and checks which handlers it calls, in
 * which order, and what happens when the input stops, fails or is damaged. Recorder turns the
 * handler calls into a string, so that a run can be compared at once, and recorded() runs it over
 * bytes in memory. Pipe puts a failure at a chosen call, and NestedReader lets a handler throw.
 * The handlers run inside next(), which returns false at the end.
 */
#include "MadeFile.h"

#include <Quorvel/MXFIO/SequentialReader.h>
#include <Support/Paths.h>
#include <Support/TemporaryFolder.h>

namespace Quorvel::Tests {
namespace {

/// This notes a letter for each call of a handler: a capital P for a partition with header metadata.
class Recorder final : public MXFIO::SequentialReader {
public:
    using SequentialReader::SequentialReader;

    void handlePartition(
        std::unique_ptr<Packs::PartitionPack>, std::unique_ptr<Metadata::PartitionMetadata> given) override
    {
        calls += given ? 'P' : 'p';
        if (given)
            metadata = std::move(given);
    }
    void handleIndexTableSegment(std::unique_ptr<IndexTables::IndexTableSegment>) override { calls += 'i'; }
    void handleEssence(std::unique_ptr<KLV::Packet> packet) override
    {
        std::uint8_t start[2];
        packet->value().readValue(start, sizeof start);
        calls += 'e';
    }
    void handleRIP(std::unique_ptr<Packs::RandomIndexPack>) override { calls += 'r'; }
    void handleFillItem(std::unique_ptr<KLV::Packet>) override { calls += 'f'; }
    void handleUnknown(std::unique_ptr<KLV::Packet>) override { calls += '?'; }
    bool preserveUnknowMetadataKLV(KLV::Key const&) override { return preserves; }

    bool preserves = false;
    std::string calls;
    std::unique_ptr<Metadata::PartitionMetadata> metadata;
};

// The source ends with this call, so callers look at what the recorder has gathered and must not
// call next() on it again.
std::unique_ptr<Recorder> recorded(Bytes const& bytes, bool preserves = false)
{
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    auto recorder = std::make_unique<Recorder>(source, standardDictionary());
    recorder->preserves = preserves;
    while (recorder->next(0)) {
    }
    return recorder;
}

TEST(SequentialReader, CallsAHandlerForEachPacketAndEndsQuietlyAnywhere)
{
    Bytes const index = Segment{.entries = entriesAt({0})}.bytes();
    Bytes oldSegment = index;
    // With another byte 14 the key no longer counts as that of an index table segment, and the
    // packet goes to handleUnknown().
    oldSegment[14] = 0;
    Bytes const whole = MadeFile{{{}, {joined({packets(PICTURE, {"first", "later"}), fill(2)})},
                                     {.index = joined({index, oldSegment})}}}
                            .bytes();
    // The first partition gives p; the second p, two pictures and a fill item; the third p, a
    // segment and the changed one; the random index pack gives r.
    std::string const calls = "ppeefpi?r";
    EXPECT_EQ(recorded(whole)->calls, calls);
    // A cut input may lose calls from the end, but those made must be a prefix of the full string,
    // and no cut may raise an exception.
    for (std::size_t size = 0; size < whole.size(); ++size)
        ASSERT_THAT(calls, testing::StartsWith(recorded({whole.begin(), whole.begin() + size})->calls)) << size;
}

/// This is a pipe. Each call gives at most what lies before the next multiple of 50, and one call fails. What that call
/// had taken from the pipe by then is lost, and its position does not count it.
class Pipe final : public DataIO::Memory::MemoryDataSource {
public:
    Pipe(Bytes const& bytes, int callsBeforeFailure)
        : MemoryDataSource(bytes.data(), bytes.size()),
          callsBeforeFailure_(callsBeforeFailure)
    {
    }

    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        return MemoryDataSource::read(buffer, available(size));
    }
    std::uint64_t skip(std::uint64_t size) override { return MemoryDataSource::skip(available(size)); }
    std::uint64_t absoluteOffset() const override { return MemoryDataSource::absoluteOffset() - lost_; }
    bool hasFailed() const { return callsBeforeFailure_ < 0; }

private:
    std::uint64_t available(std::uint64_t size)
    {
        // The counter covers read() and skip() together: from 2, two calls succeed and the third
        // finds 0, throws and leaves -1, which hasFailed() looks for. Later calls count on below
        // -1, so there is no second failure.
        if (callsBeforeFailure_-- == 0) {
            lost_ = MemoryDataSource::skip(size / 2);
            QUORVEL_THROW(IOError, "The socket has timed out.");
        }
        // At offset 120 at most 30 bytes are given; at 100 it is 50 and not 0, so a request on the
        // border still moves on.
        return std::min(size, 50 - absoluteOffset() % 50);
    }

    int callsBeforeFailure_;
    std::uint64_t lost_ = 0;
};

TEST(SequentialReader, LosesNothingOfAPipeWithoutAWord)
{
    // If the reader lost its place within the last packet and searched on, it could find this
    // whole inner packet and note an extra e.
    Bytes const old = packet(PICTURE, "This is within another packet.");
    Bytes const file = joined({readFile(dataFile(L"small-partitions.mxf")),
        packet(PICTURE, std::string(200, ' ') + std::string(old.begin(), old.end()))});
    std::string const expected = recorded(file)->calls;
    for (int calls = 0, hasFailed = true; hasFailed; ++calls) {
        SCOPED_TRACE(calls);
        Pipe pipe(file, calls);
        Recorder recorder(pipe, standardDictionary());
        auto const readOn = [&] {
            while (recorder.next(MAX_SKIP)) {
            }
        };
        std::wstring const failure = exceptionOf(readOn);
        // Either the reader got over the failure and made the same calls, or it let the failure
        // out and then refuses to go on.
        if (failure.empty())
            ASSERT_EQ(recorder.calls, expected);
        else
            ASSERT_EQ(exceptionOf(readOn), L"InvalidState") << "after " << failure;
        hasFailed = pipe.hasFailed();
    }
}

/// This expects packets within the essence.
class NestedReader final : public MXFIO::SequentialReader {
public:
    using SequentialReader::SequentialReader;

    void handleEssence(std::unique_ptr<KLV::Packet> packet) override
    {
        std::uint64_t skipped = 0;
        KLV::Reader(packet->value()).nextKLV(skipped, 0);
        ++found;
    }

    int found = 0;
};

TEST(SequentialReader, GoesOnBehindAPacketThatAHandlerFindsTooShort)
{
    Bytes const inner = packet(PICTURE, "");
    Bytes const bytes = packets(PICTURE, {"short", std::string(inner.begin(), inner.end())});
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    NestedReader reader(source, standardDictionary());
    EXPECT_EQ(exceptionOf([&] { reader.next(0); }), L"NotEnoughData");
    // The exception passed through next(), yet the reader now stands behind the first packet and
    // not within it.
    EXPECT_TRUE(reader.next(0));
    EXPECT_FALSE(reader.next(0));
    EXPECT_EQ(reader.found, 1);
}

TEST(SequentialReader, HandsOverTheHeaderMetadataWithItsPartition)
{
    Bytes bytes = readFile(dataFile(L"opatom-pcm.mxf"));
    ReaderOf<MXFIO::Reader> reader(bytes);
    MXFIO::Partition const& header = *reader.headerPartition();
    auto const plain = recorded(bytes);
    EXPECT_EQ(plain->metadata->size(), header.metadata()->size());
    EXPECT_EQ(plain->metadata->darkBegin(), plain->metadata->darkEnd());
    auto const preserving = recorded(bytes, true);
    EXPECT_NE(preserving->metadata->darkBegin(), preserving->metadata->darkEnd());

    std::uint64_t endOfSets = 0;
    reader.source().seek(header.metadataAbsoluteOffset());
    while (reader.source().absoluteOffset() < header.indexTableAbsoluteOffset()) {
        std::uint64_t skipped = 0;
        auto const packet = reader.klvReader().nextKLV(skipped, 0);
        if (!KLV::isFillItem(packet->key()))
            endOfSets = packet->keyAbsoluteOffset() + packet->klvLength();
    }
    patch(bytes, 0, HEADER_BYTE_COUNT, endOfSets - header.metadataAbsoluteOffset());
    EXPECT_EQ(recorded(bytes)->metadata->size(), plain->metadata->size()) << "No fill item follows the last set.";

    patch(bytes, 0, HEADER_BYTE_COUNT, 1'000'000);
    EXPECT_EQ(recorded(bytes)->calls, plain->calls) << "The next partition ends the header metadata.";
    // The cut lies within the header metadata, and without the whole of it the partition is not
    // handed over either.
    EXPECT_EQ(recorded({bytes.begin(), bytes.begin() + 3000})->calls, "");

    damageFirstSet(bytes);
    EXPECT_EQ(exceptionOf([&] { recorded(bytes); }), L"InvalidLength");
    // The first set is still damaged here, but the primer is looked for first, so its changed key
    // decides the message.
    bytes[header.metadataAbsoluteOffset() + 13] = 0x06;
    EXPECT_THAT(failureOf([&] { recorded(bytes); }), HasSubstr(L"does not have a primer at the beginning"));
}

} // namespace
} // namespace Quorvel::Tests
