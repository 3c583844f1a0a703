/*
 * File sources and sinks are run against simple models in memory, with several buffer sizes, as
 * buffering must not change what a caller sees. Further tests make the system refuse things, such
 * as space, descriptors or a seek, and check that the position stays right, that work can go on
 * afterwards and that lost bytes stay reported. The last ones follow MultipleFileSwitcher through
 * numbered files.
 */
#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/DataIO/File/MultipleFileSwitcher.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Platform/Text.h>
#include <Support/Failure.h>
#include <Support/FileServer.h>
#include <Support/FullDisk.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <filesystem>
#include <numeric>
#include <random>

using namespace Quorvel;
using namespace Quorvel::DataIO::File;
using testing::HasSubstr;
using Tests::failureOf;
using Tests::FileServer;
using Tests::readFile;
using Tests::writeFile;

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes counting(std::size_t size)
{
    Bytes bytes(size);
    std::iota(bytes.begin(), bytes.end(), std::uint8_t{0});
    return bytes;
}

constexpr int BUFFER_SIZES[] = {-1, 0, 1, 7, 64};

TEST(FileDataSource, ReadsTheSameWhateverItsBuffer)
{
    Tests::TemporaryFolder const folder;
    Bytes const bytes = counting(200);
    writeFile(folder / L"\u00e9", bytes);
    for (int bufferSize : BUFFER_SIZES) {
        // The fixed seed gives each buffer size the same steps and makes a failure repeatable.
        std::mt19937 random(1);
        FileDataSource source((folder / L"\u00e9").c_str(), bufferSize);
        DataIO::Memory::MemoryDataSource expected(bytes.data(), bytes.size());
        for (int i = 0; i < 1000; ++i) {
            std::uint64_t const size = random() % 40;
            if (random() % 4 == 0) {
                // Targets go up to 39 * 6 = 234, past the 200 bytes, so stopping at the end is
                // covered too.
                ASSERT_EQ(source.seek(size * 6), expected.seek(size * 6));
            }
            if (random() % 4 == 0) {
                ASSERT_EQ(source.skip(size), expected.skip(size));
            }
            Bytes out(size), expectedOut(size);
            ASSERT_EQ(source.read(out.data(), size), expected.read(expectedOut.data(), size));
            ASSERT_EQ(out, expectedOut);
            ASSERT_EQ(source.remaining(), expected.remaining());
        }
        source.discard();
        EXPECT_TRUE(source.endOfStream());
    }
}

TEST(FileDataSink, WritesTheSameWhateverItsBuffer)
{
    Tests::TemporaryFolder const folder;
    std::wstring const path = folder / L"a";
    for (int bufferSize : BUFFER_SIZES) {
        std::mt19937 random(1);
        Bytes expected;
        std::size_t position = 0;
        for (bool append : {false, true}) {
            FileDataSink sink(path.c_str(), append, bufferSize);
            // Without append the sink must empty the file that the previous buffer size left, so
            // it starts at 0. With append it starts behind what the first sink wrote.
            ASSERT_EQ(sink.absoluteOffset(), expected.size());
            position = expected.size();
            for (int i = 0; i < 200; ++i) {
                Bytes const bytes(random() % 20, static_cast<std::uint8_t>(i));
                sink.write(bytes.data(), bytes.size());
                // Writing inside the file replaces bytes, and only what passes the end makes it
                // longer: 8 bytes at 5 turn a size of 10 into 13.
                expected.resize(std::max(expected.size(), position + bytes.size()));
                std::ranges::copy(bytes, expected.begin() + position);
                position += bytes.size();
                if (random() % 8 == 0) {
                    std::size_t const target = random() % 1000;
                    // A seek stops at the end, which includes bytes that are still in the buffer.
                    position = std::min(target, expected.size());
                    ASSERT_EQ(sink.seek(target), position);
                }
            }
        }
        // Nothing flushed the sinks, so their destruction has to write out what the buffers held.
        EXPECT_EQ(readFile(path), expected) << bufferSize;
    }
}

