/*
 * Sets up a VC-3 analyzer for the tests, at 25 edit units per second and without a search for the
 * sync word, over a stream cut into pieces. Options are functions that adjust the analyzer.
 */
#pragma once

#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>
#include <Support/Analysis.h>

#include <functional>

namespace Quorvel::GenericContainer::VC3 {

using Options = std::function<void(VC3EssenceAnalyzer&)>;

inline void lenient(VC3EssenceAnalyzer& analyzer) { analyzer.dontValidate(true); }
inline void withPelluxGX(VC3EssenceAnalyzer& analyzer) { analyzer.allowPelluxGX(true); }

inline Tests::Analysis analyse(std::string const& stream, Options const& options = {}, std::size_t pieceSize = 65'536)
{
    VC3EssenceAnalyzer analyzer(Tests::inPieces(stream, pieceSize), 25, DONT_SEARCH_SYNC_WORD);
    return Tests::analyseWith(analyzer, options);
}

} // namespace Quorvel::GenericContainer::VC3
