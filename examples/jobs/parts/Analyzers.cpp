#include "Analyzers.h"

#include "AVCAnalyzer.h"
#include "Slices.h"
#include "SteadyAnalyzers.h"
#include "WatchedAnalyzer.h"
#include "WaveHeader.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/JPEG2000/JPEG2000Types.h>
#include <Quorvel/GenericContainer/ACES/ACESEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/AAC/AACEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG4/MPEG4EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/GenericContainer/S436M/VBIDataAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

#include <stdexcept>
#include <string_view>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::GenericContainer;

Analyzer watch(Analyzer const& analyzer, Bytes const& stream)
{
    bool const isWatched = dynamic_cast<WatchedAnalyzer const*>(analyzer.get());
    return isWatched ? analyzer : Analyzer(new WatchedAnalyzer(analyzer, stream));
}

namespace {

using Reader = Templates::SharedPtr<DataIO::SliceReader>;

constexpr std::uint8_t FIRST_VIDEO_STREAM_ID = 0xE0;
constexpr std::uint8_t FIRST_AUDIO_STREAM_ID = 0xC0;

template <typename Kind, typename... Arguments>
Templates::SharedPtr<Kind> make(unsigned char scheme, Arguments const&... arguments)
{
    Templates::SharedPtr<Kind> analyzer(new Kind(arguments...));
    analyzer->wrappingScheme(scheme);
    analyzer->validate(true); // Otherwise a stream that changes its format would end there, without an exception.
    return analyzer;
}

/// Proposes the rate to an analyzer that takes it from the host where the stream has none.
Analyzer withRate(Analyzer const& analyzer, Rate const& rate)
{
    if (rate != 0)
        analyzer->editRate(rate);
    return analyzer;
}

/// Validation stays off, because ordinary interlaced streams change their field order. A change of the raster, the
/// profile or the rate is refused all the same.
Analyzer avc(Bytes const& stream, Rate const& rate, unsigned char scheme, bool isIntra)
{
    auto const analyzer = make<AVCAnalyzer>(scheme, Reader(new DataIO::SliceReader(stream)), FIRST_VIDEO_STREAM_ID);
    analyzer->validate(false);
    if (isIntra)
        analyzer->rp2027_2007_Constraints(true, /*forceRP2027SampledHeight*/ false);
    return withRate(analyzer, rate);
}

/// Some encoders write a wrong header version for some compression IDs.
Analyzer vc3(Bytes const& stream, Rate const& rate, unsigned char scheme)
{
    auto const analyzer = make<VC3::VC3EssenceAnalyzer>(scheme, stream, rate, VC3::DONT_SEARCH_SYNC_WORD);
    analyzer->skipHeaderVersionValidation(true);
    return analyzer;
}

/// The stream does not state its depth. The 4:2:2 profiles have 10 bits, and the 4:4:4 profiles up to 12. Validation is
/// off, because ffmpeg writes 4:4:4 with bitstream_version 0, and colour codes that SMPTE RDD 36 reserves.
Analyzer proRes(Bytes const& stream, Rate const& rate, unsigned char scheme)
{
    constexpr int CHROMA_FORMAT_BYTE = 20;
    constexpr int CHROMA_FORMAT_444 = 3;
    Reader const reader(new DataIO::SliceReader(stream));
    auto start = reader->readAligned(CHROMA_FORMAT_BYTE + 1);
    unsigned int const depth = start->data()[CHROMA_FORMAT_BYTE] >> 6 == CHROMA_FORMAT_444 ? 12 : 10;
    reader->unget(std::move(start));

    auto const analyzer = make<ProResAnalyzer>(scheme, Bytes(reader), depth);
    analyzer->validate(false);
    return withRate(analyzer, rate);
}

/// JP2 files have some boxes around their codestream.
constexpr std::uint64_t MAXIMUM_SIZE_OF_BOXES = 4096;

/// Returns the size of the boxes in front of the first codestream, which is 0 where the stream is no JP2 file.
std::uint64_t sizeOfBoxes(DataIO::SliceReader& stream)
{
    constexpr std::string_view SIGNATURE("\0\0\0\x0CjP  ", 8);
    constexpr std::string_view SOC_AND_SIZ = "\xFF\x4F\xFF\x51";
    auto const bytes = peek(stream, MAXIMUM_SIZE_OF_BOXES);
    std::string_view const text(reinterpret_cast<char const*>(bytes->data()), bytes->size());
    auto const codestream = text.find(SOC_AND_SIZ);
    return text.starts_with(SIGNATURE) && codestream != text.npos ? codestream : 0;
}

/// A codestream does not say what its components are. The cinema profiles have XYZ, and only Y'CbCr is subsampled.
JPEG2000Analyzer::ColorSpace guessColorSpace(DataIO::SliceReader& stream, std::uint64_t codestreamOffset)
{
    constexpr int FIRST_CINEMA_PROFILE = 3;
    constexpr int LAST_CINEMA_PROFILE = 6;
    constexpr int SOC_SIZE = 2;
    DataIO::Chain before;
    stream.read(codestreamOffset + SOC_SIZE, before);
    Essence::JPEG2000::ImageTileSize siz;
    siz.load(stream, false);
    stream.unget(siz.chain);
    stream.unget(before);
    if (siz.rSiz >= FIRST_CINEMA_PROFILE && siz.rSiz <= LAST_CINEMA_PROFILE)
        return JPEG2000Analyzer::XYZ;
    bool const fullColour = siz.components.size() >= 3 && siz.components[1].xRSiz == 1 && siz.components[1].yRSiz == 1;
    return fullColour ? JPEG2000Analyzer::RGB : JPEG2000Analyzer::YCBCR;
}

Analyzer jpeg2000(std::wstring const& kind, Bytes const& stream, Rate const& rate, unsigned char scheme)
{
    Reader const reader(new DataIO::SliceReader(stream));
    std::uint64_t const boxes = sizeOfBoxes(*reader);
    auto const colours = kind == L"j2c-ycbcr" ? JPEG2000Analyzer::YCBCR
                         : kind == L"j2c-rgb" ? JPEG2000Analyzer::RGB
                         : kind == L"j2c-xyz" ? JPEG2000Analyzer::XYZ
                                              : guessColorSpace(*reader, boxes);
    Analyzer const analyzer(
        new JPEG2000Analyzer(Bytes(reader), rate, JPEG2000Analyzer::WrappingScheme{scheme}, colours, false));
    analyzer->validate(true);
    analyzer->maximumToSkip(boxes > 0 ? MAXIMUM_SIZE_OF_BOXES : 0);
    return analyzer;
}

/// Tells where sound is missing, or another file follows in the stream.
class WaveAnalyzer : public Wave::WaveEssenceAnalyzer, public Noting {
public:
    WaveAnalyzer(Reader const& stream, WaveLength const& length)
        : WaveEssenceAnalyzer(stream),
          stream_(stream),
          length_(length)
    {
    }

