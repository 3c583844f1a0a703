#include "Roads.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/ScriptedAnalyzer.h>
#include <Support/StandardDictionary.h>
#include <Support/Wrapping.h>

#include <ctime>
#include <filesystem>

namespace Quorvel::Benchmarks {
namespace {

using namespace Tests;
using MXFIO::EssenceReader;

constexpr long long PICTURES_PER_HOUR = 25 * 3600;

/// Writes 0.8 GB of long-GOP MPEG-2 with two tracks of sound.
std::wstring largeFile(TemporaryFolder const& folder)
{
    auto const pictures = repeated(mpeg2At50Megabits(folder / L"piece.m2v"), folder / L"large.m2v");
    Script const sound{.kind = Script::Kind::Sound, .unitCount = PICTURES_PER_HOUR, .sizes = {5760}, .constant = true};
    using Analyzer = GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer;
    wrapIntoFile({share(new Analyzer(fileSlices(pictures), false, 0xE0)), scripted(sound), scripted(sound)},
        folder / L"large.mxf");
    std::filesystem::remove(pictures);
    return folder / L"large.mxf";
}

/// Reads so many edit units into a buffer, or all there are, and returns the processor time that it takes.
double readUnits(EssenceReader& essence, long long count)
{
    std::clock_t const start = std::clock();
    static std::vector<std::uint8_t> buffer; // A host allocates its buffer once.
    for (EssenceReader::ElementEditUnit unit; count > 0; --count) {
        essence.nextElementEditUnit(MAX_SKIP, unit);
        KLV::Packet* const packet = unit.editUnit.packet.get();
        if (!packet)
            break;
        buffer.resize(std::max(buffer.size(), packet->length()));
        packet->value().readValue(buffer.data(), packet->length());
    }
    return static_cast<double>(std::clock() - start);
}

void readEveryEditUnit(benchmark::State& state)
{
    TemporaryFolder const folder;
    std::wstring const file = largeFile(folder);
    compareWithRead(state, file, 1.5, [&] { readUnits(*OpenFile(file).essence(), PICTURES_PER_HOUR); });
}
BENCHMARK(readEveryEditUnit)->Apply(asRoad);

void unwrapProgram(benchmark::State& state)
{
    TemporaryFolder const folder;
    std::wstring const file = largeFile(folder);
    compareProcessWithCopy(state, file, 1.3, [&](std::wstring const& output) {
        return example(L"unwrap") + " " + shellWord(file) + " " + shellWord(output);
    });
}
BENCHMARK(unwrapProgram)->Apply(asRoad);

class CountingReader final : public MXFIO::Reader2 {
public:
    using Reader2::Reader2;

    std::unique_ptr<Packs::PartitionPack> loadPartitionPack(KLV::Packet& packet) override
    {
        ++partitionsRead;
        return Reader2::loadPartitionPack(packet);
    }

    int partitionsRead = 0;
};

/// Returns how many partitions it takes to open the file and to read the picture at a time.
int partitionsReadForSeek(std::wstring const& file, long long seconds)
{
    OpenFile const header(file);
    DataIO::File::FileDataSource source(file.c_str(), -1);
    CountingReader reader(source, standardDictionary(), MAX_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    EssenceReader essence(reader, header.preface(), header.materialPackage(), false, false, nullptr);
    essence.seek(seconds);
    readUnits(essence, 1);
    return reader.partitionsRead;
}

/// The file has tiny pictures in 3,600 partitions. `partitions` is the most that opening and one seek read, and
/// `lastHour` the processor time of the tenth hour over that of the first.
void readTenHours(benchmark::State& state)
{
    TemporaryFolder const folder;
    std::wstring const file = folder / L"long.mxf";
    wrapIntoFile(
        {scripted({.unitCount = 10 * PICTURES_PER_HOUR, .sizes = {90, 30, 41, 7, 66}, .pictures = "IPBBPBBPBB"})},
        file);
    for (auto _ : state) {
        int most = 0;
        for (long long seconds = 7; seconds < 36'000; seconds += 2999)
            most = std::max(most, partitionsReadForSeek(file, seconds));
        state.counters["partitions"] = most;

        OpenFile const opened(file);
        auto const essence = opened.essence();
        double const firstHour = readUnits(*essence, PICTURES_PER_HOUR);
        readUnits(*essence, 8 * PICTURES_PER_HOUR);
        state.counters["lastHour"] = readUnits(*essence, PICTURES_PER_HOUR) / firstHour;
        state.counters["nsPerUnit"] = firstHour / CLOCKS_PER_SEC / PICTURES_PER_HOUR * 1e9;
    }
}
BENCHMARK(readTenHours)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Quorvel::Benchmarks
