// The library reads files that ffmpeg writes, and must find the packets that ffmpeg finds.

#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/SequentialReader.h>
#include <Support/Bytes.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/StandardDictionary.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <sstream>

namespace Quorvel::Tests::Reading {
namespace {

using MXFIO::EssenceReader;
using Sizes = std::vector<std::uint64_t>;

// One row describes one file and what to expect of it. The members with defaults come last, so a
// row only spells them out when it differs.
struct Row {
    std::string name;
    /// These are the arguments of ffmpeg, up to the name of the output.
    std::string arguments;
    /// This is the duration that the index tells.
    Templates::Rational<long long> seconds;
    // ffmpeg then writes to standard output and cannot go back to complete the header.
    bool isPiped = false;
    /// The file is cut to this part of its size.
    int percentKept = 100;
    /// ffmpeg unpacks the sound of D-10, so its packets have other sizes.
    bool hasSameSound = true;

    // This looks at the end of the arguments, so the name of the format has to stay their last
    // word.
    bool isClip() const { return arguments.ends_with("mxf_opatom"); }
};

// PrintToStringParamName makes the names of the tests from this output. Row names must therefore
// be unique and consist of letters, digits and underscores.
void PrintTo(Row const& row, std::ostream* stream) { *stream << row.name; }

std::vector<Row> rows()
{
    std::string const small = "-f lavfi -i testsrc=s=48x32:r=25 ";
    std::string const hd = "-f lavfi -i testsrc=s=1920x1080:r=25 ";
    std::string const tone = "-f lavfi -i sine=r=48000 ";
    // With B pictures the stored order differs from the order of display, and with GOPs of 12 most
    // pictures need earlier ones. Both make seeking harder.
    std::string const longGOP = "-c:v mpeg2video -g 12 -bf 2 ";
    std::string const vc3 = "-c:v dnxhd -b:v 36M -pix_fmt yuv422p ";
    // The durations follow from the arguments: 10.01 seconds at 30000/1001 are 300 pictures, and
    // 0.12 seconds at 25 are 3. For CutShort the index that is left covers 262 pictures, less than
    // the essence that is left, and the piped file that is cut has no index to tell a duration,
    // hence 0. For D10, 30,000,000 bits a second at 25 pictures make 1,200,000 bits for each,
    // which is also the size of the buffer.
    return {
        {"LongGOP", small + tone + "-t 24 " + longGOP + "-f mxf", 24},
        {"Piped", small + tone + "-t 12 " + longGOP + "-f mxf", 12, true},
        {"CutShort", small + tone + "-t 24 " + longGOP + "-f mxf", {262, 25}, false, 70},
        {"PipedAndCutBeforeItsIndex", small + tone + "-t 4 " + longGOP + "-f mxf", 0, true, 50},
        {"AVCWithGOPsOf250", small + tone + "-t 24 -c:v libx264 -preset veryfast -pix_fmt yuv420p -f mxf", 24},
        {"NTSCWithTwoSounds",
            "-f lavfi -i testsrc=s=48x32:r=30000/1001 " + tone + "-map 0 -map 1 -map 1 -t 10.01 " + longGOP + "-f mxf",
            {1001, 100}},
        {"VC3", hd + tone + "-t 0.12 " + vc3 + "-f mxf", {3, 25}},
        {"D10",
            "-f lavfi -i testsrc=s=720x608:r=25 " + tone +
                "-t 0.2 -c:v mpeg2video -pix_fmt yuv422p -g 1 -b:v 30M -minrate 30M -maxrate 30M -bufsize 1200000 "
                "-rc_init_occupancy 1200000 -f mxf_d10",
            {1, 5}, false, 100, false},
        {"OPAtomLongGOP", small + "-t 20 " + longGOP + "-f mxf_opatom", 20},
        {"OPAtomVC3", hd + "-t 0.12 " + vc3 + "-f mxf_opatom", {3, 25}},
        {"OPAtomPCM", tone + "-t 2 -f mxf_opatom", 2},
    };
}

/// This is a source that cannot seek.
class Pipe final : public DataIO::DataSource {
public:
    explicit Pipe(Bytes const& bytes) : source_(bytes.data(), bytes.size()) {}

