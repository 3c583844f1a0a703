#include <Quorvel/GenericContainer/JPEG2000/Codestream.h>

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Quorvel/Essence/JPEG2000/JPEG2000Helpers.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <cstring>

namespace Quorvel::GenericContainer::JPEG2000 {

using namespace Essence::JPEG2000;

namespace {

// These sizes are in bytes.
constexpr std::uint64_t MARKER_SIZE = 2;
constexpr std::uint64_t SOP_SIZE = 6;
/// Coded data have a byte 0xFF every few hundred bytes, so that a stretch of this size without one is something else.
constexpr std::uint64_t LONGEST_STRETCH_WITHOUT_FF = 16 << 20;

bool hasFF(DataIO::Slice const* slice) { return std::memchr(slice->data(), 0xFF, slice->size()) != nullptr; }

bool endsWithEOC(DataIO::Chain const& bytes)
{
    if (bytes.size() < MARKER_SIZE)
        return false;
    auto const last = bytes.makeSlice(bytes.size() - MARKER_SIZE, MARKER_SIZE);
    return last->data()[0] == 0xFF && last->data()[1] == EOC;
}

/// A finder needs four bytes, so that it passes over an EOC marker in the last three of the stream. This function looks
/// for one at the end of `bytes`, and drops the byte that may trail it. Throws NotEnoughData when there is none.
void endAtLastEOC(DataIO::Chain& bytes)
{
    DataIO::Chain trailing;
    if (!endsWithEOC(bytes))
        bytes.chopEnd(1, trailing);
    if (!endsWithEOC(bytes))
        QUORVEL_THROW(NotEnoughData, "The stream ends inside a JPEG 2000 codestream.");
}

/// Reads tile data up to and with the EOC marker. The packet number in an SOP marker segment may look like a marker.
/// Returns false when another tile-part begins, since only the last one of a codestream has no length.
bool readToEndOfCodestream(DataIO::SliceReader& reader, DataIO::Chain& bytes)
{
    // One search finds all three markers, by the bits in which they agree. Coded data hold no other that it finds.
    constexpr std::uint32_t COMMON_BITS =
        MARKER_MASK & ~(syncWordOf(EOC) ^ syncWordOf(SOP)) & ~(syncWordOf(EOC) ^ syncWordOf(SOT));
    DataIO::SyncWordFinder finder(reader, syncWordOf(EOC) & COMMON_BITS, COMMON_BITS);
    for (;;) {
        DataIO::SyncResult search;
        finder.find(LONGEST_STRETCH_WITHOUT_FF, search);
        bool const isCodedData = search.foundSync || std::any_of(search.skipped.begin(), search.skipped.end(), hasFF);
        bytes.push_back(search.skipped);
        if (search.foundSync) {
            std::uint32_t const marker = search.syncWord & MARKER_MASK;
            if (marker == syncWordOf(SOT))
                return false;
            reader.read(marker == syncWordOf(SOP) ? SOP_SIZE : MARKER_SIZE, bytes);
            if (marker == syncWordOf(EOC))
                return true;
        } else if (!reader.hasData()) {
            endAtLastEOC(bytes);
            return true;
        } else if (!isCodedData) {
            return false;
        }
    }
}

} // namespace

bool readCodestream(DataIO::SliceReader& reader, Info& info, DataIO::Chain& bytes)
{
    info = {};
    JPEG2k_STATE state = BEFORE_CODESTREAM;
    bool error = false;
    DataIO::SyncWordFinder anyMarker(reader, 0xFF, 0xFF);
    MarkersFlags flags;
    ImageTileSize previousSiz;
    ComponentRegistration previousCrg;
    readHeader(info.sot, info.siz, info.cod, info.qcd, info.crg, state, error, anyMarker, bytes, &reader, flags,
        previousSiz, previousCrg, false);

    bool const hasSiz = info.siz.marker != 0;
    bool const stopsInMainHeader = state < FIRST_TILE_PART_HEADER && reader.hasData();
    return !error && !stopsInMainHeader && readToEndOfCodestream(reader, bytes) && hasSiz;
}

} // namespace Quorvel::GenericContainer::JPEG2000
