/*
 * Runs the analyzers for ancillary and VBI data over streams of elements: a two-byte count of
 * packets, then the packets. Analysis drives an analyzer to its end and collects units, metadata
 * and duration; one test wraps both kinds and lets ffmpeg read them back. Cut elements and empty
 * streams show where an end is accepted and where it is an error.
 */
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/Programs.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/GenericContainer/S436M/VBIDataAnalyzer.h>
#include <Quorvel/Metadata/Structural/ANCPacketsDescriptor.h>
#include <Quorvel/Metadata/Structural/VBIDataDescriptor.h>

#include <gtest/gtest.h>

namespace Quorvel::Tests {
namespace {

using namespace std::string_literals;
using namespace GenericContainer::S436M;
using namespace Metadata::Structural;

/// The packet is on line 9, has wrapping type 1, sample coding 4 and 7 samples, and an array of 2 elements of 4 bytes.
std::string const PACKET = "\0\x09\x01\x04\0\x07"s + "\0\0\0\x02\0\0\0\x04"s + "payload!";
std::string const TWO_PACKETS = "\0\x02"s + PACKET + PACKET;
std::string const NO_PACKETS = "\0\0"s;

struct Watcher : ANCPacketsAnalyzer {
    using ANCPacketsAnalyzer::ANCPacketsAnalyzer;
    void processPayload(DataIO::Slice const& payload) override { seen += bytesOf(payload) + " "; }
    void customizeDescriptor(FileDescriptor&) override { seen += "descriptor "; }
    std::string seen;
};

TEST(S436MAnalyzer, HandsOnAndDescribesANCElements)
{
    // Pieces of 5 bytes split counts, headers and payloads, so the analyzer has to join them.
    Watcher analyzer(inPieces(TWO_PACKETS + NO_PACKETS, 5), {30000, 1001});
    analyzer.setDuration(10);
    Analysis const analysis(analyzer);
    EXPECT_EQ(analysis.essence(), TWO_PACKETS + NO_PACKETS);
    // A packet has 6 bytes of fields, 8 of array header and 8 of payload, so the first element has
    // 2 + 2 * 22 = 46; one without packets is its count alone.
    EXPECT_EQ(analysis.unitSizes(), (std::vector<std::uint64_t>{46, 2}));
    EXPECT_EQ(text(analysis.units[1].duration), "1001/30000");
    // The descriptor is customized before the first payload is handed on and once more at the end.
    EXPECT_EQ(analyzer.seen, "descriptor payload! payload! descriptor ");
    EXPECT_EQ(analysis.duration(), 2) << "The count replaces the duration that was announced.";
    auto const& descriptor = analysis.descriptor<ANCPacketsDescriptor>();
    EXPECT_EQ(descriptor.containerDuration()->value(), 2);
    EXPECT_EQ(endOf(*descriptor.essenceContainer()), "09.0d.01.03.01.02.0e.00.00");
    EXPECT_EQ(analyzer.essenceElementType(), 2);
    EXPECT_FALSE(analyzer.setMetadata(*analysis.metadata, analysis.package, 1, 1));
}

TEST(S436MAnalyzer, DescribesVBIDataEvenWithoutAny)
{
    VBIDataAnalyzer analyzer(pieces({"", ""}), 25); // Like a demultiplexer's output, it ends only when it is read.
    Analysis const analysis(analyzer);
    EXPECT_EQ(analysis.duration(), 0);
    EXPECT_EQ(endOf(*analysis.descriptor<VBIDataDescriptor>().essenceContainer()), "09.0d.01.03.01.02.0d.00.00");
    EXPECT_EQ(analyzer.essenceElementType(), 1);

    VBIDataAnalyzer second(inPieces(""), 25);
    EXPECT_EQ(
        exceptionOf([&] { second.setMetadata(*analysis.metadata, analysis.package, 1, 1); }), L"InvalidStructure");
    EXPECT_FALSE(second.finalize());
    EXPECT_EQ(exceptionOf([&] { second.editRate(0); }), L"InvalidValue");
}

TEST(S436MAnalyzer, FfmpegFindsBothKindsOfDataInAFile)
{
    // Both streams have two elements but in opposite order, so a mix-up of the tracks would show
    // in the copied data.
    std::string const anc = TWO_PACKETS + NO_PACKETS;
    std::string const vbi = NO_PACKETS + TWO_PACKETS;
    TemporaryFolder folder;
    std::wstring const file = folder / L"data.mxf";
    wrapIntoFile(
        {share(new ANCPacketsAnalyzer(inPieces(anc), 25)), share(new VBIDataAnalyzer(inPieces(vbi), 25))}, file);
    EXPECT_EQ(ffprobe("-show_entries stream=duration_ts:stream_tags=data_type", file),
        "2,vbi_vanc_smpte_436M\n2,vbi_smpte_436M\n");
    EXPECT_EQ(encoded("-i " + shellWord(file) + " -map 0:0 -c copy -f data"), anc);
    EXPECT_EQ(encoded("-i " + shellWord(file) + " -map 0:1 -c copy -f data"), vbi);
}

TEST(S436MAnalyzer, ThrowsAtAnElementThatIsNotWhole)
{
    // The array claims 65536 elements of 65536 bytes; in 32 bits the product would wrap to 0 and
    // look like an empty payload.
    std::vector<std::string> streams{
        "\0\x01"s + PACKET.substr(0, 6) + "\0\x01\0\0\0\x01\0\0"s}; // It claims 2^32 bytes.
    // Size 0 is left out because an empty stream has no element that could be cut.
    for (std::size_t size = 1; size < TWO_PACKETS.size(); ++size)
        streams.push_back(TWO_PACKETS.substr(0, size));
    for (std::string const& stream : streams) {
        ANCPacketsAnalyzer analyzer(inPieces(stream), 25);
        GenericContainer::EditUnit unit;
        EXPECT_EQ(failureOf([&] { analyzer.nextEditUnit(unit); }),
            L"InvalidFormat: Input stream is not according to format.");
        // The failed element leaves nothing in the unit, and the analyzer counts as done, so a
        // caller's loop ends.
        EXPECT_TRUE(unit.data.empty());
        EXPECT_TRUE(analyzer.done());
    }
}

} // namespace
} // namespace Quorvel::Tests
