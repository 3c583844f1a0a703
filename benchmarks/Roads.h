#pragma once

#include <Support/TemporaryFolder.h>

#include <benchmark/benchmark.h>

#include <cstdint>
#include <functional>
#include <string>

/// Measures the whole roads of essence. The figure is the processor time of a road over that of a plain copy or read
/// of the same file, or of another program, in the same run, so it says the same on every machine.
namespace Quorvel::Benchmarks {

inline constexpr std::uint64_t LARGE_FILE_SIZE = 800'000'000;

/// Writes a file of about LARGE_FILE_SIZE bytes that holds the file `piece` again and again, and returns its path.
std::wstring repeated(std::wstring const& piece, std::wstring const& path);

/// Lets ffmpeg write two seconds of noisy long-GOP MPEG-2 in HD, and returns the file's path.
std::wstring mpeg2At50Megabits(std::wstring const& path);

inline constexpr char AVC_INTRA_100[] = "-frames:v 2 -pix_fmt yuv422p10le -x264-params avcintra-class=100:tff=1";
inline constexpr char AVC_LONG_GOP_AT_25_MEGABITS[] = "-frames:v 75 -b:v 25M -maxrate 25M -bufsize 16M -slices 4";

/// Lets ffmpeg write noisy AVC in HD with the options in `encoding`, and returns the file's path.
std::wstring avcInHD(std::string const& encoding, std::wstring const& path);

/// Compares a road from `input` to a new file, whose path it is given, with copying `input` in pieces of 128 KiB. The
/// counters are `ratio`, the `wanted` ratio at most, and the `MiB` of memory that the road takes.
void compareWithCopy(benchmark::State& state, std::wstring const& input, double wanted,
    std::function<void(std::wstring const& output)> const& road);

/// Compares a road that only reads `input` with reading it in pieces of 128 KiB. The counters are the same.
void compareWithRead(
    benchmark::State& state, std::wstring const& input, double wanted, std::function<void()> const& road);

/// Compares a whole process with `dd bs=128k` of `input`. `command` is given a path that does not exist yet, for its
/// output, and returns one program with its arguments.
void compareProcessWithCopy(benchmark::State& state, std::wstring const& input, double wanted,
    std::function<std::string(std::wstring const& output)> const& command);

/// Compares a road with another program that makes the same of its input, whose `command` is as above.
void compareWithProcess(benchmark::State& state, double wanted,
    std::function<std::string(std::wstring const& output)> const& command,
    std::function<void(std::wstring const& output)> const& road);

/// Sets up a benchmark that calls one of the functions above: `BENCHMARK(wrapProRes)->Apply(asRoad);`.
void asRoad(benchmark::internal::Benchmark* benchmark);

} // namespace Quorvel::Benchmarks
