/*
 * Writes whole MXF files with `Creator`, mostly into memory, and checks layout and bytes, above
 * all after partitions were rewritten or a call has failed. A `Production` supplies metadata and
 * essence, `writeUnits` drives the creator to the footer, and `close` finishes the work and
 * rewrites the partitions. `WalkedFile` parses the result, whose `layout()` lists partitions
 * separated by bars and essence as stream ID times number of KLVs. The tests of failing sinks and
 * texts compare the result with that of an undisturbed run, which works because the runs share a
 * `DeterministicScope`.
 */
#include "Fixtures.h"

#include <Support/FileServer.h>
#include <Support/FullDisk.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <Quorvel/DataIO/ChainSinkDataAdapter.h>
#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Utils/Test/DeterministicScope.h>

#include <functional>

namespace Quorvel::Tests {
namespace {

using namespace std::string_literals;
using Metadata::PartitionMetadata;
using Packs::PartitionPack;
using testing::HasSubstr;

// These eight bytes stand ahead of the header partition. They have to be in the file before the
// creator is constructed, and the creator's partition offsets count from behind them, so a seek
// must add their size.
std::string const RUN_IN = "a run-in";

void writeRunIn(MemoryFile& file) { file.write(reinterpret_cast<std::uint8_t const*>(RUN_IN.data()), RUN_IN.size()); }

// The name is part of the header metadata, so its length is the handle with which the tests make
// that metadata grow or shrink between two writings.
void rename(Production& production, std::wstring const& name)
{
    setProperty(
        *production.material.materialPackage(), &Metadata::Structural::MaterialPackage::packageName, name.c_str());
}

TEST(Creator, ARewriteTouchesOnlyPacksAndHeaderMetadata)
{
    constexpr int SETTINGS = 8;
    // Each bit of `combination` switches one setting, which gives 1 << 8 = 256 files. The value 5,
    // binary 101, turns on settings 0 and 2: a run-in and an essence grid of 512 bytes.
    for (unsigned int combination = 0; combination < 1u << SETTINGS; ++combination) {
        SCOPED_TRACE(combination);
        auto const isOn = [=](int setting) { return (combination >> setting & 1) != 0; };
        Production production;
        MemoryFile file;
        if (isOn(0))
            writeRunIn(file);
        Creator creator(isOn(1), production.metadata, file, 1024, 0, {});
        creator.addEssenceContainer(
            production.frameWrapped(5, isOn(2) ? 512 : 1), INDEX_NEW_SEGMENTS, INDEX_ALL_SEGMENTS, false, SEGMENT_VBE);
        creator.footerKagAlignSize(isOn(3) ? 512 : 1);
        creator.serializationOrder(isOn(4) ? PartitionMetadata::MaterialPackageFirst : PartitionMetadata::KeyOrder);
        creator.createSeparatePartitionsForIndex(isOn(5));
        creator.metadataRepetitionPeriod(isOn(6) ? 2 : 0);
        creator.runInKagAligned(isOn(7));
        // Five edit units at two per partition spread the essence, so that there are several packs
        // to patch.
        creator.masterEditUnitsPerPartition(2);
        production.writeUnits(creator);
        std::string const before = file.bytes;
        WalkedFile const first(before, creator.startOffset());

        // The new name makes the metadata differ from the first writing. With equal metadata the
        // test could not tell a rewrite from a call that does nothing.
        rename(production, L"A name that the first writing did not have");
        close(creator, file);
        WalkedFile const rewritten(file.bytes, creator.startOffset());
        ASSERT_EQ(rewritten.layout(), first.layout());
        // Starts from the old bytes and takes over from the new file just the span from each pack
        // to `indexStart`. If a rewrite had touched index or essence, the comparison below would
        // still see the old bytes there and fail.
        std::string expected = before;
        for (auto const& partition : rewritten.partitions) {
            EXPECT_TRUE(!partition.pack.isOpen() && partition.pack.isComplete());
            EXPECT_NE(partition.pack.footerPartition(), 0u);
            std::size_t const size = partition.indexStart - partition.start;
            expected.replace(partition.start, size, file.bytes, partition.start, size);
        }
        ASSERT_TRUE(file.bytes == expected);
        // `essenceStart` is a position in the file, run-in included. With this setting the
        // 512-byte grid is counted from the start of the file, and the pack states a grid size of
        // 0.
        if (isOn(0) && isOn(2) && isOn(7)) {
            EXPECT_EQ(first.partitions.front().pack.kagSize(), 0u);
            EXPECT_EQ(first.partitions.front().essenceStart % 512, 0u) << "The grid begins with the run-in.";
        }
    }
}

TEST(Creator, AClipStaysOneKLVBesideAnotherStream)
{
    Production production;
    MemoryFile file;
    writeRunIn(file);
    Creator creator(production.metadata, file, 1024, 0, {});
    creator.addEssenceContainer(production.clipWrapped(60), INDEX_NONE, INDEX_NONE, false, SEGMENT_AUTOMATIC);
    production.add(creator, 30, INDEX_NONE);
    creator.partitionMultiplexPeriod(1);
    // The clip has 60 edit units, more than the 40 allowed per partition, and still must not be
    // cut. The layout shows it as `1*1`, beside 30 single KLVs of the other stream.
    creator.masterEditUnitsPerPartition(40);
    production.writeUnits(creator);

    MemoryFile another;
    // Finishing with a sink other than the one written to is refused, and the refusal must not
    // spoil the later call with the right one.
    EXPECT_EQ(exceptionOf([&] { creator.finishWork(another); }), L"IOError");
    close(creator, file);
    WalkedFile const walked(file.bytes, RUN_IN.size());
    EXPECT_TRUE(file.bytes.starts_with(RUN_IN));
    EXPECT_EQ(walked.layout(), "H meta 1*1 | B 3*30 | F meta");
    EXPECT_TRUE(walked.essenceOf(1) == samples(60));
}

TEST(Creator, AnExternalSubstituteIsNeitherWrittenNorPatched)
{
    Production production;
    MemoryFile file;
    Creator creator(production.metadata, file, 1024, 0, {});
    creator.substituteEssenceContainer(
        production.add(creator, 1), production.clipWrapped(3), INDEX_NONE, INDEX_NONE, true, SEGMENT_AUTOMATIC);
    production.writeUnits(creator);
    creator.finishWork(file);
    // `1*0` says that stream 1 is known to the header partition but has no KLV in the file.
    EXPECT_EQ(WalkedFile(file.bytes).layout(), "H meta 1*0 | F meta");
}

TEST(Creator, KeepsTheGridOfAGenericStreamWhosePacketsComeInPieces)
{
    Production production;
    MemoryFile file;
    Creator creator(production.metadata, file, 0, 0, {});
    creator.addGenericStream(genericStream(1, 64), 64);
    production.writeUnits(creator);
    WalkedFile const walked(file.bytes);
    ASSERT_EQ(walked.layout(), "H meta | G 1*1 | F meta");
    // A packet is 17 + 12 = 29 bytes, so the partition ends on a multiple of 64 only if it is
    // filled up. The filler has to wait for the second piece, as it would otherwise land inside
    // the value.
    EXPECT_EQ((walked.partitions[1].end - walked.partitions[1].start) % 64, 0u);
}

TEST(Creator, RewritesOnlyWhatFitsAndOnlyInItsPlace)
{
    Production production;
    MemoryFile file;
    writeRunIn(file);
    // An empty name keeps the first metadata short, so the longer names below have to live on the
    // 100 spare bytes given to the creator.
    rename(production, L"");
    Creator creator(production.metadata, file, 100, 0, {});
    creator.addGenericStream(genericStream(1), 1);
    production.writeUnits(creator);
    std::string const before = file.bytes;
    // `position` is where the sink stands and `offset` which partition is meant. They are separate
    // so that the test can make them disagree.
    auto const rewriteAt = [&](std::uint64_t position, std::uint64_t offset = 0) {
        file.seek(position);
        return creator.updatePartition(offset, PartitionPack::CLOSED_INCOMPLETE);
    };

    for (std::uint64_t const wrongPlace : {std::size_t{0}, before.size() - 1})
        EXPECT_EQ(exceptionOf([&] { rewriteAt(wrongPlace); }), L"InvalidState") << wrongPlace;
    EXPECT_THAT(failureOf([&] { rewriteAt(RUN_IN.size() + 1, 1); }), HasSubstr(L"Invalid partition offset"));
    // A name takes two bytes per letter. Fifty-one letters exceed the spare room, which is
    // reported as false and not as an exception.
    rename(production, std::wstring(51, L'x'));
    EXPECT_FALSE(rewriteAt(RUN_IN.size()));
    // Here the metadata fits, but the rest is too small for a filler, whose key of 16 bytes and
    // length of at least one byte take 17.
    rename(production, std::wstring(41, L'x'));
    EXPECT_THAT(failureOf([&] { rewriteAt(RUN_IN.size()); }), HasSubstr(L"less than 17 bytes"));
    // None of the refused attempts may have left a byte behind.
    EXPECT_TRUE(file.bytes == before);

    // Fifty letters use up the room without a rest, so no filler is needed and the rewrite
    // succeeds.
    rename(production, std::wstring(50, L'x'));
    for (auto const& [offset, record] : creator.partitionPacks())
        EXPECT_TRUE(rewriteAt(RUN_IN.size() + offset, offset));
    WalkedFile const walked(file.bytes, RUN_IN.size());
    EXPECT_EQ(walked.layout(), "H meta | G 1*1 | F meta");
    EXPECT_TRUE(!walked.partitions.front().pack.isOpen() && !walked.partitions.front().pack.isComplete());
}

TEST(Creator, PutsTheExtraBytesOfTheHostBehindTheSets)
{
    struct Listener : PartitionMetadataSerializationListener {
        void beforeSerialization(std::uint64_t, PartitionPack::PartitionKind kind, PartitionMetadata&) override
        {
            kinds.push_back(kind);
        }
        void appendExtraBytes(DataIO::Chain& bytes) override
        {
            // A KLV made by hand: 16 bytes of key, then the length 5. `text` must therefore stay
            // five bytes long, as "first" and "final" are.
            bytes.push_back(makeSlice("\x06\x0e\x2b\x34\x02\x53\x01\x01\x0f\x01\x01\x01\x01\x01\x01\x01\x05"s + text));
        }
        std::vector<int> kinds;
        std::string text = "first";
    } listener;
    Production production;
    MemoryFile file;
    Creator creator(production.metadata, file, 1024, 0, {});
    // The listener is a local variable, so the shared pointer must not own it.
    creator.setPartitionMetadataSerializationListener(
        Templates::SharedPtr<PartitionMetadataSerializationListener>(&listener, false));
    creator.addEssenceContainer(production.frameWrapped(2, 512), INDEX_NEW_SEGMENTS, INDEX_NONE, false, SEGMENT_VBE);
    production.writeUnits(creator);
    EXPECT_THAT(listener.kinds, testing::ElementsAre(2, 3, 4));
    EXPECT_LT(file.bytes.find("first"), WalkedFile(file.bytes).partitions.front().indexStart);

    listener.text = "final";
    close(creator, file);
    EXPECT_LT(file.bytes.find("final"), WalkedFile(file.bytes).partitions.front().indexStart);
    // Closing rewrites each partition and asks the listener again, so no copy of the earlier text
    // may survive.
    EXPECT_EQ(file.bytes.find("first"), std::string::npos);
}

/// Records and closes a file whose header is rewritten on the way. The host may write most of the units itself.
std::string record(bool hostWrites)
{
    // Makes two recordings comparable byte by byte, although they are made one after the other.
    Utils::Test::DeterministicScope const deterministic;
    Production production;
    MemoryFile file;
    writeRunIn(file);
    Creator creator(production.metadata, file, 1024, 0, {});
    production.add(creator, 5);
    creator.masterEditUnitsPerPartition(2);
    for (int units = 0; creator.status() != Creator::FINISHED && units < 100; ++units) {
        production.builder.update();
        // Unit 1 is left to the creator even when the host writes, so both ways of writing
        // alternate within one file.
        if (hostWrites && units != 1) {
            DataIO::Chain unit;
            creator.nextUnit(true, unit);
            DataIO::ChainSinkDataAdapter(file).write(unit);
        } else {
            creator.writeUnit(true);
        }
        // The header is rewritten in the middle of recording. The sink must then go back to the
        // end, because the next unit is written at the current position.
        file.seek(RUN_IN.size());
        EXPECT_TRUE(creator.updatePartition(0, false));
        file.seek(file.bytes.size());
    }
    close(creator, file);
    return file.bytes;
}

TEST(Creator, RewritesPartitionsThatTheHostHasWrittenItself) { EXPECT_TRUE(record(true) == record(false)); }

/// A file that refuses one of its writes.
struct FailingFile : MemoryFile {
    // 1 makes the first write fail, 3 the third. With 0 the countdown falls below zero at once and
    // no write fails.
    explicit FailingFile(int failingWrite) : countdown(failingWrite) {}

