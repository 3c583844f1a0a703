/*
 * Feeds program streams, some multiplexed by ffmpeg and some built by hand, to the demultiplexer
 * and checks which stream ids it lists, which payload comes out and which exception ends a bad
 * input. A test joins headers and packets into one string, cuts it into slices with inPieces and
 * reads the outputs with readToEnd. The outputs of one demultiplexer share its input, so reading
 * one of them queues or drops packets of the others. Many expectations therefore depend on the
 * order of initialize, enableSliceSource and the first read.
 */
#include <Quorvel/GenericContainer/MPEG/MPEGPS/Demultiplexer.h>

#include "Multiplexes.h"

#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGPS/PSListener.h>
#include <Support/Bits.h>
#include <Support/Failure.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

#include <future>
#include <initializer_list>

namespace Quorvel::GenericContainer::MPEG::MPEGPS {
namespace {

using namespace Tests;
using namespace std::string_literals;
using testing::ElementsAre;

using StreamIds = std::set<std::uint8_t>;

// The fixed part takes 6 bytes and a stream id 3 more, so a header for one stream has a body of 9
// bytes. The set yields the ids in ascending order and without duplicates.
std::string systemHeader(StreamIds const& streamIds)
{
    Bits bits;
    bits.u(24, 0xFFFFFF).u(6, 1).u(5, 0b00001).u(5, 1).u(8, 0xFF); // rate, one sound, flags, one video, reserved
    // Of the three one-bits, two are markers and the last sets the unit of the buffer size to 1024
    // bytes, of which there are 10.
    for (std::uint8_t const streamId : streamIds)
        bits.u(8, streamId).u(3, 0b111).u(13, 10);
    return plainPacket(0xBB, bits.bytes());
}

TEST(ProgramStream, GivesTheStreamsThatFFmpegExtractsAlsoToSeveralThreads)
{
    struct {
        char const* format;
        StreamIds streamIds;
    } const cases[] = {
        {"vob", {0xC0, 0xC1, 0xE0}},
        {"dvd", {0xB8, 0xB9, 0xBD, 0xBE, 0xBF, 0xC0, 0xC1, 0xE0}},
        {"mpeg", {0xC0, 0xC1, 0xE0}},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.format);
        Multiplex const multiplex(row.format);
        std::vector<Source> outputs;
        {
            // The demultiplexer is destroyed at the end of this block, before a thread starts, so
            // the sources must keep alive what they read from.
            Demultiplexer demultiplexer(inPieces(multiplex.bytes, 1000), 0);
            EXPECT_EQ(demultiplexer.initialize(0), row.streamIds);
            // The ids must stand in the order of multiplex.streams, because the results are
            // compared by index.
            for (std::uint8_t const streamId : {0xE0, 0xC0, 0xC1})
                outputs.push_back(demultiplexer.enableSliceSource(streamId));
        }
        std::vector<std::future<std::string>> streams;
        for (Source const& output : outputs)
            streams.push_back(std::async(std::launch::async, readToEnd, output));
        // Comparing inside EXPECT_TRUE keeps a failure from printing two whole streams.
        for (std::size_t i = 0; i < streams.size(); ++i)
            EXPECT_TRUE(streams[i].get() == multiplex.streams[i]) << "stream " << i;
    }
}

TEST(ProgramStream, EndsNoAnalyzerQuietlyOnceItsInputHasFailed)
{
    // Both analyzers draw on one input, which fails while the first of them reads. That one gets
    // the IOError itself. The other must get InvalidState, since a normal end would make a
    // shortened stream look complete.
    Demultiplexer demultiplexer(failingOnce(inPieces(Multiplex("vob").bytes, 10'000), 5), 0);
    MPEG2Video::MPEG2VideoEssenceAnalyzer pictures(demultiplexer.enableSliceSource(0xE0), false, 0xE0);
    ESAudio::ESAudioEssenceAnalyzer sound(demultiplexer.enableSliceSource(0xC0), false, 0xC0);
    EditUnit unit;
    // The pictures must be read first, because the expectation below ties the IOError to them.
    for (EssenceAnalyzer* const analyzer : std::initializer_list<EssenceAnalyzer*>{&pictures, &sound}) {
        auto const readAll = [&] {
            while (analyzer->nextEditUnit(unit)) {
            }
        };
        EXPECT_EQ(exceptionOf(readAll), analyzer == &pictures ? L"IOError" : L"InvalidState");
        EXPECT_EQ(exceptionOf(readAll), L"InvalidState");
    }
}

TEST(ProgramStream, LooksForNoStreamsBehindAFailureOfItsInput)
{
    // The input fails once and would then go on, so the second call shows that the demultiplexer
    // itself remembers the failure.
    Demultiplexer demultiplexer(failingOnce(inPieces(pesPacket(0xE0, "payload") + packHeader(), 5), 3), 0);
    EXPECT_EQ(exceptionOf([&] { demultiplexer.initialize(100); }), L"IOError");
    EXPECT_EQ(exceptionOf([&] { demultiplexer.initialize(100); }), L"InvalidState");
}

TEST(ProgramStream, LosesNothingInFrontOfTheSystemHeaderOrWithoutOne)
{
    // The stream begins in the middle of a video packet. Start code 0x02 belongs to a slice and
    // must not be taken for the start of a packet.
    std::string const endOfPacket = "ice" + startCode(0x02) + "\xFF\xFFslice";
    std::string const start = endOfPacket + pesPacket(0xE0, "one") + packHeader() + pesPacket(0xC0, "sound");
    std::string const end = packHeader() + pesPacket(0xE0, "two");
    // The three endings are a system header with an end code, no system header at all, and a pack
    // header cut after 7 bytes.
    for (std::string const& stream : {start + packHeader() + systemHeader({0xE0}) + end + startCode(0xB9), start + end,
             start + end + packHeader().substr(0, 7)}) {
        Demultiplexer demultiplexer(inPieces(stream), 0);
        EXPECT_THAT(demultiplexer.initialize(100), ElementsAre(0xC0, 0xE0));
        // The packets that initialize had to read while it looked for streams must still come out
        // here, so "one" stands before "two".
        EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0xE0)), "onetwo");
        EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0xC0)), "sound");
    }
}

