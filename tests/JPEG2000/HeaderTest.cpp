/*
 * Runs made-up codestreams through readHeader and compares what comes out: the filled structures,
 * the bytes taken, the final state and the error flag. Each stream goes through one Header object,
 * whose constructor does the whole read, so a refused segment shows as an exception from that
 * constructor. The last test leaves the streams aside and drives checkMarker directly, one marker
 * code at a time.
 */
#include <Quorvel/Essence/JPEG2000/JPEG2000Helpers.h>

#include "Codestreams.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Support/Analysis.h>
#include <Support/Failure.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

namespace Quorvel::Essence::JPEG2000 {
namespace {

using namespace Tests;
using namespace Tests::JPEG2000;
using namespace std::string_literals;
using testing::HasSubstr;

/// What readHeader makes of a stream.
struct Header {
    explicit Header(std::string const& stream)
    {
        DataIO::SliceReader reader(inPieces(stream, 5));
        DataIO::SyncWordFinder finder(reader, 0xFF, 0xFF);
        DataIO::Chain chain;
        readHeader(
            sot, siz, cod, qcd, crg, state, error, finder, chain, &reader, flags, previousSiz, previousCrg, true);
        // The chain holds what readHeader took from the stream, so its size tells where reading
        // stopped.
        bytes = bytesOf(chain);
    }

    StartOfTilePart sot;
    ImageTileSize siz, previousSiz;
    CodingStyleDefault cod;
    QuantisationDefault qcd;
    ComponentRegistration crg, previousCrg;
    MarkersFlags flags;
    JPEG2k_STATE state = BEFORE_CODESTREAM;
    bool error = false;
    std::string bytes;
};

TEST(JPEG2000Header, FillsTheStructures)
{
    std::string const offsets = Bits().u(16, 1).u(16, 2).u(16, 3).u(16, 4).bytes();
    Header const header(
        codestream({.rSiz = 3}, segment(CRG, offsets) + sot(0) + segment(PLT, "x") + marker(SOD)) + "..");
    EXPECT_EQ(header.siz.rSiz, 3);
    EXPECT_EQ(header.siz.xSiz, 64u);
    EXPECT_EQ(header.siz.yTSiz, 48u);
    EXPECT_EQ(header.siz.components, Image().components);
    EXPECT_TRUE(header.siz.compareProperties(header.previousSiz));
    // A stream with rSiz 0 instead of 3 must differ, or the comparison above would prove nothing.
    EXPECT_FALSE(header.siz.compareProperties(Header(codestream()).siz));
    EXPECT_EQ(header.cod.sGcod, 0x01020304u);
    EXPECT_EQ(bytesOf(*header.cod.spcod), "SPcod");
    EXPECT_EQ(header.qcd.sqcd, 0x22);
    EXPECT_EQ(bytesOf(*header.qcd.sPgcd), "steps");
    EXPECT_EQ(header.previousCrg.components, (std::vector<ComponentRegistration::Components>{{1, 2}, {3, 4}}));
    EXPECT_EQ(header.sot.tNsot, 1);
    // Scod 6 has two bits set, one for SOP and one for EPH; the PLT flag comes from the PLT
    // segment in the tile-part header.
    EXPECT_TRUE(header.flags.sopMarkers && header.flags.ephMarkers && header.flags.pltPresent);
    EXPECT_FALSE(header.flags.pptPresent);
}

// In the first row the tile data are themselves an EOC marker. Psot 14 + 2 = 16 carries the reader
// past them, and only the EOC behind the second tile-part stays unread. A marker out of order
// stays unread too, while the search through zeros gives up after 4096 bytes without an error.
TEST(JPEG2000Header, StopsWhereTheLengthsEnd)
{
    std::string const main = marker(SOC) + siz() + CODING_STYLE + QUANTISATION;
    std::string wrongSiz = siz();
    // Index 3 is the low byte of Lsiz, behind the two marker bytes. Three components make Lsiz 2 +
    // 36 + 9 = 47; 48 no longer agrees with the component count.
    ++wrongSiz[3];
    struct {
        char const* label;
        std::string consumed;
        std::string unread;
        JPEG2k_STATE state;
        bool error;
    } const rows[] = {
        {"two tile-parts", main + tilePart(marker(EOC)) + tilePart(""), marker(EOC), FIRST_TILE_PART_DATA, false},
        {"no length", main + sot(0) + marker(SOD), "data", FIRST_TILE_PART_DATA, false},
        {"unknown marker", main + segment(0x50, "caps") + tilePart(""), marker(EOC), FIRST_TILE_PART_DATA, false},
        {"no marker in reach", main + std::string(4096, 0), "\0"s + tilePart(""), MAIN_HEADER, false},
        {"out of order", marker(SOC), tilePart(""), AFTER_SOC, true},
        {"wrong Lsiz", marker(SOC) + wrongSiz, CODING_STYLE, MAIN_HEADER, true},
    };
    for (auto const& row : rows) {
        Header const header(row.consumed + row.unread + "more");
        EXPECT_EQ(header.bytes, row.consumed) << row.label;
        EXPECT_EQ(header.state, row.state) << row.label;
        EXPECT_EQ(header.error, row.error) << row.label;
    }
}

TEST(JPEG2000Header, RefusesSegmentsThatAreTooShort)
{
    // Nine COD bytes leave four for SPcod after Scod and SGcod. TLM claims a length of 1, though
    // the length field alone takes two bytes.
    std::pair<std::string, wchar_t const*> const rows[] = {
        {segment(COD, "123456789"), L"InvalidFormat: Coding Style Default has an invalid SPcod value."},
        {segment(QCD, "1"), L"InvalidFormat: Quantization Default has an invalid SPgcd value."},
        {segment(COM, "1"), L"InvalidFormat: JPEG2000: invalid marker segment length of 3."},
        {marker(TLM) + "\0\1"s, L"InvalidFormat: JPEG2000: invalid marker segment length of 1."},
        {sot(1000), L"NotEnoughData"},
    };
    for (auto const& row : rows)
        EXPECT_THAT(failureOf([&] { Header(codestream({}, row.first)); }), HasSubstr(row.second));
}

TEST(JPEG2000Header, FollowsTheOrderOfMarkersThroughLaterTileParts)
{
    JPEG2k_STATE state = BEFORE_CODESTREAM;
    for (MarkerCode const code : {SOC, SIZ, COD, SOT, PLT, SOD, SOP, EPH, SOT, PPT})
        EXPECT_TRUE(checkMarker(state, code)) << +code;
    // A refused marker must not disturb the state: SOD is still accepted right after this.
    EXPECT_FALSE(checkMarker(state, EOC));
    EXPECT_TRUE(checkMarker(state, SOD));
    EXPECT_FALSE(checkMarker(state, SOP));
    EXPECT_TRUE(checkMarker(state, EOC));
    EXPECT_EQ(state, BEFORE_CODESTREAM);

    state = JPEG2k_STATE{7};
    EXPECT_EQ(exceptionOf([&] { checkMarker(state, SOC); }), L"Assertion");
}

} // namespace
} // namespace Quorvel::Essence::JPEG2000
