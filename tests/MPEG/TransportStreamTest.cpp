/*
 * Builds transport packets and program tables bit by bit, feeds them to the demultiplexer and
 * checks the payload, the listed streams, the listener calls and the failures. The helpers nest:
 * program and stream make entries, pat and pmt join them into a section, and packet puts a section
 * or payload into 188 bytes. Tests that need no tables enable a PID directly, while the others
 * call initialize first, which reads the tables and keeps packets it meets on the way. Outputs
 * share one input, so the order of enabling and reading decides what is queued.
 */
#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>

#include "Multiplexes.h"

#include <Quorvel/Essence/MPEG/PESParser.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/TSListener.h>
#include <Support/Bits.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

#include <future>
#include <random>
#include <sstream>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {
namespace {

using namespace Tests;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

// The header takes the remaining 4 bytes.
constexpr std::size_t PACKET_SIZE = 188, BODY_SIZE = 184;
// It is more than the hand-built inputs with tables hold, so a search with this budget can run to
// their end.
constexpr std::uint64_t PLENTY = 1'000'000;
constexpr bool START = true;

/// Returns a packet that an adaptation field fills up, or that has only such a
/// field if there is no payload.
std::string packet(unsigned int pid, std::string const& payload, bool startsUnit = false)
{
    // The payload must not exceed BODY_SIZE, or the packet grows beyond 188 bytes. The continuity
    // counter stays 0 throughout.
    Bits bits;
    bits.u(8, 0x47).flag(false).flag(startsUnit).flag(false).u(13, pid).u(2, 0);
    bits.flag(payload.size() < BODY_SIZE).flag(!payload.empty()).u(4, 0);
    // The length byte does not count itself. For a payload of 1 byte it is 182, and 1 + 182 + 1
    // fills the 184 bytes; for 183 bytes of payload it is 0 and nothing follows it.
    if (payload.size() < BODY_SIZE)
        bits.u(8, BODY_SIZE - 1 - payload.size()).append(std::string(BODY_SIZE - 1 - payload.size(), '\xFF'));
    return bits.bytes() + payload;
}

/// Returns a pointer field and a section, whose CRC is wrong.
std::string section(unsigned int tableId, std::string const& body)
{
    // The section length counts what follows it, which is the body and the 4 bytes in place of the
    // CRC. A PAT with one program has a body of 9 bytes and so a length of 13.
    return Bits().u(8, 0).u(8, tableId).u(4, 0b1011).u(12, body.size() + 4).bytes() + body + "CRC!";
}

// The 13 bits of the PID lie below three reserved bits, which are set: program(1, 0x100) gives 00
// 01 E1 00.
std::string program(unsigned int number, unsigned int pid) { return Bits().u(16, number).u(16, 0xE000 | pid).bytes(); }

// The five bytes are stream id 1, version 0 marked as current, and section 0 of 0. The suffix s is
// needed because the literal begins with a zero.
std::string pat(std::string const& programs) { return section(0x00, "\0\1\xC1\0\0"s + programs); }

// The program info length is written as given and not checked against the content, so a test can
// make it wrong. Program info itself has to stand at the front of streams.
std::string pmt(unsigned int number, std::string const& streams, unsigned int programInfoLength = 0)
{
    return section(0x02, Bits().u(16, number).u(24, 0xC10000).u(16, 0xFFFF).u(16, programInfoLength).bytes() + streams);
}

// An entry takes 5 bytes plus its descriptors, whose size goes into the low bits beside four
// reserved ones.
std::string stream(unsigned int type, unsigned int pid, std::string const& descriptors = "")
{
    return Bits().u(8, type).u(16, 0xE000 | pid).u(16, 0xF000 | descriptors.size()).bytes() + descriptors;
}

/// Returns the streams as "PID:type:program:format identifier", in hexadecimal.
std::string listing(Demultiplexer::ElementaryStreams const& streams)
{
    std::ostringstream out;
    // The unary plus makes the stream type print as a number even if it is a character type.
    for (auto const& [pid, data] : streams)
        out << std::hex << ' ' << data.elementaryPID << ':' << +data.streamType << ':' << data.programNumber << ':'
            << data.formatIdentifier;
    // This removes the leading space, and on an empty list it does nothing.
    return out.str().erase(0, 1);
}

/// Puts the bytes behind each packet.
std::string spaced(std::string const& packets, std::string const& bytes)
{
    // The input has to consist of whole packets, because the cuts are made every 188 bytes.
    std::string all;
    for (std::size_t start = 0; start < packets.size(); start += PACKET_SIZE)
        all += packets.substr(start, PACKET_SIZE) + bytes;
    return all;
}

std::string payloadOf(std::string const& input, std::uint16_t pid, std::uint64_t maximumToSkip)
{
    // No call of initialize comes first, so the PID is read without any tables.
    return readToEnd(Demultiplexer(inPieces(input, 1000), maximumToSkip).enableSliceSource(pid, nullptr));
}

TEST(TransportStream, GivesTheStreamsThatFFmpegExtractsAlsoToSeveralThreads)
{
    Multiplex const multiplex("mpegts -muxrate 2M"); // The rate adds null packets and packets without
                                                     // payload.
    for (std::string const& between : {""s, "time"s, "GGGG"s, "parity G of 16 b"s, std::string(16, 'G')}) {
        SCOPED_TRACE(between);
        Demultiplexer demultiplexer(inPieces(spaced(multiplex.bytes, between), 1000), 0);
        EXPECT_EQ(listing(demultiplexer.initialize(PLENTY)), "100:2:1:0 101:3:1:0 102:3:1:0");
        std::vector<Source> parsers;
        // The demultiplexer gives PES packets, while ffmpeg extracted bare elementary streams, so
        // a parser has to take the headers off.
        for (std::uint16_t const pid : {0x100, 0x101, 0x102})
            parsers.emplace_back(new Essence::MPEG::PESParser(demultiplexer.enableSliceSource(pid, nullptr), 0, false));
        std::vector<std::future<std::string>> streams;
        for (Source const& parser : parsers)
            streams.push_back(std::async(std::launch::async, readToEnd, parser));
        for (std::size_t i = 0; i < streams.size(); ++i)
            EXPECT_TRUE(streams[i].get() == multiplex.streams[i]) << "stream " << i;
    }
}

TEST(TransportStream, IsNotMisledByFalseSyncBytesWhereItWasCut)
{
    // The fixed seed gives the same bytes in each run, so a failure can be repeated.
    std::minstd_rand random(1);
    for (std::size_t const sizeBetween : {0, 4, 16}) {
        std::string input, expected;
        for (int i = 0; i < 8; ++i) {
            std::string bytes(BODY_SIZE + sizeBetween, ' ');
            // About one byte in twenty is a false sync byte, both in the payload and between the
            // packets.
            for (char& byte : bytes)
                byte = random() % 20 == 0 ? 'G' : 'x';
            input += packet(0x100, bytes.substr(0, BODY_SIZE)) + bytes.substr(BODY_SIZE);
            // The first packet is not expected, since each cut removes at least its sync byte.
            expected += i > 0 ? bytes.substr(0, BODY_SIZE) : "";
        }
        // The last cut ends exactly where the second packet starts. The first cut leaves the most
        // to skip, 187 + 16 = 203 bytes, which is within the limit of 300.
        for (std::size_t cut = 1; cut <= PACKET_SIZE + sizeBetween; ++cut)
            ASSERT_EQ(payloadOf(input.substr(cut), 0x100, 300), expected)
                << cut << " bytes cut, " << sizeBetween << " between packets";
    }
}

TEST(TransportStream, PassesOverGapsAndEndsAtACut)
{
    std::string const start = times(6, packet(0x100, "a"));
    std::string const end = times(3, packet(0x100, "b"));
    // The gap of three bytes just meets the limit of 3, and the G in it must not pass for a
    // packet.
    EXPECT_EQ(payloadOf(start + "xGx" + end, 0x100, 3), "aaaaaabbb");
    // Here the four bytes stand before each packet as well as behind the last, and a limit of 0
    // must suffice.
    for (std::string const arrivalTime : {"time", "tGme"})
        EXPECT_EQ(payloadOf(arrivalTime + spaced(start, arrivalTime), 0x100, 0), "aaaaaa") << arrivalTime;
    // Zeros count as filling and are passed over whatever the limit is, whereas 500 other bytes
    // exceed even the largest one.
    for (std::uint64_t const maximumToSkip : {0, 2, 100}) {
        EXPECT_EQ(payloadOf(start + std::string(500, '\0') + end, 0x100, maximumToSkip), "aaaaaabbb");
        EXPECT_THAT(failureOf([&] { payloadOf(start + std::string(500, 'x') + end, 0x100, maximumToSkip); }),
            HasSubstr(L"InvalidFormat: Unable to find MPEG-2 Transport "
                      L"Stream data after "));
    }
    // Sizes 3, 4 and 5 end the input just before, at and just after the end of the packet header.
    for (std::size_t const size : {1, 3, 4, 5, 187})
        EXPECT_EQ(payloadOf(start + end.substr(0, size), 0x100, 0), "aaaaaa") << size << " bytes of the last packet";

    std::string tooLong = packet(0x100, "a");
    // The header still announces a payload, but a field of 1 + 183 bytes leaves none of the 184.
    // The position 0x5 is the byte behind the length.
    tooLong[4] = '\xB7';
    EXPECT_EQ(failureOf([&] { payloadOf(tooLong, 0x100, 0); }),
        L"InvalidFormat: Invalid Adaptation Length value (183) in the TS "
        L"packet at position: 0x5");
}

TEST(TransportStream, TellsTheListenerOfEachPacketOfItsPID)
{
    struct Listener : TSListener {
        // The position is that of the first byte behind the packet header. fieldSize includes the
        // length byte, which the slice in field lacks, so a payload of 2 bytes gives 182 and 181.
        void transportPacketRead(std::uint64_t position, TS_Header const* header, std::uint32_t fieldSize,
            std::unique_ptr<DataIO::Slice>& field, std::uint64_t payloadSize) override
        {
            std::ostringstream out;
            out << header->PID() << " at " << position << ": " << fieldSize << " ("
                << (field ? std::to_string(field->size()) : "null") << ") + " << payloadSize;
            calls.push_back(out.str());
        }
        std::vector<std::string> calls;
    } listener;

    Demultiplexer demultiplexer(
        inPieces(packet(32, std::string(184, 'a')) + packet(33, "b") + packet(32, "") + packet(32, "cd")), 0);
    Source const output = demultiplexer.enableSliceSource(32, &listener);
    // Enabling a PID again gives the same output, and the null pointer does not replace its
    // listener.
    EXPECT_EQ(demultiplexer.enableSliceSource(32, nullptr), output);
    EXPECT_EQ(output->skip(184), 184u);
    EXPECT_EQ(readToEnd(output), "cd");
    // The second packet, which starts at 188, belongs to PID 33 and is not reported. The third
    // starts at 376 and has no payload, yet it is reported.
    EXPECT_THAT(
        listener.calls, ElementsAre("32 at 4: 0 (null) + 184", "32 at 380: 184 (183) + 0", "32 at 568: 182 (181) + 2"));
}

TEST(TransportStream, SkipsAcrossPacketsWithoutPayload)
{
    Demultiplexer demultiplexer(inPieces(times(5, packet(32, "") + packet(32, "") + packet(32, "abc"))), 0);
    Source const output = demultiplexer.enableSliceSource(32, nullptr);
    // Four bytes are "abc" and the "a" of the next packet that has payload, with two empty packets
    // to cross on the way.
    EXPECT_EQ(output->skip(4), 4u);
    demultiplexer.disableSliceSource(32);
    // The rest of the packet already read still comes, while the three groups behind it do not.
    EXPECT_EQ(readToEnd(output), "bc");
}

TEST(TransportStream, LimitsOnlyTheQueueThatNobodyReads)
{
    // 115'000 * 184 is 21'160'000 bytes, a little above the 20'971'520 of 20 MiB.
    constexpr int COUNT = 115'000; // These packets have more than 20 MiB of payload.
    std::string const input = times(COUNT, packet(32, std::string(BODY_SIZE, 'a')));
    EXPECT_EQ(Demultiplexer(inPieces(input), 0).enableSliceSource(32, nullptr)->skip(~0ull), COUNT * BODY_SIZE);

    Demultiplexer demultiplexer(inPieces(input), 0);
    demultiplexer.enableSliceSource(32, nullptr);
    // PID 33 does not occur, so the search for it queues one packet after another for PID 32,
    // which nobody reads.
    EXPECT_EQ(failureOf([&] { readToEnd(demultiplexer.enableSliceSource(33, nullptr)); }),
        L"InvalidFormat:  Maximum cached size reached for PID: 32");
    // The queued packets survive the failure and the rest of the input follows them, so no byte is
    // missing.
    EXPECT_EQ(demultiplexer.enableSliceSource(32, nullptr)->skip(~0ull), COUNT * BODY_SIZE);
}

TEST(TransportStream, GivesAPESPacketAsSoonAsItsLastByteHasCome)
{
    std::string const others = times(8, packet(33, "picture"));
    // With a PES header of 9 bytes, 359 bytes of payload fill two packet bodies exactly, so no
    // filling hints at the end.
    for (std::size_t const size : {100, 2 * 184 - 9, 400}) { // Subtitles mostly fill whole transport packets.
        SCOPED_TRACE(size);
        std::string const subtitle = pesPacket(0xBD, std::string(size, '\0'));
        std::string packets;
        for (std::size_t start = 0; start < subtitle.size(); start += BODY_SIZE)
            packets += packet(32, subtitle.substr(start, BODY_SIZE), start == 0);
        // One transport packet per piece makes the offset below tell exactly which packet was read
        // last.
        Source const input = inPieces(times(3, others + packets), PACKET_SIZE);
        Essence::MPEG::PESParser parser(Demultiplexer(input, 0).enableSliceSource(32, nullptr), 0, false);
        for (int i = 1; i <= 3; ++i) {
            EXPECT_EQ(parser.skip(size), size);
            // The parser must know the end from the length in the PES header. If it waited for the
            // next start, the offset would already lie among the packets of PID 33.
            EXPECT_EQ(input->absoluteOffset(), i * (others + packets).size());
        }
    }
}

TEST(ProgramTables, ListTheStreamsOfAllProgramsAndLoseNoPESPacket)
{
    // The literal is split so that the B is not read as part of the hexadecimal escape. BSSD is
    // 42535344 in the listing.
    std::string const registration = "\x0A\x01x\x05\x05"
                                     "BSSDx"s; // Another descriptor comes first.
    // No table ever comes on PID 0x300, and that must not keep the other programs from being
    // listed.
    std::string const notRecorded = program(3, 0x300);
    // Program number 0 names the network PID and not a program.
    std::string const programs = pat(program(0, 0x10) + program(1, 0x100) + program(2, 0x200) + notRecorded);
    std::string const second = pmt(2, stream(0x06, 0x201, registration) + stream(0x81, 0x202, registration));
    std::string const first = pmt(1, "info" + stream(0x02, 0x101), 4);

    std::string input = packet(0x101, "end of a packet") + packet(0, programs.substr(9)); // Both were cut.
    // The table of program 2 comes before the PAT that names its PID and is not repeated, so it
    // has to be kept until then.
    input += packet(0x101, "one", START) + packet(0x200, second, START) + packet(0x101, "two");
    input += packet(0, programs.substr(0, 9), START) + packet(0, programs.substr(9));
    // The packet in which this table ends also starts the next, so it has a
    // pointer field.
    input += packet(0x100, first.substr(0, 8), START);
    // The table has 26 bytes, so the pointer field is 18, the number of bytes left of the first
    // copy. The second copy starts behind them without a pointer field of its own.
    input += packet(0x100, static_cast<char>(first.size() - 8) + first.substr(8) + first.substr(1), START);
    input += packet(0x101, "three");

    constexpr std::uint64_t ENOUGH = 4 * PACKET_SIZE;
    for (std::uint64_t const budget : {ENOUGH, PLENTY}) {
        Demultiplexer demultiplexer(inPieces(input), 0);
        // A second call must give the same list and must not cost any packets.
        for (int call = 0; call < 2; ++call)
            EXPECT_EQ(listing(demultiplexer.initialize(budget)), "101:2:1:0 201:6:2:42535344 202:81:2:0");
        // The payload ahead of the first unit start is dropped, and the three parts come out
        // although initialize read past them.
        EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0x101, nullptr)), "onetwothree");
    }
}

