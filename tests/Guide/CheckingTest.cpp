/*
 * Tests the fault finder for MXF files with whole, cut and deliberately damaged bytes. The fixture
 * loads a dictionary and a sample file, `check` examines bytes with random access, and `receive`
 * reads them as a stream through a host that takes the essence. Damage is done by searching a copy
 * for a byte pattern and changing or removing what stands there. Further tests make the source
 * itself fail, or hold the verdict of the packet check against that of the stream.
 */
#include "Checking.h"
#include "Converting.h"
#include "Wrapping.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/MXFIO/Creator.h>
#include <Quorvel/MXFIO/Reader.h>
#include <Quorvel/MXFIO/SequentialReader.h>
#include <Support/Document.h>
#include <Support/MemoryFile.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <span>

namespace Quorvel::Tests {
namespace {

using Jobs::checkPackets, Jobs::Faults, Jobs::faultsOf;
using testing::Contains, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::Not, testing::Pair;

using Bytes = std::vector<std::uint8_t>;

/// Returns where an item stands behind `from`.
Bytes::iterator find(Bytes& bytes, std::span<std::uint8_t const> item, std::size_t from = 0)
{
    // Gives the end of the bytes if the item is not there. Callers write through the result
    // without a test, so a sample file has to contain the pattern that is sought in it.
    return std::search(bytes.begin() + static_cast<std::ptrdiff_t>(from), bytes.end(), item.begin(), item.end());
}

constexpr std::uint8_t SOUND_KEY[] = {0x06, 0x0E, 0x2B, 0x34, 0x01, 0x02, 0x01, 0x01, 0x0D, 0x01, 0x03, 0x01, 0x16};
constexpr std::uint8_t RANDOM_INDEX_KEY[] = {
    0x06, 0x0E, 0x2B, 0x34, 0x02, 0x05, 0x01, 0x01, 0x0D, 0x01, 0x02, 0x01, 0x01, 0x11};
/// This is the last byte but one of the key of a timeline track, with the bytes around it.
constexpr std::uint8_t TRACK_KEY_END[] = {0x0D, 0x01, 0x01, 0x01, 0x01, 0x01, 0x3B, 0x00};

/// A host that takes the first byte of each packet.
class Receiver : public MXFIO::SequentialReader {
public:
    using SequentialReader::SequentialReader;

    void handleEssence(std::unique_ptr<KLV::Packet> packet) override
    {
        // One byte is taken and dropped. The rest of the value stays unread, so the reader has to
        // get to the next packet by itself.
        std::uint8_t byte = 0;
        packet->value().read(&byte, 1);
    }
};

class Checking : public testing::Test {
protected:
    Faults check(std::span<std::uint8_t const> bytes, bool mayBeOpen = false) const
    {
        DataIO::BorrowedDataSource file(bytes);
        return faultsOf(file, dictionary_, mayBeOpen);
    }

