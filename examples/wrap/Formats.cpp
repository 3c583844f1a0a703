// How the analyzer of each kind of essence is set up.

#include "Formats.h"

#include "../jobs/AVCAnalyzer.h"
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

constexpr std::uint8_t FRAME_WRAPPING = 1;
constexpr std::uint8_t CLIP_WRAPPING = 2;
constexpr std::uint8_t FIRST_VIDEO_STREAM_ID = 0xE0;
constexpr std::uint8_t FIRST_AUDIO_STREAM_ID = 0xC0;

/// Makes an analyzer that validates its input and has the wrapping of the layout.
template <typename Kind, typename... Arguments>
Quorvel::Templates::SharedPtr<Kind> make(Options const& options, Arguments const&... arguments)
{
    Quorvel::Templates::SharedPtr<Kind> analyzer(new Watched<Kind>(arguments...));
    analyzer->wrappingScheme(options.clipWrapped() ? CLIP_WRAPPING : FRAME_WRAPPING);
    analyzer->validate(true);
    return analyzer;
}

/// Makes an analyzer that needs nothing but the further arguments of its constructor.
template <typename Kind, auto... ARGUMENTS>
Analyzer plain(Stream const& stream, Options const& options)
{
    return make<Kind>(options, stream, ARGUMENTS...);
}

/// Validation stays off, because ordinary interlaced streams change their field order. A change of the raster, the
/// profile or the rate is refused all the same.
Analyzer avc(Stream const& stream, Options const& options)
{
    auto analyzer =
        make<Jobs::AVCAnalyzer>(options, Reader(new Quorvel::DataIO::SliceReader(stream)), FIRST_VIDEO_STREAM_ID);
    analyzer->validate(false);
    return analyzer;
}

/// ffmpeg writes a wrong header version for some compression IDs.
Analyzer vc3(Stream const& stream, Options const& options)
{
    auto analyzer = make<VC3::VC3EssenceAnalyzer>(options, stream, options.editRate, VC3::DONT_SEARCH_SYNC_WORD);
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

    auto analyzer = make<ProRes::ProResEssenceAnalyzer>(options, Stream(reader), depth);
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
    Analyzer analyzer(new Watched<JPEG2000Analyzer>(Stream(reader), 0, scheme, guessColorSpace(*reader), false));
    analyzer->validate(true);
    return analyzer;
}

constexpr Format FORMATS[] = {
    {".m2v", plain<MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer, /*d10*/ false, FIRST_VIDEO_STREAM_ID>},
    {".h264", avc},
    {".m4v", plain<MPEG::MPEG4::MPEG4EssenceAnalyzer, FIRST_VIDEO_STREAM_ID>},
    {".vc3", vc3},
    {".prores", proRes},
    {".j2c", jpeg2000},
    {".exr", plain<ACES::ACESEssenceAnalyzer>},
    {".dv", plain<DV::DVEssenceAnalyzer, /*listener*/ nullptr>},
    {".wav", plain<Wave::WaveEssenceAnalyzer>, /*hasOwnHeader*/ true},
    {".mp2", plain<MPEG::ESAudio::ESAudioEssenceAnalyzer, /*constantFrameSize*/ false, FIRST_AUDIO_STREAM_ID>},
    {".aac", plain<MPEG::AAC::AACEssenceAnalyzer>},
};

} // namespace

std::span<Format const> formats() { return FORMATS; }

} // namespace Wrap
