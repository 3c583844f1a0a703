// The functions at the head of this file are the code of docs/checking.md.

#include "Guide.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/IndexTables/IndexTableSegment.h>
#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/Reader2.h>

#include <list>
#include <map>

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Support/MemoryFile.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <deque>
#include <functional>
#include <span>

namespace {

using Faults = std::vector<std::string>;
using Seconds = Templates::Rational<long long>;

// Goes through the packets of a file or a stream. Throws an exception of the library where the next one is missing.
void checkPackets(DataIO::DataSource& source, Faults& faults)
{
    KLV::Reader packets(source);
    std::uint64_t runIn = 0, skipped = 0;
    // These are the place and the size of the header metadata and the index in a partition.
    std::uint64_t start = 0, size = 0;
    packets.peekNextKey(runIn, MAXIMUM_TO_SKIP); // Only before the first packet may there be other bytes.
    for (bool isOver = false; !isOver;) {
        auto const packet = packets.nextKLV(skipped, 0);
        std::uint64_t const offset = packet->keyAbsoluteOffset();
        if (Packs::isPartitionPack(packet->key())) {
            Packs::PartitionPack const pack(*packet);
            if (pack.thisPartition() + runIn != offset)
                faults.push_back("Something is missing before a partition.");
            start = 0;
            size = pack.headerByteCount() + pack.indexByteCount();
        } else if (start == 0 && !KLV::isFillItem(packet->key())) {
            start = offset;
        }
        if (Packs::isRandomIndexPack(packet->key()) && offset < start + size)
            faults.push_back("Something is missing in the last partition.");
        if (KLV::isIndexTableKlvSegment(packet->key())) {
            IndexTables::IndexTableSegment const index(*packet, nullptr);
            for (std::uint32_t i = 1; i < index.indexEntryCount(); ++i)
                if (index.indexEntry(i).streamOffset() <= index.indexEntry(i - 1).streamOffset()) {
                    faults.push_back("The index is damaged.");
                    break;
                }
        }
        // The random index pack comes last.
        isOver = Packs::isRandomIndexPack(packet->key()) && packet->value().skip(packet->length()) == packet->length();
    }
}

// `Partition::metadata` leaves out damaged sets and properties. Here all sets are loaded once more to find them.
void checkSets(MXFIO::Reader const& reader, MXFIO::Partition const& partition, Faults& faults)
{
    using Packs::PartitionPack;
    DataIO::RandomAccessDataSource& file = reader.source();
    file.seek(partition.metadataAbsoluteOffset());
    KLV::Reader packets(file);
    std::uint64_t skipped = 0;
    auto primer = std::make_unique<Packs::PrimerPack>(*packets.nextKLV(skipped, 0));
    Metadata::PartitionMetadata metadata(
        std::make_unique<Metadata::PartitionDictionary>(reader.dictionary(), std::move(primer)));
    while (file.absoluteOffset() < partition.indexTableAbsoluteOffset()) {
        auto const packet = packets.nextKLV(skipped, 0);
        try {
            if (packet->key()[4] == 2) // This is a set, and no fill item.
                metadata.load(*packet);
        } catch (Exceptions::InvalidLength const&) {
            faults.push_back("A set is cut off.");
        } catch (Exceptions::InvalidMetadataSet const&) {
            faults.push_back("A set is damaged.");
        }
    }
    auto const status = Metadata::verifyPartitionMetadataStatus(metadata, true);
    if (status == PartitionPack::OPEN_INCOMPLETE || status == PartitionPack::OPEN_COMPLETE)
        faults.push_back("A set lacks a required property.");
}

MaterialPackage const* findPackage(Metadata::PartitionMetadata const* metadata, Faults& faults)
{
    try {
        return &materialPackageOf(metadata);
    } catch (std::runtime_error const& failure) {
        faults.push_back(failure.what());
        return nullptr;
    }
}

// Passes over all essence, and compares its duration with what the header metadata says.
void checkEssence(MXFIO::Reader& reader, Preface const& preface, MaterialPackage const& package, Faults& faults)
{
    std::map<std::uint32_t, Seconds> missing; // by TrackID
    MXFIO::EssenceReader essence(reader, preface, package, false, false, nullptr);
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(package, tracks);
    for (TimelineTrack const* const track : tracks)
        if (track->trackID() && track->editRate()) {
            Seconds start, end;
            if (!trackBoundsInSeconds(track, start, end)) // The file was written to a pipe.
                end = essence.indexableDuration();
            missing[track->trackID()->value()] = end - start - 1 / Seconds(track->editRate()->value());
        }

    essence.changeMasterEditRate(1); // Clips come in pieces of a second.
    for (MXFIO::EssenceReader::ElementEditUnit unit;;) {
        essence.nextElementEditUnit(0, unit);
        if (!unit.editUnit.packet)
            break;
        missing[unit.trackID] = missing[unit.trackID] - unit.duration;
    }
    if (essence.essenceTracks() == 0)
        faults.push_back("There is no essence.");
    for (std::uint32_t const trackID : essence.essenceTrackIDs())
        if (missing[trackID] >= 0) // Less than an edit unit may be missing, since sound ends within one.
            faults.push_back("Track " + std::to_string(trackID) + " is too short.");
}

// Returns nothing for a file that is whole. A source that fails throws, as the file may be in order.
Faults faultsOf(DataIO::RandomAccessDataSource& file, Dictionary const& dictionary)
{
    Faults faults;
    try {
        MXFIO::Reader2 reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
        if (reader.loadRIP() && reader.footerPartition()) {
            file.seek(0);
            checkPackets(file, faults);
        } else {
            faults.push_back("The end of the file is missing.");
        }

        MXFIO::Partition const& partition = *reader.backwardFirstPartitionWithFinalMetadata();
        if (partition.partitionPack().isOpen() || !partition.partitionPack().isComplete())
            faults.push_back("The header metadata was never finished.");
        auto const metadata = partition.metadata();
        if (metadata)
            checkSets(reader, partition, faults);
        if (MaterialPackage const* const package = findPackage(metadata.get(), faults))
            checkEssence(reader, *findPreface(*metadata), *package, faults);
    } catch (Exceptions::IOError const&) {
        throw;
    } catch (Exceptions::BaseException const& failure) {
        faults.push_back(Utils::wstringToString(failure.message()));
    }
    return faults;
}

std::map<std::uint32_t, std::string> genericStreamsOf(MXFIO::Reader& reader) // by BodySID
{
    std::map<std::uint32_t, std::string> streams;
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        Packs::PartitionPack const& pack = partition->partitionPack();
        if (!pack.isGenericStreamsPartition())
            continue;
        partition->gotoBodyRelativePosition(pack.bodyOffset());
        while (auto const packet = partition->nextBodyKLV(MAXIMUM_TO_SKIP)) {
            if (KLV::isFillItem(packet->key()))
                continue;
            std::string bytes(packet->value().available(), '\0');
            packet->value().readValue(reinterpret_cast<std::uint8_t*>(bytes.data()), bytes.size());
            streams[pack.bodySID()] += bytes;
        }
    }
    return streams;
}

