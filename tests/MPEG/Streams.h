#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Types/UniversalLabel.h>
#include <Support/Analysis.h>

#include <string>
#include <vector>

namespace Quorvel::Tests {

/// These are the arguments of ffmpeg for small test pictures and for a second of a tone.
inline std::string const PICTURES = "-f lavfi -i testsrc2=s=176x144:r=25 ";
inline std::string const TONE = "-f lavfi -i sine=r=48000 -t 1 ";

/// Returns what ffmpeg writes with these arguments, which must name the format.
std::string encoded(std::string const& arguments);
/// Returns the bytes of a file of tests/data.
std::string dataBytes(std::wstring const& name);

std::string startCode(int value);
/// Returns the text that many times.
std::string times(int count, std::string const& text);

/// Returns the bytes of a label from its version on, such as "03.04.01.02.02.01.01.11.00".
std::string endOf(Types::UniversalLabel const& label);
/// Returns a fraction as "25/1".
std::string text(Templates::Rational<int> const& fraction);
/// Returns the index flags of all units.
std::vector<int> flagsOf(Analysis const& analysis);

} // namespace Quorvel::Tests
