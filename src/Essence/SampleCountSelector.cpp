/*
 * Chooses how many samples go with each edit unit when the sampling rate is not a multiple of the
 * edit rate. The constructor reduces the ratio to a whole part and a fraction of a cycle;
 * currentSampleCount() answers for the present unit, and nextElement() moves on.
 */
#include <Quorvel/Essence/SampleCountSelector.h>

#include <Quorvel/Essence/CheckEditRate.h>

namespace Quorvel::Essence {

using Templates::Rational;

SampleCountSelector::SampleCountSelector(Rational<int> const& samplingRate, Rational<int> const& editRate)
{
    checkEditRate(editRate);
    if (samplingRate.numerator() <= 0 || samplingRate.denominator() == 0)
        QUORVEL_THROW(InvalidValue, "The sampling rate must be positive.");
    // 48000 at 30000/1001 gives 8008/5: base 1601, fraction 3, cycle 5. Starting from a sum of 0,
    // the counts are 1602, 1601, 1602, 1601, 1602, together 8008.
    auto const ratio = Rational<long long>(samplingRate) / Rational<long long>(editRate);
    cycleLength_ = ratio.denominator();
    base_ = ratio.numerator() / cycleLength_;
    fraction_ = ratio.numerator() % cycleLength_;
    sequenceCount_ = isVBE() ? 1 : 0;
}

std::uint64_t SampleCountSelector::currentSampleCount() const
{
    // The sum is below its last step exactly when that step has carried over into a whole sample frame.
    return accumulated_ < fraction_ ? base_ + 1 : base_;
}

void SampleCountSelector::nextElement()
{
    if (!isVBE())
        return;
    accumulated_ = (accumulated_ + fraction_) % cycleLength_;
    sequenceCount_ = static_cast<std::uint8_t>(accumulated_ == 0 ? 1 : sequenceCount_ + 1);
}

} // namespace Quorvel::Essence
