/*
 * Derives the display rate of a coded picture from the clock in its active SPS, and checks it
 * against the edit rate. Both functions use 0 for a rate that is not known. Taking over the first
 * known rate turns the edit rate into the value that later calls compare with.
 */
#include "FrameRate.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/Templates/Fractions.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

namespace {

/// Returns the number of clock ticks for which the first picture of a unit is displayed.
long long ticksOfPicture(AVCCodedPictureData const& picture, VUIParameters const& vui)
{
    // This is DeltaTfiDivisor of H.264 Table E-6, indexed by pic_struct.
    constexpr int DELTA_TFI_DIVISORS[] = {2, 1, 1, 2, 2, 3, 3, 4, 6};
    PictureTimingSEIMessage const* const timing = picture.searchPictureTimingSEIMessage();
    if (vui.pic_struct_present_flag && timing)
        return DELTA_TFI_DIVISORS[timing->pic_struct];
    // Without pic_struct, a field is taken to last one tick and a frame two.
    return picture.isFieldCoded() ? 1 : 2;
}

} // namespace

Templates::Rational<int> frameRateOf(AVCCodedPictureData const& picture)
{
    auto const vui = picture.getActiveSPS()->vuiParameters;
    if (!vui || vui->time_scale == 0 || vui->num_units_in_tick == 0)
        return 0;
    // A field lasts half a frame, so its ticks are doubled. With a time_scale of 50 and one unit
    // per tick, a field gives 1 * 2 and a frame 2 * 1 ticks, and both come to 25 frames per
    // second.
    long long const ticksOfFrame = ticksOfPicture(picture, *vui) * (picture.isFieldCoded() ? 2 : 1);
    return Templates::narrowed<Exceptions::InvalidFormat>(
        {vui->time_scale.data(), vui->num_units_in_tick * ticksOfFrame});
}

void reconcileEditRate(Templates::Rational<int>& editRate, Templates::Rational<int> const& frameRate)
{
    if (editRate == 0) {
        QUORVEL_ENFORCE(InvalidFormat, frameRate != 0, "m_frameRate != 0",
            "Edit rate is neither set explicitly (via AVCEssenceAnalyzerBase::editRate) nor found in the bitstream "
            "(no timing info).");
        editRate = frameRate;
    }
    QUORVEL_ENFORCE(EditRateMismatch, frameRate == 0 || frameRate == editRate,
        "m_frameRate == 0 || m_frameRate == editRate_",
        L"Mismatching EditRate found in media. It was " + fractionText(editRate) + L" and changed to " +
            fractionText(frameRate) + L".");
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
