#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>

namespace Quorvel::Tests {

/// Returns the numbers as an OpenEXR file has them, each in four bytes.
std::string exrIntegers(std::initializer_list<std::int64_t> numbers);
/// Returns the record of an attribute in an OpenEXR header.
std::string exrAttribute(std::string const& name, std::string const& type, std::string const& value);

/// Returns ACES frames at 24 fps, one behind the other. ffmpeg makes them of the lavfi source, which must be `height`
/// lines high, and they get the attributes that it does not write.
std::string acesFrames(std::string const& source, int height, int count);

} // namespace Quorvel::Tests
