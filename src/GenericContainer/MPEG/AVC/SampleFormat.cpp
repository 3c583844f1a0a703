/*
 * Decides whether the samples are RGB or luma and chroma, and describes them accordingly. `isRGB`
 * reads the SPS itself, while `cdciFormatOf` and `pixelLayoutOf` work from the collected sequence
 * properties and do not check which kind the stream is. The caller therefore asks `isRGB` first
 * and then takes the matching description.
 */
#include "SampleFormat.h"

#include <algorithm>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

// These are values of matrix_coefficients.
constexpr std::uint8_t IDENTITY_MATRIX = 0;
constexpr std::uint8_t UNSPECIFIED_MATRIX = 2;

// A missing VUI, signal type or colour description all give the unspecified value, which is also
// what H.264 infers for an absent field.
std::uint8_t matrixCoefficientsOf(SequenceParameterSet const& sps)
{
    auto const signal = sps.vuiParameters ? sps.vuiParameters->videoSignalTypeData : nullptr;
    return signal && signal->colour_description_present_flag ? signal->matrix_coefficients.data() : UNSPECIFIED_MATRIX;
}

// The descriptions hold a single depth, so the larger one is taken: 10-bit luma with 8-bit chroma
// gives 10.
std::uint32_t componentDepthOf(SequenceProperties const& sequence)
{
    return std::max(sequence.lumaBitDepth, sequence.chromaBitDepth);
}

} // namespace

// Left to itself, the stream must have 4:4:4 chroma and the identity matrix. With the host's
// signal an unspecified matrix is enough too, but any other matrix or chroma format throws.
bool isRGB(SequenceParameterSet const& sps, bool signalled)
{
    bool const fullChroma = sps.chromaFormat() == HighProfileOnlyData::ChromaFormat_4_4_4;
    std::uint8_t const matrix = matrixCoefficientsOf(sps);
    if (!signalled)
        return fullChroma && matrix == IDENTITY_MATRIX;
    // This is tested before the chroma format, so a stream without chroma_format_idc is refused
    // with a reason of its own.
    QUORVEL_ENFORCE(InvalidFormat, sps.highProfileOnlyData, "sps -> highProfileOnlyData.get () != nullptr",
        "Attempting to use applicationSignalledRGBADescriptor flag to true, having chroma_format_idc not present, and "
        "therefore should be inferred to be equal to 1 (4:2:0 chroma format), which is therefore not compatible with "
        "RGBA.");
    QUORVEL_ENFORCE(InvalidFormat, fullChroma,
        "sps -> highProfileOnlyData -> chroma_format_idc.data () == HighProfileOnlyData::ChromaFormat_4_4_4",
        "Attempting to use applicationSignalledRGBADescriptor flag to true, having chroma_format_idc different from "
        "4:4:4.");
    QUORVEL_ENFORCE(InvalidFormat, matrix == IDENTITY_MATRIX || matrix == UNSPECIFIED_MATRIX,
        "sps -> vuiParameters -> videoSignalTypeData -> matrix_coefficients.data () == 0 || "
        "sps -> vuiParameters -> videoSignalTypeData -> matrix_coefficients.data () == 2",
        "Attempting to use applicationSignalledRGBADescriptor flag to true, having matrix_coefficients present and "
        "different from 0 and different from 2.");
    return true;
}

CDCIValues cdciFormatOf(SequenceProperties const& sequence)
{
    auto const subsampled = [&](std::uint32_t horizontal, std::uint32_t vertical) {
        return CDCIValues{.componentDepth = componentDepthOf(sequence),
            .horizontalSubsampling = horizontal,
            .verticalSubsampling = vertical};
    };
    switch (sequence.chromaFormat) {
    case HighProfileOnlyData::ChromaFormat_Monochrome:
        QUORVEL_THROW(InvalidFormat, "Chroma format type not supported.");
    case HighProfileOnlyData::ChromaFormat_4_2_0:
        // The numbers are luma samples for each chroma sample, first across and then down. 4:2:0
        // halves both directions, 4:2:2 only the width.
        return subsampled(2, 2);
    case HighProfileOnlyData::ChromaFormat_4_2_2:
        return subsampled(2, 1);
    case HighProfileOnlyData::ChromaFormat_4_4_4:
        return subsampled(1, 1);
    default:
        // An unlisted chroma format does not throw; both factors are then 0.
        return subsampled(0, 0);
    }
}

Types::RGBALayout pixelLayoutOf(SequenceProperties const& sequence)
{
    using Component = Types::RGBALayout::RGBAComponent;
    // The cast loses nothing, because `SequenceProperties` refuses depths above 16.
    auto const depth = static_cast<std::uint8_t>(componentDepthOf(sequence));
    Types::RGBALayout layout;
    layout.set(0, {Component::RED, depth});
    layout.set(1, {Component::GREEN, depth});
    layout.set(2, {Component::BLUE, depth});
    return layout;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