TEST(ProgramTables, LeaveNoOldPacketsToAStreamThatIsEnabledLate)
{
    std::string const tables =
        packet(0, pat(program(1, 0x100)), START) + packet(0x100, pmt(1, stream(2, 0x101)), START);
    Demultiplexer demultiplexer(inPieces(packet(0x102, "old", START) + tables + packet(0x102, "passed over") +
                                         packet(0x101, "picture") + packet(0x102, "new")),
        0);
    demultiplexer.initialize(PLENTY);
    // This read goes past "passed over" while 0x102 is not enabled. It also ends the time in which
    // "old" could still be fetched.
    demultiplexer.enableSliceSource(0x101, nullptr)->read(0);
    EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0x102, nullptr)), "new");
}

TEST(ProgramTables, AreNotSoughtBehindAFailureOfTheInput)
{
    std::string const tables =
        packet(0, pat(program(1, 0x100)), START) + packet(0x100, pmt(1, stream(2, 0x101)), START);
    // The tables come twice, so that the second call would have something to find if it simply
    // read on.
    Demultiplexer demultiplexer(failingOnce(inPieces(packet(0x101, "one", START) + times(2, tables), 100), 3), 0);
    EXPECT_EQ(exceptionOf([&] { demultiplexer.initialize(PLENTY); }), L"IOError");
    EXPECT_EQ(exceptionOf([&] { demultiplexer.initialize(PLENTY); }), L"InvalidState");
}