TEST(FileDataSink, GoesOnWhereAFullDiskStoppedIt)
{
    Tests::TemporaryFolder const folder;
    std::wstring const path = folder / L"a";
    Bytes const bytes = counting(100);
    for (int bufferSize : BUFFER_SIZES) {
        std::uint64_t written = 0;
        FileDataSink sink(path.c_str(), false, bufferSize);
        {
            // The limit of 75 falls into the eighth write of 10 bytes. A write that throws is not
            // counted in written, and the sink's offset must agree, even if some of its bytes have
            // reached the disk.
            Tests::FullDisk const fullDisk(75);
            bool const failed = !failureOf([&] {
                for (; written < 100; written += 10)
                    sink.write(&bytes[written], 10);
            }).empty();
            // A large buffer can hide the full disk from the writes, and then flush() has to
            // report it.
            EXPECT_TRUE(failed || !sink.flush());
        }
        EXPECT_EQ(sink.absoluteOffset(), written);
        // When no write failed, written is 100 and bytes[100] does not exist.
        if (written < 100)
            sink.write(&bytes[written], 100 - written);
        EXPECT_TRUE(sink.flush());
        EXPECT_EQ(readFile(path), bytes) << bufferSize;
    }
}

TEST(FileDataSink, StaysInPlaceWhenAFullDiskPreventsASeek)
{
    Tests::TemporaryFolder const folder;
    Bytes const bytes = counting(40);
    FileDataSink sink((folder / L"a").c_str(), false, 64);
    sink.write(bytes.data(), 40);
    {
        Tests::FullDisk const fullDisk(20);
        // The 40 bytes are still in the buffer of 64, and the seek must write them first, for
        // which there is no room. It fails without moving the sink or dropping bytes, so the same
        // seek succeeds once there is space.
        EXPECT_EQ(failureOf([&] { sink.seek(0); }),
            L"IOError: Platform::fileSeek (file_, position): Error seeking. File too large");
    }
    EXPECT_EQ(sink.absoluteOffset(), 40u);
    EXPECT_EQ(sink.seek(0), 0u);
    EXPECT_EQ(readFile(folder / L"a"), bytes);
}

TEST(FileDataSink, NeverForgetsWhatAServerHasLost)
{
    Tests::TemporaryFolder const folder;
    FileDataSink sink((folder / L"a").c_str(), false, 64);
    FileServer::lossReason = EINTR; // says nothing of the bytes
    EXPECT_TRUE(sink.flush());
    FileServer::lossReason = EDQUOT;
    EXPECT_FALSE(sink.flush());
    // Clearing errno proves that the sink itself brings the remembered reason back. Even a write
    // of no bytes then fails with it.
    errno = 0;
    EXPECT_FALSE(sink.flush()) << "The server says it only once.";
    EXPECT_EQ(errno, EDQUOT);
    EXPECT_THAT(failureOf([&] { sink.write(nullptr, 0); }), HasSubstr(L"Disk quota exceeded"));
}

TEST(FileDataSink, TakesARefusedWriteOnNFSForALoss)
{
    std::uint8_t const byte = 0;
    for (bool const onNFS : {false, true}) {
        FileServer::speaksNFS = onNFS;
        FileDataSink full(L"/dev/full", false, 0);
        EXPECT_NE(failureOf([&] { full.write(&byte, 1); }), L"");
        // Elsewhere the failed write has already told its caller everything, so flush() can
        // succeed. On NFS the refusal may concern earlier bytes, so it counts as a loss for good.
        EXPECT_EQ(full.flush(), !onNFS);
    }
    FileServer::speaksNFS = false;
}

TEST(FileDataSink, NeedsNoFreeDescriptorToLearnWhatIsKept)
{
    Tests::TemporaryFolder const folder;
    FileDataSink sink((folder / L"a").c_str(), false, 64);
    rlimit before;
    ::getrlimit(RLIMIT_NOFILE, &before);
    rlimit const none{0, before.rlim_max};
    ::setrlimit(RLIMIT_NOFILE, &none);
    bool const kept = sink.flush();
    // With a limit of 0 no descriptor can be opened, though open ones go on working. The first
    // flush manages without a new one, the second cannot. That is no loss, so flush() succeeds
    // again after the limit is restored.
    bool const keptWithoutAnswer = sink.flush(); // Others have taken the descriptor.
    ::setrlimit(RLIMIT_NOFILE, &before);
    EXPECT_TRUE(kept);
    EXPECT_FALSE(keptWithoutAnswer);
    EXPECT_TRUE(sink.flush());
}

