#include "Target.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/MXFIO/SequentialReader.h>
#include <Support/Reading.h>
#include <Support/StandardDictionary.h>

namespace Quorvel::Fuzzing {

namespace {

using MXFIO::EssenceReader;

/// A small file may honestly play one clip many times, or hold a sample in every byte.
constexpr int MAX_EDIT_UNITS = 300;

void readSome(EssenceReader& essence)
{
    EssenceReader::ElementEditUnit unit;
    for (int i = 0; i < MAX_EDIT_UNITS; ++i) {
        essence.nextElementEditUnit(Tests::MAX_SKIP, unit);
        if (!unit.editUnit.packet)
            break;
        Tests::bytesOf(unit.editUnit.packet->value());
    }
}

void readAndSeek(Tests::OpenFile const& file)
{
    auto const essence = file.essence();
    readSome(*essence);
    essence->changeMasterEditRate(25);
    for (int const quarters : {3, 1, 4}) {
        if (essence->seek(essence->indexableDuration() * Templates::Rational<long long>(quarters, 4)))
            readSome(*essence);
    }
    essence->refreshSource();
    essence->loadLastPartition();
    essence->indexTableHandlingMode(EssenceReader::FILE_ORDER);
    essence->rewind();
    readSome(*essence);

    // Only the container seeks without an index, by the average size of an edit unit.
    auto const container = file.container();
    if (container->seek(2))
        container->nextKLV(Tests::MAX_SKIP);
}

void walkPartitions(MXFIO::Reader& reader)
{
    reader.firstPartitionWithFinalMetadata()->metadata();
    for (MXFIO::Partition* partition = reader.lastLoadedPartition(); partition;)
        partition = reader.previousPartition(partition);
    if (auto* const reader2 = dynamic_cast<MXFIO::Reader2*>(&reader)) {
        reader2->backwardFirstPartitionWithFinalMetadata();
        reader2->loadRipFromFooter();
    }
}

// The size of the input chooses the reader and its flags, so that the seeds stay ordinary files.
void readFile(Input input)
{
    DataIO::BorrowedDataSource source(input);
    auto const kind = input.size() % 3 == 0 ? Tests::ReaderKind::READER : Tests::ReaderKind::READER2;
    Tests::OpenFile const file(source, kind, input.size() % 2);
    readAndSeek(file);
    walkPartitions(file.reader());
}

class StreamReader final : public MXFIO::SequentialReader {
public:
    using SequentialReader::SequentialReader;

    void handleEssence(std::unique_ptr<KLV::Packet> packet) override { Tests::bytesOf(packet->value()); }
    bool preserveUnknowMetadataKLV(KLV::Key const& key) override { return !KLV::isFillItem(key); }
};

void readStream(Input input)
{
    DataIO::BorrowedDataSource source(input);
    StreamReader reader(source, Tests::standardDictionary());
    while (reader.next(Tests::MAX_SKIP)) {
    }
}

Target const fileReader("file-reader", "tests/data/small-*.mxf", readFile);
Target const sequentialReader("sequential-reader", "tests/data/small-*.mxf", readStream);

} // namespace

} // namespace Quorvel::Fuzzing
