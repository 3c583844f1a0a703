/*
 * Parses JPEG 2000 marker segments from a slice reader into typed fields. Each `load` appends the
 * bytes it consumes to the object's `chain`, which it does not clear, so a caller that reuses an
 * object has to do that first. The marker is read before the rest, and a call for the marker or
 * head alone stops early. Lengths that cannot be right end either in a false result or in an
 * InvalidFormat exception, depending on the segment.
 */
#include <Quorvel/Essence/JPEG2000/JPEG2000Types.h>

#include <Quorvel/DataIO/ReadFields.h>
#include <Quorvel/Templates/Enforcement.h>

#include <concepts>
#include <tuple>

namespace Quorvel::Essence::JPEG2000 {

namespace {

/// Reads parameters that follow each other in the codestream. Each is as wide there as its type.
template <std::unsigned_integral... T>
void readParameters(DataIO::SliceReader& reader, DataIO::Chain& chain, T&... parameters)
{
    // One read covers the summed widths, so three 16-bit parameters ask for 6 bytes. The fold
    // below then assigns from left to right, which makes the argument order the stream order.
    auto bits = DataIO::readFields(reader, (sizeof(T) + ...), chain);
    ((parameters = static_cast<T>(bits.readUnsigned(8 * sizeof(T)))), ...);
}

std::unique_ptr<DataIO::Slice> readSlice(DataIO::SliceReader& reader, std::uint64_t size, DataIO::Chain& chain)
{
    auto slice = reader.readAligned(size);
    // The chain and the caller each own a Slice object, so the chain gets a copy.
    chain.push_back(std::make_unique<DataIO::Slice>(*slice));
    return slice;
}

/// The number of bytes that a segment has behind the `known` ones, which begin with its length.
std::uint64_t restOfSegment(std::uint16_t length, std::uint16_t known)
{
    // This has to come before the subtraction: a length of 1 with 2 known bytes would give -1,
    // which turns into a huge unsigned count.
    if (length < known)
        QUORVEL_THROW(InvalidFormat, L"JPEG2000: invalid marker segment length of " + std::to_wstring(length) + L".");
    return length - known;
}

auto propertiesOf(auto& siz)
{
    // The tuple holds references, so one list serves both comparing and assigning. The chain is
    // not part of it.
    return std::tie(siz.marker, siz.lSiz, siz.rSiz, siz.xSiz, siz.ySiz, siz.xOSiz, siz.yOSiz, siz.xTSiz, siz.yTSiz,
        siz.xTOSiz, siz.yTOSiz, siz.cSiz, siz.components);
}

} // namespace

bool ImageTileSize::load(DataIO::SliceReader& reader, bool markerOnly)
{
    constexpr int FIXED_SIZE = 38;
    constexpr int COMPONENT_SIZE = 3;

    readParameters(reader, chain, marker);
    if (markerOnly)
        return false;
    readParameters(reader, chain, lSiz, rSiz, xSiz, ySiz, xOSiz, yOSiz, xTSiz, yTSiz, xTOSiz, yTOSiz, cSiz);
    // Three components need a length of 38 + 3 * 3 = 47. On a mismatch the components of an
    // earlier load stay as they were.
    if (lSiz != FIXED_SIZE + COMPONENT_SIZE * cSiz)
        return false;
    components.clear();
    while (components.size() < cSiz) {
        Components component;
        readParameters(reader, chain, component.sSiz, component.xRSiz, component.yRSiz);
        components.push_back(component);
    }
    return true;
}

bool ImageTileSize::compareProperties(ImageTileSize const& other) const
{
    return propertiesOf(*this) == propertiesOf(other);
}

void ImageTileSize::copyProperties(ImageTileSize const& other) { propertiesOf(*this) = propertiesOf(other); }

bool CodingStyleDefault::load(DataIO::SliceReader& reader, bool markerOnly)
{
    constexpr int FIXED_SIZE = sizeof lcod + sizeof scod + sizeof sGcod;

    readParameters(reader, chain, marker);
    if (markerOnly)
        return false;
    readParameters(reader, chain, lcod, scod, sGcod);
    // The length counts itself but not the marker. This check also keeps the subtraction below
    // from going negative.
    if (lcod < FIXED_SIZE + MINIMUM_CODINGSTYLEDEFAULT_SPCOD_SIZE)
        QUORVEL_THROW(InvalidFormat, "Coding Style Default has an invalid SPcod value.");
    spcod = readSlice(reader, lcod - FIXED_SIZE, chain);
    return true;
}

bool QuantisationDefault::load(DataIO::SliceReader& reader, bool markerOnly)
{
    constexpr int FIXED_SIZE = sizeof lqcd + sizeof sqcd;

    readParameters(reader, chain, marker);
    if (markerOnly)
        return false;
    readParameters(reader, chain, lqcd, sqcd);
    if (lqcd < FIXED_SIZE + MINIMUM_QUANTISATIONDEFAULT_SPGCD_SIZE)
        QUORVEL_THROW(InvalidFormat, "Quantization Default has an invalid SPgcd value.");
    sPgcd = readSlice(reader, lqcd - FIXED_SIZE, chain);
    return true;
}

bool ComponentRegistration::load(DataIO::SliceReader& reader, bool markerOnly)
{
    constexpr int FIXED_SIZE = sizeof lcrg;
    constexpr int COMPONENT_SIZE = 4;

    readParameters(reader, chain, marker);
    if (markerOnly)
        return false;
    readParameters(reader, chain, lcrg);
    // A false result leaves `components` untouched, and makes readHeader tolerate a gap before the
    // next marker.
    if (marker != (0xFF00 | CRG) || lcrg < FIXED_SIZE + COMPONENT_SIZE)
        return false;
    // The count follows from the length alone: an lcrg of 10 gives (10 - 2 + 3) / 4 = 2
    // components.
    std::size_t const count = (lcrg - FIXED_SIZE + COMPONENT_SIZE - 1) / COMPONENT_SIZE;
    auto bits = DataIO::readFields(reader, count * COMPONENT_SIZE, chain);
    components.resize(count);
    for (Components& component : components) {
        component.xcrg = static_cast<std::uint16_t>(bits.readUnsigned(16));
        component.ycrg = static_cast<std::uint16_t>(bits.readUnsigned(16));
    }
    return true;
}

void Comment::load(DataIO::SliceReader& reader, bool headOnly)
{
    constexpr std::uint16_t LATIN_TEXT = 1;

    readParameters(reader, chain, marker, lcom, rcom);
    if (headOnly)
        return;
    auto const ccom = DataIO::readBytes(reader, restOfSegment(lcom, sizeof lcom + sizeof rcom), chain);
    // Other registrations leave `text` unchanged, and their bytes go to the chain only.
    if (rcom == LATIN_TEXT)
        text.assign(ccom.begin(), ccom.end());
}

void GenericMarker::load(DataIO::SliceReader& reader, bool headOnly)
{
    readParameters(reader, chain, marker, length);
    // The length includes its own two bytes, so a length of 2 reads nothing more.
    if (!headOnly)
        DataIO::readBytes(reader, restOfSegment(length, sizeof length), chain);
}

} // namespace Quorvel::Essence::JPEG2000