// The tests begin here.

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::Pair;

using Bytes = std::vector<std::uint8_t>;

class Checking : public testing::Test {
protected:
    Faults check(std::span<std::uint8_t const> bytes) const
    {
        DataIO::BorrowedDataSource file(bytes);
        return faultsOf(file, dictionary_);
    }

    Dictionary const dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Bytes const file_ = Tests::readFile(Tests::dataFile(L"op1a-mpeg2-pcm.mxf"));
};

TEST_F(Checking, FindsNoFaultInWholeFiles)
{
    for (wchar_t const* const name : {L"op1a-mpeg2-pcm.mxf", L"opatom-pcm.mxf", L"small-clip.mxf", L"small-custom.mxf",
             L"small-long-gop.mxf", L"small-op-atom.mxf", L"small-partitions.mxf", L"small-two-tracks.mxf"})
        EXPECT_THAT(check(Tests::readFile(Tests::dataFile(name))), IsEmpty()) << Tests::shellWord(name);
}

TEST_F(Checking, FindsEachCut)
{
    for (std::size_t missing = 1; missing < file_.size(); missing += missing < 10'000 ? 97 : 9973)
        EXPECT_THAT(check(std::span(file_).first(file_.size() - missing)), Not(IsEmpty()))
            << missing << " bytes are missing.";
}

constexpr std::uint8_t SOUND_KEY[] = {0x06, 0x0E, 0x2B, 0x34, 0x01, 0x02, 0x01, 0x01, 0x0D, 0x01, 0x03, 0x01, 0x16};

Bytes::iterator find(Bytes& bytes, std::span<std::uint8_t const> item, std::size_t from)
{
    return std::search(bytes.begin() + from, bytes.end(), item.begin(), item.end());
}

TEST_F(Checking, TellsWhatIsWrong)
{
    constexpr std::uint8_t EDIT_RATE[] = {0x4B, 0x01, 0, 8};
    constexpr std::uint8_t INDEX_KEY[] = {
        0x06, 0x0E, 0x2B, 0x34, 0x02, 0x53, 0x01, 0x01, 0x0D, 0x01, 0x02, 0x01, 0x01, 0x10};
    struct {
        char const* fault;
        std::function<void(Bytes&)> damage;
    } const rows[] = {
        {"never finished", [](Bytes& bytes) { bytes[14] = Packs::PartitionPack::OPEN_INCOMPLETE; }},
        {"A set lacks a required property", [&](Bytes& bytes) { find(bytes, EDIT_RATE, 0)[2] = 0xFF; }},
        {"A set is cut off", [&](Bytes& bytes) { find(bytes, EDIT_RATE, 0)[3] = 38; }},
        {"The index is damaged", [&](Bytes& bytes) { std::fill_n(find(bytes, INDEX_KEY, 0) + 200, 100, 0); }},
        {"before finding a key", [&](Bytes& bytes) { std::fill_n(find(bytes, SOUND_KEY, 0), 16, 0); }},
        {"Track 3 is too short", [&](Bytes& bytes) { find(bytes, SOUND_KEY, bytes.size() / 2)[12] = 0x17; }},
    };
    for (auto const& [fault, damage] : rows) {
        Bytes bytes = file_;
        damage(bytes);
        EXPECT_THAT(check(bytes), Contains(HasSubstr(fault)));
    }
    EXPECT_THAT(check(Tests::readFile(Tests::dataFile(L"as11-header.mxf"))), Contains("There is no essence."));
}

TEST_F(Checking, MissesPacketsInFilesThatWereWrittenToAPipe)
{
    std::string const written = Tests::outputOf("ffmpeg -v error -f lavfi -i testsrc2=s=96x64:r=25 -f lavfi -i "
                                                "anoisesrc=r=48000 -t 2 -c:v mpeg2video -c:a pcm_s16le -f mxf -");
    Bytes file(written.begin(), written.end());
    EXPECT_THAT(check(file), ElementsAre("The header metadata was never finished."));
    find(file, SOUND_KEY, file.size() / 2)[12] = 0x17;
    EXPECT_THAT(check(file), Contains("Track 3 is too short."));
}

/// Fails at one of its reads, counted from 0.
class FailingSource : public DataIO::BorrowedDataSource {
public:
    FailingSource(std::span<std::uint8_t const> bytes, int read) : BytesDataSource(bytes), countdown(read) {}

    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        if (countdown-- == 0)
            throw Exceptions::IOError("The disk has failed.", __FILE__, __LINE__);
        return BytesDataSource::read(buffer, size);
    }

    int countdown;
};

