#pragma once

#include <Support/Analysis.h>
#include <Support/Essence.h>

#include <string>

namespace Quorvel::Tests {

/// These are the arguments of ffmpeg for small test pictures and for a second of a tone.
inline std::string const PICTURES = "-f lavfi -i testsrc2=s=176x144:r=25 ";
inline std::string const TONE = "-f lavfi -i sine=r=48000 -t 1 ";

std::string startCode(int value);

} // namespace Quorvel::Tests
