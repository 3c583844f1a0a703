/*
 * Builds four-byte start codes, whose zeros a plain literal would lose.
 */
#include "Streams.h"

namespace Quorvel::Tests {

std::string startCode(int value) { return {0, 0, 1, static_cast<char>(value)}; }

} // namespace Quorvel::Tests
