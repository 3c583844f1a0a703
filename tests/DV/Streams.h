#pragma once

#include <cstddef>
#include <string>

/// DV streams that ffmpeg writes once for all tests, and the places in them that tests change.
namespace Quorvel::Tests::DV {

inline constexpr std::size_t CHANNEL_FRAME = 144'000; // at 625/50

// These are offsets in a channel frame.
inline constexpr std::size_t CHANNEL_FLAGS = 1;
inline constexpr std::size_t APT = 4;
inline constexpr std::size_t TF1 = 5;
inline constexpr std::size_t TF2 = 6;
inline constexpr std::size_t TIMECODE_PACK = 110;
inline constexpr std::size_t STYPE = 451;
inline constexpr std::size_t DISP = 455;
inline constexpr std::size_t IL = 456;
inline constexpr std::size_t BINARY_GROUP_PACK = 468;
inline constexpr std::size_t AAUX_SOURCE_PACK = 4323;

/// Each stream has five pictures from the timecode 10:00:00:00 on. DV50_625 has sound in both pairs, DV100_1080I only
/// in the first, and the two of 720 lines have none.
enum Format { DV25_625, DV25_525, DV50_625, DV100_1080I, DV100_720P, DV100_720P_AT_59_94 };

std::string const& streamOf(Format format);
/// Returns the PCM that ffmpeg finds in a pair of that stream.
std::string soundOf(Format format, unsigned int pair);

/// Returns a 625/50 stream with the bytes written at the offset of every channel frame.
std::string withInEveryChannelFrame(std::string stream, std::size_t offset, std::string const& bytes);

} // namespace Quorvel::Tests::DV
