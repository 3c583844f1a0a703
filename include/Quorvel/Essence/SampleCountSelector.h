#pragma once

#include <Quorvel/Essence/EditRates.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>

namespace Quorvel::Essence {

/// Tells how many sample frames each edit unit holds. Where that is no whole number the counts run through a cycle:
/// 1602, 1601, 1602, 1601, 1602 for 48 kHz at 30000/1001, and 801, 800, 801, 801, 801 at 60000/1001.
class SampleCountSelector {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Throws InvalidValue when a rate is not positive.
    SampleCountSelector(Templates::Rational<int> const& samplingRate, Templates::Rational<int> const& editRate);

    std::uint64_t currentSampleCount() const;
    /// The place of the present edit unit in the cycle, from 1; it is 0 when all edit units are alike.
    std::uint8_t sequenceCount() const { return sequenceCount_; }
    /// Moves on to the next edit unit.
    void nextElement();

    /// Tells whether the counts vary.
    bool isVBE() const { return fraction_ != 0; }
    std::uint64_t maximumSampleCount() const { return base_ + (isVBE() ? 1 : 0); }

private:
    // An edit unit lasts base_ + fraction_ / cycleLength_ sample frames.
    std::uint64_t base_;
    std::uint64_t fraction_;
    std::uint64_t cycleLength_;
    std::uint64_t accumulated_ = 0;
    std::uint8_t sequenceCount_;
};

} // namespace Quorvel::Essence
