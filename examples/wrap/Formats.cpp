// How the analyzer of each kind of essence is set up.

#include "Formats.h"

#include "AVCAnalyzer.h"
#include "Watched.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/JPEG2000/JPEG2000Types.h>
#include <Quorvel/GenericContainer/ACES/ACESEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/AAC/AACEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG4/MPEG4EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/ProRes/ProResEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

namespace Wrap {

using namespace Quorvel::GenericContainer;

namespace {

using JPEG2000Analyzer = JPEG2000::JPEG2000EssenceAnalyzer;
using Reader = Quorvel::Templates::SharedPtr<Quorvel::DataIO::SliceReader>;

constexpr std::uint8_t FIRST_VIDEO_STREAM_ID = 0xE0;
constexpr std::uint8_t FIRST_AUDIO_STREAM_ID = 0xC0;

template <typename Kind, typename... Arguments>
Quorvel::Templates::SharedPtr<Kind> make(Arguments const&... arguments)
{
    return Quorvel::Templates::SharedPtr<Kind>(new Watched<Kind>(arguments...));
}

/// Returns the number by which the essence container labels of most mappings name the wrapping.
std::uint8_t wrappingScheme(Options const& options) { return options.clipWrapped() ? 2 : 1; }

Analyzer mpeg2Video(Stream const& stream, Options const& options)
{
    auto analyzer = make<MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer>(stream, false, FIRST_VIDEO_STREAM_ID);
    analyzer->wrappingScheme(wrappingScheme(options));
    analyzer->validate(true);
    return analyzer;
}

/// Validation stays off, because ordinary interlaced streams change their field order. A change of the raster, the
/// profile or the rate is refused all the same.
Analyzer avc(Stream const& stream, Options const& options)
{
    auto analyzer = make<AVCAnalyzer>(Reader(new Quorvel::DataIO::SliceReader(stream)), FIRST_VIDEO_STREAM_ID);
    analyzer->wrappingScheme(wrappingScheme(options));
    return analyzer;
}

Analyzer mpeg4Visual(Stream const& stream, Options const& options)
{
    auto analyzer = make<MPEG::MPEG4::MPEG4EssenceAnalyzer>(stream, FIRST_VIDEO_STREAM_ID);
    analyzer->wrappingScheme(wrappingScheme(options));
    analyzer->validate(true);
    return analyzer;
}

/// ffmpeg writes a wrong header version for some compression IDs.
Analyzer vc3(Stream const& stream, Options const& options)
{
    auto analyzer = make<VC3::VC3EssenceAnalyzer>(stream, options.editRate, VC3::DONT_SEARCH_SYNC_WORD);
    analyzer->wrappingScheme(wrappingScheme(options));
    analyzer->skipHeaderVersionValidation(true);
    return analyzer;
}

/// The stream does not state its depth. The 4:2:2 profiles have 10 bits, and the 4:4:4 profiles up to 12. Validation is
/// off, because ffmpeg writes 4:4:4 with bitstream_version 0, and colour codes that SMPTE RDD 36 reserves.
Analyzer proRes(Stream const& stream, Options const& options)
{
    constexpr int CHROMA_FORMAT_BYTE = 20;
    constexpr int CHROMA_FORMAT_444 = 3;
    Reader const reader(new Quorvel::DataIO::SliceReader(stream));
    auto start = reader->readAligned(CHROMA_FORMAT_BYTE + 1);
    unsigned int const depth = start->data()[CHROMA_FORMAT_BYTE] >> 6 == CHROMA_FORMAT_444 ? 12 : 10;
    reader->unget(std::move(start));

    auto analyzer = make<ProRes::ProResEssenceAnalyzer>(Stream(reader), depth);
    analyzer->wrappingScheme(wrappingScheme(options));
    analyzer->validate(false);
    return analyzer;
}

/// A codestream does not say what its components are. The cinema profiles have XYZ, and only Y'CbCr is subsampled.
JPEG2000Analyzer::ColorSpace guessColorSpace(Quorvel::DataIO::SliceReader& reader)
{
    constexpr int FIRST_CINEMA_PROFILE = 3;
    constexpr int LAST_CINEMA_PROFILE = 6;
    Quorvel::Essence::JPEG2000::ImageTileSize siz;
    reader.read(2, siz.chain); // SOC
    siz.load(reader, false);
    reader.unget(siz.chain);
    if (siz.rSiz >= FIRST_CINEMA_PROFILE && siz.rSiz <= LAST_CINEMA_PROFILE)
        return JPEG2000Analyzer::XYZ;
    bool const fullColour = siz.components.size() >= 3 && siz.components[1].xRSiz == 1 && siz.components[1].yRSiz == 1;
    return fullColour ? JPEG2000Analyzer::RGB : JPEG2000Analyzer::YCBCR;
}

Analyzer jpeg2000(Stream const& stream, Options const& options)
{
    Reader const reader(new Quorvel::DataIO::SliceReader(stream));
    auto const scheme = options.clipWrapped() ? JPEG2000Analyzer::CLIP_WRAPPING : JPEG2000Analyzer::FRAME_WRAPPING;
    auto analyzer = make<JPEG2000Analyzer>(Stream(reader), Rate(0), scheme, guessColorSpace(*reader), false);
    analyzer->validate(true);
    return analyzer;
}

Analyzer aces(Stream const& stream, Options const& options)
{
    auto analyzer = make<ACES::ACESEssenceAnalyzer>(stream);
    analyzer->wrappingScheme(wrappingScheme(options));
    return analyzer;
}

Analyzer dv(Stream const& stream, Options const& options)
{
    auto analyzer = make<DV::DVEssenceAnalyzer>(stream, nullptr);
    analyzer->wrappingScheme(wrappingScheme(options));
    return analyzer;
}

Analyzer wave(Stream const& stream, Options const& options)
{
    auto analyzer = make<Wave::WaveEssenceAnalyzer>(stream);
    analyzer->wrappingScheme(wrappingScheme(options));
    return analyzer;
}

Analyzer mpegAudio(Stream const& stream, Options const& options)
{
    auto analyzer = make<MPEG::ESAudio::ESAudioEssenceAnalyzer>(stream, false, FIRST_AUDIO_STREAM_ID);
    analyzer->wrappingScheme(wrappingScheme(options));
    return analyzer;
}

Analyzer aac(Stream const& stream, Options const& options)
{
    auto analyzer = make<MPEG::AAC::AACEssenceAnalyzer>(stream);
    analyzer->wrappingScheme(wrappingScheme(options));
    return analyzer;
}

constexpr Format FORMATS[] = {
    {".m2v", mpeg2Video},
    {".h264", avc},
    {".m4v", mpeg4Visual},
    {".vc3", vc3},
    {".prores", proRes},
    {".j2c", jpeg2000},
    {".exr", aces},
    {".dv", dv},
    {".wav", wave, true},
    {".mp2", mpegAudio},
    {".aac", aac},
};

} // namespace

std::span<Format const> formats() { return FORMATS; }

} // namespace Wrap
