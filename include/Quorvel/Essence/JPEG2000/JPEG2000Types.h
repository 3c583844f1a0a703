#pragma once

#include <Quorvel/DataIO/Chain.h>

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace Quorvel::DataIO {
class SliceReader;
}

/// The marker segments of a JPEG 2000 codestream (ISO/IEC 15444-1).
///
/// Each `load` expects the reader on the first byte of the marker and appends every byte that it consumes to the
/// structure's chain. With `markerOnly` it reads the marker alone and returns false. A stream that ends inside the
/// segment makes it throw NotEnoughData.
namespace Quorvel::Essence::JPEG2000 {

/// The second byte of each marker; the first is always 0xFF.
enum MarkerCode : std::uint8_t {
    SOC = 0x4F,
    SIZ = 0x51,
    COD = 0x52,
    COC = 0x53,
    TLM = 0x55,
    PLM = 0x57,
    PLT = 0x58,
    QCD = 0x5C,
    QCC = 0x5D,
    RGN = 0x5E,
    POC = 0x5F,
    PPM = 0x60,
    PPT = 0x61,
    CRG = 0x63,
    COM = 0x64,
    SOT = 0x90,
    SOP = 0x91,
    EPH = 0x92,
    SOD = 0x93,
    EOC = 0xD9,
};

/// The place in a codestream, which decides the markers that may come next.
enum JPEG2k_STATE : std::uint32_t {
    BEFORE_CODESTREAM,
    AFTER_SOC,
    MAIN_HEADER,
    FIRST_TILE_PART_HEADER,
    FIRST_TILE_PART_DATA,
    LATER_TILE_PART_HEADER,
    LATER_TILE_PART_DATA,
};

inline constexpr std::uint16_t MINIMUM_CODINGSTYLEDEFAULT_SPCOD_SIZE = 5;
inline constexpr std::uint16_t MINIMUM_QUANTISATIONDEFAULT_SPGCD_SIZE = 1;

/// The SOT marker segment.
struct StartOfTilePart {
    std::uint16_t marker = 0;
    std::uint16_t lsot = 0;
    std::uint16_t isot = 0;
    /// The length of the tile-part from the first byte of this segment on; 0 means that it runs to EOC.
    std::uint32_t psot = 0;
    std::uint8_t tPsot = 0;
    std::uint8_t tNsot = 0;
};

/// The SIZ marker segment.
struct ImageTileSize {
    struct Components {
        std::uint8_t sSiz = 0;
        std::uint8_t xRSiz = 0;
        std::uint8_t yRSiz = 0;

        /// The number of bits in a sample, signed or not.
        std::uint8_t depth() const { return (sSiz & 0x7F) + 1; }
        friend bool operator==(Components const&, Components const&) = default;
    };

    DataIO::Chain chain;
    std::uint16_t marker = 0;
    std::uint16_t lSiz = 0;
    std::uint16_t rSiz = 0;
    std::uint32_t xSiz = 0;
    std::uint32_t ySiz = 0;
    std::uint32_t xOSiz = 0;
    std::uint32_t yOSiz = 0;
    std::uint32_t xTSiz = 0;
    std::uint32_t yTSiz = 0;
    std::uint32_t xTOSiz = 0;
    std::uint32_t yTOSiz = 0;
    std::uint16_t cSiz = 0;
    std::vector<Components> components;

    /// Returns false, and leaves the components unread, when `lSiz` does not agree with `cSiz`.
    bool load(DataIO::SliceReader& reader, bool markerOnly);
    /// Tells whether everything but the chains is equal.
    bool compareProperties(ImageTileSize const& other) const;
    /// Takes everything but the chain from the other segment.
    void copyProperties(ImageTileSize const& other);
};

/// The COD marker segment.
struct CodingStyleDefault {
    DataIO::Chain chain;
    std::uint16_t marker = 0;
    std::uint16_t lcod = 0;
    std::uint8_t scod = 0;
    /// The progression order, the number of layers and the multiple component transform, as one big-endian number.
    std::uint32_t sGcod = 0;
    std::unique_ptr<DataIO::Slice> spcod = std::make_unique<DataIO::Slice>();

    /// Throws InvalidFormat when the segment is too short for an SPcod.
    bool load(DataIO::SliceReader& reader, bool markerOnly);
};

/// The QCD marker segment.
struct QuantisationDefault {
    DataIO::Chain chain;
    std::uint16_t marker = 0;
    std::uint16_t lqcd = 0;
    std::uint8_t sqcd = 0;
    /// The quantisation step sizes.
    std::unique_ptr<DataIO::Slice> sPgcd = std::make_unique<DataIO::Slice>();

    /// Throws InvalidFormat when the segment has no step size.
    bool load(DataIO::SliceReader& reader, bool markerOnly);
};

/// The CRG marker segment.
struct ComponentRegistration {
    /// The offset of a component, in units of 1/65536 of its sample separation.
    struct Components {
        std::uint16_t xcrg = 0;
        std::uint16_t ycrg = 0;

        friend bool operator==(Components const&, Components const&) = default;
    };

    DataIO::Chain chain;
    std::uint16_t marker = 0;
    std::uint16_t lcrg = 0;
    std::vector<Components> components;

    /// Returns false, and stops behind `lcrg`, when the marker is not CRG or the segment has no room for a component.
    bool load(DataIO::SliceReader& reader, bool markerOnly);
};

/// The COM marker segment.
struct Comment {
    DataIO::Chain chain;
    std::uint16_t marker = 0;
    std::uint16_t lcom = 0;
    std::uint16_t rcom = 0;
    /// The comment, when `rcom` says that it is Latin text.
    std::string text;

    /// With `headOnly` it stops behind `rcom`. Throws InvalidFormat for a length below 4.
    void load(DataIO::SliceReader& reader, bool headOnly);
};

/// A marker segment whose parameters are not interpreted.
struct GenericMarker {
    DataIO::Chain chain;
    std::uint16_t marker = 0;
    std::uint16_t length = 0;

    /// With `headOnly` it stops behind the length. Throws InvalidFormat for a length below 2.
    void load(DataIO::SliceReader& reader, bool headOnly);
};

/// What readHeader has come across. It sets these flags and never clears them.
struct MarkersFlags {
    bool pptPresent = false;
    bool pltPresent = false;
    /// A COD segment allows SOP marker segments.
    bool sopMarkers = false;
    /// A COD segment demands EPH markers.
    bool ephMarkers = false;
};

} // namespace Quorvel::Essence::JPEG2000
