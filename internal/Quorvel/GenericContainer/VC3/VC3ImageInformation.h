#pragma once

#include <Quorvel/Templates/Rational.h>

#include <cstdint>

namespace Quorvel::GenericContainer::VC3 {

struct VC3Header;

enum class ColorSpace : std::uint32_t { UNDEFINED, YCBCR, RGB };
enum class ChromaSubSampling : std::uint32_t { UNDEFINED, CHROMA_420, CHROMA_422, CHROMA_444 };
enum class ColorVolume : std::uint32_t { UNDEFINED, BT_709, BT_2020_NCL, BT_2020_CL, OUT_OF_BAND };

/// What the headers of a stream say about its pictures.
struct VC3ImageInformation {
    /// Takes the values of a header. Where that has no valid pixel aspect ratio or sub-sampling, the former one stays.
    /// With `validate` a reserved depth or sub-sampling throws InvalidFormat.
    void update(VC3Header const& header, bool validate);

    /// Returns the number of bytes in a coding unit, which at a variable bit rate is the most that a
    /// resolution-independent one may have. Throws InvalidFormat for a compression ID that is not supported.
    std::uint64_t codingUnitSize() const;

    bool hasBT2020Colors() const
    {
        return colorVolume == ColorVolume::BT_2020_NCL || colorVolume == ColorVolume::BT_2020_CL;
    }

    bool operator==(VC3ImageInformation const&) const = default;

    /// The ID is 0 before the first header.
    std::uint32_t compressionID = 0;
    std::uint8_t version = 0;
    /// These are the lines of a field unless `frameEncoding` is set.
    std::uint16_t activeLinesPerFrame = 0;
    std::uint16_t samplesPerLine = 0;
    bool interlaced = false;
    /// The depth is 0 when the header has a reserved value.
    std::uint8_t bit_depth = 0;
    bool frameEncoding = true;
    ColorSpace colorSpace = ColorSpace::UNDEFINED;
    ChromaSubSampling chromaSubSampling = ChromaSubSampling::UNDEFINED;
    ColorVolume colorVolume = ColorVolume::UNDEFINED;
    bool alphaFlag = false;
    bool losslessAlphaFlag = false;
    bool preMultipliedAlphaFlag = false;
    bool variableBitRateFlag = false;
    bool macroblockAdaptiveControlFlag = false;
    /// The ratio is 0 until a header states one.
    Templates::Rational<int> pixelAspectRatio;
};

} // namespace Quorvel::GenericContainer::VC3
