/*
 * Takes a D-10 content package stream apart into picture, sound and system items and checks the
 * parts against a file by ffmpeg. The helpers build items by hand or turn the packets of that file
 * into items; the demultiplexer splits these, and SystemItemAnalyzer makes KLV packets of the
 * system items again. The damaged streams show which errors are passed over, which end the data
 * and which throw. Lengths are little-endian in the items and big-endian in the packets.
 */
#include "Fixtures.h"

#include <Support/Wrapping.h>

#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/D10/Demultiplexer.h>
#include <Quorvel/GenericContainer/D10/SystemItemAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>

namespace Quorvel::Tests {
namespace {

using GenericContainer::D10::Demultiplexer;
using GenericContainer::D10::SystemItemAnalyzer;

std::string systemItem(std::string const& body) { return "\x04" + le32(body.size()) + body; }

// The element "ab" becomes 01, 03 00 00 00, 00, a, b: the word count includes the number byte. The
// count of elements is a single byte, so an item takes at most 255.
std::string item(char type, std::vector<std::string> const& elements)
{
    std::string body(1, static_cast<char>(elements.size()));
    for (std::string const& data : elements)
        body += "\x01" + le32(data.size() + 1) + '\0' + data; // The element's type, word count and number come first.
    return type + le32(body.size()) + body;
}

/// Returns the value of a system metadata pack; the rate byte 4 stands for 25/1.
std::string pack(char bitmap, char rate = 4) { return std::string{bitmap, rate} + std::string(55, '\0'); }

// The length is in the long form with three bytes, of which just the last is filled, so the blocks
// must stay below 256 bytes.
std::string setPacket(char identifier, char count, std::string const& blocks)
{
    return "\x06\x0E\x2B\x34\x02\x43\x01\x01\x0D\x01\x03\x01\x04\x01"s + identifier + count + "\x83\0\0"s +
           static_cast<char>(blocks.size()) + blocks;
}

/// Returns the six content packages of ffmpeg's D-10 file as items, with empty picture and sound sets.
std::string itemsByFfmpeg()
{
    auto const packs = packetsOf(d10ByFfmpeg(), "\x04\x01\x01");
    auto const packageSets = packetsOf(d10ByFfmpeg(), "\x04\x01\x02");
    auto const pictures = packetsOf(d10ByFfmpeg(), "\x05");
    auto const sounds = elementsByFfmpeg();
    std::string stream;
    for (std::size_t i = 0; i < 6; ++i) {
        // The first three bytes of the packet's value are the block's type and big-endian length;
        // they are replaced by a block count, the type and a little-endian length of 32.
        std::string const packageSet = "\x01\x83" + le16(32) + packageSets.at(i).substr(3); // One block has a UMID.
        stream += systemItem(packs[i] + packageSet + "\0\0"s) + item(5, {pictures[i]}) + item(6, {sounds[i]});
    }
    return stream;
}

TEST(D10, SplitsTheContentPackagesOfFfmpegAndRebuildsItsSystemItems)
{
    Demultiplexer demultiplexer(inPieces(itemsByFfmpeg(), 10'001), 0);
    // The three outputs are enabled before one is read. The system items are then read to the end
    // first, and picture and sound must still be there when they are drained afterwards.
    auto const picture = demultiplexer.enablePictureSliceSource();
    auto const sound = demultiplexer.enableAudioSliceSource();
    SystemItemAnalyzer analyzer(demultiplexer.enableSystemsSliceSource());
    Analysis const analysis(analyzer);
    EXPECT_EQ(analysis.essence(), concatenated(packetsOf(d10ByFfmpeg(), "\x04", true)));
    EXPECT_EQ(analysis.units[5].duration, Rate(1001, 30000));
    EXPECT_EQ(analysis.units[5].timecode.toString(false, false), L"10:00:00:05");
    EXPECT_EQ(endOf(analyzer.universalLabel()), "01.0d.01.03.01.02.01.06.01");
    EXPECT_TRUE(drained(*sound) == concatenated(elementsByFfmpeg()));
    EXPECT_TRUE(drained(*picture) == concatenated(packetsOf(d10ByFfmpeg(), "\x05")));
}

TEST(D10, WrapsTheItemsIntoTheContentPackagesThatFfmpegWrote)
{
    using GenericContainer::AES3::AES3EssenceAnalyzer;
    using GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer;

    Demultiplexer demultiplexer(inPieces(itemsByFfmpeg()), 0);
    Analyzers const analyzers{share(new SystemItemAnalyzer(demultiplexer.enableSystemsSliceSource())),
        share(new MPEG2VideoEssenceAnalyzer(demultiplexer.enablePictureSliceSource(), /*d10*/ true, 0xE0)),
        share(new AES3EssenceAnalyzer(
            demultiplexer.enableAudioSliceSource(), AES3EssenceAnalyzer::BITRATE_30_MBPS, false))};
    std::string const file = wrapIntoMemory(analyzers, {.rate = {30000, 1001}});
    // The empty key end takes in the packets of system, picture and sound alike, so their order is
    // compared too.
    EXPECT_TRUE(packetsOf(file, "", true) == packetsOf(d10ByFfmpeg(), "", true));
}

TEST(D10Demultiplexer, SkipsEndsOrThrowsAtDamage)
{
    // The item has 22 bytes: 5 of header, 1 count and two elements of 8. Without the last byte d
    // is lost; without the last three the second element has no number, and "ab" remains.
    std::string const sound = item(6, {"ab", "cd"});
    struct {
        char const* label;
        std::string stream;
        std::uint64_t maximumToSkip;
        std::string data;
        std::wstring failure;
    } const rows[] = {
        {"other and empty items", item(7, {"x"}) + item(6, {}) + sound + item(5, {"y"}), 0, "abcd", L""},
        {"garbage within the limit", "xyz" + sound, 3, "abcd", L""},
        {"garbage beyond it", "xyz" + sound, 2, "", L"InvalidFormat: Unable to sync to D10 data!"},
        {"a system item that is too long", "\x04" + le32(65537) + sound, 0, "abcd", L""},
        {"a cut element", sound.substr(0, sound.size() - 1), 0, "abc", L""},
        {"a cut element header", sound.substr(0, sound.size() - 3), 0, "ab", L""},
        {"a cut item header", sound + "\x06\x01", 0, "abcd", L""},
        {"an item that is too long", "\x06" + le32(0x1000001) + "\x01\x01" + le32(9) + "data", 0, "",
            L"InvalidFormat: This Content Package stream is damaged: it contains an item with size: 16777217"},
        {"a word count of 0", "\x06" + le32(7) + "\x01\x01" + le32(0) + "\x01", 0, "",
            L"InvalidFormat: This Content Package stream contains a item type (\x06) with size: 7 smaller then the "
            L"element size: 0"},
    };
    for (auto const& row : rows) {
        // The demultiplexer is a temporary and is gone before the output is read, so the output
        // must keep alive what it needs.
        auto const output = Demultiplexer(inPieces(row.stream, 2), row.maximumToSkip).enableAudioSliceSource();
        std::string data;
        // When draining throws, nothing is assigned, so the failing rows expect empty data.
        EXPECT_EQ(failureOf([&] { data = drained(*output); }), row.failure) << row.label;
        EXPECT_EQ(data, row.data) << row.label;
    }
}

TEST(D10SystemItemAnalyzer, RecodesTheSetsAndPassesOverWhatFollowsThem)
{
    // The bitmap announces picture, sound and a control element. Only the sound set has blocks: a link and one with
    // data.
    std::string const first = systemItem(pack(0x0D) + '\0' + '\0' + "\x01\x80LL\x05" + le16(3) + "xyz" + "control");
    SystemItemAnalyzer analyzer(inPieces(first + systemItem(pack(0) + '\0') + "no item", 5));
    Analysis const analysis(analyzer);
    ASSERT_EQ(analysis.units.size(), 2U);
    // The first 20 bytes are the key and length of the pack. The announced picture set is written
    // though it has no blocks, and the length of the block with data turns from little-endian to
    // big-endian.
    EXPECT_EQ(bytesOf(analysis.units[0].data).substr(20),
        pack(0x0D) + setPacket(2, 0, "") + setPacket(4, 1, "\x80LL\x05\0\x03xyz"s));
    EXPECT_EQ(analyzer.editRate(), 25);
}

TEST(D10SystemItemAnalyzer, ThrowsAtACutItemAndAtAnUnknownRate)
{
    std::string const whole = systemItem(pack(0) + "\x01\x80LL\x05" + le16(3) + "xyz");
    for (std::size_t size = 1; size < whole.size(); ++size) {
        SystemItemAnalyzer analyzer(inPieces(whole.substr(0, size)));
        EXPECT_EQ(exceptionOf([&] { analyzer.preload(); }), L"NotEnoughData") << size;
        EXPECT_TRUE(analyzer.done()) << size;
    }
    SystemItemAnalyzer analyzer(inPieces(systemItem(pack(0, 0) + '\0')));
    EXPECT_EQ(exceptionOf([&] { analyzer.preload(); }), L"InvalidFormat");
}

} // namespace
} // namespace Quorvel::Tests