TEST(FileStreams, ReachTheEndOfALongFile)
{
    // An offset kept in 32 bits would wrap from 5 GiB to 1 GiB.
    constexpr std::uint64_t SIZE = 5ull << 30;
    Tests::TemporaryFolder const folder;
    std::wstring const path = folder / L"a";
    writeFile(path, {});
    std::filesystem::resize_file(path, SIZE); // takes no space
    for (int bufferSize : BUFFER_SIZES) {
        // Each buffer size has its own value, so a byte left by an earlier round cannot pass for
        // this one.
        std::uint8_t const byte = static_cast<std::uint8_t>(bufferSize);
        FileDataSink sink(path.c_str(), true, bufferSize);
        EXPECT_EQ(sink.absoluteOffset(), SIZE);
        EXPECT_EQ(sink.seek(SIZE - 1), SIZE - 1);
        sink.write(&byte, 1);
        // The source below opens the file while the sink is still open, so the byte must be in the
        // file by then.
        EXPECT_TRUE(sink.flush());

        FileDataSource source(path.c_str(), bufferSize);
        EXPECT_EQ(source.seek(SIZE - 1), SIZE - 1);
        std::uint8_t last = ~byte;
        EXPECT_EQ(source.read(&last, 1), 1u);
        EXPECT_EQ(last, byte);
        EXPECT_TRUE(source.endOfStream());
    }
}

TEST(FileStreams, NameTheFileTheyCannotOpen)
{
    Tests::TemporaryFolder const folder;
    std::wstring const path = folder / L"missing";
    std::wstring const expected = L"IOError: file_ != 0: Error opening: '" + path + L"'. No such file or directory";
    EXPECT_EQ(failureOf([&] { FileDataSource(path.c_str(), -1); }), expected);
    // Appending does not create a missing file.
    EXPECT_EQ(failureOf([&] { FileDataSink(path.c_str(), true, -1); }), expected);
}

TEST(FileDataSource, ReportsWhatItCannotRead)
{
    FileDataSource folder(L"/", -1); // opens, and has a size
    std::uint8_t byte;
    EXPECT_EQ(failureOf([&] { folder.read(&byte, 1); }), L"IOError: Error reading from file. Is a directory");
    EXPECT_EQ(folder.absoluteOffset(), 0u);
}

TEST(FileDataSink, ReportsWhatItCannotWrite)
{
    FileDataSink full(L"/dev/full", false, 0);
    std::uint8_t const byte = 0;
    EXPECT_EQ(failureOf([&] { full.write(&byte, 1); }),
        L"IOError: writeResult == howMuch: Error writing to file. No space left on device");
}

TEST(FileSliceSource, KeepsToItsBounds)
{
    Tests::TemporaryFolder const folder;
    writeFile(folder / L"a", counting(100));
    FileSliceSource source((folder / L"a").c_str(), 10, 60);
    // The bounds are the least and the most that one read asks of the file: 1 becomes 10 and 1000
    // becomes 60. After 10 read, 5 skipped and 60 read, 25 of the 100 bytes are left.
    EXPECT_EQ(source.read(1)->size(), 10u);
    EXPECT_EQ(source.skip(5), 5u);
    auto const slice = source.read(1000);
    EXPECT_EQ(slice->size(), 60u);
    EXPECT_EQ(*slice->data(), 15);
    EXPECT_EQ(source.read(1000)->size(), 25u);
    EXPECT_TRUE(source.endOfStream());
    EXPECT_EQ(source.read(1)->size(), 0u);

    // Bounds of 0 stand for defaults, 65536 and 2097152. The block is as large as the bounded
    // request, even though the file has just 100 bytes.
    EXPECT_EQ(FileSliceSource((folder / L"a").c_str(), 0, 0).read(1)->block()->size(), 65536u);
    EXPECT_EQ(FileSliceSource((folder / L"a").c_str(), 0, 0).read(10'000'000)->block()->size(), 2097152u);
}