TEST(ProgramStream, LeavesNoOldPacketsToAStreamThatIsEnabledLate)
{
    // "old" lies before the system header, where initialize reads it. "passed over" lies between
    // the header and the first picture.
    Demultiplexer demultiplexer(
        inPieces(packHeader() + pesPacket(0xC0, "old") + systemHeader({0xE0}) + pesPacket(0xC0, "passed over") +
                 pesPacket(0xE0, "picture") + pesPacket(0xC0, "new")),
        0);
    demultiplexer.initialize(0);
    // This read moves the input on to "picture". Had 0xC0 been enabled before it, "passed over"
    // would have been queued for that output.
    demultiplexer.enableSliceSource(0xE0)->read(0);
    EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0xC0)), "new");
}

TEST(ProgramStream, LosesOnlyThePacketThatIsDamaged)
{
    // Each slice takes 4 + 7 = 11 bytes, so the payload has 22, and the start codes in it are no
    // packet starts.
    std::string const slices = startCode(0x01) + "\xFF\xFFslice" + startCode(0x02) + "\xFF\xFFslice";
    std::string const next = packHeader() + pesPacket(0xE0, "next");
    for (std::size_t const size : {0, 4, 12, 20}) {
        SCOPED_TRACE(size);
        // As next.size() - 4 is the size of the headers, exactly size bytes of payload remain.
        // With 12 these are the first slice and one zero, which then stands right before the zeros
        // of the next start code and must still count as payload.
        std::string const withoutEnd = (packHeader() + pesPacket(0xE0, slices)).erase(next.size() - 4 + size);
        std::string const withoutStart = slices.substr(size);
        // The suffix in ""s gives both pairs the same type, which the initializer list needs.
        for (auto const& [damaged, payload] :
            {std::pair(withoutEnd, slices.substr(0, size)), std::pair(withoutStart, ""s)}) {
            // The bytes that a cut packet still has are kept, whereas a payload without its header
            // is dropped. The limit of 100 leaves room to skip up to 22 such bytes.
            Demultiplexer demultiplexer(inPieces(next + damaged + next + next), 100);
            EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0xE0)), "next" + payload + "nextnext");
        }
    }
}

