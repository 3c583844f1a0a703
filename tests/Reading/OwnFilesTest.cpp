/*
 * Reads whole files through and by seeking: some wrapped in memory from scripts, some loaded from
 * disk and then cut or damaged. A file cut in its footer must still give the same essence as the
 * whole one, while a damaged one may also end in an exception of the library. The damage is placed
 * relative to the keys found in each file, so that it hits the structure and not just essence.
 */
#include "MadeFile.h"

#include <Support/Paths.h>
#include <Support/PeakMemory.h>
#include <Support/ScriptedAnalyzer.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <random>

namespace Quorvel::Tests {
namespace {

using Kind = Script::Kind;

Bytes wrapped(std::vector<Script> const& scripts)
{
    Analyzers analyzers;
    for (Script const& script : scripts)
        analyzers.push_back(scripted(script));
    std::string const file = wrapIntoMemory(analyzers);
    return {file.begin(), file.end()};
}

TEST(OwnFile, IsSoughtToThePackageThatHoldsASample)
{
    // Frames of 24 ms do not fit content packages of 40 ms, so the index has a PosTable.
    constexpr int FRAME_SIZE = 384;
    OpenFile const file(wrapped({{.unitCount = 300, .sizes = {90, 30, 49}, .pictures = "IPBB"},
        {.kind = Kind::Sound, .unitCount = 500, .sizes = {FRAME_SIZE}, .constant = true, .rate = {125, 3}}}));
    auto const essence = file.essence();
    Deliveries const sound = tracksOf(*essence).at(1);
    EXPECT_EQ(joinedBytes(sound).size(), 500U * FRAME_SIZE);

    auto const container = file.container();
    // Sets the lowest bit of the second byte, as in a track number such as 0x16010101; a number
    // that has it stays the same.
    std::uint32_t const trackID = container->trackNumber2TrackID(container->elements().at(1) | 0x10000);
    auto const reader = container->elementReader(trackID, 0, 500, {125, 3});
    for (long long frame = 0; frame < 500; ++frame) {
        ASSERT_TRUE(reader->seek(frame));
        Delivery const unit = readAll(*reader, 1).at(0);
        // Three packages of 40 ms last as long as five frames of 24 ms, so a unit may hold two
        // frames and begin ahead of the one sought; its position is then negative.
        ASSERT_EQ(unit.length, unit.duration * FRAME_SIZE) << frame;
        ASSERT_LE(unit.position, 0) << frame;
    }
}

TEST(CutFile, GivesItsEssenceWhereverItsFooterIsCut)
{
    Bytes const whole = readFile(dataFile(L"small-partitions.mxf"));
    std::string const essence = joinedBytes(readAll(*OpenFile(whole).essence()));
    auto const footer = whole.begin() + ReaderOf<>(whole).footerPartition()->partitionAbsoluteOffset();
    // With 0 nothing of the footer is left, and below 16 the cut is inside its key.
    for (int kept = 0; kept < 200; ++kept) {
        for (ReaderKind const kind : {ReaderKind::READER, ReaderKind::READER2})
            ASSERT_EQ(joinedBytes(readAll(*OpenFile(Bytes(whole.begin(), footer + kept), kind).essence())), essence);
    }
}

/// Reads and seeks. Any of the library's exceptions may end that, but no other, and no crash.
void survive(Bytes const& bytes, ReaderKind kind)
{
    failureOf([&] {
        OpenFile const file(bytes, kind);
        auto const essence = file.essence();
        readAll(*essence, 1000);
        essence->seek(essence->indexableDuration() / 2);
        readAll(*essence, 1000);
    });
}

TEST(DamagedFile, EndsInAResultOrAnExceptionOfTheLibrary)
{
    // The fixed seed gives the same damage on every run, so a failure can be repeated.
    std::mt19937 random(1);
    Bytes const hugeLength{0x88, 0x40, 0, 0, 0, 0, 0, 0, 0};
    Bytes const keyPrefix{0x06, 0x0E, 0x2B, 0x34};
    long const mebibytes = peakMemoryOf([&] {
        for (auto const* const name : {L"small-long-gop.mxf", L"small-op-atom.mxf", L"small-custom.mxf"}) {
            Bytes const whole = readFile(dataFile(name));
            int turn = 0;
            // Stopping 40 bytes early keeps both the cut, up to 39 bytes behind the start of a
            // key, and the nine bytes of hugeLength at 16 inside the file.
            for (auto key = whole.begin();
                 (key = std::search(key, whole.end() - 40, keyPrefix.begin(), keyPrefix.end())) != whole.end() - 40;
                 ++key) {
                if (key[4] == 0x04 || (key[4] == 0x01 && key[8] != 0x0D && key[8] != 0x03))
                    continue; // This is a label in the header metadata.
                ReaderKind const kind = ++turn % 2 ? ReaderKind::READER : ReaderKind::READER2;
                auto const offset = key - whole.begin();
                survive({whole.begin(), key + random() % 40}, kind);
                Bytes damaged = whole;
                // Hits one of the 100 bytes behind the key. Near the end that could pass the file,
                // so the place is limited to the last byte.
                damaged[std::min<std::size_t>(offset + 16 + random() % 100, whole.size() - 1)] = 0xFF;
                survive(damaged, kind);
                std::copy(hugeLength.begin(), hugeLength.end(), damaged.begin() + offset + 16);
                survive(damaged, kind);
            }
        }
    });
    EXPECT_LT(mebibytes, 400) << "The sanitizers keep much of what is freed.";
}

} // namespace
} // namespace Quorvel::Tests
