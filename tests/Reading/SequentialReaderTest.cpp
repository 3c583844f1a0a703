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
    oldSegment[14] = 0;
    Bytes const whole = MadeFile{{{}, {joined({packets(PICTURE, {"first", "later"}), fill(2)})},
                                     {.index = joined({index, oldSegment})}}}
                            .bytes();
    std::string const calls = "ppeefpi?r";
    EXPECT_EQ(recorded(whole)->calls, calls);
    for (std::size_t size = 0; size < whole.size(); ++size)
        ASSERT_THAT(calls, testing::StartsWith(recorded({whole.begin(), whole.begin() + size})->calls)) << size;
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

    patch(bytes, 0, HEADER_BYTE_COUNT, 1'000'000);
    EXPECT_EQ(recorded(bytes)->calls, plain->calls) << "The next partition ends the header metadata.";
    EXPECT_EQ(recorded({bytes.begin(), bytes.begin() + 3000})->calls, "");

    damageFirstSet(bytes);
    EXPECT_EQ(exceptionOf([&] { recorded(bytes); }), L"InvalidLength");
    bytes[header.metadataAbsoluteOffset() + 13] = 0x06;
    EXPECT_THAT(failureOf([&] { recorded(bytes); }), HasSubstr(L"does not have a primer at the beginning"));
}

} // namespace
} // namespace Quorvel::Tests
