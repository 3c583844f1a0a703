/*
 * Passes calls on an analyzer through to the implementation object behind impl_, so that users of
 * AnalyzerFacade need not see that object. The facade adds no checks, conversions or state of its
 * own: arguments and results go through unchanged, and impl_ must point to an object before a
 * method that uses it is called. The one answer given here is requiredKAGSize. The templates are
 * defined in this source file and instantiated at its end for a fixed set of kinds.
 */
#include <Quorvel/GenericContainer/AnalyzerFacade.h>

#include <Quorvel/GenericContainer/EssenceAnalyzer_impl.h>

namespace Quorvel::GenericContainer {

using Templates::Rational;

template <typename Kind>
AnalyzerFacade<Kind>::~AnalyzerFacade() = default;

template <typename Kind>
void AnalyzerFacade<Kind>::editRate(Rational<int> const& rate)
{
    impl_->editRate(rate);
}

// The clip wrapper takes a rate of 0 to mean that the analyzer has no rate of its own.
template <typename Kind>
Rational<int> AnalyzerFacade<Kind>::editRate() const
{
    return impl_->editRate();
}

template <typename Kind>
void AnalyzerFacade<Kind>::maximumToSkip(unsigned long long byteCount)
{
    impl_->maximumToSkip(byteCount);
}

template <typename Kind>
unsigned long long AnalyzerFacade<Kind>::maximumToSkip() const
{
    return impl_->maximumToSkip();
}

template <typename Kind>
void AnalyzerFacade<Kind>::boundedEditUnitSize(int size)
{
    impl_->setBoundedEditUnitSize(size);
}

// Container code clamps a negative size to 0, and an element byte count of 0 means that its edit
// units vary in size.
template <typename Kind>
int AnalyzerFacade<Kind>::boundedEditUnitSize() const
{
    return impl_->boundedEditUnitSize();
}

template <typename Kind>
void AnalyzerFacade<Kind>::setDuration(Rational<int> const& seconds)
{
    impl_->setDuration(seconds);
}

template <typename Kind>
Rational<int> AnalyzerFacade<Kind>::getDuration() const
{
    return impl_->getDuration();
}

template <typename Kind>
void AnalyzerFacade<Kind>::setPreChargeDuration(Rational<int> const& seconds)
{
    impl_->setPreChargeDuration(seconds);
}

// This need not be the value that was set, as an analyzer may not keep the precharge it is told.
template <typename Kind>
Rational<int> AnalyzerFacade<Kind>::getPreChargeDuration() const
{
    return impl_->getPreChargeDuration();
}

template <typename Kind>
void AnalyzerFacade<Kind>::validate(bool validate)
{
    impl_->validate(validate);
}

template <typename Kind>
bool AnalyzerFacade<Kind>::validate() const
{
    return impl_->validate();
}

template <typename Kind>
bool AnalyzerFacade<Kind>::preload()
{
    return impl_->preload();
}

template <typename Kind>
bool AnalyzerFacade<Kind>::setMetadata(Metadata::PartitionMetadata& metadata,
    Metadata::Structural::SourcePackage* package, unsigned int trackNumber, unsigned int trackID)
{
    return impl_->setMetadata(metadata, package, trackNumber, trackID);
}

template <typename Kind>
bool AnalyzerFacade<Kind>::nextEditUnit(EditUnit& unit)
{
    return impl_->nextEditUnit(unit);
}

template <typename Kind>
bool AnalyzerFacade<Kind>::done()
{
    return impl_->done();
}

template <typename Kind>
bool AnalyzerFacade<Kind>::finalize()
{
    return impl_->finalize();
}

template <typename Kind>
Types::UniversalLabel AnalyzerFacade<Kind>::universalLabel() const
{
    return impl_->getUniversalLabel();
}

template <typename Kind>
bool AnalyzerFacade<Kind>::isCBE() const
{
    return impl_->isCBE();
}

template <typename Kind>
bool AnalyzerFacade<Kind>::containsTemporalDependencies() const
{
    return impl_->containsTemporalDependencies();
}

// BaseWorkerImpl calls preload() on the timecode source before it asks for this.
template <typename Kind>
Utils::TimeCode AnalyzerFacade<Kind>::currentTimeCode() const
{
    return impl_->currentTimeCode();
}

template <typename Kind>
unsigned int AnalyzerFacade<Kind>::requiredKAGSize() const
{
    // Every position is a multiple of 1, so this asks for no alignment, whatever the analyzer is.
    return 1;
}

template <typename Kind>
unsigned char AnalyzerFacade<Kind>::desiredBERSize() const
{
    return impl_->desiredBERSize();
}

template <typename Kind>
bool AnalyzerFacade<Kind>::requiresPosTable() const
{
    return impl_->requiresPosTable();
}

// Other source files can link only against the kinds instantiated here, so a new kind needs its
// own line.
template class AnalyzerFacade<SystemAnalyzer>;
template class AnalyzerFacade<CompoundAnalyzer>;
template class AnalyzerFacade<PictureAnalyzer>;
template class AnalyzerFacade<SoundAnalyzer>;
template class AnalyzerFacade<DataAnalyzer>;

} // namespace Quorvel::GenericContainer
