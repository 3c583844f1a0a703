/*
 * Wraps the input as an AVC stream and discards the result, with options derived from the input's
 * size. One target uses the plain analyzer, the other picks between two variants, and all go
 * through the same template.
 */
#include "Target.h"

#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssence_Analyzer_ReplicatedHeader.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCK2EssenceAnalyzer.h>
#include <Support/Analysis.h>
#include <Support/Wrapping.h>

namespace Quorvel::Fuzzing {

namespace {

using namespace GenericContainer::MPEG::AVC;
using Tests::share;

/// The size of the input chooses the options, so that the seeds are plain streams.
template <typename Analyzer>
void wrapAVC(Input input)
{
    std::size_t const size = input.size();
    auto const stream = Tests::inPieces(std::string(input.begin(), input.end()), 1 + size % 200);
    auto const analyzer = share(new Analyzer(stream, 0xE0, size % 2 == 0));
    analyzer->validate(size % 3 == 0);
    analyzer->maximumToSkip(size % 5 == 0 ? 1000 : 0);
    // Remainder 0 sets both arguments and 1 only the first, so the second is never set alone.
    analyzer->rp2027_2007_Constraints(size % 7 < 2, size % 7 == 0);
    analyzer->processParameterSetsOnce(size % 11 == 0);
    analyzer->stripMultipleSPSPPSHeaderData(size % 13 < 4);
    analyzer->checkForParameterSetsPresenceAtIFrames(size % 17 == 0);
    analyzer->applicationSignalledRGBADescriptor(size % 19 == 0);
    analyzer->enableThrottling(size % 23 < 4);
    // Throttling is on for remainders 0 to 3, so it meets jumps of 0, 40, 80 and 120.
    analyzer->throttlingJumpSize(size % 23 * 40);
    analyzer->boundedEditUnitSize(size % 29 == 0 ? 100 : 0);
    Tests::wrapAndDiscard({analyzer});
}

void wrapWithVariant(Input input)
{
    // No option divides by 31, so either variant can meet any combination. Remainders 0 to 7
    // choose AVCK2EssenceAnalyzer.
    if (input.size() % 31 < 8)
        wrapAVC<AVCK2EssenceAnalyzer>(input);
    else
        wrapAVC<AVCEssence_Analyzer_ReplicatedHeader>(input);
}

Target const avc("avc", "tests/data/*.h264", wrapAVC<AVCEssenceAnalyzer>);
Target const avcVariants("avc-variants", "tests/data/*.h264", wrapWithVariant);

} // namespace

} // namespace Quorvel::Fuzzing