    std::uint64_t absoluteOffset() const override { return source_.absoluteOffset(); }
    bool endOfStream() const override { return source_.endOfStream(); }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override { return source_.read(buffer, size); }
    std::uint64_t skip(std::uint64_t size) override { return source_.skip(size); }

private:
    DataIO::Memory::MemoryDataSource source_;
};

/// This gathers the essence of each element, and writes each index table segment back.
class Collector final : public MXFIO::SequentialReader {
public:
    using SequentialReader::SequentialReader;

    // Elements coded as local sets or fixed packs are system items, which ffprobe does not list as
    // a stream. The values of the others are joined for each track number.
    void handleEssence(std::unique_ptr<KLV::Packet> packet) override
    {
        if (!KLV::isLocalSet(packet->key()) && !KLV::isFixedPack(packet->key()))
            essence[MXFIO::key2TrackNumber(packet->key())] += Tests::bytesOf(packet->value());
    }
    // The segment is written, parsed from those bytes and written again. Equal results show that
    // parsing and writing lose nothing between them.
    void handleIndexTableSegment(std::unique_ptr<IndexTables::IndexTableSegment> segment) override
    {
        Bytes const again = written(*segment);
        DataIO::Memory::MemoryDataSource source(again.data(), again.size());
        std::uint64_t skipped = 0;
        EXPECT_TRUE(
            written(IndexTables::IndexTableSegment(*KLV::Reader(source).nextKLV(skipped, 0), nullptr)) == again);
        // A segment for edit units of constant size has no entry array, so the pointer can be
        // null. The arrays are kept to be looked up in the original file later.
        if (auto const* const entries = segment->indexEntryArray())
            entryArrays.push_back(written(*entries));
    }

    // The map is ordered by track number, so its first entry is the element with the lowest one.
    // The test relies on that being the first stream of ffmpeg.
    std::map<std::uint32_t, std::string> essence;
    std::vector<Bytes> entryArrays;
};

// SetUp makes the file of a row and asks ffprobe and ffmpeg what is in it. The expect methods then
// compare the library's readers with those answers.
class FileOfFfmpeg : public testing::TestWithParam<Row> {
protected:
    void SetUp() override
    {
        std::wstring const path = folder_ / L"file.mxf";
        outputOf("ffmpeg -v error " + row_.arguments + (row_.isPiped ? " - >" : " ") + shellWord(path));
        bytes_ = readFile(path);
        // The multiplication comes first, so 100 percent keeps the exact size. The cut file is
        // written back because ffprobe has to see the same bytes as the library.
        bytes_.resize(bytes_.size() * row_.percentKept / 100);
        writeFile(path, bytes_);

        // The option `noparse` keeps ffmpeg from splitting or joining packets anew, so the sizes
        // are those stored in the file.
        std::istringstream packets(outputOf(
            "ffprobe -v quiet -fflags noparse -of csv=p=0 -show_entries packet=stream_index,size " + shellWord(path)));
        for (std::string line; std::getline(packets, line);) {
            if (line.empty())
                continue;
            // A line such as "1,3840" means 3,840 bytes in stream 1. The conversion stops at the
            // comma, and the list grows to two streams if it was shorter.
            sizes_.resize(std::max(sizes_.size(), std::stoul(line) + 1));
            sizes_[std::stoul(line)].push_back(std::stoul(line.substr(line.find(',') + 1)));
        }
        firstStream_ = outputOf("ffmpeg -v quiet -i " + shellWord(path) + " -map 0:0 -c copy -f data -");
    }

    // Sizes are compared for all streams, but bytes only for the first. Where ffmpeg unpacks the
    // sound, each delivery counts as large as ffprobe's first packet of that stream, so only the
    // number of packets is checked there.
    void expectPacketsOfFfmpeg(std::vector<Deliveries> const& tracks) const
    {
        ASSERT_EQ(tracks.size(), sizes_.size());
        for (std::size_t i = 0; i < tracks.size(); ++i) {
            Sizes sizes;
            for (Delivery const& delivery : tracks[i])
                sizes.push_back(i == 0 || row_.hasSameSound ? delivery.bytes.size() : sizes_[i][0]);
            EXPECT_EQ(sizes, sizes_[i]) << "stream " << i;
        }
        EXPECT_TRUE(joinedBytes(tracks[0]) == firstStream_);
    }

