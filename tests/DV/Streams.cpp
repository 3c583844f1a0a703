/*
 * ffmpeg makes the DV streams from a test picture and sine tones, and soundOf has it decode one
 * pair of such a stream again, so that tests compare with a second implementation.
 */
#include "Streams.h"

#include <Support/Essence.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

namespace Quorvel::Tests::DV {

std::string const& streamOf(Format format)
{
    std::string const sound = " -f lavfi -i 'aevalsrc=sin(2000*t)|sin(5000*t):s=48000'";
    std::string const moreSound = " -f lavfi -i 'aevalsrc=sin(300*t)|sin(700*t):s=48000' -map 0 -map 1 -map 2";
    // The rows are in the order of Format, whose value is the index, so a new format needs its row
    // at the same place. Each duration gives five pictures: 0.2 s at 25 a second, or 0.1 s at 50.
    std::string const arguments[] = {
        "720x576:r=25:d=0.2" + sound + " -pix_fmt yuv420p -aspect 4:3",
        "720x480:r=30000/1001:d=0.16" + sound + " -pix_fmt yuv411p -aspect 4:3",
        "720x576:r=25:d=0.2" + sound + moreSound + " -pix_fmt yuv422p -aspect 16:9",
        "1440x1080:r=25:d=0.2" + sound + " -pix_fmt yuv422p -aspect 16:9",
        "960x720:r=50:d=0.1 -pix_fmt yuv422p -aspect 16:9",
        "960x720:r=60000/1001:d=0.08 -pix_fmt yuv422p -aspect 16:9",
    };
    return encodedOnce("-f lavfi -i testsrc2=s=" + arguments[format] + " -t 0.22 -timecode 10:00:00:00 -f dv");
}

std::string soundOf(Format format, unsigned int pair)
{
    TemporaryFolder const folder;
    writeString(folder / L"in.dv", streamOf(format));
    return encoded("-i " + shellWord(folder / L"in.dv") + " -map 0:a:" + std::to_string(pair) + " -f s16le");
}

std::string withInEveryChannelFrame(std::string stream, std::size_t offset, std::string const& bytes)
{
    // As many bytes are replaced as are written, so the offsets of later channel frames stay
    // right.
    for (; offset < stream.size(); offset += CHANNEL_FRAME)
        stream.replace(offset, bytes.size(), bytes);
    return stream;
}

} // namespace Quorvel::Tests::DV
