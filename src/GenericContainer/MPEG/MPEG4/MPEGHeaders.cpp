#include "MPEGHeaders.h"

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

using Essence::MPEG::MPEG4::VideoObjectLayer;
using Templates::Rational;

namespace {

/// Encoders give the rates of the 1001 family exactly or in hundredths.
struct FractionalRate {
    int thousandths;
    int hundredths;

    Rational<int> exact() const { return {thousandths, 1001}; }
};
constexpr FractionalRate FRACTIONAL_RATES[] = {{24000, 2397}, {30000, 2997}, {60000, 5994}};

/// The index is aspect_ratio_info less 1.
constexpr Rational<int> PIXEL_ASPECT_RATIOS[] = {{1, 1}, {12, 11}, {10, 11}, {16, 11}, {40, 33}};

Rational<int> fixedRate(int resolution, int increment)
{
    Rational<int> const rate(resolution, increment);
    for (FractionalRate const& fractional : FRACTIONAL_RATES) {
        if (rate == Rational<int>(fractional.hundredths, 100))
            return fractional.exact();
    }
    return rate;
}

Rational<int> presumedRate(int resolution)
{
    for (FractionalRate const& fractional : FRACTIONAL_RATES) {
        if (resolution == fractional.thousandths || resolution == fractional.hundredths)
            return fractional.exact();
    }
    return resolution;
}

} // namespace

void MPEGHeaders::reset()
{
    storedBytes.clear();
    groupOfVideoObjectPlane.reset();
    videoObjectPlane.reset();
}

Rational<int> MPEGHeaders::frameRate() const
{
    VideoObjectLayer const& layer = videoObjectLayer;
    if (layer.vop_time_increment_resolution == 0)
        QUORVEL_THROW(InvalidFormat, "The video object layer is missing or has a vop_time_increment_resolution of 0.");
    if (layer.fixed_vop_rate && layer.fixed_vop_time_increment != 0)
        return fixedRate(layer.vop_time_increment_resolution, layer.fixed_vop_time_increment);
    return presumedRate(layer.vop_time_increment_resolution);
}

std::optional<Rational<int>> MPEGHeaders::pixelAspectRatio() const
{
    VideoObjectLayer const& layer = videoObjectLayer;
    std::size_t const info = layer.aspect_ratio_info;
    if (info >= 1 && info <= std::size(PIXEL_ASPECT_RATIOS))
        return PIXEL_ASPECT_RATIOS[info - 1];
    if (info == VideoObjectLayer::EXTENDED_PAR && layer.par_width != 0 && layer.par_height != 0)
        return Rational<int>(layer.par_width, layer.par_height);
    return std::nullopt;
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
