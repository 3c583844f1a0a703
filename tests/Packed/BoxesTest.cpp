/*
 * Feeds streams of nested boxes, cut into small pieces, to the packed analyzer and compares the
 * units that come out with the frames that went in. analyse() runs a whole stream through an
 * analyzer, whereas the test of reading ahead makes its calls step by step, because their order
 * matters there. Damage inside a stream must fail with a set message, while leftovers at its end
 * pass in silence. Plane codes and the buffer block are tested on their own.
 */
#include <Quorvel/GenericContainer/PelluxPacked/PelluxPackedEssenceAnalyzer.h>

#include <Quorvel/GenericContainer/PelluxPacked/BufferBlock.h>
#include <Quorvel/GenericContainer/PelluxPacked/PlaneType.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/PackedFrames.h>
#include <Support/Riff.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

namespace Quorvel::GenericContainer::PelluxPacked {
namespace {

using namespace Tests;
using testing::ElementsAre;
using testing::EndsWith;

std::string const FRAME = packedFrame({{" y10"}});

// Pieces of 7 bytes cannot hold the 8 bytes of a box header, so by default headers are split
// across pieces.
Analysis analyse(std::string const& stream, bool validate = true, std::size_t pieceSize = 7)
{
    PelluxPackedEssenceAnalyzer analyzer(inPieces(stream, pieceSize), 25, PackedAnalyzerType::Plain);
    analyzer.validate(validate);
    return Analysis(analyzer);
}

TEST(PlaneType, HasEightySixCodesAndTenOlderForms)
{
    // Tries 22^4 = 234,256 codes. kept counts codes that map to themselves, renamed those that map
    // to a different known code, as "cb f" does to " cbf". A known code with a character outside
    // LETTERS would go uncounted.
    constexpr std::string_view LETTERS = " 012468STYabcfghlprsty";
    int kept = 0;
    int renamed = 0;
    for (char const a : LETTERS)
        for (char const b : LETTERS)
            for (char const c : LETTERS)
                for (char const d : LETTERS) {
                    std::uint32_t const code = fourCC({a, b, c, d, 0});
                    PlaneType const type = IntToPlaneType(code);
                    kept += type == code;
                    renamed += type != code && type != Undefined;
                }
    EXPECT_EQ(kept, 86);
    EXPECT_EQ(renamed, 10);
    EXPECT_EQ(charactersOf(IntToPlaneType(fourCC("cb f"))), " cbf");
    EXPECT_EQ(IntToPlaneType(0), Undefined);
}

TEST(PackedAnalyzer, HandsOutEachFrameWholeAndDescribesNothing)
{
    // A size field of zero is accepted for a box inside a frame.
    std::string const sizeZero = std::string(4, 0) + "void";
    // Takes 12 of the 13 bytes behind the header, so this box has 8 + 12 = 20 bytes, the least
    // that is allowed.
    std::string const withoutLayout = box("sinf", planeBoxes({" y10"}).substr(8, 12)) + box("sdat", "1");
    std::string const frames[] = {FRAME, packedFrame({{" y10"}}, box("note", "pack") + sizeZero),
        box("pack", box("note", "") + box("icmp", withoutLayout))};
    for (std::size_t const pieceSize : {1, 7, 1000}) {
        Analysis const analysis = analyse(frames[0] + frames[1] + frames[2], true, pieceSize);
        EXPECT_THAT(analysis.unitSizes(), ElementsAre(frames[0].size(), frames[1].size(), frames[2].size()));
        EXPECT_EQ(analysis.essence(), frames[0] + frames[1] + frames[2]);
        EXPECT_EQ(text(analysis.units.at(2).duration), "1/25");
        EXPECT_EQ(analysis.package->descriptor(), nullptr);
        EXPECT_EQ(analysis.package->tracksCount(), 0);
    }
}

TEST(PackedAnalyzer, RefusesDamagedFrames)
{
    std::string const sinf = planeBoxes({" y10"}).substr(0, 21);
    // In FRAME the frame size stands at offset 0 and that of the data box at 8 + 21 = 29. FRAME
    // has 44 bytes, so a size of 45 reaches one byte into the frame behind it.
    auto const withSizeAt = [](std::size_t offset, int size) {
        return std::string(FRAME).replace(offset, 4, le32(size));
    };
    // A wrong box name is reported at its letters, behind the size field: in "data first" two
    // headers of 8 bytes and a size of 4 lead to offset 20. The last rows are errors because
    // intact frames follow the damage.
    struct Row {
        char const* label;
        std::string stream;
        wchar_t const* message;
    } const rows[] = {
        {"no size field", FRAME.substr(4), L"'PACK' box expected at offset 4."},
        {"no plane", box("pack", ""), L"At least one 'SINF' and one 'SDAT' box expected."},
        {"data first", box("pack", box("icmp", box("sdat", "1"))), L"'SINF' box expected at offset 20."},
        {"short information", box("pack", box("sinf", "11 letters.")), L"to be at least 20 bytes at offset 8."},
        {"an unknown code", packedFrame({{" a1\xFF"}}), L"Undefined packed_type:  a1\xFF at offset 25."},
        {"no data", box("pack", sinf + sinf), L"'SDAT' box was expected at offset 33."},
        {"empty data", box("pack", sinf + box("sdat", "")), L"to be at least 9 at offset 29."},
        {"two bare planes", packedFrame({{" y10"}}, planeBoxes({"cb10"})), L"allowed outside of 'ICMP' box."},
        {"tiles among planes", packedFrame({{" y10"}, {"stch"}}), L"multiple planes inside the ICMP blob."},
        {"another layout", FRAME + packedFrame({{" y10", 64, 32, 1}}), L"expected:  y10 64x32 , got:  y10 64x32."},
        {"more planes", FRAME + packedFrame({{" y10"}, {"cb f", 1, 2}}),
            L"Frame at offset 44 is different than previous frames, expected:  y10 64x32 , got:  y10 64x32  cbf 1x2."},
        {"a stray byte", FRAME + "x" + FRAME, L"is damaged at offset 44, and more frames follow."},
        {"a frame that reaches into the next", FRAME + withSizeAt(0, 45) + FRAME + FRAME,
            L"offset 44 has a damaged size, and more frames follow."},
        {"huge data", FRAME + withSizeAt(29, 1 << 30) + FRAME,
            L"offset 44 has a damaged size, and more frames follow."},
    };
    for (Row const& row : rows) {
        EXPECT_THAT(failureOf([&] { analyse(row.stream); }),
            testing::AllOf(testing::StartsWith(L"InvalidFormat"), EndsWith(row.message)))
            << row.label;
    }
    // Without validation a frame with another plane code passes as a second unit.
    EXPECT_EQ(analyse(FRAME + packedFrame({{"rg08"}}), false).units.size(), 2) << "without validation";
}

TEST(PackedAnalyzer, EndsQuietlyAtTrailingBytesAndAtAFrameCutShort)
{
    std::string const last = packedFrame({{" y10", 64, 32, 0, "samples that spell pack by chance, and more"}});
    // Cuts the last frame at each length from 0 to one byte short. Its data contains the letters
    // pack, which must not be taken for the start of a further frame.
    for (std::size_t size = 0; size < last.size(); ++size)
        EXPECT_EQ(analyse(FRAME + last.substr(0, size)).essence(), FRAME) << size;
    EXPECT_EQ(analyse(FRAME + "trailing bytes").essence(), FRAME);
    EXPECT_FALSE(analyse("x" + FRAME).preloaded);
}

TEST(PackedAnalyzer, KeepsFramesThatWereReadAheadInOrderEvenBeyondItsEnd)
{
    auto const frame = [](std::string const& data) { return packedFrame({{" y10", 64, 32, 0, data}}); };
    PelluxPackedEssenceAnalyzer analyzer(
        inPieces(frame("1") + frame("2") + frame("3") + frame("4")), 0, PackedAnalyzerType::Plain);
    EditUnit ahead;
    // preload() has taken the first frame, so the two cached reads bring the second and third. A
    // cached read replaces what ahead held.
    ASSERT_TRUE(analyzer.preload() && analyzer.nextEditUnitCached(ahead) && analyzer.nextEditUnitCached(ahead));
    EXPECT_EQ(bytesOf(ahead.data), frame("3"));
    // The rate was 0 while these frames were read, yet they must come out with a duration of 1/25.
    analyzer.editRate(25);
    // Ends the input but not the delivery: the three frames already read still come out, and the
    // fourth does not.
    EXPECT_TRUE(analyzer.finalize());

    EditUnit all;
    // nextEditUnit() appends to the unit, so all gathers the three frames.
    while (!analyzer.done())
        ASSERT_TRUE(analyzer.nextEditUnit(all));
    EXPECT_EQ(bytesOf(all.data), frame("1") + frame("2") + frame("3"));
    EXPECT_EQ(text(all.duration), "1/25");
    EXPECT_FALSE(analyzer.nextEditUnit(all));
    EXPECT_FALSE(analyzer.finalize());
}

TEST(PackedAnalyzer, AnswersForItsWrappingAndKeepsItsRate)
{
    PelluxPackedEssenceAnalyzer analyzer(inPieces(FRAME), 25, PackedAnalyzerType::Plain);
    EXPECT_EQ(analyzer.essenceElementType(), 0x18);
    analyzer.wrappingScheme(2);
    EXPECT_EQ(analyzer.essenceElementType(), 0x19);
    EXPECT_EQ(endOf(analyzer.universalLabel()), "0d.0d.01.03.01.02.1e.02.00");
    // Setting the same rate again is allowed; a different one throws.
    analyzer.editRate(25);
    EXPECT_EQ(exceptionOf([&] { analyzer.editRate(50); }), L"InvalidState");
}

TEST(BufferBlock, KeepsItsArrayAsLongAsASliceViewsIt)
{
    DataIO::BlockHolder holder(new BufferBlock(new std::uint8_t[3]{'a', 'b', 'c'}, 3, true));
    DataIO::Slice const slice(holder.block());
    // Drops the holder's share, so the slice is what keeps the block alive.
    holder = {};
    EXPECT_EQ(bytesOf(slice), "abc");
}

} // namespace
} // namespace Quorvel::GenericContainer::PelluxPacked
