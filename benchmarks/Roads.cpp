/*
 * Weighs the processor time of some work, the road, against a plain copy, a plain read or another
 * program. Each of the comparing functions builds two passes and hands them to `compare`, which
 * runs them in turn and sets the counters from the best times and the road's peak memory. Work
 * inside this process is measured by `costOf`, a child process by `costOfProcess`. Benchmarks need
 * `asRoad`, since `compare` reports its time by hand.
 */
#include "Roads.h"

#include <Quorvel/Platform/Text.h>
#include <Support/PeakMemory.h>
#include <Support/Programs.h>

#include <algorithm>
#include <ctime>
#include <fstream>
#include <limits>
#include <stdexcept>
#include <vector>

namespace Quorvel::Benchmarks {

namespace {

constexpr int ROUNDS = 5;
constexpr std::streamsize PIECE_SIZE = 128 << 10;

struct Cost {
    double cpuSeconds = 0;
    long peakMebibytes = 0;
};

/// One pass over the input. It is given a path for its output, which is removed outside of the measured time.
using Pass = std::function<Cost(std::wstring const& output)>;

std::string narrow(std::wstring const& path) { return Platform::wstringToString(path.c_str()); }

Cost costOf(std::function<void()> const& action)
{
    Cost cost;
    cost.peakMebibytes = Tests::peakMemoryOf([&] {
        // The clock adds up the time of all threads, so two threads that work for one second each
        // count as two seconds. It is read inside the action, which keeps the work of measuring
        // the memory out.
        std::clock_t const start = std::clock();
        action();
        cost.cpuSeconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    });
    return cost;
}

/// The memory is measured by `time`, because a child of this process would report this process's peak as its own.
Cost costOfProcess(std::string const& command)
{
    Tests::TemporaryFolder const folder;
    // `time` writes its report to a file of its own, so it cannot mix with what the command
    // prints. `%M` is the largest resident size in KiB.
    Tests::Outcome const outcome =
        Tests::run("/usr/bin/time -f %M -o " + Tests::shellWord(folder / L"peak") + " " + command);
    if (outcome.status != 0)
        throw std::runtime_error(command + " failed: " + outcome.errors);
    long kibibytes = 0;
    std::ifstream(narrow(folder / L"peak")) >> kibibytes;
    return {outcome.cpuSeconds, kibibytes / 1024};
}

/// Streams pass pieces of this size straight to the system, without copying them to their own buffers.
void readInPieces(std::wstring const& input, std::ostream* copy)
{
    std::ifstream file(narrow(input), std::ios::binary);
    std::vector<char> piece(PIECE_SIZE);
    // A short last piece makes `read` fail but still has its bytes in `gcount`, so the count must
    // end the loop and not the state of the stream. 300 KiB come as 128, 128 and 44, then 0.
    while (file.read(piece.data(), PIECE_SIZE).gcount() > 0)
        if (copy)
            copy->write(piece.data(), file.gcount());
}

/// The two passes take turns and the best time of each counts, so that other work on the machine matters little.
void compare(benchmark::State& state, double wanted, Pass const& plain, Pass const& road)
{
    for (auto _ : state) {
        double plainSeconds = std::numeric_limits<double>::max();
        double roadSeconds = plainSeconds;
        long peakMebibytes = 0;
        for (int round = 0; round < ROUNDS; ++round) {
            // Each temporary folder lives to the end of its statement, when the pass has already
            // taken its time, so every pass starts with a fresh folder.
            Cost const plainCost = plain(Tests::TemporaryFolder() / L"output");
            Cost const roadCost = road(Tests::TemporaryFolder() / L"output");
            plainSeconds = std::min(plainSeconds, plainCost.cpuSeconds);
            roadSeconds = std::min(roadSeconds, roadCost.cpuSeconds);
            peakMebibytes = std::max(peakMebibytes, roadCost.peakMebibytes);
        }
        state.SetIterationTime(roadSeconds);
        state.counters["ratio"] = roadSeconds / plainSeconds;
        state.counters["wanted"] = wanted;
        state.counters["MiB"] = static_cast<double>(peakMebibytes);
    }
}

} // namespace

std::wstring repeated(std::wstring const& piece, std::wstring const& path)
{
    auto const bytes = Tests::readFile(piece);
    // An empty piece would never raise `size`, and the loop below would not end.
    if (bytes.empty())
        throw std::runtime_error(narrow(piece) + " is empty");
    std::ofstream file(narrow(path), std::ios::binary);
    // Only whole copies are written, so the file can pass LARGE_FILE_SIZE by less than one piece:
    // 300,000,000 bytes are written three times.
    for (std::uint64_t size = 0; size < LARGE_FILE_SIZE; size += bytes.size())
        file.write(reinterpret_cast<char const*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    return path;
}

std::wstring mpeg2At50Megabits(std::wstring const& path)
{
    // At 25 pictures a second, 50 Mbit/s leave 250,000 bytes for a picture, so the 48 pictures
    // come to about 12 MB. The noise gives the encoder enough detail to spend them on.
    return Tests::ffmpeg("-f lavfi -i testsrc2=s=1920x1080:r=25,noise=alls=20:allf=t -frames:v 48 -c:v mpeg2video "
                         "-pix_fmt yuv422p -g 12 -bf 2 -b:v 50M -minrate 50M -maxrate 50M -bufsize 17M",
        path);
}

std::wstring avcInHD(std::string const& encoding, std::wstring const& path)
{
    return Tests::ffmpeg(
        "-f lavfi -i testsrc2=s=1920x1080,noise=alls=8:allf=t -c:v libx264 -preset veryfast " + encoding, path);
}

void compareWithCopy(benchmark::State& state, std::wstring const& input, double wanted,
    std::function<void(std::wstring const& output)> const& road)
{
    Pass const copy = [&](std::wstring const& output) {
        std::ofstream file(narrow(output), std::ios::binary);
        return costOf([&] { readInPieces(input, &file); });
    };
    compare(state, wanted, copy, [&](std::wstring const& output) { return costOf([&] { road(output); }); });
}

void compareWithRead(
    benchmark::State& state, std::wstring const& input, double wanted, std::function<void()> const& road)
{
    Pass const read = [&](std::wstring const&) { return costOf([&] { readInPieces(input, nullptr); }); };
    compare(state, wanted, read, [&](std::wstring const&) { return costOf(road); });
}

void compareProcessWithCopy(benchmark::State& state, std::wstring const& input, double wanted,
    std::function<std::string(std::wstring const& output)> const& command)
{
    Pass const copy = [&](std::wstring const& output) {
        return costOfProcess("dd bs=128k if=" + Tests::shellWord(input) + " of=" + Tests::shellWord(output));
    };
    compare(state, wanted, copy, [&](std::wstring const& output) { return costOfProcess(command(output)); });
}

void compareWithProcess(benchmark::State& state, double wanted,
    std::function<std::string(std::wstring const& output)> const& command,
    std::function<void(std::wstring const& output)> const& road)
{
    compare(
        state, wanted, [&](std::wstring const& output) { return costOfProcess(command(output)); },
        [&](std::wstring const& output) { return costOf([&] { road(output); }); });
}

void asRoad(benchmark::internal::Benchmark* benchmark)
{
    // One iteration is enough, as it already holds ROUNDS rounds of both passes. Manual time makes
    // the library show the best road instead of the time of all passes together.
    benchmark->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
}

} // namespace Quorvel::Benchmarks
