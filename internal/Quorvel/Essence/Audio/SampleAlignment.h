#pragma once

#include <Quorvel/Essence/CheckEditRate.h>
#include <Quorvel/Templates/Rational.h>

#include <cstdint>

namespace Quorvel::Essence::Audio {

/// Cuts sound into edit units so that each one ends at the sample frame that is nearest to its true end.
class SampleAlignment {
public:
    /// Throws InvalidValue when the edit rate is not positive.
    SampleAlignment(std::uint32_t samplingRate, Templates::Rational<int> const& editRate)
    {
        checkEditRate(editRate);
        Templates::Rational<long long> const frames(1LL * samplingRate * editRate.denominator(), editRate.numerator());
        cycleLength_ = frames.denominator();
        base_ = frames.numerator() / cycleLength_;
        fraction_ = frames.numerator() % cycleLength_;
    }

    bool isConstant() const { return fraction_ == 0; }
    /// The number of edit units after which the counts repeat.
    std::uint64_t cycleLength() const { return cycleLength_; }
    std::uint64_t maximumSampleCount() const { return base_ + (isConstant() ? 0 : 1); }

    /// The sample frames of the next edit unit.
    std::uint64_t nextSampleCount()
    {
        accumulated_ += fraction_;
        if (2 * accumulated_ < cycleLength_)
            return base_;
        accumulated_ -= cycleLength_;
        return base_ + 1;
    }

private:
    // An edit unit lasts base_ + fraction_ / cycleLength_ sample frames.
    std::int64_t base_;
    std::int64_t fraction_;
    std::int64_t cycleLength_;
    std::int64_t accumulated_ = 0;
};

} // namespace Quorvel::Essence::Audio
