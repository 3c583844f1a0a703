/*
 * Feeds sound and ancillary data, and the AVI and D-10 containers, to analyzers, converters and
 * demultiplexers. Most analyzers run through a wrapping that is discarded, while converters and
 * demultiplexed sound are read until they end. The S331M target first builds a larger element out
 * of a short input.
 */
#include "Streams.h"

#include <Quorvel/ByteCoders/FourCC.h>
#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Essence/AES3/S331M/Element.h>
#include <Quorvel/Essence/Converters/S331MDemux.h>
#include <Quorvel/Essence/Converters/S331MMux.h>
#include <Quorvel/Essence/Converters/WaveToS302M.h>
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/AES3/S302M/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/AVI/Demultiplexer.h>
#include <Quorvel/GenericContainer/D10/Demultiplexer.h>
#include <Quorvel/GenericContainer/D10/SystemItemAnalyzer.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/KLV/Value.h>
#include <Support/Analysis.h>
#include <Support/Wrapping.h>

// The size of the input chooses the options, so that the seeds are plain streams.

namespace Quorvel::Fuzzing {

namespace {

using namespace GenericContainer;
using namespace Essence::Converters;
using Tests::share;

// Size 99 gets 25, 100 gets 30000/1001 and 101 gets 1000.
Jobs::Rate rateFor(Input input)
{
    Jobs::Rate const rates[] = {25, {30000, 1001}, 1000};
    return rates[input.size() % std::size(rates)];
}

void wrapWave(Input input)
{
    auto const analyzer = share(new Wave::WaveEssenceAnalyzer(streamOf(input)));
    analyzer->preload();
    analyzer->wrapInAES3(input.size() % 5 == 0);
    analyzer->fillUpFinalEditUnitWithZeros(input.size() % 7 == 0);
    analyzer->startSilenceDuration({input.size() % 11 == 0, 100});
    Tests::wrapAndDiscard({analyzer}, {.rate = rateFor(input)});
}

void wrapS302M(Input input)
{
    auto const analyzer = share(new AES3::S302M::EssenceAnalyzer(streamOf(input)));
    analyzer->preload();
    Tests::wrapAndDiscard({analyzer}, {.rate = rateFor(input)});
}

/// Gives the input to one of the converters.
void convertSound(Input input)
{
    S331MMux mux(rateFor(input));
    // Halving first makes neighbours share a converter: sizes 8 and 9 give case 0, 10 and 11 case
    // 1, and 12 to 15 the default, which so gets half of all sizes.
    switch (input.size() / 2 % 4) {
    case 0:
        return drain(*share(new WaveToS302M(streamOf(input))));
    case 1:
        mux.addAES3Stream(streamOf(input));
        return drain(mux);
    default:
        mux.addWaveStream(streamOf(input));
        mux.addWaveStream(streamOf(input));
        return drain(mux);
    }
}

struct Demux : S331MDemux {
    using S331MDemux::S331MDemux;
    void handleGroupFormat(std::uint8_t, Jobs::Rate const&, std::uint8_t) override {}
    void handleGroupData(std::size_t, KLV::Value&) override {}
};

/// An element has 25,604 bytes or more. So the input gives a header, and its other bytes fill the rows again and again.
void readS331M(Input input)
{
    using namespace Essence::AES3::S331M;
    // Parsing needs a whole header, and at least one byte must follow it: with none, the filling
    // loop below would copy from its own position, past the end.
    if (input.size() <= ElementHeader::SIZE)
        return;
    std::vector<std::uint8_t> stream(input.begin(), input.end());
    // The sample count comes from the input, so the size is capped at that of 2000 samples to
    // bound memory and time.
    std::size_t const size = std::min(elementSize(ElementHeader::parse(input.data()).sampleCount), elementSize(2000));
    // The distance back is the number of bytes behind the header. With three such bytes a b c the
    // rows become a b c a b c, and the header itself is not repeated.
    for (std::size_t at = input.size(); at < size; ++at)
        stream.push_back(stream[at - (input.size() - ElementHeader::SIZE)]);
    // The input follows once more, so that a second header and some data stand behind the filled
    // element.
    stream.insert(stream.end(), input.begin(), input.end());

    if (input.size() % 2 == 0) {
        using Analyzer = AES3::AES3EssenceAnalyzer;
        Analyzer analyzer(
            Tests::inPieces(std::string(stream.begin(), stream.end()), 5000), Analyzer::BITRATE_50_MBPS, false);
        Tests::Analysis const analysis(analyzer);
        return;
    }
    // The shift comes last: size 101 gives 50 % 4 = 2 and so 4. The possible values are 1, 2, 4
    // and 8.
    Demux demux(1 << input.size() / 2 % 4);
    demux.validateChannelStatus(true);
    demux.downQuantize(true);
    demux.forceBitsPerSample(input.size() % 3 == 0 ? 16 : 0);
    DataIO::BorrowedDataSource source(stream);
    KLV::Value value(source, stream.size());
    demux.handleData(value);
}

void wrapANC(Input input) { Tests::wrapAndDiscard({share(new S436M::ANCPacketsAnalyzer(streamOf(input), 25))}); }

void demultiplexAVI(Input input)
{
    AVI::Demultiplexer demultiplexer(streamOf(input));
    if (!demultiplexer.initialize())
        return;
    demultiplexer.rotateStreamNumberMask(input.size() % 5 == 0);
    // This source is enabled before the first one is drained, whether or not the file has such a
    // stream.
    auto const second = demultiplexer.enableSliceSource(ByteCoders::fourCC("01\0\0"));
    drain(*demultiplexer.enableSliceSource(demultiplexer.info(0).streamWord));
    drain(*second);
}

void demultiplexD10(Input input)
{
    D10::Demultiplexer demultiplexer(streamOf(input), input.size() % 2 == 0 ? 1000 : 0);
    auto const sound = demultiplexer.enableAudioSliceSource();
    D10::SystemItemAnalyzer analyzer(demultiplexer.enableSystemsSliceSource());
    // All system items are read before any sound, although both come from one demultiplexer.
    for (EditUnit unit; analyzer.nextEditUnit(unit);) {
    }
    drain(*sound);
}

Target const wave("wave", "tests/data/*.wav", wrapWave);
Target const s302m("s302m", "tests/data/*.302", wrapS302M);
// The size, not the kind of file, picks the converter, so each may also meet streams of the other
// format.
Target const converters("sound-converters", "tests/data/*.wav tests/data/*.302", convertSound);
Target const s331m("s331m", "tests/data/*.331", readS331M);
Target const s436m("s436m", "", wrapANC);
Target const avi("avi-demultiplexer", "tests/data/*.avi", demultiplexAVI);
Target const d10("d10-demultiplexer", "tests/data/*.d10", demultiplexD10);

} // namespace

} // namespace Quorvel::Fuzzing
