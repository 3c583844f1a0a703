#include <Quorvel/Essence/JPEG2000/JPEG2000Helpers.h>

#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/BitField.h>

#include <algorithm>
#include <initializer_list>

namespace Quorvel::Essence::JPEG2000 {

namespace {

// These sizes are in bytes.
constexpr std::uint64_t MARKER_SIZE = 2;
constexpr std::uint64_t SOT_SIZE = 12;
constexpr std::uint64_t MAXIMUM_GAP_BEFORE_MARKER = 4096;

// These are bits of Scod.
constexpr std::uint8_t MAY_USE_SOP = 0x02;
constexpr std::uint8_t USES_EPH = 0x04;

bool hasLength(StartOfTilePart const& sot) { return sot.psot >= SOT_SIZE + MARKER_SIZE; }

/// Reads an SOT marker segment and, when it gives the length of the tile-part, the rest of that.
void readTilePart(StartOfTilePart& sot, DataIO::SliceReader& reader, DataIO::Chain& chain)
{
    auto bits = DataIO::readFields(reader, SOT_SIZE, chain);
    sot.marker = Utils::readBits<std::uint16_t>(bits, 16);
    sot.lsot = Utils::readBits<std::uint16_t>(bits, 16);
    sot.isot = Utils::readBits<std::uint16_t>(bits, 16);
    sot.psot = Utils::readBits<std::uint32_t>(bits, 32);
    sot.tPsot = Utils::readBits<std::uint8_t>(bits, 8);
    sot.tNsot = Utils::readBits<std::uint8_t>(bits, 8);
    if (hasLength(sot))
        DataIO::readExactly(reader, sot.psot - SOT_SIZE, chain);
}

/// Tells whether a header may go on with this marker, and if so moves the state on. A damaged length often leads into
/// the next codestream, whose markers must not pass for those of this one.
bool acceptMarker(JPEG2k_STATE& state, std::uint8_t code, bool behindTilePart)
{
    if (behindTilePart && code != SOT && code != EOC)
        return false;
    // The main header may hold the markers of later parts of the standard.
    return checkMarker(state, code) || (state == MAIN_HEADER && code != SOC && code != SIZ);
}

/// Where the marker segments of a header go.
struct HeaderReader {
    StartOfTilePart& sot;
    ImageTileSize& siz;
    CodingStyleDefault& cod;
    QuantisationDefault& qcd;
    ComponentRegistration& crg;
    ImageTileSize& previousSiz;
    ComponentRegistration& previousCrg;
    MarkersFlags& flags;
    bool& error;
    DataIO::SliceReader& reader;
    DataIO::Chain& header;

    /// Reads the segment that begins with this marker. Returns false when it has read no length, and so only a part.
    bool readSegment(std::uint8_t code);

    /// Loads a segment and moves its bytes to the header. Returns what the segment's `load` returns.
    template <typename Segment>
    bool load(Segment& segment)
    {
        segment.chain.clear();
        bool const valid = segment.load(reader, false);
        header.push_back(segment.chain);
        return valid;
    }

