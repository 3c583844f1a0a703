/*
 * Unpacks the VC-3 frame header from packed bits into the fields of VC3Header, and fetches the
 * last entry of the scan index table that follows it. Loading runs forward through one shared
 * MemoryBitReader: the load() methods take their bits in stream order, so moving a line changes
 * what later fields receive, and skipTo() bridges the gaps up to absolute byte offsets. Codes are
 * stored as read. The getters turn them into bit depths and sampling factors, and only there is a
 * code without a meaning refused, and only if the caller asks for validation.
 */
#include <Quorvel/GenericContainer/VC3/VC3Header.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::GenericContainer::VC3 {

using Utils::readBits;

namespace {

/// Passes over the bytes between two areas of the header.
void skipTo(DataIO::MemoryBitReader& bits, std::uint64_t byteOffset)
{
    // The offset counts from the start of the header. From bit 300, going to byte 40 skips 320 -
    // 300 = 20 bits. The target must not lie behind the reader, because the difference is unsigned
    // and would wrap around.
    bits.skipBits(8 * byteOffset - bits.bitPosition());
}

/// Reads one half of a byte of the time code. The other half is a binary group.
unsigned int readTimeCodeDigit(DataIO::MemoryBitReader& bits)
{
    bits.skipBits(4); // binary group
    return readBits(bits, 4);
}

} // namespace

// The bits that are skipped without a name are reserved, or matter only to a decoder.

void VC3CodingControlA::load(DataIO::MemoryBitReader& bits)
{
    bits.skipBits(3);
    variableBitRateFlag.load(bits); // VBR
    bits.skipBits(2);
    fieldFrameCount.load(bits); // FFC
    bits.skipBits(2);
    macroblockAdaptiveControlFlag.load(bits); // MACF
    bits.skipBits(5 + 5);
    preMultipliedAlphaFlag.load(bits); // PMA
    losslessAlphaFlag.load(bits);      // LLA
    alphaFlag.load(bits);              // ALP
}

void VC3ImageGeometry::load(DataIO::MemoryBitReader& bits)
{
    activeLinesPerFrame.load(bits); // ALPF
    samplesPerLine.load(bits);      // SPL
    bits.skipBits(4);
    // The upper two bits of both terms come together before NAL, while the lower eight bits follow
    // it, so they are held here until the rest has been read.
    int const numeratorHighBits = readBits<int>(bits, 2);
    int const denominatorHighBits = readBits<int>(bits, 2);
    numberOfActiveLines.load(bits); // NAL
    // High bits of 1 and a low byte of 44 give 256 + 44 = 300. Ten bits limit a term to 1023, and
    // 0 is stored as it comes.
    pixelAspectRatioNumerator = 256 * numeratorHighBits + readBits<int>(bits, 8);
    pixelAspectRatioDenominator = 256 * denominatorHighBits + readBits<int>(bits, 8);
    sampleBitDepth.load(bits); // SBD
    bits.skipBits(5 + 5);
    interlaced.load(bits); // SST
    bits.skipBits(2);
}

unsigned int VC3ImageGeometry::getBitDepth(bool validate) const
{
    // SBD 1, 2 and 3 select 8, 10 and 12 bits. The entries for 0 and for 4 to 7 are zero, the
    // latter through the short initializer, and mark codes without a depth. The code is used as an
    // index, so it must stay below 8.
    constexpr unsigned int DEPTHS[8] = {0, 8, 10, 12};
    // Without validation an undefined code gets through, and the caller receives a depth of 0.
    QUORVEL_ENFORCE(InvalidFormat, DEPTHS[sampleBitDepth] != 0 || !validate, "validate == false",
        L"Unexpected value of " + std::to_wstring(sampleBitDepth) +
            L" for SBD (Sample Bit Depth). See ST 2019-1:2016 - 7.2.3 SBD definition for details.");
    return DEPTHS[sampleBitDepth];
}

void VC3CodingControlB::load(DataIO::MemoryBitReader& bits)
{
    frameEncoding.load(bits);      // FFE
    subSamplingControl.load(bits); // SSC
    bits.skipBits(2);
    colorVolume.load(bits); // CLV
    colorFormat.load(bits); // CLF
}

unsigned int VC3CodingControlB::getHorizontalSampling(bool validate) const
{
    // Both 4:2:2 and 4:2:0 halve the chroma horizontally and give 2. A reserved code throws, or
    // gives 0 when not validated, which VC3ImageInformation::update() takes as "unknown".
    if (subSamplingControl != SSC_RESERVED)
        return subSamplingControl == SSC_444 ? 1 : 2;
    QUORVEL_ENFORCE(InvalidFormat, !validate, "validate == false",
        L"Unexpected value of " + std::to_wstring(subSamplingControl) +
            L" for SSC (Sub Sampling Control). See ST 2019-1:2016 - 7.2.5 SSC definition for details.");
    return 0;
}

