/*
 * Checks how PES packets become one continuous stream again. Packets are built as strings, damaged
 * where a test needs it, and handed in small slices to a PESParser, which follows the stream of
 * the first packet and delivers its payload. The header test calls readHeader() directly and
 * checks where it stops and which time it finds. The other tests cover lost bytes, positions and
 * inputs that fail or hold no packet.
 */
#include <Quorvel/Essence/MPEG/PESParser.h>

#include "Multiplexes.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/MPEG/PESHeader.h>
#include <Support/Bits.h>
#include <Support/Failure.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

namespace Quorvel::Essence::MPEG {
namespace {

using namespace Tests;
using namespace std::string_literals;
using testing::HasSubstr;

constexpr unsigned int PTS = 0b0010, PTS_BEFORE_DTS = 0b0011, DTS = 0b0001;

std::string timeStamp(unsigned int kind, std::uint64_t time)
{
    // The 33 bits are split into 3, 15 and 15 with a marker behind each, which makes 5 bytes with
    // the kind. For 0x123456789 the top three bits are 4.
    return Bits().u(4, kind).u(3, time >> 30).u(1, 1).u(15, time >> 15).u(1, 1).u(15, time).u(1, 1).bytes();
}

Source parser(std::string const& input, std::uint64_t maximumToSkip = 100, bool keepSkippedBytes = false)
{
    // Slices of 5 bytes are shorter than a packet header, so headers arrive in parts.
    return Source(new PESParser(inPieces(input, 5), maximumToSkip, keepSkippedBytes));
}

TEST(PESHeader, IsReadInBothForms)
{
    constexpr std::uint64_t UNTOUCHED = 7;
    std::string const both = timeStamp(PTS_BEFORE_DTS, 0x123456789) + timeStamp(DTS, 1);
    struct {
        char const* name;
        std::string header;
        std::uint64_t pts;
    } const cases[] = {
        {"MPEG-2, no time stamp", "\x80\x00\x02\xFF\xFF"s, UNTOUCHED},
        {"MPEG-2, the largest PTS", "\x80\x80\x05" + timeStamp(PTS, 0x1FFFFFFFF), 0x1FFFFFFFF},
        {"MPEG-2, PTS, DTS and stuffing", "\x80\xC0\x0B" + both + "\xFF", 0x123456789},
        {"MPEG-1, stuffing, buffer size, PTS and DTS", "\xFF\xFF\x60\x2E" + both, 0x123456789},
        {"MPEG-1, no time stamp", "\xFF\xFF\x60\x2E\x0F", UNTOUCHED},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        // The length covers the header alone, so reading must stop right before the payload, and
        // one byte less, as set below, must be refused. A header without a time stamp leaves pts
        // at 7.
        header_PACKET packet{{0, 0, 1}, 0xE0, {0, static_cast<std::uint8_t>(row.header.size())}};
        DataIO::SliceReader reader(inPieces(row.header + "payload"));
        std::uint64_t pts = UNTOUCHED;
        EXPECT_EQ(readHeader(reader, &packet, pts), row.header.size());
        EXPECT_EQ(reader.absoluteOffset(), row.header.size());
        EXPECT_EQ(pts, row.pts);

        --packet.PES_packet_length[1];
        DataIO::SliceReader again(inPieces(row.header + "payload"));
        EXPECT_EQ(exceptionOf([&] { readHeader(again, &packet, pts); }), L"InvalidFormat");
    }
    std::string const tooShortForItsPTS = plainPacket(0xE0, "\x80\x80\x02" + timeStamp(PTS, 1) + "payload");
    EXPECT_EQ(exceptionOf([&] { readToEnd(parser(tooShortForItsPTS)); }), L"InvalidFormat");
}

TEST(PESParser, FollowsTheFirstStreamAndStepsOverTheOthers)
{
    // The private packet contains a whole video packet, which must be stepped over and not be
    // found by a search for start codes.
    std::string const between = packHeader() + pesPacket(0xBD, pesPacket(0xE0, "samples that look like video"));
    std::string const rest = pesPacket(0xE0, "one") + between + pesPacket(0xE0, "") + pesPacket(0xE0, "two");
    // The 19 bytes are the pack header, 15 bytes, and a bare start code, so the input ends inside
    // a packet header. With a maximum of 0 below, stepping over whole packets must not count as
    // skipping.
    EXPECT_EQ(readToEnd(parser(packHeader() + rest + between.substr(0, 19))), "onetwo");
    EXPECT_EQ(readToEnd(parser(rest, 0)), "onetwo");
    EXPECT_EQ(readToEnd(parser(rest, 0, true)), "one" + between + "two");
    EXPECT_EQ(readToEnd(parser(plainPacket(0xBE, "\xFF\xFF") + rest)), "\xFF\xFF");
}

TEST(PESParser, DeliversAPacketWithoutLengthUpToTheNext)
{
    std::string const head = startCode(0xE0) + "\0\0\x80\0\0"s;
    // Neither of these start codes ends a packet with the length 0; the next packet of its own
    // stream does. The zeros at the very end could begin a start code and must still be delivered.
    std::string const picture = startCode(0x00) + "picture" + startCode(0xC0);
    EXPECT_EQ(readToEnd(parser(head + picture + head + "end\0\0"s)), picture + "end\0\0"s);
}

TEST(PESParser, LosesOnlyWhatAPacketHasLost)
{
    // The 9 header bytes and 4 of the 9 payload bytes stay, so 5 are lost. Pictures just go on
    // with the next packet, while sound gets 5 zeros instead and keeps its length. For SMPTE 302M
    // the first four bytes stay and all the samples become zero, as the place of the lost byte is
    // unknown.
    auto const damaged = [](int streamId) { return pesPacket(streamId, "one, lost").erase(9 + 4); };
    struct {
        char const* name;
        std::string packets, payload;
    } const cases[] = {
        {"pictures", damaged(0xE0) + pesPacket(0xE0, "two") + pesPacket(0xE0, "three"), "one,twothree"},
        {"pictures without their last two bytes", pesPacket(0xE0, "one, lost").erase(9 + 7) + pesPacket(0xE0, "two"),
            "one, lotwo"},
        {"sound without sync words", damaged(0xBD) + pesPacket(0xBD, "two") + pesPacket(0xBD, "three"),
            "one,\0\0\0\0\0twothree"s},
        {"SMPTE 302M sound", pesPacket(0xBD, "\0\4\0\x20loud"s).erase(9 + 6, 1) + pesPacket(0xBD, "two"),
            "\0\4\0\x20\0\0\0\0two"s},
        {"sound in front of silence",
            pesPacket(0xBD, std::string(24, 'x')).erase(9 + 4) + pesPacket(0xBD, std::string(20, '\0')) +
                pesPacket(0xBD, "three"),
            "xxxx" + std::string(20 + 20, '\0') + "three"},
        {"sound that looks like a packet",
            pesPacket(0xBD, startCode(0xBD) + "one, lost").erase(9 + 8) + pesPacket(0xBD, "two") +
                pesPacket(0xBD, "three"),
            startCode(0xBD) + "one,\0\0\0\0\0twothree"s},
        {"another stream", pesPacket(0xE0, "one") + damaged(0xC0) + pesPacket(0xE0, "two"), "onetwo"},
        {"a packet that looks like another", pesPacket(0xBD, startCode(0xBD)) + pesPacket(0xBD, "two"),
            startCode(0xBD) + "two"},
    };
    for (auto const& row : cases)
        EXPECT_EQ(readToEnd(parser(row.packets)), row.payload) << row.name;
}

TEST(PESParser, SkipsPayloadAndKnowsTheTimeOfItsPacket)
{
    std::string const stamped = plainPacket(0xC0, "\x80\x80\x05" + timeStamp(PTS, 90'000) + "abc");
    PESParser packets(inPieces(stamped + "garbage" + pesPacket(0xC0, "defg")), 0, false);
    EXPECT_EQ(packets.pts(), 90'000u);
    // This uses up "abc" and "de", across garbage that passes despite the maximum of 0. The second
    // packet has no time stamp, hence a pts of 0. The offset below counts payload only: 3 + 4 = 7.
    EXPECT_EQ(packets.skip(5), 5u);
    EXPECT_EQ(packets.pts(), 0u);
    EXPECT_EQ(bytesOf(*packets.read(1)), "fg");
    EXPECT_EQ(packets.absoluteOffset(), 7u);
    EXPECT_TRUE(packets.endOfStream());
    EXPECT_EQ(packets.read(1), nullptr);
    EXPECT_EQ(packets.skip(1), 0u);
}

TEST(PESParser, DoesNotPassOverAPacketThatItsInputCouldNotGive)
{
    std::string const packets = pesPacket(0xE0, "payload") + pesPacket(0xE0, "payload");
    for (int const read : {1, 3, 5}) {
        // A failed read is final: the second attempt must not go on behind the gap as if nothing
        // were lost.
        PESParser parser(failingOnce(inPieces(packets, 5), read), 100, false);
        EXPECT_EQ(exceptionOf([&] { drained(parser); }), L"IOError");
        EXPECT_EQ(exceptionOf([&] { drained(parser); }), L"InvalidState");
    }
}

TEST(PESParser, DeliversTheLastPacketOfASourceThatEndsWithAnException)
{
    // No further start code confirms the end of this packet, yet its payload must arrive before
    // the exception counts.
    PESParser parser(piecesOfConnection({pesPacket(0xE0, "payload")}), 0, false);
    EXPECT_EQ(bytesOf(*parser.read(1)), "payload");
}

TEST(PESParser, FailsAgainAndAgainWithoutAFirstPacket)
{
    // The first input ends within the allowed 100 bytes, the second has 30 bytes before its packet
    // and may skip 10. Both must fail the same way on a second call and not pass for an empty
    // stream.
    Source const none = parser("no start code at all");
    Source const late = parser(std::string(30, 'x') + pesPacket(0xE0, "one"), 10);
    for (int call = 0; call < 2; ++call) {
        EXPECT_THAT(failureOf([&] { none->endOfStream(); }), HasSubstr(L"Could not find PES startcode."));
        EXPECT_THAT(failureOf([&] { late->read(1); }), HasSubstr(L"Configured maximum to skip 10"));
    }
}

} // namespace
} // namespace Quorvel::Essence::MPEG