TEST(FileSliceSource, KeepsToItsBoundsInBlocksWithMoreRoom)
{
    struct Pool : DataIO::BlockFactory {
        DataIO::BlockHolder create(std::uint64_t) override
        {
            // The block is larger than any request here, so the source must go by the size it
            // asked for, not by the room it got.
            return DataIO::Memory::MemoryBlockFactory::instance()->create(4096);
        }
    } pool;
    Tests::TemporaryFolder const folder;
    writeFile(folder / L"a", counting(100));
    FileSliceSource source((folder / L"a").c_str(), Templates::SharedPtr<DataIO::BlockFactory>(&pool, false), 10, 60);
    EXPECT_EQ(source.read(20)->size(), 20u);
}

struct Listener : FileSwitcherEventListener {
    void fileSwitched(std::uint64_t position) override
    {
        positions.push_back(position);
        // The switcher must go on after a listener throws, and whatever the type thrown.
        throw position;
    }
    std::vector<std::uint64_t> positions;
};

/// The sizes of the files that a pattern leads to.
std::vector<std::uint64_t> sizes(std::wstring const& pattern, int firstIndex, Listener* listener = nullptr)
{
    // The calls pass 0, 100, 200 and so on as positions, one for each file found, until a null
    // source marks the end.
    MultipleFileSwitcher switcher(pattern.c_str(), firstIndex, 0, 0, listener);
    std::vector<std::uint64_t> result;
    while (auto const source = switcher.timeToSwitch(result.size() * 100, nullptr))
        result.push_back(source->read(0)->size());
    return result;
}

TEST(MultipleFileSwitcher, FollowsTheNumbersOfAPattern)
{
    Tests::TemporaryFolder const folder;
    writeFile(folder / L"\u00e9 001%s%n%d", counting(1));
    writeFile(folder / L"\u00e9 002%s%n%d", counting(2));
    writeFile(folder / L"\u00e9 004%s%n%d", counting(4));
    writeFile(folder / L"100%", counting(3));

    using Sizes = std::vector<std::uint64_t>;
    Listener listener;
    // Only the first conversion takes the number, and the rest of the name stays as written.
    // Number 3 is missing, so the search ends before 4, and the listener hears only of the two
    // real switches.
    EXPECT_EQ(sizes(folder / L"\u00e9 %03d%s%n%d", 1, &listener), (Sizes{1, 2}));
    EXPECT_EQ(listener.positions, (Sizes{0, 100}));
    // "%%" stands for one percent sign. Without a number each index would lead to the same file,
    // so it is found at index 0 only and the sequence ends.
    EXPECT_EQ(sizes(folder / L"100%%", 0), Sizes{3});
    EXPECT_EQ(sizes(folder / L"100%%", 1), Sizes{});
    // A name of 300 characters is longer than file systems commonly allow, which counts as no file
    // and not as an error.
    EXPECT_EQ(sizes(folder / L"%300d", 0), Sizes{});
}

TEST(MultipleFileSwitcher, DoesNotTakeAnUnreadableFileForTheEnd)
{
    Tests::TemporaryFolder const folder;
    std::string const file = Platform::wstringToString((folder / L"1").c_str());
    // Opening a link to itself fails although the name exists. Only a missing name may end the
    // sequence, so this must throw, and the number must not advance.
    ASSERT_EQ(::symlink("1", file.c_str()), 0); // leads to itself
    writeFile(folder / L"2", counting(2));
    MultipleFileSwitcher switcher((folder / L"%d").c_str(), 1, 0, 0, nullptr);
    EXPECT_THAT(failureOf([&] { switcher.timeToSwitch(0, nullptr); }), HasSubstr(L"Error opening"));

    ::unlink(file.c_str());
    writeFile(folder / L"1", counting(1));
    EXPECT_EQ(switcher.timeToSwitch(0, nullptr)->read(0)->size(), 1u) << "A repeated call must not leave a file out.";
}

} // namespace
