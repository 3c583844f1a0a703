#include "TimeCodeTracker.h"

#include "MPEGHeaders.h"

#include <Quorvel/Templates/Fractions.h>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

using Utils::TimeCode;

namespace {

/// Returns the time code of a GOP header, or 00:00:00:00 when its fields stand for no frame.
TimeCode timeCodeOf(Essence::MPEG::GroupOfPicturesHeader const& gop, std::uint8_t rate)
{
    bool const countsPairs = rate == 48 || rate == 50 || rate == 60;
    auto const frames = static_cast<std::uint8_t>(gop.time_code_pictures / (countsPairs ? 2 : 1));
    bool const fieldPhase = countsPairs && gop.time_code_pictures % 2 != 0;
    try {
        return {rate, gop.time_code_hours, gop.time_code_minutes, gop.time_code_seconds, frames, gop.drop_frame_flag,
            fieldPhase};
    } catch (Exceptions::InvalidValue const&) {
        bool const rateHasDropFrame = rate == 30 || rate == 60;
        return {rate, 0, gop.drop_frame_flag && rateHasDropFrame};
    }
}

} // namespace

void TimeCodeTracker::receive(MPEGHeaders const& headers, bool ignoreS328M)
{
    if (frozen_)
        return;
    if (current_.isDefined())
        current_ += fieldsNotCounted_ / FIELDS_PER_FRAME;
    fieldsNotCounted_ = fieldsNotCounted_ % FIELDS_PER_FRAME + headers.shownFields();

    auto const& record = headers.s328m.firstTimeCode ? headers.s328m.firstTimeCode : headers.s328m.secondTimeCode;
    if (headers.gop && headers.gop->marker_bit)
        takeFromGOP(timeCodeOf(*headers.gop, static_cast<std::uint8_t>(roundedUp(headers.editRate))));
    else if (record && !ignoreS328M)
        current_ =
            Essence::MPEG::S328MHelpers::decodeS328MTimecode(*record, headers.editRate, headers.sixtyHertzFamily);
}

void TimeCodeTracker::takeFromGOP(TimeCode const& timeCode)
{
    // The first time code also comes again in the second frame of a pair, and after 24 hours.
    bool const isContinuous = timeCode == current_ && timeCode.fieldPhase() == current_.fieldPhase();
    if (firstOfGOP_.isDefined())
        frozen_ = timeCode == firstOfGOP_ && !isContinuous;
    else
        firstOfGOP_ = timeCode;
    current_ = timeCode;
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