TEST_F(Checking, TellsFailingSourcesFromFaultyFiles)
{
    Bytes const file = Tests::readFile(Tests::dataFile(L"small-two-tracks.mxf"));
    int read = 0;
    for (bool isOver = false; !isOver; read += 7) {
        FailingSource source(file, read);
        try {
            EXPECT_THAT(faultsOf(source, dictionary_), IsEmpty());
            isOver = source.countdown >= 0;
            EXPECT_TRUE(isOver) << "The failure of read " << read << " is hidden.";
        } catch (Exceptions::IOError const&) {
        }
    }
    EXPECT_GT(read, 100);
}

TEST_F(Checking, TellsWhetherAStreamHasComeWhole)
{
    auto const isWhole = [](Bytes const& bytes) {
        DataIO::BorrowedDataSource stream{std::span(bytes)};
        Faults faults;
        try {
            checkPackets(stream, faults);
        } catch (Exceptions::BaseException const&) {
            return false;
        }
        return faults.empty();
    };
    for (std::size_t const missing : {0, 1, 10'000, 500'000})
        EXPECT_EQ(isWhole(Bytes(file_.begin(), file_.end() - missing)), missing == 0) << missing;

    Bytes const runIn(60'000, 0x20);
    Bytes shifted = file_;
    shifted.insert(shifted.begin(), runIn.begin(), runIn.end());
    EXPECT_TRUE(isWhole(shifted));
    EXPECT_THAT(check(shifted), IsEmpty());

    for (Bytes gap : {file_, shifted}) { // of exactly one packet
        auto const packet = find(gap, SOUND_KEY, gap.size() / 2);
        auto const next = gap.erase(packet, find(gap, std::span(SOUND_KEY).first(4), packet - gap.begin() + 16));
        EXPECT_FALSE(isWhole(gap));
        gap.insert(next, 100, 0);
        EXPECT_FALSE(isWhole(gap));
    }
}

/// This is a document in two packets.
class Document : public GenericStream::Source {
public:
    bool next(DataIO::Chain& output, bool& unitBoundary, SharedPtr<MXFIO::FutureUpdater>&, Seconds& duration) override
    {
        if (done())
            return false;
        output.push_back(Tests::makeSlice(packets_.front()));
        packets_.pop_front();
        unitBoundary = true;
        duration = 0;
        return true;
    }
    bool done() const override { return packets_.empty(); }
    unsigned int kagSize() const override { return 512; }

private:
    std::string const key_{"\x06\x0E\x2B\x34\1\1\1\x0C\x0D\1\5\x09\1\0\0\0", 16};
    std::deque<std::string> packets_{key_ + "\5<doc>", key_ + "\6</doc>"};
};

TEST_F(Checking, ReadsGenericStreams)
{
    Tests::MemoryFile file;
    auto const builder = newFile(dictionary_);
    MXFIO::Creator creator(builder->metadata(), file, 0, 0, FORMAT_VERSION);
    std::uint32_t const bodySID = creator.addGenericStream(std::make_unique<Document>(), 512);
    while (creator.status() != MXFIO::Creator::BEFORE_FOOTER)
        creator.writeUnit(false);
    creator.writeUnit(true);

    DataIO::Memory::MemoryDataSource source(
        reinterpret_cast<std::uint8_t const*>(file.bytes.data()), file.bytes.size());
    MXFIO::Reader reader(source, dictionary_, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    EXPECT_THAT(genericStreamsOf(reader), ElementsAre(Pair(bodySID, "<doc></doc>")));
}

} // namespace