TEST(ProgramStream, TakesNoSoundForThePackBehindIt)
{
    // The payload itself begins with a pack start code, which a search for the next pack must not
    // stop at.
    std::string const sound = startCode(0xBA) + "sound of a Video CD, which has zeros behind it";
    std::string const packet = pesPacket(0xC0, sound), next = packHeader() + pesPacket(0xC0, "next");
    // The first packet is whole but has 20 zeros behind it. The second lacks its last 9 bytes, so
    // its length reaches into the next pack.
    for (auto const& [packets, payload] : {std::pair(packet + std::string(20, '\0'), sound),
             std::pair(packet.substr(0, packet.size() - 9), sound.substr(0, sound.size() - 9))}) {
        Demultiplexer demultiplexer(inPieces(packets + next), 100);
        EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0xC0)), payload + "next");
    }
}

TEST(ProgramStream, LosesNoPacketBehindAPackHeaderThatHasLostBytes)
{
    // The sizes run from the bare start code to a header that lacks one byte. The skip limit is 0,
    // so the packet has to be found without skipping.
    for (std::size_t size = 4; size < packHeader().size(); ++size) {
        std::string const damaged = packHeader().substr(0, size) + pesPacket(0xE0, "one");
        Demultiplexer demultiplexer(inPieces(damaged + packHeader() + pesPacket(0xE0, "two")), 0);
        EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0xE0)), "onetwo") << size;
    }
}

TEST(ProgramStream, ReadsAheadNoMoreThanItsLimit)
{
    std::string const pack = packHeader() + pesPacket(0xE0, std::string(60'000, 'v'));
    // Id 0xB9 stands for all video streams, so the header does not tell which ones exist and the
    // demultiplexer has to look. The packs hold 200 * 60'000 = 12'000'000 bytes of video, and 0xE1
    // behind them lies beyond the limit.
    Source const input = inPieces(packHeader() + systemHeader({0xB9}) + times(200, pack) + pesPacket(0xE1, "late"));
    Demultiplexer demultiplexer(input, 0);
    EXPECT_THAT(demultiplexer.initialize(0), ElementsAre(0xB9, 0xE0));
    EXPECT_FALSE(input->endOfStream());
    // What was read ahead must not be lost, so the count covers the video from its first byte.
    EXPECT_EQ(demultiplexer.enableSliceSource(0xE0)->skip(~0ull), 200u * 60'000);
}

TEST(ProgramStream, TellsTheListenerOfHeadersAndPrivateStreams)
{
    struct Listener : PSListener {
        void systemHeaderRead(std::uint8_t const* header) override { note("system", header[3] == 0xBB); }
        void mpeg1PackHeaderRead(std::uint8_t const* header) override { note("pack 1", header[4] == 0x21); }
        void mpeg2PackHeaderRead(std::uint8_t const* header) override { note("pack 2", header[3] == 0xBA); }
        void scanStarted() override { note("started"); }
        void scanFinished() override { note("finished"); }
        void endOfStreamReached() override { note("end"); }
        // Returning true takes the packet away from the output, while false leaves it there. That
        // is why "refused" comes out below and "a" does not.
        bool privateStreamPacketRead(unsigned int, std::uint8_t, DataIO::Chain& payload, StreamIds& ids) override
        {
            note(bytesOf(payload));
            ids.insert(0x80);
            return bytesOf(payload) != "refused";
        }
        // A header pointer that does not point to the start code leaves "wrong" in the list
        // instead of the name of the call.
        void note(std::string const& call, bool rightBytes = true) { calls.push_back(rightBytes ? call : "wrong"); }
        std::vector<std::string> calls;
    } listener;

    // The byte 0x21 and seven more behind the second pack start code form an MPEG-1 pack header of
    // 12 bytes.
    std::string const stream = packHeader() + systemHeader({0xBD, 0xBF}) + pesPacket(0xBD, "refused") +
                               plainPacket(0xBF, "navigation") + pesPacket(0xBD, "a") + startCode(0xBA) +
                               "\x21......." + pesPacket(0xBD, "b") + pesPacket(0xBD, "c");
    Demultiplexer demultiplexer(inPieces(stream), 0);
    demultiplexer.listener(&listener);
    EXPECT_THAT(demultiplexer.initialize(0), ElementsAre(0x80, 0xBD, 0xBF));
    // This reads on over the MPEG-1 pack header to "b", which goes to the listener.
    demultiplexer.readPrivateItem(0xBD, 0);
    // Once the output is enabled, "c" goes there and the listener does not hear of it.
    EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0xBD)), "refusedc");
    EXPECT_THAT(listener.calls,
        ElementsAre("pack 2", "system", "started", "refused", "navigation", "a", "finished", "pack 1", "b", "end"));
}