    Faults receive(DataIO::RandomAccessDataSource& pipe) const
    {
        // The caller may have read the source already, as `isWhole` does with `checkPackets`, so
        // the reading has to begin anew.
        pipe.seek(0);
        Jobs::Dictionary const& dictionary = dictionary_;
        Jobs::CheckedStream stream(pipe);
        Receiver receiver(stream, dictionary);
        while (receiver.next(Jobs::MAXIMUM_TO_SKIP)) {
        }
        // Asked only after the loop has read everything, since the faults of the later packets
        // would be missing before.
        return stream.faults();
    }

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    // The tests share no state, since the framework makes a new fixture for each one. This member
    // is constant, so a test damages a copy.
    Bytes const file_ = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
};

TEST_F(Checking, FindsNoFaultInWholeFiles)
{
    for (wchar_t const* const name : {L"op1a-mpeg2-pcm.mxf", L"opatom-pcm.mxf", L"small-clip.mxf", L"small-custom.mxf",
             L"small-long-gop.mxf", L"small-op-atom.mxf", L"small-partitions.mxf", L"small-two-tracks.mxf"})
        EXPECT_THAT(faultsOf(dataFile(name).c_str(), dictionary_), IsEmpty()) << shellWord(name);

    // The random index pack is optional in MXF, so a file that ends before it still counts as
    // whole.
    Bytes withoutRandomIndex = file_;
    withoutRandomIndex.erase(find(withoutRandomIndex, RANDOM_INDEX_KEY), withoutRandomIndex.end());
    EXPECT_THAT(check(withoutRandomIndex), IsEmpty());
}

TEST_F(Checking, FindsEachCut)
{
    // The cuts lie close together near the end of the file and far apart before it: 1, 98 and so
    // on to 9992 and 10,089 missing bytes, then 20,062 and on in steps of 9973.
    for (std::size_t missing = 1; missing < file_.size(); missing += missing < 10'000 ? 97 : 9973)
        EXPECT_THAT(check(std::span(file_).first(file_.size() - missing)), Not(IsEmpty()))
            << missing << " bytes are missing.";
}

TEST_F(Checking, TellsWhatIsWrong)
{
    constexpr std::uint8_t EDIT_RATE[] = {0x4B, 0x01, 0, 8};
    constexpr std::uint8_t INDEX_KEY[] = {
        0x06, 0x0E, 0x2B, 0x34, 0x02, 0x53, 0x01, 0x01, 0x0D, 0x01, 0x02, 0x01, 0x01, 0x10};
    // `find` gives the first track key and this gives the last, so that damage to the second track
    // of a file is tested too. Without a match it gives the end, which must not be written to.
    auto const lastTrack = [](Bytes& bytes) {
        return std::find_end(bytes.begin(), bytes.end(), std::begin(TRACK_KEY_END), std::end(TRACK_KEY_END));
    };
    // Each row names a part of the expected message, the damage that leads to it, and the file if
    // it is not the usual one. Further faults may be reported beside the expected one, since
    // damage in one place can have several effects.
    struct {
        char const* fault;
        std::function<void(Bytes&)> damage;
        wchar_t const* name = L"op1a-mpeg2-pcm.mxf";
    } const rows[] = {
        {"never finished", [](Bytes& bytes) { bytes[14] = Packs::PartitionPack::OPEN_INCOMPLETE; }},
        {"A set lacks a required property", [&](Bytes& bytes) { find(bytes, EDIT_RATE)[2] = 0xFF; }},
        {"A set is cut off", [&](Bytes& bytes) { find(bytes, EDIT_RATE)[3] = 38; }},
        {"A set has a damaged property", [&](Bytes& bytes) { find(bytes, EDIT_RATE)[0] = 0xFB; }},
        {"A set is missing", [&](Bytes& bytes) { find(bytes, TRACK_KEY_END)[6] = 0xBB; }},
        {"The key of a set is damaged", [&](Bytes& bytes) { find(bytes, TRACK_KEY_END)[2] = 0x11; }},
        {"The key of a set is damaged", [&](Bytes& bytes) { lastTrack(bytes)[2] = 0x11; }, L"small-two-tracks.mxf"},
        {"The index is damaged", [&](Bytes& bytes) { std::fill_n(find(bytes, INDEX_KEY) + 200, 100, 0); }},
        {"damaged before byte 5632", [&](Bytes& bytes) { find(bytes, SOUND_KEY)[0] = 0; }, L"opatom-pcm.mxf"},
        {"key of an essence packet", [&](Bytes& bytes) { find(bytes, SOUND_KEY)[6] = 3; }, L"opatom-pcm.mxf"},
        {"Track 3 is too short", [&](Bytes& bytes) { find(bytes, SOUND_KEY, bytes.size() / 2)[12] = 0x17; }},
        {"Something follows the random index pack", [](Bytes& bytes) { bytes.push_back(0); }},
    };
    for (auto const& [fault, damage, name] : rows) {
        // Read anew for each row, so that the damage of one row does not reach the next.
        Bytes bytes = readFile(dataFile(name));
        damage(bytes);
        EXPECT_THAT(check(bytes), Contains(HasSubstr(fault)));
    }
    EXPECT_THAT(check(readFile(dataFile(L"as11-header.mxf"))), Contains("There is no essence."));
}

TEST_F(Checking, KnowsFilesThatWereWrittenToAPipe)
{
    // The output `-` is a pipe. The writer cannot go back in it to complete the header, which
    // therefore stays open.
    std::string const written = outputOf("ffmpeg -v error -f lavfi -i testsrc2=s=96x64:r=25 -f lavfi -i "
                                         "anoisesrc=r=48000 -t 2 -c:v mpeg2video -c:a pcm_s16le -f mxf -");
    Bytes file(written.begin(), written.end());
    EXPECT_THAT(check(file), ElementsAre("The header metadata was never finished."));
    EXPECT_THAT(check(file, /*mayBeOpen*/ true), IsEmpty());
    // An open file may break off anywhere, but the next line shows that a finished header still
    // demands its end, even if open files are allowed.
    EXPECT_THAT(check(std::span(file).first(file.size() / 2), /*mayBeOpen*/ true), IsEmpty());
    EXPECT_THAT(check(std::span(file_).first(file_.size() / 2), /*mayBeOpen*/ true), Contains(Jobs::END_IS_MISSING));
    // Index 12 is the last byte of `SOUND_KEY`. With another value there, the packet no longer
    // counts for the sound track, which then lacks its duration.
    find(file, SOUND_KEY, file.size() / 2)[12] = 0x17;
    EXPECT_THAT(check(file, /*mayBeOpen*/ true), ElementsAre("Track 3 is too short."));
}

/// Fails at one of its reads, counted from 0.
class FailingSource : public DataIO::BorrowedDataSource {
public:
    FailingSource(std::span<std::uint8_t const> bytes, int read) : BytesDataSource(bytes), countdown(read) {}

    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        // With a countdown of 2, two reads succeed and the third throws. The countdown is negative
        // from then on, so later reads succeed and the test can see that a failure took place.
        if (countdown-- == 0)
            throw Exceptions::IOError("The disk has failed.", __FILE__, __LINE__);
        return BytesDataSource::read(buffer, size);
    }
    /// Passes over bytes as a connection has to do it.
    std::uint64_t skip(std::uint64_t size) override
    {
        // Goes through `read`, so that skipping counts as a read and can fail like one. The size
        // is limited to what remains.
        Bytes bytes(std::min(size, remaining()));
        return read(bytes.data(), bytes.size());
    }

    int countdown;
};

TEST_F(Checking, TellsFailingSourcesFromFaultyFiles)
{
    Bytes const file = readFile(dataFile(L"small-two-tracks.mxf"));
    std::pair<char const*, std::function<Faults(FailingSource&)>> const ways[]{
        {"a file", [&](FailingSource& source) { return faultsOf(source, dictionary_); }},
        {"a stream", [](FailingSource& source) { return Jobs::CheckedStream(source).faults(); }},
        {"a stream that is read", [&](FailingSource& source) { return receive(source); }},
    };
    for (auto const& [name, check] : ways) {
        int read = 0;
        // Lets read 0 fail, then read 1 and so on, until a round ends without reaching the failing
        // read.
        for (bool isOver = false; !isOver; ++read) {
            FailingSource source(file, read);
            try {
                // A failure of the source must come out as an exception. It must not be turned
                // into a fault of the file, which is a good one.
                EXPECT_THAT(check(source), IsEmpty());
                // A negative countdown means that the failure was thrown but somebody swallowed
                // it.
                isOver = source.countdown >= 0;
                EXPECT_TRUE(isOver) << "The failure of read " << read << " of " << name << " is hidden.";
            } catch (Exceptions::BaseException const&) {
            }
        }
        // Shows that the rounds really reached into the file. A way that hardly read anything
        // would end the loop at once.
        EXPECT_GT(read, 100);
    }
}

TEST_F(Checking, TellsWhetherAStreamHasComeWhole)
{
    auto const isWhole = [&](Bytes const& bytes) {
        DataIO::BorrowedDataSource source{std::span(bytes)};
        Faults faults;
        checkPackets(source, faults);
        // The packet check alone and a host that reads through the checked stream have to find the
        // same faults in the same order.
        EXPECT_EQ(receive(source), faults) << "It matters who reads the stream.";
        return faults.empty();
    };
    for (std::size_t const missing : {0, 1, 10'000, 500'000})
        EXPECT_EQ(isWhole(Bytes(file_.begin(), file_.end() - missing)), missing == 0) << missing;

    // MXF allows a run-in of less than 64 KiB before the header partition. These bytes cannot be
    // taken for the start of a key, which is 0x06.
    Bytes const runIn(60'000, 0x20);
    Bytes shifted = file_;
    shifted.insert(shifted.begin(), runIn.begin(), runIn.end());
    EXPECT_TRUE(isWhole(shifted));
    EXPECT_THAT(check(shifted), IsEmpty());

    for (Bytes gap : {file_, shifted}) { // of exactly one packet
        auto const packet = find(gap, SOUND_KEY, gap.size() / 2);
        // The search for the next key begins 16 bytes on, behind the key of the packet itself,
        // which would match at once otherwise.
        auto const next = gap.erase(packet, find(gap, std::span(SOUND_KEY).first(4), packet - gap.begin() + 16));
        EXPECT_FALSE(isWhole(gap));
        // Zeros in place of the lost packet must not hide the loss. The iterator from `erase` is
        // still valid here, since `isWhole` does not change the bytes.
        gap.insert(next, 100, 0);
        EXPECT_FALSE(isWhole(gap));
    }
}

TEST_F(Checking, ReadsGenericStreamsOrTellsThatTheyAreNotWhole)
{
    MemoryFile written;
    // Set by `addDocument`, which runs within `wrap`, so it has its value only after that call.
    std::uint32_t bodySID = 0;
    auto const addDocument = [&](MXFIO::Creator& creator) {
        bodySID = creator.addGenericStream(std::make_unique<Document>(), 1);
    };
    static_cast<void>(Jobs::wrap({Jobs::analyzerOf(L"wav", Jobs::openFile(dataFile(L"tone.wav").c_str()), 25)}, written,
        dictionary_, {.file = {.prepare = addDocument}}));
    Bytes file(written.bytes.begin(), written.bytes.end());
    auto const read = [&](Bytes const& bytes) {
        DataIO::BorrowedDataSource source{std::span(bytes)};
        Jobs::Dictionary const& dictionary = dictionary_;
        MXFIO::Reader reader(source, dictionary, Jobs::MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
        return Jobs::genericStreamsOf(reader);
    };
    EXPECT_THAT(read(file), ElementsAre(Pair(bodySID, "<doc></doc>")));

    constexpr std::uint8_t DOCUMENT_KEY[] = {0x06, 0x0E, 0x2B, 0x34, 0x01, 0x01, 0x01, 0x0C, 0x0D};
    // Gives offsets instead of iterators, because each row below erases from its own copy of the
    // file.
    auto const positionOf = [&](std::span<std::uint8_t const> key, std::size_t from) {
        return find(file, key, from) - file.begin();
    };
    auto const document = positionOf(DOCUMENT_KEY, 0), sound = positionOf(SOUND_KEY, 0);
    // Each row removes the bytes from `begin` up to `end`. The document fills at least two
    // packets, so the second row takes the first of them and the third row takes everything from
    // the second one on.
    struct {
        char const* missing;
        std::ptrdiff_t begin, end;
        bool isWhole;
    } const rows[]{
        {"sound", sound, positionOf(SOUND_KEY, sound + 1), true},
        {"half of the document", document, positionOf(DOCUMENT_KEY, document + 1), false},
        {"the end", positionOf(DOCUMENT_KEY, document + 1), std::ssize(file), false},
    };
    for (auto const& [missing, begin, end, isWhole] : rows) {
        Bytes gap = file;
        gap.erase(gap.begin() + begin, gap.begin() + end);
        // Lost sound does not matter to the document, but a document with a gap has to throw and
        // must not come back shortened.
        if (isWhole)
            EXPECT_THAT(read(gap), ElementsAre(Pair(bodySID, "<doc></doc>"))) << missing;
        else
            EXPECT_THROW(read(gap), std::runtime_error) << missing;
    }
}

} // namespace
} // namespace Quorvel::Tests