    Notes notes(Seconds const& /*essenceSeconds*/) const override { return length_.compare(*stream_); }

private:
    Reader const stream_;
    WaveLength const length_;
};

/// Returns null for an unknown kind.
Analyzer unwatchedAnalyzerOf(std::wstring const& kind, Bytes const& stream, Rate const& rate, unsigned char scheme)
{
    if (kind == L"m2v" || kind == L"d10")
        return make<MPEG2Analyzer>(scheme, stream, kind == L"d10", FIRST_VIDEO_STREAM_ID);
    if (kind == L"h264" || kind == L"avc-intra")
        return avc(stream, rate, scheme, kind == L"avc-intra");
    if (kind == L"m4v")
        return make<MPEG::MPEG4::MPEG4EssenceAnalyzer>(scheme, stream, FIRST_VIDEO_STREAM_ID);
    if (kind == L"vc3")
        return vc3(stream, rate, scheme);
    if (kind == L"prores")
        return proRes(stream, rate, scheme);
    if (kind == L"j2c" || kind == L"j2c-ycbcr" || kind == L"j2c-rgb" || kind == L"j2c-xyz")
        return jpeg2000(kind, stream, rate, scheme);
    if (kind == L"exr")
        return withRate(make<ACES::ACESEssenceAnalyzer>(scheme, stream), rate);
    if (kind == L"dv")
        return make<DVAnalyzer>(scheme, stream);
    if (kind == L"mp2")
        return make<MPEG::ESAudio::ESAudioEssenceAnalyzer>(
            scheme, stream, /*constantFrameSize*/ false, FIRST_AUDIO_STREAM_ID);
    if (kind == L"aac")
        return make<MPEG::AAC::AACEssenceAnalyzer>(scheme, stream);
    if (kind == L"anc")
        return Analyzer(new S436M::ANCPacketsAnalyzer(stream, rate));
    if (kind == L"vbi")
        return Analyzer(new S436M::VBIDataAnalyzer(stream, rate));
    return nullptr;
}

} // namespace

Analyzer analyzerOf(std::wstring const& kind, Bytes const& essence, Rate const& rate, unsigned char scheme)
{
    if (kind == L"wav") { // It has a header, so `watch` cannot know how many bytes are essence.
        Reader const reader(new DataIO::SliceReader(essence));
        std::optional<Seconds> const time = timeOfWave(*reader);
        Analyzer const sound = watch(make<WaveAnalyzer>(scheme, reader, WaveLength(*reader)), nullptr);
        dynamic_cast<WatchedAnalyzer&>(*sound).timeOfDay(time);
        return sound;
    }
    Analyzer const analyzer = unwatchedAnalyzerOf(kind, essence, rate, scheme);
    if (!analyzer)
        throw std::runtime_error("This kind of essence is not known.");
    Analyzer const watched = watch(analyzer, essence);
    if (!dynamic_cast<Noting*>(essence.get())) // Such a stream knows better what is missing.
        dynamic_cast<WatchedAnalyzer&>(*watched).checkOrder(kind);
    return watched;
}

} // namespace Jobs