TEST(ProgramStream, EndsADisabledOutputWithoutReadingOn)
{
    // Small pieces of 20 bytes let endOfStream show below how far the input has been read.
    Source const input =
        inPieces(packHeader() + pesPacket(0xE0, "one") + times(99, pesPacket(0xC0, "s")) + pesPacket(0xE0, "two"), 20);
    Demultiplexer demultiplexer(input, 0);
    Source const first = demultiplexer.enableSliceSource(0xE0);
    EXPECT_EQ(demultiplexer.enableSliceSource(0xE0), first);
    // Reading up to the first sound packet puts "one" into the queue of 0xE0.
    demultiplexer.enableSliceSource(0xC0)->read(0);
    demultiplexer.disableSliceSource(0xE0);
    // Disabling a stream that was never enabled must do nothing.
    demultiplexer.disableSliceSource(0xE5);
    // The disabled output still gives what was queued and then ends. If it read on, it would pass
    // the 99 sound packets and reach "two".
    EXPECT_EQ(readToEnd(first), "one");
    EXPECT_FALSE(input->endOfStream());
    EXPECT_EQ(readToEnd(demultiplexer.enableSliceSource(0xE0)), "two");
}

TEST(ProgramStream, RefusesDamageButTakesACutForTheEnd)
{
    std::string const good = packHeader() + pesPacket(0xE0, "one");
    // The temporary demultiplexer lives until readToEnd has returned. Its limit of 2 is one less
    // than the three bytes of garbage below.
    auto const video = [](std::string const& stream) {
        return readToEnd(Demultiplexer(inPieces(stream), 2).enableSliceSource(0xE0));
    };
    // The header length of 9 has no bytes behind it in its packet, and the system header has 5
    // bytes where its fixed part alone needs 6.
    struct {
        char const* name;
        std::string damage;
        wchar_t const* exception;
    } const cases[] = {
        {"garbage", "xxx", L"NotFound"},
        {"a header longer than its packet", plainPacket(0xE0, "\x80\x00\x09"s), L"InvalidFormat"},
        {"a packet without length", startCode(0xE0) + "\0\0\x80\0\0"s, L"InvalidFormat"},
        {"a short system header", plainPacket(0xBB, "12345"), L"InvalidFormat"},
    };
    for (auto const& row : cases)
        EXPECT_EQ(exceptionOf([&] { video(good + row.damage + good); }), row.exception) << row.name;

    std::size_t const headers = good.size() - 3;
    // Up to the end of the headers the cut packet adds nothing. Two bytes further on, max(size,
    // headers) - headers is 2 and "on" is expected behind "one".
    for (std::size_t size = 0; size < good.size(); ++size)
        EXPECT_EQ(video(good + good.substr(0, size)), "one" + "one"s.substr(0, std::max(size, headers) - headers));
}

} // namespace
} // namespace Quorvel::GenericContainer::MPEG::MPEGPS
