#pragma once

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Utils/BitField.h>

#include <cstddef>
#include <cstdint>
#include <span>

/// The syntax of the header of a VC-3 coding unit (SMPTE ST 2019-1, 7.2). Loading checks nothing.
namespace Quorvel::GenericContainer::VC3 {

/// The prefix has the header size and the header version number.
inline constexpr std::size_t VC3_HEADER_PREFIX = 5;
/// Pictures of up to 1088 lines have a header of this size.
inline constexpr std::uint32_t STANDARD_HEADER_SIZE = 640;

/// Returns the size of the header of a coding unit with so many lines.
constexpr std::uint32_t headerSizeFor(std::uint32_t activeLinesPerFrame)
{
    constexpr std::uint32_t STANDARD_ROWS = 68;
    std::uint32_t const macroblockRows = (activeLinesPerFrame + 15) / 16;
    return STANDARD_HEADER_SIZE + (macroblockRows > STANDARD_ROWS ? 4 * (macroblockRows - STANDARD_ROWS) : 0);
}

struct VC3CodingControlA {
    enum FieldFrameCount { FRAME = 1, FIRST_FIELD = 2, SECOND_FIELD = 3 };

    void load(DataIO::MemoryBitReader& bits);

    Utils::Flag variableBitRateFlag;
    Utils::BitField<std::uint8_t, 2> fieldFrameCount;
    Utils::Flag macroblockAdaptiveControlFlag;
    Utils::Flag preMultipliedAlphaFlag;
    Utils::Flag losslessAlphaFlag;
    Utils::Flag alphaFlag;
};

struct VC3ImageGeometry {
    void load(DataIO::MemoryBitReader& bits);
    /// Returns 8, 10 or 12. An SBD that stands for none of them throws InvalidFormat with `validate`, and else gives 0.
    unsigned int getBitDepth(bool validate) const;

    /// These are the lines of the coding unit, which may be a field.
    Utils::BitField<std::uint16_t, 16> activeLinesPerFrame;
    Utils::BitField<std::uint16_t, 16> samplesPerLine;
    Utils::BitField<std::uint16_t, 16> numberOfActiveLines;
    int pixelAspectRatioNumerator = 0;
    int pixelAspectRatioDenominator = 0;
    Utils::BitField<std::uint8_t, 3> sampleBitDepth;
    /// This is the source scan type.
    Utils::Flag interlaced;
};

struct VC3CodingControlB {
    enum SubSamplingControl { SSC_422, SSC_420, SSC_444, SSC_RESERVED };

    void load(DataIO::MemoryBitReader& bits);
    /// Both return the luma samples for each chroma sample. The reserved SSC throws InvalidFormat with `validate`, and
    /// else gives 0.
    unsigned int getHorizontalSampling(bool validate) const;
    unsigned int getVerticalSampling(bool validate) const;

    Utils::Flag frameEncoding;
    Utils::BitField<std::uint8_t, 2> subSamplingControl;
    Utils::BitField<std::uint8_t, 2> colorVolume;
    /// The flag is set for RGB.
    Utils::Flag colorFormat;
};

struct VC3TimeCode {
    void load(DataIO::MemoryBitReader& bits);

    Utils::Flag present;
    std::uint8_t frames = 0;
    bool dropFrame = false;
    std::uint8_t seconds = 0;
    std::uint8_t minutes = 0;
    std::uint8_t hours = 0;
};

struct MacroblockIndexesControl {
    void load(DataIO::MemoryBitReader& bits);

    /// MSIPS, the macroblock scan indices payload size, is 4 more than the bytes that the scan indices may take.
    Utils::BitField<std::uint16_t, 16> payloadSize;
    Utils::BitField<std::uint16_t, 16> numberOfScanIndices;
};

/// The part of the header that stands before the scan indices.
struct VC3Header {
    static constexpr std::size_t SIZE = 368;
    /// So many bytes at its start describe the picture.
    static constexpr std::size_t PICTURE_FORMAT_SIZE = 45;

    /// Loads the first SIZE bytes. Throws NotEnoughData when there are fewer.
    void load(std::span<std::uint8_t const> bytes);
    /// Loads the fields up to coding control B, from PICTURE_FORMAT_SIZE bytes.
    void loadPictureFormat(DataIO::MemoryBitReader& bits);

    Utils::BitField<std::uint32_t, 32> headerSize;
    Utils::BitField<std::uint8_t, 8> version;
    VC3CodingControlA codingControlA;
    VC3ImageGeometry imageGeometry;
    Utils::BitField<std::uint32_t, 32> compressionID;
    VC3CodingControlB codingControlB;
    VC3TimeCode timeCode;
    MacroblockIndexesControl macroblockIndexesControl;
};

/// Returns the offset of the last row of macroblocks from the end of the header, whose bytes are `bytes`. Throws
/// InvalidFormat when the scan indices do not fit into their payload or into the header.
std::uint32_t lastScanIndexEntry(MacroblockIndexesControl const& control, std::span<std::uint8_t const> bytes);

} // namespace Quorvel::GenericContainer::VC3
