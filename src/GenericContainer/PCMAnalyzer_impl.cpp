/*
 * Carries what sound analysis needs around the actual cutting, which cutUnit does: edit rate,
 * grouping, durations and silence. A changed rate, group size or wrapping restarts the cycle and
 * cuts the first unit again while it is still cached, so these settings can also come after that
 * unit was read. Byte counts become time through exact fractions, which keeps rates such as
 * 30000/1001 free of rounding.
 */
#include <Quorvel/GenericContainer/PCMAnalyzer_impl.h>

#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Essence/CheckEditRate.h>
#include <Quorvel/Essence/EditRates.h>
#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>
#include <utility>

namespace Quorvel::GenericContainer {

using Templates::Rational;

namespace {

constexpr std::uint64_t SILENCE_BLOCK_SIZE = 64 * 1024;

} // namespace

void checkGroupSize(unsigned int numberOfEditUnits)
{
    QUORVEL_ENFORCE(InvalidValue, numberOfEditUnits > 0, "numberOfEditUnits > 0", "Value must be higher then zero");
}

PCMAnalyzer_impl::PCMAnalyzer_impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> sound)
    : EssenceAnalyzer_impl(owner, std::move(sound))
{
    editRate_ = unitRate_ = Essence::EDIT_RATE_PAL_FRAME;
}

void PCMAnalyzer_impl::editRate(Rational<int> const& rate)
{
    Essence::checkEditRate(rate);
    changeUnits(rate, groupSize_);
}

void PCMAnalyzer_impl::groupEditUnits(unsigned int count)
{
    checkGroupSize(count);
    changeUnits(editRate_, count);
}

void PCMAnalyzer_impl::wrappingScheme(unsigned char scheme)
{
    EssenceAnalyzer_impl::wrappingScheme(scheme);
    recutFirstUnit(); // The first unit may be the last one too, which only frame wrapping completes.
}

void PCMAnalyzer_impl::changeUnits(Rational<int> const& editRate, unsigned int groupSize)
{
    if (editRate == editRate_ && groupSize == groupSize_)
        return;
    // A group of 5 at 25 edit units per second gives 5 units per second. This comes before the
    // members change, so a fraction that does not fit and throws leaves the old settings whole.
    unitRate_ = narrowed<Exceptions::InvalidValue>(widened(editRate) / groupSize);
    editRate_ = editRate;
    groupSize_ = groupSize;
    restartCycle();
    recutFirstUnit();
}

void PCMAnalyzer_impl::recutFirstUnit()
{
    // Units that have left the cache keep their size, and the new settings apply to what is cut
    // afterwards.
    if (state() != STATE_CACHED || unitsCut_ != 1)
        return;
    EditUnit first = takeBackCachedEditUnit();
    putBack(first.data);
    // The same bytes are cut again as unit 1, and updateMetadata recognizes the repeated unit by
    // that number.
    unitsCut_ = 0;
    restartCycle();
    fillCache(maximumToSkip(), /*describe*/ true);
}

void PCMAnalyzer_impl::readBody(DataIO::Chain& body)
{
    cutUnit(body);
    // Counted after the cut, so a cut that throws leaves the number as it was.
    ++unitsCut_;
}

bool PCMAnalyzer_impl::nextBlock(unsigned long long maxSkip, EditUnit& block)
{
    if (!EssenceAnalyzer_impl::nextBlock(maxSkip, block))
        return false;
    block.index.sampleFrameSize = blockAlign();
    return true;
}

// Without a metadata builder the unit is not marked as described, so a builder that is there by
// the time of a second cut still gets it.
void PCMAnalyzer_impl::updateMetadata(DataIO::Chain const& unit)
{
    // A first unit that is cut anew comes here twice, and counts once.
    if (collector<MetadataBuilder>() && std::exchange(lastUnitDescribed_, unitsCut_) != unitsCut_)
        describeUnit(unit);
}

Rational<int> PCMAnalyzer_impl::calculateEditUnitDuration(DataIO::Chain const& unit)
{
    return narrowed<Exceptions::InvalidValue>(secondsIn(unit));
}

Rational<long long> PCMAnalyzer_impl::editUnitsIn(DataIO::Chain const& unit) const
{
    return secondsIn(unit) * widened(editRate_);
}

// With 4 bytes per sample frame at 48000 Hz, 7680 bytes are 1920 sample frames or 1/25 second,
// which editUnitsIn turns into one edit unit at 25 per second.
Rational<long long> PCMAnalyzer_impl::secondsIn(DataIO::Chain const& unit) const
{
    return Rational<long long>(unit.size(), blockAlign()) / widened(samplingRate());
}

// The result need not be whole: 48000 Hz at 30000/1001 gives 8008/5, or 1601.6 sample frames.
Rational<long long> PCMAnalyzer_impl::framesPerEditUnit() const { return widened(samplingRate()) / widened(editRate_); }

int PCMAnalyzer_impl::boundedSize(std::uint64_t ownSize) const
{
    // A size beyond the range of int is passed on as 0 instead of a wrapped number.
    return hostBoundedSizeOr(std::in_range<int>(ownSize) ? static_cast<int>(ownSize) : 0);
}

void PCMAnalyzer_impl::appendSilence(std::uint64_t size, std::uint8_t value, DataIO::Chain& unit)
{
    // Even views would fill the memory for the unit size that a damaged header can claim.
    if (!std::in_range<int>(size))
        QUORVEL_THROW(InvalidFormat, "The edit units of this sound are too large to be filled with silence.");
    // The block is filled once and then shared, so later calls must want the same value.
    if (size > 0 && !silence_) {
        silence_ = DataIO::newSlice(SILENCE_BLOCK_SIZE);
        std::fill_n(silence_->data(), SILENCE_BLOCK_SIZE, value);
    }
    while (size > 0) {
        std::uint64_t const count = std::min(size, SILENCE_BLOCK_SIZE);
        // Each slice is a view of the one block. For 150000 bytes there are two full views and one
        // of 18928 bytes.
        unit.push_back(std::make_unique<DataIO::Slice>(silence_->block(), 0, count));
        size -= count;
    }
}

bool PCMAnalyzer_impl::isTooLongForFill(std::uint64_t size, std::uint64_t fullSize)
{
    // The subtraction is unsigned, so size must not exceed fullSize. A gap of zero gives true as
    // well.
    return fullSize - size < KLV::SMALLEST_FILL_ITEM;
}

} // namespace Quorvel::GenericContainer
