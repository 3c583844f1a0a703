#pragma once

#include <Quorvel/DataIO/Memory/BytesDataSource.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/Riff.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

/// What the tests of sound share.
namespace Quorvel::Tests {

using namespace std::string_literals;
using Rate = Templates::Rational<int>;
using Sizes = std::vector<std::uint64_t>;
using testing::HasSubstr;

/// The fields of a "fmt " chunk. The block align follows from the channels and bits unless it is given.
struct WaveFormat {
    unsigned tag = 1;
    unsigned channels = 2;
    std::uint32_t rate = 48000;
    unsigned bits = 16;
    int blockAlign = -1;

    unsigned frameSize() const { return blockAlign >= 0 ? blockAlign : channels * ((bits + 7) / 8); }
    std::string fields() const;
    /// Returns the fields of the extensible format whose sub-format is that of `tag`.
    std::string extensibleFields(unsigned validBits) const;
};

std::string waveOf(std::string const& chunks);
std::string waveOf(WaveFormat const& format, std::string const& sound);
/// Returns bytes that are never 0 and do not repeat.
std::string noise(std::size_t size, unsigned seed = 1);

/// Returns the arguments with which ffmpeg makes 9610 frames of stereo, the length of six frames at 30000/1001.
std::string tones(std::string const& output);

/// Returns the values of the packets whose key has these bytes from byte 12 on, or with `whole` the packets.
std::vector<std::string> packetsOf(std::string const& mxf, std::string const& keyEnd, bool whole = false);
/// Returns a D-10 file by ffmpeg, with the sound of `tones` in 24 bits.
std::string const& d10ByFfmpeg();
/// Returns its six sound elements.
std::vector<std::string> elementsByFfmpeg();

/// Bytes of which one cannot be read, the one at `scratch`.
struct ScratchedSource : DataIO::Memory::BytesDataSource<std::string_view> {
    using BytesDataSource::BytesDataSource;
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;

    std::uint64_t scratch = std::string_view::npos;
    bool countsFailures = false; // A request that fails then moves it on like any other.
};

std::string concatenated(std::vector<std::string> const& pieces);

} // namespace Quorvel::Tests
