/*
 * Provides test input in two ways. The constructor lets ffmpeg write a multiplex and then copies
 * each stream out of it without encoding again, so that a demultiplexer's result can be compared
 * byte by byte. The functions build single packets, pesPacket() by way of plainPacket().
 */
#include "Multiplexes.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Support/Bits.h>
#include <Support/Programs.h>
#include <Support/Slices.h>
#include <Support/TemporaryFolder.h>

namespace Quorvel::Tests {

Multiplex::Multiplex(std::string const& format)
{
    TemporaryFolder const folder;
    std::wstring const file = ffmpeg(
        PICTURES + "-f lavfi -i sine=r=48000 -t 2 -map 0 -map 1 -map 1 -bf 2 -c:v mpeg2video -c:a mp2 -f " + format,
        folder / L"multiplex");
    auto const all = readFile(file);
    bytes.assign(all.begin(), all.end());
    std::string const copy = "-i " + shellWord(file) + " -c copy ";
    streams = {encoded(copy + "-map 0:v -f mpeg2video"), encoded(copy + "-map 0:a:0 -f mp2"),
        encoded(copy + "-map 0:a:1 -f mp2")};
}

std::string plainPacket(int streamId, std::string const& body)
{
    return startCode(streamId) + Bits().u(16, body.size()).bytes() + body;
}

std::string pesPacket(int streamId, std::string const& payload)
{
    // The three header bytes count towards the packet length, so a payload of 3 bytes gives 6.
    return plainPacket(streamId, Bits().u(2, 0b10).u(14, 0).u(8, 0).bytes() + payload);
}

std::string packHeader()
{
    return startCode(0xBA) + Bits().u(2, 0b01).u(46, ~0ull).u(24, ~0ull).u(5, 0x1F).u(3, 1).u(8, 0xFF).bytes();
}

} // namespace Quorvel::Tests
