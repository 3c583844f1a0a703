#include "Streams.h"

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/GenericContainer/ACES/ACESEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/ChannelFrame.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/Demultiplexer.h>
#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/ProRes/ProResEssenceAnalyzer.h>
#include <Support/Analysis.h>
#include <Support/Wrapping.h>

#include <algorithm>
#include <iterator>

// The size of the input chooses the options, so that the seeds are plain streams.

namespace Quorvel::Fuzzing {

namespace {

using namespace GenericContainer;
using Tests::share;

void wrap(Jobs::Analyzer const& analyzer, Input input, Jobs::Rate const& editRate = 25)
{
    analyzer->validate(input.size() % 2 == 0);
    analyzer->maximumToSkip(input.size() % 3 == 0 ? 1000 : 0);
    Tests::wrapAndDiscard({analyzer}, {.rate = editRate});
}

void wrapProRes(Input input) { wrap(share(new ProRes::ProResEssenceAnalyzer(streamOf(input), 10)), input); }
void wrapACES(Input input) { wrap(share(new ACES::ACESEssenceAnalyzer(streamOf(input))), input, 24); }

void wrapJPEG2000(Input input)
{
    using Analyzer = JPEG2000::JPEG2000EssenceAnalyzer;
    auto const scheme = static_cast<Analyzer::WrappingScheme>(input.size() % 7);
    auto const colorSpace = static_cast<Analyzer::ColorSpace>(input.size() % 5);
    wrap(share(new Analyzer(streamOf(input), 25, scheme, colorSpace, false)), input);
}

/// Returns a channel frame of 625/50 consumer DV that has its block IDs and is otherwise 0.
std::string blankChannelFrame()
{
    std::string frame;
    for (char sequence = 0; sequence < DV::SEQUENCES_625_50; ++sequence) {
        char numbers[5] = {};
        for (std::size_t block = 0; block < DV::BLOCKS_PER_SEQUENCE; ++block) {
            int const section = block == 0 ? 0 : block < 3 ? 1 : block < 6 ? 2 : (block - 6) % 16 == 0 ? 3 : 4;
            frame += {char(section << 5 | 0x10), char(sequence << 4 | 0x07), numbers[section]++};
            frame.append(DV::DIF_BLOCK_SIZE - DV::DIF_BLOCK_ID_SIZE, 0);
        }
    }
    frame[3] = '\x80'; // DSF
    return frame;
}

/// Of the 144,000 bytes of a channel frame few are ever looked at, and a fuzzer would hardly hit them. So each input
/// byte flips the bits of one of those in a blank frame, or is the number of stray bytes behind it.
Templates::SharedPtr<DataIO::SliceSource> dvStreamOf(Input input)
{
    // These lie in the header block, the timecode pack, the VAUX packs, the AAUX source pack and a block ID.
    constexpr std::size_t OFFSETS[] = {0, 1, 2, 3, 4, 5, 6, 7, 110, 111, 112, 113, 114, 451, 455, 456, 468, 469, 470,
        471, 472, 4324, 4325, 4326, 4327, 119'921};
    constexpr std::size_t RECORD_SIZE = std::size(OFFSETS) + 1;
    constexpr std::size_t MOST_FRAMES = 12;
    static std::string const blank = blankChannelFrame();

    std::string stream;
    for (std::size_t n = 0; n < std::min(input.size() / RECORD_SIZE, MOST_FRAMES); ++n) {
        Input const record = input.subspan(n * RECORD_SIZE, RECORD_SIZE);
        std::string frame = blank;
        for (std::size_t i = 0; i < std::size(OFFSETS); ++i)
            frame[OFFSETS[i]] ^= static_cast<char>(record[i]);
        std::size_t const sequences = frame[3] & 0x80 ? DV::SEQUENCES_625_50 : DV::SEQUENCES_525_60;
        frame.resize(sequences * DV::DIF_SEQUENCE_SIZE + record.back());
        stream += frame;
    }
    return Tests::inPieces(stream, 4000 + input.size());
}

void wrapDV(Input input)
{
    auto const analyzer = share(new DV::DVEssenceAnalyzer(dvStreamOf(input), nullptr));
    analyzer->forceAspectRatio(static_cast<DV::DVEssenceAnalyzer::Aspect_Ratio>(input.size() / 3 % 3));
    analyzer->markAudioAsInvalid(input.size() % 5 == 0);
    wrap(analyzer, input);
}

void demultiplexDV(Input input)
{
    DV::Demultiplexer demultiplexer(dvStreamOf(input), 1000);
    std::vector outputs = {demultiplexer.enablePictureSliceSource()};
    for (unsigned int pair = 0; pair < demultiplexer.audioPairCount(); ++pair)
        outputs.push_back(demultiplexer.enableAudioSliceSource(pair));
    std::rotate(outputs.begin(), outputs.begin() + input.size() % outputs.size(), outputs.end());
    for (auto const& output : outputs) {
        while (!output->endOfStream()) {
            output->skip(input.size());
            output->read(1);
        }
    }
}

Target const proRes("prores", "tests/data/*.prores", wrapProRes);
Target const jpeg2000("jpeg2000", "tests/data/*.j2c", wrapJPEG2000);
Target const aces("aces", "tests/data/*.exr", wrapACES);
Target const dv("dv", "", wrapDV);
Target const dvDemultiplexer("dv-demultiplexer", "", demultiplexDV);

} // namespace

} // namespace Quorvel::Fuzzing
