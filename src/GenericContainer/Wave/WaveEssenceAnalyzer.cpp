/*
 * Presents one analyzer for Wave files and decides at construction, from the format in the header,
 * whether MPEGForwarder or PCMCutter does the work. Methods that need a particular implementation
 * first ask isMPEG(), which tests the type of the object created. The option setters collect their
 * values in options_ and hand over the whole set after each change.
 */
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/Wave/MPEGForwarder.h>
#include <Quorvel/GenericContainer/Wave/PCMCutter.h>
#include <Quorvel/Templates/SafeCast.h>

#include <utility>

namespace Quorvel::GenericContainer::Wave {

using Templates::Rational;
using Templates::SharedPtr;

namespace {

std::unique_ptr<EssenceAnalyzer_impl> makeImplementation(
    EssenceAnalyzer& owner, SharedPtr<WaveExtendedReader> const& wave)
{
    // The compression type counts only after a successful preload(). An unreadable header goes to
    // PCMCutter, which turns it into an invalid state.
    if (wave->preload() && wave->compressionType() == WAVE_FORMAT_MPEG)
        return std::make_unique<MPEGForwarder>(owner, wave);
    return std::make_unique<PCMCutter>(owner, wave);
}

} // namespace

WaveEssenceAnalyzer::WaveEssenceAnalyzer(SharedPtr<DataIO::SliceSource> source)
    : WaveEssenceAnalyzer(Input{SharedPtr<WaveExtendedReader>(new WaveExtendedReader(std::move(source)))})
{
}

// The base class is constructed before wave_, so the factory must use the reader from the input.
// Both end up sharing that reader.
WaveEssenceAnalyzer::WaveEssenceAnalyzer(Input const& input)
    : AnalyzerFacade([&](EssenceAnalyzer& owner) { return makeImplementation(owner, input.wave); }),
      wave_(input.wave)
{
}

unsigned char WaveEssenceAnalyzer::itemTypeIdentifier() const
{
    return isMPEG() ? impl<MPEGForwarder>().mpeg().itemTypeIdentifier() : ItemType::GC_SOUND;
}

unsigned char WaveEssenceAnalyzer::essenceElementType() const
{
    return isMPEG() ? impl<MPEGForwarder>().mpeg().essenceElementType() : impl<PCMCutter>().essenceElementType();
}

Rational<int> WaveEssenceAnalyzer::audioSamplingRate() const
{
    // A reader without format information has no rate to report. A rate that does not fit into an
    // int raises InvalidFormat below.
    QUORVEL_ENFORCE(InvalidState, wave_->hasWaveInfo(), "impl_ -> waveExtendedReader_ -> hasWaveInfo ()",
        "WaveEssence analyzer not initialized.");
    return Templates::safeCast<int, Exceptions::InvalidFormat>(wave_->samplesPerSecond());
}

void WaveEssenceAnalyzer::groupEditUnits(unsigned int numberOfEditUnits)
{
    // MPEG sound is not regrouped here; the number is merely checked.
    if (isMPEG())
        checkGroupSize(numberOfEditUnits);
    else
        impl<PCMCutter>().groupEditUnits(numberOfEditUnits);
}

void WaveEssenceAnalyzer::wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); }

void WaveEssenceAnalyzer::wrapInAES3(bool wrap)
{
    options_.wrapInAES3 = wrap;
    passOptionsOn();
}

void WaveEssenceAnalyzer::fillUpFinalEditUnitWithZeros(bool fillUp)
{
    // The filling is the silence of the format, which is 0x80 or 0xD5 instead of zero for some
    // samples.
    options_.fillUpFinalEditUnit = fillUp;
    passOptionsOn();
}

void WaveEssenceAnalyzer::startSilenceDuration(Rational<long long> seconds)
{
    options_.startSilenceDuration = seconds;
    passOptionsOn();
}

void WaveEssenceAnalyzer::minimumSamplesAtLastEditUnit(std::uint16_t count)
{
    // Counted in sample blocks over all channels. A short last unit with exactly this count is
    // still dropped.
    options_.minimumSamplesAtLastEditUnit = count;
    passOptionsOn();
}

bool WaveEssenceAnalyzer::isMPEG() const { return dynamic_cast<MPEGForwarder const*>(&impl()) != nullptr; }

void WaveEssenceAnalyzer::passOptionsOn()
{
    // For MPEG the options are stored but have no effect.
    if (!isMPEG())
        impl<PCMCutter>().options(options_);
}

} // namespace Quorvel::GenericContainer::Wave