unsigned int VC3CodingControlB::getVerticalSampling(bool validate) const
{
    // 4:2:2 is the one format whose two factors differ. For 4:2:0 and 4:4:4 the horizontal factor,
    // 2 or 1, holds vertically as well, and a reserved code meets the same check.
    return subSamplingControl == SSC_422 ? 1 : getHorizontalSampling(validate);
}

void VC3TimeCode::load(DataIO::MemoryBitReader& bits)
{
    // The digits of the tens share their four bits with flags, as in SMPTE ST 12-1.
    constexpr unsigned int DROP_FRAME = 4;
    // The digits below are read even when this flag is not set, so the reader ends at the same
    // position either way.
    present.load(bits); // TCP
    bits.skipBits(7);
    // Units come before tens, from the frames up to the hours. The calls stay separate statements
    // because each moves the reader on by one byte.
    unsigned int const frameUnits = readTimeCodeDigit(bits);
    unsigned int const frameTens = readTimeCodeDigit(bits);
    unsigned int const secondUnits = readTimeCodeDigit(bits);
    unsigned int const secondTens = readTimeCodeDigit(bits);
    unsigned int const minuteUnits = readTimeCodeDigit(bits);
    unsigned int const minuteTens = readTimeCodeDigit(bits);
    unsigned int const hourUnits = readTimeCodeDigit(bits);
    unsigned int const hourTens = readTimeCodeDigit(bits);

    // Frame tens of 6 (binary 110) hold the drop frame flag and a tens digit of 2, so units of 9
    // make 29 frames. Seconds and minutes need three bits for tens up to 5, hours two bits for
    // tens up to 2.
    dropFrame = (frameTens & DROP_FRAME) != 0;
    frames = static_cast<std::uint8_t>(10 * (frameTens & 3) + frameUnits);
    seconds = static_cast<std::uint8_t>(10 * (secondTens & 7) + secondUnits);
    minutes = static_cast<std::uint8_t>(10 * (minuteTens & 7) + minuteUnits);
    hours = static_cast<std::uint8_t>(10 * (hourTens & 3) + hourUnits);
}

void MacroblockIndexesControl::load(DataIO::MemoryBitReader& bits)
{
    bits.skipBits(24);
    payloadSize.load(bits); // MSIPS1 and MSIPS0
    numberOfScanIndices.load(bits);
    bits.skipBits(16);
}

// Covers the front of the header up to coding control B. load() continues with the same reader.
void VC3Header::loadPictureFormat(DataIO::MemoryBitReader& bits)
{
    headerSize.load(bits);
    version.load(bits); // HVN
    codingControlA.load(bits);
    skipTo(bits, 24);
    imageGeometry.load(bits);
    skipTo(bits, 40);
    compressionID.load(bits);
    codingControlB.load(bits);
}

void VC3Header::load(std::span<std::uint8_t const> bytes)
{
    DataIO::MemoryBitReader bits(bytes);
    loadPictureFormat(bits);
    skipTo(bits, 48);
    timeCode.load(bits);
    skipTo(bits, 359); // user data
    macroblockIndexesControl.load(bits);
}

// Returns the big-endian entry at the end of the table. With a payload size of 276 and 68 indices,
// room and table are both 272 bytes, and the entry starts 268 bytes behind the header.
std::uint32_t lastScanIndexEntry(MacroblockIndexesControl const& control, std::span<std::uint8_t const> bytes)
{
    constexpr std::size_t ENTRY_SIZE = 4;
    constexpr std::size_t PAYLOAD_OVERHEAD = 4;
    // Must come before the subtraction below, which is unsigned and would turn a smaller payload
    // into a huge room.
    QUORVEL_ENFORCE(InvalidFormat, control.payloadSize > PAYLOAD_OVERHEAD,
        "macroblockIndexesControl.MSIPS1 > 0 || macroblockIndexesControl.MSIPS0 > 4",
        "The given values for MSIPS1 and MSIPS0 would yield a zero or negative value, which is not conformant to SMPTE "
        "ST 2019-1:2016 - 7.2.10 MSIPS definition.");
    std::size_t const room = control.payloadSize - PAYLOAD_OVERHEAD;
    std::size_t const tableSize = ENTRY_SIZE * control.numberOfScanIndices;
    QUORVEL_ENFORCE(InvalidFormat, tableSize <= room,
        "imageInformation.macroblockIndicesPayloadSize >= imageInformation.numberOfScanIndices * 4",
        L"Incorrect MacroblockScanIndicesPayloadSize of " + std::to_wstring(room) +
            L". According to SMPTE ST 2019-1:2016 - 7.2.10 and 7.2.11 it must fit the Number of Scan Indices.");
    // The checks above compare header fields with each other. This one compares them with the
    // bytes at hand, before the access.
    if (VC3Header::SIZE + tableSize > bytes.size())
        QUORVEL_THROW(InvalidFormat,
            "MacroblockScanIndicesPayloadSize and NumberOfScanIndices provided do not fit the header size.");
    return ByteCoders::loadBigEndian<std::uint32_t>(&bytes[VC3Header::SIZE + tableSize - ENTRY_SIZE]);
}

} // namespace Quorvel::GenericContainer::VC3
