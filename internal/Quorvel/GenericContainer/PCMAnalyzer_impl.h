#pragma once

#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>

#include <cstdint>
#include <memory>

namespace Quorvel::GenericContainer {

/// The base of the analyzers that cut a plain stream of sample frames wherever the edit rate says. The rate is 25/1
/// until it is set. Each unit that they hand out spans one edit unit, or a group of them.
class PCMAnalyzer_impl : public EssenceAnalyzer_impl {
public:
    PCMAnalyzer_impl(EssenceAnalyzer& owner, Templates::SharedPtr<DataIO::SliceSource> sound);

    using EssenceAnalyzer_impl::editRate;
    /// Throws InvalidValue for a rate that is not positive.
    void editRate(Templates::Rational<int> const& rate) override;
    void groupEditUnits(unsigned int count);
    using EssenceAnalyzer_impl::wrappingScheme;
    void wrappingScheme(unsigned char scheme) override;

protected:
    virtual Templates::Rational<int> samplingRate() const = 0;
    /// Returns the bytes of one sample frame.
    virtual std::uint64_t blockAlign() const = 0;
    /// Appends the sound of the next unit to the empty chain.
    virtual void cutUnit(DataIO::Chain& unit) = 0;
    /// Lets the cycle of sample counts begin anew, at the present `unitRate()`.
    virtual void restartCycle() = 0;
    /// Undoes `cutUnit` for the first unit, of which the bytes that came from the reader go back there.
    virtual void putBack(DataIO::Chain& firstUnit) = 0;
    /// Shows the unit to the collector, which exists.
    virtual void describeUnit(DataIO::Chain const& unit) = 0;

    unsigned int groupSize() const { return groupSize_; }
    /// Returns the units per second: the edit rate over the group size.
    Templates::Rational<int> unitRate() const { return unitRate_; }
    /// Returns the number of edit units that the sound lasts.
    Templates::Rational<long long> editUnitsIn(DataIO::Chain const& unit) const;
    /// Tells whether one edit unit holds a whole number of sample frames.
    bool hasWholeEditUnits() const { return framesPerEditUnit().denominator() == 1; }
    /// Returns the size of such an edit unit.
    std::uint64_t wholeEditUnitSize() const { return framesPerEditUnit().numerator() * blockAlign(); }
    /// Returns the host's bounded size if it has set one, and else this one, or 0 if that is too large to be stated.
    int boundedSize(std::uint64_t ownSize) const;

    /// Cuts the first unit anew if it was read ahead and has not been handed out, so that it follows new settings.
    void recutFirstUnit();
    /// Appends `size` bytes of this value, as views on one block.
    void appendSilence(std::uint64_t size, std::uint8_t value, DataIO::Chain& unit);
    /// Tells whether a short unit lacks fewer bytes than the smallest fill item has, so that a frame-wrapped container
    /// of constant size could not pad it.
    static bool isTooLongForFill(std::uint64_t size, std::uint64_t fullSize);

private:
    std::unique_ptr<DataIO::Slice> readHeader() final { return nullptr; }
    bool decodeHeader(DataIO::Slice const&) final { return true; }
    void readBody(DataIO::Chain& body) final;
    bool nextBlock(unsigned long long maxSkip, EditUnit& block) final;
    Templates::Rational<int> calculateEditUnitDuration(DataIO::Chain const& unit) final;
    void updateMetadata(DataIO::Chain const& unit) final;

    void changeUnits(Templates::Rational<int> const& editRate, unsigned int groupSize);
    Templates::Rational<long long> framesPerEditUnit() const;
    Templates::Rational<long long> secondsIn(DataIO::Chain const& unit) const;

    unsigned int groupSize_ = 1;
    Templates::Rational<int> unitRate_;
    std::uint64_t unitsCut_ = 0;
    std::uint64_t lastUnitDescribed_ = 0;
    std::unique_ptr<DataIO::Slice> silence_;
};

/// Throws InvalidValue for a group of no edit units.
void checkGroupSize(unsigned int numberOfEditUnits);

} // namespace Quorvel::GenericContainer