    template <typename Segment>
    void passOver()
    {
        Segment segment;
        segment.load(reader, false);
        header.push_back(segment.chain);
    }
};

bool HeaderReader::readSegment(std::uint8_t code)
{
    bool isWhole = true;
    switch (code) {
    case SIZ:
        error = !load(siz);
        previousSiz.copyProperties(siz);
        break;
    case COD:
        load(cod);
        flags.sopMarkers |= (cod.scod & MAY_USE_SOP) != 0;
        flags.ephMarkers |= (cod.scod & USES_EPH) != 0;
        break;
    case QCD:
        load(qcd);
        break;
    case CRG:
        isWhole = load(crg);
        previousCrg.marker = crg.marker;
        previousCrg.lcrg = crg.lcrg;
        previousCrg.components = crg.components;
        break;
    case COM:
        passOver<Comment>();
        break;
    case PLT:
    case PPT:
        (code == PLT ? flags.pltPresent : flags.pptPresent) = true;
        [[fallthrough]];
    case COC:
    case TLM:
    case PLM:
    case QCC:
    case RGN:
    case POC:
    case PPM:
    case SOP:
        passOver<GenericMarker>();
        break;
    case SOT:
        readTilePart(sot, reader, header);
        break;
    default:
        reader.read(MARKER_SIZE, header);
        isWhole = false;
    }
    return isWhole;
}

} // namespace

bool checkMarker(JPEG2k_STATE& state, unsigned char code)
{
    auto const staysOn = [code](std::initializer_list<MarkerCode> codes) {
        return std::find(codes.begin(), codes.end(), code) != codes.end();
    };
    auto const moves = [code, &state](MarkerCode on, JPEG2k_STATE to) {
        if (code == on)
            state = to;
        return code == on;
    };

    switch (state) {
    case BEFORE_CODESTREAM:
        return moves(SOC, AFTER_SOC);
    case AFTER_SOC:
        return moves(SIZ, MAIN_HEADER);
    case MAIN_HEADER:
        return staysOn({COD, COC, TLM, PLM, QCD, QCC, RGN, POC, PPM, CRG, COM}) || moves(SOT, FIRST_TILE_PART_HEADER);
    case FIRST_TILE_PART_HEADER:
        return staysOn({COD, COC, PLT, QCD, QCC, RGN, POC, PPT, COM, SOT}) || moves(SOD, FIRST_TILE_PART_DATA) ||
               moves(EOC, BEFORE_CODESTREAM);
    case FIRST_TILE_PART_DATA:
        return staysOn({SOP, EPH}) || moves(SOT, LATER_TILE_PART_HEADER) || moves(EOC, BEFORE_CODESTREAM);
    case LATER_TILE_PART_HEADER:
        return staysOn({PLT, POC, PPT, COM, SOT}) || moves(SOD, LATER_TILE_PART_DATA);
    case LATER_TILE_PART_DATA:
        return moves(SOT, LATER_TILE_PART_HEADER) || moves(EOC, BEFORE_CODESTREAM);
    }
    QUORVEL_THROW(Assertion, "JPEG2000: invalid state.");
}

std::unique_ptr<DataIO::Slice> readHeader(StartOfTilePart& sot, ImageTileSize& siz, CodingStyleDefault& cod,
    QuantisationDefault& qcd, ComponentRegistration& crg, JPEG2k_STATE& state, bool& error,
    DataIO::SyncWordFinder& finder, DataIO::Chain& header, DataIO::SliceReader* reader, MarkersFlags& flags,
    ImageTileSize& previousSiz, ComponentRegistration& previousCrg, bool /*compare*/)
{
    HeaderReader segments{sot, siz, cod, qcd, crg, previousSiz, previousCrg, flags, error, *reader, header};
    bool behindSegment = false;
    bool behindTilePart = false;
    while (state < FIRST_TILE_PART_DATA) {
        DataIO::SyncResult marker;
        finder.find(MAXIMUM_GAP_BEFORE_MARKER, marker);
        // The next marker follows what has a length at once, unless bytes are missing there. The finder passes over an
        // EOC marker at the end of the stream.
        bool const hasGap = !marker.skipped.empty();
        error |= hasGap && (marker.foundSync ? behindSegment : behindTilePart && reader->hasData());
        header.push_back(marker.skipped);
        if (!marker.foundSync || error)
            break;

        auto const code = static_cast<std::uint8_t>(marker.syncWord >> 8);
        if (!acceptMarker(state, code, behindTilePart)) {
            error = true;
            break;
        }
        if (code == EOC)
            state = FIRST_TILE_PART_DATA;
        else
            behindSegment = segments.readSegment(code);
        behindTilePart = code == SOT && hasLength(sot);
    }
    return std::make_unique<DataIO::Slice>();
}

} // namespace Quorvel::Essence::JPEG2000
