#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <string>

namespace Quorvel::Metadata::Structural {
class GenericPictureEssenceDescriptor;
}

/// Makes the streams that the tests of codecs read, and puts what an analyzer finds into words.
namespace Quorvel::Tests {

/// Returns what ffmpeg writes with these arguments, which must name the format.
std::string encoded(std::string const& arguments);

/// Does the same, but runs ffmpeg only once in a test program for the same arguments.
std::string const& encodedOnce(std::string const& arguments);
/// Returns the bytes of a file of tests/data.
std::string dataBytes(std::wstring const& name);

/// Returns the text that many times.
std::string times(int count, std::string const& text);

/// Returns the bytes of a label from its version on, such as "03.04.01.02.02.01.01.11.00".
std::string endOf(Types::UniversalLabel const& label);
/// Returns a fraction as "25/1".
std::string text(Templates::Rational<int> const& fraction);

// These show a property that is absent as "-".

/// Returns the stored size and the signal, such as "1920x540, 16/9, layout 1, lines 21 584, signal 4, field 1".
std::string rasterOf(Metadata::Structural::GenericPictureEssenceDescriptor const& descriptor);
/// Returns "10 bits, subsampling 2 1, siting -" for a CDCI descriptor, and "B8 G8 R8" for an RGBA descriptor, whose
/// codes from 128 on are shown as the letter with a prime.
std::string samplingOf(Metadata::Structural::GenericPictureEssenceDescriptor const& descriptor);
/// Returns byte 13 of the three colour labels, which tells those of a kind apart: "transfer 2, equations 2, primaries
/// 3".
std::string colourOf(Metadata::Structural::GenericPictureEssenceDescriptor const& descriptor);

} // namespace Quorvel::Tests
