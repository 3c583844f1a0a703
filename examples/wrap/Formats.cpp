// How the analyzer of each kind of essence is set up.

#include "Formats.h"

#include "Watched.h"

#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

namespace Wrap {

using namespace Quorvel::GenericContainer;

namespace {

constexpr std::uint8_t FIRST_VIDEO_STREAM_ID = 0xE0;

template <typename Kind, typename... Arguments>
Quorvel::Templates::SharedPtr<Kind> make(Arguments const&... arguments)
{
    return Quorvel::Templates::SharedPtr<Kind>(new Watched<Kind>(arguments...));
}

/// Returns the number by which the essence container labels of most mappings name the wrapping.
std::uint8_t wrappingScheme(bool clipWrapped) { return clipWrapped ? 2 : 1; }

Analyzer mpeg2Video(Stream const& stream, bool clipWrapped)
{
    auto analyzer = make<MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer>(stream, false, FIRST_VIDEO_STREAM_ID);
    analyzer->wrappingScheme(wrappingScheme(clipWrapped));
    analyzer->validate(true);
    return analyzer;
}

Analyzer wave(Stream const& stream, bool clipWrapped)
{
    auto analyzer = make<Wave::WaveEssenceAnalyzer>(stream);
    analyzer->wrappingScheme(wrappingScheme(clipWrapped));
    return analyzer;
}

constexpr Format FORMATS[] = {
    {".m2v", mpeg2Video},
    {".wav", wave, true},
};

} // namespace

std::span<Format const> formats() { return FORMATS; }

} // namespace Wrap
