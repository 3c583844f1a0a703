/*
 * Converts between positions on a track, the master edit units that group them, and essence byte
 * offsets from the index. The length of a master edit unit is an exact fraction, and rounding
 * happens when a start or an offset is asked for, so errors do not add up over a long track.
 */
#include "MasterEditUnits.h"

#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/MXFIO/Seeker.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>

namespace Quorvel::MXFIO {

using Fraction = Templates::Rational<long long>;

MasterEditUnits::MasterEditUnits(Seeker const& seeker, Templates::Rational<int> const& trackEditRate, Rounding rounding)
    : seeker_(seeker),
      trackEditRate_(trackEditRate),
      rounding_(rounding),
      indexUnitsPerEditUnit_(
          seeker.indexEditRate() > 0 ? editUnitsConverter(1, trackEditRate, seeker.indexEditRate()) : 1)
{
    editRate(trackEditRate);
}

void MasterEditUnits::editRate(Templates::Rational<int> const& rate)
{
    Fraction const wanted = seconds2EditUnits(editUnits2Seconds(1, rate), trackEditRate_);
    // With a track rate of 48000 and a master rate of 30000/1001, the wanted length is 8008/5, or
    // 1601.6 edit units.
    length_ = std::max({wanted, Fraction(1), 1 / indexUnitsPerEditUnit_});
    editRate_ = rate;
}

long long MasterEditUnits::numberOf(long long position) const
{
    // With a length of 1601.6 and rounding down, unit 1 starts at 1601. Position 1601 divides to 0
    // here, and the check below lifts it to 1.
    long long const number = truncated(position / length_);
    // The start of the next one may have been rounded down to the position.
    return rounding_(length_ * (number + 1)) <= position ? number + 1 : number;
}

std::optional<std::uint64_t> MasterEditUnits::byteOffsetOf(long long position) const
{
    // With a coarse index, the position is itself the rounded start of an edit unit of the index.
    Fraction const exact = indexUnitsPerEditUnit_ * position;
    // With 1601.6 track units to an index unit, position 1602 gives slightly more than 1. Rounding
    // up would wrongly choose index unit 2.
    return byteOffsetInIndex(indexUnitsPerEditUnit_ < 1 ? roundedToNearest(exact) : roundedUp(exact));
}

std::optional<std::uint64_t> MasterEditUnits::byteOffsetBehind(long long position) const
{
    return byteOffsetInIndex(roundedUp(indexUnitsPerEditUnit_ * position));
}

std::optional<std::uint64_t> MasterEditUnits::byteOffsetInIndex(long long editUnit) const
{
    std::uint64_t offset = 0;
    return seeker_.byteOffsetForEditUnit(editUnit, offset) ? std::optional(offset) : std::nullopt;
}

std::optional<MasterEditUnits::ByteRange> MasterEditUnits::bytesFrom(long long position) const
{
    std::optional<std::uint64_t> const begin = byteOffsetOf(position);
    if (!begin)
        return std::nullopt;
    std::optional<std::uint64_t> const end = byteOffsetOf(endOf(position));
    if (end && end < begin)
        QUORVEL_THROW(InvalidFormat, "The stream offsets of the index table are out of order.");
    return ByteRange{*begin, end};
}

} // namespace Quorvel::MXFIO
