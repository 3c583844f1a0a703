/*
 * Wraps VC-3, packed and uncompressed picture streams and discards the output. Each target builds
 * its own analyzer, then a shared template sets the common options from the input's size and
 * chooses between clip and frame wrapping.
 */
#include "Streams.h"

#include <Quorvel/GenericContainer/PelluxPacked/PelluxPackedEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/PelluxUncompressed/PelluxUncompressedEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Support/Wrapping.h>

// The size of the input chooses the options, so that the seeds are plain streams.

namespace Quorvel::Fuzzing {

namespace {

using namespace GenericContainer;
using Tests::Layout;
using Tests::share;

template <typename Analyzer>
void wrap(Templates::SharedPtr<Analyzer> const& analyzer, Input input)
{
    // The analyzer's scheme and the wrapper's layout must agree, so both follow this one flag.
    // Size 10 gives clip wrapping with validation, 15 clip without, 12 frame with.
    bool const asClip = input.size() % 5 == 0;
    analyzer->validate(input.size() % 2 == 0);
    analyzer->wrappingScheme(asClip ? 2 : 1);
    Tests::wrapAndDiscard({analyzer}, {.layout = asClip ? Layout::CLIP_WRAPPED : Layout::FRAME_WRAPPED});
}

void wrapVC3(Input input)
{
    // 3 shares no factor with the 5 and 2 in wrap, so each strategy can meet each layout,
    // validated or not.
    auto const strategy = input.size() % 3 == 0 ? VC3::SEARCH_SYNC_WORD : VC3::DONT_SEARCH_SYNC_WORD;
    auto const analyzer = share(new VC3::VC3EssenceAnalyzer(streamOf(input), 25, strategy));
    analyzer->maximumToSkip(100);
    analyzer->allowPelluxGX(true);
    wrap(analyzer, input);
}

void wrapPacked(Input input)
{
    using namespace PelluxPacked;
    wrap(share(new PelluxPackedEssenceAnalyzer(streamOf(input), 25, PackedAnalyzerType::Plain)), input);
}

void wrapUncompressed(Input input)
{
    wrap(share(new PelluxUncompressed::PelluxUncompressedEssenceAnalyzer(streamOf(input), 25)), input);
}

Target const vc3("vc3", "tests/data/*.vc3", wrapVC3);
Target const packed("packed", "tests/data/*.pack", wrapPacked);
Target const uncompressed("uncompressed", "tests/data/*.pack", wrapUncompressed);

} // namespace

} // namespace Quorvel::Fuzzing
