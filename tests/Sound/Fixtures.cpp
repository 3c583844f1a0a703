/*
 * Makes the input of the sound tests and takes files apart again: WAVE chunks, noise, ffmpeg's
 * output, the packets of an MXF file and a source that fails at one byte. Bytes travel as strings,
 * so one helper's result can be the next one's argument and be compared directly. The same size
 * and seed give the same noise, so a test can make it again instead of keeping it.
 */
#include "Fixtures.h"

#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <random>

namespace Quorvel::Tests {

std::string WaveFormat::fields() const
{
    return le16(tag) + le16(channels) + le32(rate) + le32(rate * frameSize()) + le16(frameSize()) + le16(bits);
}

// The extension has 22 bytes: 2 for the valid bits, 4 for the channel mask and 16 for the
// sub-format, whose first four hold the tag. The substr(2) drops the plain tag.
std::string WaveFormat::extensibleFields(unsigned validBits) const
{
    return le16(0xFFFE) + fields().substr(2) + le16(22) + le16(validBits) + le32(0) + le32(tag) +
           "\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71"s;
}

std::string waveOf(std::string const& chunks) { return chunk("RIFF", "WAVE" + chunks); }

std::string waveOf(WaveFormat const& format, std::string const& sound)
{
    return waveOf(chunk("fmt ", format.fields()) + chunk("data", sound));
}

std::string noise(std::size_t size, unsigned seed)
{
    std::minstd_rand random(seed);
    std::string bytes(size, '\0');
    for (char& byte : bytes)
        byte = static_cast<char>(1 + random() % 255);
    return bytes;
}

std::string tones(std::string const& output)
{
    return "-f lavfi -i 'aevalsrc=sin(2765*t)|sin(5000*t):s=48000,atrim=end_sample=9610' " + output;
}

std::vector<std::string> packetsOf(std::string const& mxf, std::string const& keyEnd, bool whole)
{
    std::vector<std::string> found;
    DataIO::Memory::MemoryDataSource source(reinterpret_cast<std::uint8_t const*>(mxf.data()), mxf.size());
    KLV::Reader reader(source);
    while (!source.endOfStream()) {
        std::uint64_t const start = source.absoluteOffset();
        std::uint64_t skipped = 0;
        auto packet = reader.nextKLV(skipped, 0);
        // The start of the value must be noted before the packet is destroyed, for that moves the
        // source to the packet's end.
        std::uint64_t const from = whole ? start : source.absoluteOffset();
        packet.reset();
        if (mxf.substr(start + 8, 4 + keyEnd.size()) == "\x0D\x01\x03\x01" + keyEnd)
            found.push_back(mxf.substr(from, source.absoluteOffset() - from));
    }
    return found;
}

std::string const& d10ByFfmpeg()
{
    // 30 Mbit/s at 30000/1001 pictures a second make 1001000 bits a picture, so the buffer holds
    // exactly one.
    return encodedOnce(
        tones("-f lavfi -i color=s=720x512:r=30000/1001:d=0.2 -c:v mpeg2video -g 1 -pix_fmt yuv422p -b:v 30M "
              "-minrate 30M -maxrate 30M -bufsize 1001000 -rc_init_occupancy 1001000 -flags +ildct+low_delay "
              "-c:a pcm_s24le -timecode 10:00:00:00 -f mxf_d10"));
}

std::vector<std::string> elementsByFfmpeg() { return packetsOf(d10ByFfmpeg(), "\x06\x01\x10"); }

std::uint64_t ScratchedSource::read(std::uint8_t* buffer, std::uint64_t size)
{
    std::uint64_t const upToScratch = scratch - absoluteOffset(); // wraps behind it
    if (upToScratch == 0) {
        skip(countsFailures ? size : 0);
        QUORVEL_THROW(IOError, "The medium cannot be read.");
    }
    // A request across the scratch is cut short before it, so the bytes in front still arrive and
    // the next request fails.
    return BytesDataSource::read(buffer, std::min(size, upToScratch));
}

std::string concatenated(std::vector<std::string> const& pieces)
{
    std::string all;
    for (std::string const& piece : pieces)
        all += piece;
    return all;
}

} // namespace Quorvel::Tests