TEST(ProgramTables, RefuseLengthsThatDoNotAgree)
{
    std::string const good = packet(0, pat(program(1, 0x100)), START);
    auto const withPMT = [&](std::string const& table) { return good + packet(0x100, table, START); };
    struct {
        std::string input;
        wchar_t const* failure;
    } const cases[] = {
        {packet(0, pat(program(1, 0x100) + "x"), START), L"MPEG-2 PAT table has invalid section length"},
        {withPMT(section(0x02, "short")), L"MPEG-2 PMT table has invalid section length"},
        {withPMT(pmt(1, "x", 2)), L"MPEG-2 PMT table has invalid section length"},
        {withPMT(pmt(1, "", 100)), L"MPEG-2 PMT has invalid program info length."},
        {withPMT(pmt(1, stream(2, 0x101, "info").substr(0, 8))), L"<= remainingSectionLength: es_info_length in the"},
        {withPMT(pmt(1, stream(6, 0x101, "\x05\x04xyz"))), L"descriptor_length <= es_info_length: es_info_length in"},
        {good, L"NotEnoughData"},
        {times(2, packet(0x101, "x")) + good, L"PSI data after searching 200 bytes Current Offset: 0x178"},
    };
    // The budget is 200 bytes. In the last case the search gives up after two packets, at 376 or
    // 0x178, before it reaches the PAT.
    for (auto const& row : cases)
        EXPECT_THAT(failureOf([&] { Demultiplexer(inPieces(row.input), 0).initialize(200); }), HasSubstr(row.failure));

    // Another table or an overlong one is no error, and the next call reads on.
    Demultiplexer demultiplexer(inPieces(packet(0, section(0x42, "other"), START) + packet(0, "\0\0\xB3\xFE"s, START) +
                                         withPMT(pmt(1, stream(2, 0x101)))),
        0);
    // One demultiplexer serves the three calls. The length in the second packet is 0x3FE or 1022,
    // one more than a PAT section may have.
    for (char const* const streams : {"", "", "101:2:1:0"})
        EXPECT_EQ(listing(demultiplexer.initialize(0)), streams);
}

} // namespace
} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