    // Seeks to seven eighths of the indexed duration. Reading may start at an earlier picture that
    // is needed for decoding, so the bytes must be some end of the stream, while units that are
    // nothing but precharge do not count as played. Of 600 pictures, 525 are passed and 75 must be
    // played.
    void expectSeekToLeadToItsPicture(EssenceReader& essence) const
    {
        ASSERT_TRUE(essence.seek(row_.seconds * Templates::Rational<long long>(7, 8)));
        Deliveries const rest = tracksOf(essence).at(0);
        EXPECT_TRUE(firstStream_.ends_with(joinedBytes(rest)));
        auto const played = std::count_if(
            rest.begin(), rest.end(), [](Delivery const& unit) { return unit.precharge < unit.duration; });
        // A file that is cut counts the pictures its index covers: 262 / 25 seconds times 25 gives
        // 262, of which 229 are passed. Those behind the index must still be played, so the
        // subtraction below starts from all packets.
        std::size_t const indexed = row_.percentKept == 100 ? sizes_[0].size() : (row_.seconds * 25).numerator();
        std::size_t const passed = indexed * 7 / 8;
        EXPECT_EQ(static_cast<std::size_t>(played), sizes_[0].size() - passed);
    }

    void expectEveryWayOfReadingToAgree(Bytes const& bytes, ReaderKind kind) const
    {
        OpenFile const file(bytes, kind);
        auto const essence = file.essence();
        EXPECT_EQ(essence->indexableDuration(), row_.seconds);
        // All rows are read in units of 1/25 second, whatever rate the file has, even the one at
        // 30000/1001.
        essence->changeMasterEditRate(25);
        expectPacketsOfFfmpeg(tracksOf(*essence));
        expectSeekToLeadToItsPicture(*essence);
        if (row_.isClip())
            return;

        // The same reader goes on in file order. The seek has left it at the end, so it has to be
        // rewound first.
        essence->indexTableHandlingMode(EssenceReader::FILE_ORDER);
        essence->rewind();
        expectPacketsOfFfmpeg(tracksOf(*essence));

        auto const container = file.container();
        // Here each track has a reader of its own. The results are gathered in the order of the
        // track IDs, which has to match the order of ffmpeg's streams.
        std::vector<Deliveries> oneByOne;
        for (std::uint32_t const trackID : essence->essenceTrackIDs())
            oneByOne.push_back(readAll(*container->elementReader(trackID, 0, -1, 25)));
        expectPacketsOfFfmpeg(oneByOne);
    }

    Row const& row_ = GetParam();
    TemporaryFolder folder_;
    Bytes bytes_;
    std::vector<Sizes> sizes_;
    std::string firstStream_;
};

TEST_P(FileOfFfmpeg, GivesThePacketsThatFfprobeLists)
{
    // The random index pack ends the file with its own length, so the loss of one byte makes it
    // useless and the partitions have to be found without it. A file that was cut has lost the
    // pack already.
    Bytes withoutRIP = bytes_;
    withoutRIP.pop_back();
    for (ReaderKind const kind : {ReaderKind::READER, ReaderKind::READER2}) {
        SCOPED_TRACE(kind == ReaderKind::READER ? "Reader" : "Reader2");
        expectEveryWayOfReadingToAgree(bytes_, kind);
        if (row_.percentKept == 100)
            expectEveryWayOfReadingToAgree(withoutRIP, kind);
    }

    Pipe pipe(bytes_);
    Collector collector(pipe, standardDictionary());
    // The body is empty because each call of next() hands what it has read to the handlers of the
    // collector.
    while (collector.next(0)) {
    }
    ASSERT_EQ(collector.essence.size(), sizes_.size());
    EXPECT_TRUE(collector.essence.begin()->second == firstStream_);
    // The entries written by the library must appear byte for byte in the file that ffmpeg wrote.
    for (Bytes const& entries : collector.entryArrays)
        EXPECT_NE(std::search(bytes_.begin(), bytes_.end(), entries.begin(), entries.end()), bytes_.end());
}

INSTANTIATE_TEST_SUITE_P(Reading, FileOfFfmpeg, testing::ValuesIn(rows()), testing::PrintToStringParamName());

} // namespace
} // namespace Quorvel::Tests::Reading
