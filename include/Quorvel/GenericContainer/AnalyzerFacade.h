#pragma once

#include <Quorvel/GenericContainer/EssenceAnalyzer.h>

#include <concepts>
#include <memory>
#include <utility>

namespace Quorvel::GenericContainer {

class EssenceAnalyzer_impl;

/// The public face of an analyzer of one of the five kinds. It owns an `EssenceAnalyzer_impl` and forwards to it, so
/// that a codec adds only its item type, its element type and its options. `examples/jobs/AddingACodec.cpp` shows how.
template <typename Kind>
class AnalyzerFacade : public Kind {
public:
    AnalyzerFacade(AnalyzerFacade const&) = delete;
    AnalyzerFacade& operator=(AnalyzerFacade const&) = delete;
    ~AnalyzerFacade() override;

    void editRate(Templates::Rational<int> const& rate) override;
    Templates::Rational<int> editRate() const override;
    void maximumToSkip(unsigned long long byteCount) override;
    unsigned long long maximumToSkip() const override;
    void boundedEditUnitSize(int size) override;
    int boundedEditUnitSize() const override;
    void setDuration(Templates::Rational<int> const& seconds) override;
    Templates::Rational<int> getDuration() const override;
    void setPreChargeDuration(Templates::Rational<int> const& seconds) override;
    Templates::Rational<int> getPreChargeDuration() const override;
    void validate(bool validate) override;
    bool validate() const override;

    bool preload() override;
    bool setMetadata(Metadata::PartitionMetadata& metadata, Metadata::Structural::SourcePackage* package,
        unsigned int trackNumber, unsigned int trackID) override;
    bool nextEditUnit(EditUnit& unit) override;
    bool done() override;
    bool finalize() override;

    Types::UniversalLabel universalLabel() const override;
    bool isCBE() const override;
    bool containsTemporalDependencies() const override;
    Utils::TimeCode currentTimeCode() const override;
    /// Returns 1, as most mappings demand no grid.
    unsigned int requiredKAGSize() const override;
    unsigned char desiredBERSize() const override;
    bool requiresPosTable() const override;

protected:
    /// Makes the implementation object as `Impl(*this, arguments...)`.
    template <typename Impl, typename... Arguments>
    explicit AnalyzerFacade(std::in_place_type_t<Impl>, Arguments&&... arguments)
        : impl_(std::make_unique<Impl>(*this, std::forward<Arguments>(arguments)...))
    {
    }

    /// Takes the implementation object that `make(*this)` returns, for a codec whose input decides on its class.
    template <std::invocable<EssenceAnalyzer&> Make>
    explicit AnalyzerFacade(Make const& make) : impl_(make(*this))
    {
    }

    /// Returns the implementation object as the class that it was made as, or as a base of that.
    template <typename Impl = EssenceAnalyzer_impl>
    Impl& impl()
    {
        return static_cast<Impl&>(*impl_);
    }
    template <typename Impl = EssenceAnalyzer_impl>
    Impl const& impl() const
    {
        return static_cast<Impl const&>(*impl_);
    }

private:
    std::unique_ptr<EssenceAnalyzer_impl> impl_;
};

extern template class AnalyzerFacade<SystemAnalyzer>;
extern template class AnalyzerFacade<CompoundAnalyzer>;
extern template class AnalyzerFacade<PictureAnalyzer>;
extern template class AnalyzerFacade<SoundAnalyzer>;
extern template class AnalyzerFacade<DataAnalyzer>;

} // namespace Quorvel::GenericContainer
