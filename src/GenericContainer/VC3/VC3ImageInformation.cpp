/*
 * Copies a loaded VC-3 header into the picture properties that the rest of the container code
 * uses, and computes from them how many bytes a coding unit takes. update() has to run first,
 * since codingUnitSize() works on the compression ID, flags and dimensions that it stores.
 */
#include <Quorvel/GenericContainer/VC3/VC3ImageInformation.h>

#include <Quorvel/GenericContainer/VC3/Compression.h>
#include <Quorvel/GenericContainer/VC3/VC3Header.h>

#include <algorithm>

namespace Quorvel::GenericContainer::VC3 {

void VC3ImageInformation::update(VC3Header const& header, bool validate)
{
    compressionID = header.compressionID;
    version = header.version;

    VC3CodingControlA const& controlA = header.codingControlA;
    variableBitRateFlag = controlA.variableBitRateFlag;
    macroblockAdaptiveControlFlag = controlA.macroblockAdaptiveControlFlag;
    alphaFlag = controlA.alphaFlag;
    losslessAlphaFlag = controlA.losslessAlphaFlag;
    preMultipliedAlphaFlag = controlA.preMultipliedAlphaFlag;

    VC3ImageGeometry const& geometry = header.imageGeometry;
    activeLinesPerFrame = geometry.activeLinesPerFrame;
    samplesPerLine = geometry.samplesPerLine;
    interlaced = geometry.interlaced;
    bit_depth = static_cast<std::uint8_t>(geometry.getBitDepth(validate));
    // A zero term means that the header gives no ratio. The member then keeps its value, and no
    // ratio with a zero denominator arises.
    if (geometry.pixelAspectRatioNumerator != 0 && geometry.pixelAspectRatioDenominator != 0)
        pixelAspectRatio = {geometry.pixelAspectRatioNumerator, geometry.pixelAspectRatioDenominator};

    using enum ChromaSubSampling;
    // Indexed by the raw SSC code. The reserved code has no entry, so the lookup below depends on
    // the sampling factor being nonzero, and otherwise chromaSubSampling is left as it was.
    constexpr ChromaSubSampling BY_SSC[] = {CHROMA_422, CHROMA_420, CHROMA_444};
    VC3CodingControlB const& controlB = header.codingControlB;
    frameEncoding = controlB.frameEncoding;
    if (controlB.getHorizontalSampling(validate) != 0)
        chromaSubSampling = BY_SSC[controlB.subSamplingControl];
    // The enumerators lie one above the header codes, so code 0 becomes 1.
    colorVolume = static_cast<ColorVolume>(controlB.colorVolume + 1);
    colorSpace = controlB.colorFormat ? ColorSpace::RGB : ColorSpace::YCBCR;
}

std::uint64_t VC3ImageInformation::codingUnitSize() const
{
    Compression const& compression = compressionOf(compressionID);
    // Alpha adds half of the size, unless it is lossless at a variable bit rate and so takes what it needs.
    bool const hasVariableAlpha = losslessAlphaFlag && variableBitRateFlag;
    std::uint64_t const size = compression.unitSize + (alphaFlag && !hasVariableAlpha ? compression.unitSize / 2 : 0);
    if (!compression.isResolutionIndependent())
        return size;

    // Equation 7.1 of SMPTE ST 2019-1 scales the reference size and rounds it to whole blocks.
    constexpr std::uint64_t REFERENCE_MACROBLOCKS = 8160;
    constexpr std::uint64_t BLOCK_SIZE = 4096;
    constexpr std::uint64_t LEAST_BLOCKS = 2;
    constexpr std::uint64_t DIVISOR = REFERENCE_MACROBLOCKS * BLOCK_SIZE;
    constexpr std::uint64_t SAMPLES_PER_MACROBLOCK = 16 * 16;
    // Partial macroblocks count as whole ones: 1920 x 1080 gives 120 * 68 = 8160, exactly the
    // reference.
    std::uint64_t const macroblocks = std::uint64_t{(samplesPerLine + 15u) / 16} * ((activeLinesPerFrame + 15u) / 16);
    // Adding half the divisor rounds to the nearest block. A size of 917,504 bytes is 224 blocks
    // at the reference, and 56 blocks at 960 x 540 with its 60 * 34 = 2040 macroblocks. Tiny
    // pictures still get two blocks.
    std::uint64_t const blocks = std::max((size * macroblocks + DIVISOR / 2) / DIVISOR, LEAST_BLOCKS);
    // At 10 bits this is 256 * 10 / 8 = 320 bytes for a macroblock. It is added after the
    // rounding, so the sum need not be a multiple of the block size.
    std::uint64_t const uncodedAlphaSize = macroblocks * SAMPLES_PER_MACROBLOCK * bit_depth / 8;
    return blocks * BLOCK_SIZE + (hasVariableAlpha ? uncodedAlphaSize : 0);
}

} // namespace Quorvel::GenericContainer::VC3
