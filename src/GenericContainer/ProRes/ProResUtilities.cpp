/*
 * Derives the profile, the aspect ratio and the presence of alpha from a ProRes frame header. The
 * profile is inferred from the chroma format and from how coarse the quantization matrices are:
 * the smaller their mean entry, the higher the profile.
 */
#include <Quorvel/GenericContainer/ProRes/ProResUtilities.h>

#include <cmath>
#include <numeric>

namespace Quorvel::ProResUtilities {

using namespace Essence::ProRes;

namespace {

/// Returns the base-2 logarithm of the mean entry of the two matrices.
double calculateQuantizationFactor(QuantizationMatrix const& luma, QuantizationMatrix const& chroma)
{
    // The start value 0 makes both sums run in int, and only the total becomes a double.
    double const sum = std::accumulate(luma.entries.begin(), luma.entries.end(), 0) +
                       std::accumulate(chroma.entries.begin(), chroma.entries.end(), 0);
    return std::log2(sum / static_cast<double>(luma.entries.size() + chroma.entries.size()));
}

} // namespace

Profile determineProResProfile(FrameHeader const& header)
{
    // Each profile has a quantization factor below its limit.
    constexpr double LIMIT_OF_4444_XQ = 1.86396;
    constexpr double LIMIT_OF_422_HQ = 2.585623;
    constexpr double LIMIT_OF_422 = 3.445523;
    constexpr double LIMIT_OF_422_LT = 4.612732;

    bool const is444 = header.chroma_format == CHROMA_444;
    // A chroma matrix that comes without a luma matrix has no influence here.
    if (!header.load_luma_quantization_matrix)
        return is444 ? PRORES_4444 : PRORES_422_HQ;

    // Luma stands in for a chroma matrix that is not loaded. If all entries are 4, the factor is
    // 2.0, which gives PRORES_422_HQ, or PRORES_4444 for 4:4:4.
    double const factor = calculateQuantizationFactor(header.luma_quantization_matrix,
        header.load_chroma_quantization_matrix ? header.chroma_quantization_matrix : header.luma_quantization_matrix);
    if (is444)
        return factor < LIMIT_OF_4444_XQ ? PRORES_4444_XQ : PRORES_4444;
    if (factor < LIMIT_OF_422_HQ)
        return PRORES_422_HQ;
    if (factor < LIMIT_OF_422)
        return PRORES_422;
    return factor < LIMIT_OF_422_LT ? PRORES_422_LT : PRORES_422_PROXY;
}

Templates::Rational<int> computeAspectRatio(FrameHeader const& header)
{
    enum AspectRatioInformation { SQUARE_SAMPLES = 1, FOUR_TO_THREE, SIXTEEN_TO_NINE };
    switch (header.aspect_ratio_information) {
    case SQUARE_SAMPLES:
        return {header.horizontal_size, header.vertical_size};
    case FOUR_TO_THREE:
        return {4, 3};
    case SIXTEEN_TO_NINE:
        return {16, 9};
    default:
        // Code 0 and codes from 4 on give a zero ratio, so callers must expect it.
        return 0;
    }
}

bool hasAlpha(FrameHeader const& header)
{
    return header.alpha_channel_type == ALPHA_8_BITS || header.alpha_channel_type == ALPHA_16_BITS;
}

} // namespace Quorvel::ProResUtilities
