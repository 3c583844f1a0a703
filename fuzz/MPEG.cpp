/*
 * Drives the MPEG video and audio analyzers, the PES parser and the program and transport stream
 * demultiplexers. The analyzers take options from bits of the input's size and are then wrapped
 * through one shared helper, while the parser and the outputs of the demultiplexers are read to
 * their end.
 */
#include "Streams.h"

#include <Quorvel/Essence/MPEG/PESParser.h>
#include <Quorvel/GenericContainer/MPEG/AAC/AACEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/ESAudio/ESAudioEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG4/MPEG4EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGPS/Demultiplexer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>
#include <Support/Wrapping.h>

#include <vector>

namespace Quorvel::Fuzzing {

namespace {

using namespace GenericContainer::MPEG;
using Essence::MPEG::PESParser;
using Tests::share;

using Source = Templates::SharedPtr<DataIO::SliceSource>;

/// The bits of the input's size choose the options, so that seeds stay plain streams.
bool option(Input input, int bit) { return (input.size() >> bit & 1) != 0; }

// An even size gives 1000 and an odd one 0: 188 gives 1000, 189 gives 0.
std::uint64_t maximumToSkip(Input input) { return option(input, 0) ? 0 : 1000; }

// Bits 0 and 1 are used up here, so the callers take their own options from bit 2 upwards to keep
// them independent.
void wrap(Jobs::Analyzer const& analyzer, Input input)
{
    analyzer->maximumToSkip(maximumToSkip(input));
    analyzer->validate(option(input, 1));
    Tests::wrapAndDiscard({analyzer});
}

void wrapMPEG2(Input input)
{
    // Both bits must be set, which holds for a quarter of the sizes: 12 (binary 1100) turns d10
    // on, 8 does not.
    bool const d10 = option(input, 2) && option(input, 3);
    auto const analyzer = share(new MPEG2Video::MPEG2VideoEssenceAnalyzer(streamOf(input), d10, 0xE0));
    analyzer->enableThrottling(option(input, 4));
    analyzer->checkLastGopContinuity(option(input, 4));
    wrap(analyzer, input);
}

void wrapMPEG4(Input input)
{
    auto const analyzer = share(new MPEG4::MPEG4EssenceAnalyzer(streamOf(input), 0xE0));
    analyzer->decoderSonySpecificInfo(option(input, 2));
    analyzer->storeAll(option(input, 3));
    wrap(analyzer, input);
}

void wrapMPEGAudio(Input input)
{
    wrap(share(new ESAudio::ESAudioEssenceAnalyzer(streamOf(input), option(input, 2), 0xC0)), input);
}

void wrapAAC(Input input) { wrap(share(new AAC::AACEssenceAnalyzer(streamOf(input))), input); }

void parsePES(Input input) { drain(*share(new PESParser(streamOf(input), maximumToSkip(input), option(input, 1)))); }

void splitProgramStream(Input input)
{
    MPEGPS::Demultiplexer demultiplexer(streamOf(input), maximumToSkip(input));
    // 0xE1 is enabled before initialize runs, so a source is drained for it whether or not
    // initialize reports that stream.
    std::vector<Source> outputs{demultiplexer.enableSliceSource(0xE1)};
    for (std::uint8_t const streamId : demultiplexer.initialize(maximumToSkip(input)))
        outputs.push_back(demultiplexer.enableSliceSource(streamId));
    // The sources share one demultiplexer, so draining the first may run past data of the others,
    // which are read only later.
    for (Source const& output : outputs)
        drain(*output);
}

void splitTransportStream(Input input)
{
    MPEGTS::Demultiplexer demultiplexer(streamOf(input), maximumToSkip(input));
    std::vector<Source> outputs;
    // Each PID gets its own PES parser with fixed options, unlike parsePES, which varies them by
    // size. All are enabled before the first read.
    for (auto const& [pid, stream] : demultiplexer.initialize(10'000))
        outputs.push_back(share(new PESParser(demultiplexer.enableSliceSource(pid, nullptr), 1000, false)));
    for (Source const& output : outputs)
        drain(*output);
}

Target const mpeg2Video("mpeg2-video", "tests/data/*.m2v", wrapMPEG2);
Target const mpeg4Visual("mpeg4-visual", "tests/data/*.m4v", wrapMPEG4);
Target const mpegAudio("mpeg-audio", "tests/data/*.mp2", wrapMPEGAudio);
Target const aac("aac", "tests/data/*.aac", wrapAAC);
Target const pes("pes", "tests/data/*.vob", parsePES);
Target const programStream("program-stream", "tests/data/*.vob", splitProgramStream);
Target const transportStream("transport-stream", "tests/data/*.ts", splitTransportStream);

} // namespace

} // namespace Quorvel::Fuzzing