    void write(std::uint8_t const* data, std::uint64_t size) override
    {
        // Throws before a byte is stored. The repeated write finds the countdown already past zero
        // and goes through.
        if (--countdown == 0)
            QUORVEL_THROW(IOError, "The disk is full.");
        MemoryFile::write(data, size);
    }

    // Once negative, it holds the number of writes since the failure, or of all writes if it began
    // at 0.
    int countdown;
};

/// Writes and closes a file as a host does that makes room on the disk and repeats a call which has failed.
void writeWithRepetitions(
    DataIO::RandomAccessDataSink& file, std::function<void()> const& makeRoom = [] {})
{
    // Repeats a call once, and just for an IOError. A second failure leaves the function and fails
    // the test, so one `makeRoom` has to be enough.
    auto const insist = [&](auto call) {
        if (exceptionOf(call) == L"IOError") {
            makeRoom();
            call();
        }
    };
    Utils::Test::DeterministicScope const deterministic;
    Production production;
    Creator creator(production.metadata, file, 1024, 0, {});
    production.add(creator, 3);
    creator.addEssenceContainer(production.clipWrapped(2), INDEX_NONE, INDEX_ALL_SEGMENTS, false, SEGMENT_AUTOMATIC);
    creator.masterEditUnitsPerPartition(2);
    production.builder.update();
    while (creator.status() != Creator::BEFORE_FOOTER)
        insist([&] { creator.writeUnit(false); });
    production.builder.update();
    insist([&] { creator.writeUnit(true); });
    insist([&] { creator.finishWork(file); });
    for (auto const& entry : creator.partitionPacks()) {
        // The seek is outside the repetition. A rewrite that fails must therefore be repeatable
        // without a new seek.
        file.seek(entry.first);
        insist([&] { creator.updatePartition(entry.first, true); });
    }
}

TEST(Creator, ASinkThatFailsOnceGetsTheSameBytes)
{
    FailingFile sound(0);
    writeWithRepetitions(sound);
    // The undisturbed run began at 0, so its negated countdown is the number of writes, and each
    // of them gets its turn to fail.
    for (int failingWrite = 1; failingWrite <= -sound.countdown; ++failingWrite) {
        FailingFile file(failingWrite);
        writeWithRepetitions(file);
        EXPECT_TRUE(file.bytes == sound.bytes) << "Write " << failingWrite << " has failed.";
    }
}

TEST(Creator, AFullDiskLosesNothing)
{
    MemoryFile sound;
    writeWithRepetitions(sound);
    TemporaryFolder const folder;
    for (int const bufferSize : {0, 100, 4096, 1 << 17}) {
        // The disk fills up at a new place every 997 bytes, so the failure meets packs, essence
        // and buffer borders at varying points.
        for (std::size_t room = 0; room < sound.bytes.size(); room += 997) {
            DataIO::File::FileDataSink file((folder / L"a").c_str(), false, bufferSize);
            // The disk counts as full as long as this object exists. The optional lets `makeRoom`
            // end that in the middle of a call.
            std::optional<FullDisk> fullDisk(room);
            writeWithRepetitions(file, [&] { fullDisk.reset(); });
            fullDisk.reset();
            // The sink is still open here, so even with the largest buffer the bytes must have
            // reached the file without its destructor.
            auto const bytes = readFile(folder / L"a");
            ASSERT_TRUE(std::string(bytes.begin(), bytes.end()) == sound.bytes)
                << "The disk was full at " << room << ", with a buffer of " << bufferSize << " bytes.";
        }
    }
}

TEST(Creator, RepeatsARewriteThatTheSystemHasRefusedInItsPlace)
{
    Production production;
    TemporaryFolder const folder;
    DataIO::File::FileDataSink file((folder / L"a").c_str(), false, 1 << 17);
    Creator creator(production.metadata, file, 0, 0, {});
    creator.writeRIP(false);
    production.writeUnits(creator);
    auto const before = readFile(folder / L"a");

    for (auto const& entry : creator.partitionPacks()) {
        file.seek(entry.first);
        // With no room at all even a rewrite that would not lengthen the file is refused.
        std::optional<FullDisk> fullDisk(0);
        std::wstring const failure = exceptionOf([&] { creator.updatePartition(entry.first, true); });
        fullDisk.reset();
        EXPECT_EQ(failure, L"IOError");
        EXPECT_TRUE(creator.updatePartition(entry.first, true));
    }
    // The repeated rewrites went over the old bytes and appended nothing.
    EXPECT_EQ(readFile(folder / L"a").size(), before.size());
}

TEST(Creator, AsksAFileServerOnlyBehindTheLastRewriting)
{
    for (bool const headerFirst : {true, false}) {
        Production production;
        TemporaryFolder const folder;
        DataIO::File::FileDataSink file((folder / L"a").c_str(), false, 1 << 17);
        Creator creator(production.metadata, file, 1024, 0, {});
        production.add(creator, 5);
        creator.masterEditUnitsPerPartition(1);
        production.writeUnits(creator);
        creator.finishWork(file);

        std::vector<std::uint64_t> offsets;
        // Puts the partitions in the order given or in reverse. The last rewrite then falls on a
        // different partition, which shows that the order of the calls counts and not the place in
        // the file.
        for (auto const& entry : creator.partitionPacks())
            offsets.insert(headerFirst ? offsets.end() : offsets.begin(), entry.first);
        auto const rewrite = [&](std::uint64_t offset) {
            file.seek(offset);
            creator.updatePartition(offset, true);
        };
        // The counter is shared by both rounds and also counts what happened while the file was
        // written, so it starts anew here.
        FileServer::closeCount = 0;
        std::for_each(offsets.begin(), offsets.end() - 1, rewrite);
        EXPECT_EQ(FileServer::closeCount, 0);
        // The server now has a loss to report. It must come out of the last rewrite, since no
        // later call could tell the host.
        FileServer::lossReason = ENOSPC;
        EXPECT_EQ(exceptionOf([&] { rewrite(offsets.back()); }), L"IOError");
    }
}

/// Names the `settings` of `writeWithNames` that are on.
std::string namesOf(unsigned int settings)
{
    // The lower six bits are switches and the rest is the index strategy: 65 gives "index strategy
    // 1, indexesAfterEssence". The names must stay in the order of the `isOn` numbers in
    // `writeWithNames`.
    std::string names = "index strategy " + std::to_string(settings >> 6);
    for (char const* const name :
        {"indexesAfterEssence", "createSeparatePartitionsForIndex", "indexTableIsOnNextBodyPartition",
            "forceIndexSerializedBeforeFooter", "metadataRepetitionPeriod += 1", "metadataRepetitionPeriod += 2"}) {
        names += settings & 1 ? std::string(", ") + name : "";
        settings >>= 1;
    }
    return names;
}

/// Writes three streams. Before each unit the material package gets a name of so many letters, and behind it, or before
/// the unit is repeated, a short one. Returns the file and the number of units that have failed.
std::pair<std::string, int> writeWithNames(std::size_t letters, unsigned int settings)
{
    // Each pair says which index segments go to the body and which to the footer.
    std::pair<IndexTableGeneration, IndexTableGeneration> const strategies[] = {
        {INDEX_NEW_SEGMENTS, INDEX_NONE}, {INDEX_NONE, INDEX_NEW_SEGMENTS}, {INDEX_ALL_SEGMENTS, INDEX_ALL_SEGMENTS}};
    auto const isOn = [=](int setting) { return (settings >> setting & 1) != 0; };
    auto const [body, footer] = strategies[settings >> 6];
    Utils::Test::DeterministicScope const deterministic;
    Production production;
    MemoryFile file;
    Creator creator(isOn(0), production.metadata, file, 1024, 0, {});
    creator.createSeparatePartitionsForIndex(isOn(1));
    creator.indexTableIsOnNextBodyPartition(isOn(2));
    creator.forceIndexSerializedBeforeFooter(isOn(3));
    // Two switches together make a period from 0 to 3.
    creator.metadataRepetitionPeriod(isOn(4) + 2 * isOn(5));
    creator.masterEditUnitsPerPartition(2);
    creator.partitionMultiplexPeriod({3, 25});
    for (int const length : {5, 1, 4})
        production.add(creator, length, body, footer);

    int failures = 0;
    for (int units = 0; creator.status() != Creator::FINISHED && units < 100; ++units) {
        rename(production, std::wstring(letters, L'x'));
        // Units without header metadata pass in spite of a long name. The others fail, as 40,000
        // letters take 80,000 bytes and the two-byte length of a property ends at 65,535.
        std::wstring const failure = exceptionOf([&] { creator.writeUnit(false); });
        rename(production, L"x");
        if (failure.empty())
            continue;
        ++failures;
        EXPECT_EQ(failure, L"InvalidElementLength");
        for (auto const& entry : creator.partitionPacks()) {
            // A failed unit may already have entered its partition although nothing of it is in
            // the file. Rewriting such a partition has to be refused.
            if (entry.first >= file.bytes.size()) {
                EXPECT_EQ(exceptionOf([&] { creator.updatePartition(entry.first, true); }), L"InvalidState");
            }
        }
        EXPECT_EQ(exceptionOf([&] { creator.writeUnit(false); }), L"");
    }
    return {file.bytes, failures};
}

TEST(Creator, GoesOnWhenATextThatCannotBeWrittenIsShortened)
{
    // Three strategies times 64 combinations of switches make 192 settings.
    for (unsigned int settings = 0; settings < 3 << 6; ++settings) {
        auto const [expected, none] = writeWithNames(1, settings);
        auto const [bytes, failures] = writeWithNames(40'000, settings);
        ASSERT_TRUE(bytes == expected) << "with " << namesOf(settings);
        EXPECT_GE(failures, 2) << "The header and the footer have header metadata.";
    }
}

TEST(Creator, NeverFinishesAFileWhoseInputHasFailed)
{
    for (bool const clip : {false, true}) {
        Production production;
        // Must be set before the essence is wrapped, since the analyzer takes over the number when
        // it is made.
        production.failingUnit = 3;
        MemoryFile file;
        Creator creator(production.metadata, file, 0, 0, {});
        creator.addEssenceContainer(clip ? production.clipWrapped(5) : production.frameWrapped(5), INDEX_NONE,
            INDEX_NONE, false, SEGMENT_AUTOMATIC);
        EXPECT_EQ(exceptionOf([&] { production.writeUnits(creator); }), L"IOError");
        // The unit that failed is lost, so the creator refuses to go on instead of leaving a gap
        // in the file.
        EXPECT_EQ(exceptionOf([&] { creator.writeUnit(false); }), L"InvalidState");
    }
}

TEST(Creator, NeverFinishesAFileThatTheSystemRefuses)
{
    Production production;
    // Linux refuses writes to this device as if the disk were full. The large buffer hides that at
    // first, and it comes out with the last unit.
    DataIO::File::FileDataSink sink(L"/dev/full", false, 1 << 20);
    Creator creator(production.metadata, sink, 0, 0, {});
    EXPECT_EQ(creator.writeUnit(false), Creator::BEFORE_FOOTER);
    for (int attempt = 0; attempt < 2; ++attempt) {
        EXPECT_EQ(exceptionOf([&] { creator.writeUnit(true); }), L"IOError");
        // The status must not move on, or a host would take the file for finished.
        EXPECT_EQ(creator.status(), Creator::BEFORE_FOOTER);
    }
}

} // namespace
} // namespace Quorvel::Tests
