#pragma once

#include <Quorvel/Templates/Rational.h>

#include <cstdint>
#include <optional>

namespace Quorvel::MXFIO {

class Seeker;

/// This cuts a track whose packets hold many edit units into units of a master edit rate, by the offsets of its index.
/// A master edit unit is never shorter than an edit unit of the track or of the index. Positions count edit units of
/// the track.
class MasterEditUnits {
public:
    /// This turns the exact start of a master edit unit into an edit unit of the track.
    using Rounding = long long (*)(Templates::Rational<long long> const&);
    /// These count essence bytes. There is no end where the index ends.
    struct ByteRange {
        std::uint64_t begin;
        std::optional<std::uint64_t> end;
    };

    /// The master edit rate is at first that of the track.
    MasterEditUnits(Seeker const& seeker, Templates::Rational<int> const& trackEditRate, Rounding rounding);

    Templates::Rational<int> editRate() const { return editRate_; }
    /// Throws InvalidValue for a rate that is not positive.
    void editRate(Templates::Rational<int> const& rate);

    /// Return the start and the end of the master edit unit that holds a position.
    long long startOf(long long position) const { return rounding_(length_ * numberOf(position)); }
    long long endOf(long long position) const { return rounding_(length_ * (numberOf(position) + 1)); }
    /// Returns the number of essence bytes before a position, if the index tells.
    std::optional<std::uint64_t> byteOffsetOf(long long position) const;
    /// Returns the number of essence bytes before the first edit unit of the index that begins at the position or
    /// later.
    std::optional<std::uint64_t> byteOffsetBehind(long long position) const;
    /// Returns the bytes from a position to the end of its master edit unit, if the index tells. Throws InvalidFormat
    /// when that has them in the wrong order.
    std::optional<ByteRange> bytesFrom(long long position) const;

private:
    long long numberOf(long long position) const;
    std::optional<std::uint64_t> byteOffsetInIndex(long long editUnit) const;

    Seeker const& seeker_;
    Templates::Rational<int> trackEditRate_;
    Rounding rounding_;
    Templates::Rational<long long> indexUnitsPerEditUnit_;
    Templates::Rational<int> editRate_;
    Templates::Rational<long long> length_; // A master edit unit lasts this many edit units of the track.
};

} // namespace Quorvel::MXFIO
