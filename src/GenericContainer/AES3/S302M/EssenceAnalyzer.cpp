/*
 * Wraps the sound that a SMPTE 302M decoder delivers into edit units. The decoder supplies the
 * sampling rate and block size, a sample count selector says how many samples the next unit gets,
 * and cutUnit reads that many blocks. The selector advances with each unit and is dropped by
 * restartCycle, after which the count starts anew. Wrapping scheme and wrapping kind together
 * decide the label, the item type and the element type, so these must be set before the label is
 * handed to the metadata collector.
 */
#include <Quorvel/GenericContainer/AES3/S302M/EssenceAnalyzer.h>

#include <Quorvel/Essence/AES3/S302M/Source.h>
#include <Quorvel/Essence/SampleCountSelector.h>
#include <Quorvel/GenericContainer/AES3/Mapping.h>
#include <Quorvel/GenericContainer/AES3/S302M/MetadataCollector.h>
#include <Quorvel/GenericContainer/PCMAnalyzer_impl.h>
#include <Quorvel/Templates/Fractions.h>

#include <optional>
#include <string>
#include <utility>

namespace Quorvel::GenericContainer::AES3::S302M {

using Decoder = Essence::AES3::S302M::Source;
using Templates::Rational;
using Templates::SharedPtr;

namespace {

constexpr KLV::ValueLabel<"02.0d.01.03.01.02.09.09.02"> TRANSPORT_STREAM_LABEL;
constexpr unsigned char TRANSPORT_STREAM_ELEMENT = 0x06;

} // namespace

class EssenceAnalyzer::Impl final : public PCMAnalyzer_impl {
public:
    Impl(GenericContainer::EssenceAnalyzer& owner, SharedPtr<Decoder> const& decoder)
        : PCMAnalyzer_impl(owner, decoder),
          decoder_(*decoder)
    {
        wrappingScheme(FRAME_WRAPPING);
    }

    Decoder& decoder() const { return decoder_; }
    void wrappingKind(WrappingKind kind) { wrappingKind_ = kind; }
    bool isTransportStream() const
    {
        // The kind alone is not enough: with frame wrapping the stream is still labelled and typed
        // as AES3 sound.
        return wrappingKind_ == TRANSPORT_STREAM_WRAPPING && wrappingScheme() == CLIP_WRAPPING;
    }

    Types::UniversalLabel getUniversalLabel() const override
    {
        return isTransportStream() ? TRANSPORT_STREAM_LABEL() : labelFor(wrappingScheme());
    }
    bool isCBE() const override { return hasWholeEditUnits(); }
    int boundedEditUnitSize() const override
    {
        // If the samples do not divide evenly, the largest count sets the bound. At 48000 Hz and
        // 30000/1001 units per second a unit has 1601.6 samples on average, so 1602 blocks are
        // allowed for.
        return boundedSize(isCBE() ? wholeEditUnitSize() : newSampleCounts().maximumSampleCount() * blockAlign());
    }

private:
    Rational<int> samplingRate() const override { return decoder_.info().samplingFrequency; }
    std::uint64_t blockAlign() const override { return decoder_.info().blockAlign; }
    Essence::SampleCountSelector newSampleCounts() const { return {samplingRate(), unitRate()}; }

    bool synchronize(unsigned long long, DataIO::SyncResult&) override
    {
        if (reader().hasData())
            return true;
        // Without validation, damage in midstream looks like a normal end, and the sound behind it
        // is left out.
        if (validate() && decoder_.endedInMidstream()) {
            QUORVEL_THROW(InvalidFormat, L"The SMPTE 302M stream is damaged near offset " +
                                             std::to_wstring(decoder_.absoluteOffset()) + L", and more sound follows.");
        }
        return false;
    }
    bool validateBody(DataIO::Chain const&) override { return true; }

    void cutUnit(DataIO::Chain& unit) override
    {
        std::uint64_t const fullSize = nextSampleCount() * blockAlign();
        reader().read(fullSize, unit);
        // Must be noted before silence is added, because putBack uses it to tell real sound from
        // fill.
        soundInUnit_ = unit.size();
        // Only frame wrapping with units of constant size needs a short unit filled up, as each
        // frame must then have the same size.
        if (wrappingScheme() == FRAME_WRAPPING && isCBE() && isTooLongForFill(unit.size(), fullSize))
            appendSilence(fullSize - unit.size(), 0, unit);
    }

    /// Passes over the empty units that an edit rate above the sampling rate has.
    std::uint64_t nextSampleCount()
    {
        // Built at the first use, when the decoder knows its sampling rate, and again after
        // restartCycle.
        if (!sampleCounts_)
            sampleCounts_ = newSampleCounts();
        std::uint64_t count = 0;
        // The step runs after the count is taken, so the selector already stands on the element
        // for the next call. Counts of 0, 0, 1 return 1 and use up all three elements.
        for (; count == 0; sampleCounts_->nextElement())
            count = sampleCounts_->currentSampleCount();
        return count;
    }

    void restartCycle() override { sampleCounts_.reset(); }

    void putBack(DataIO::Chain& firstUnit) override
    {
        DataIO::Chain sound;
        // Only the sound goes back to the reader. Returning the silence as well would make it part
        // of the essence when the unit is cut again.
        firstUnit.chopBegin(soundInUnit_, sound);
        reader().unget(sound);
    }

    void describeUnit(DataIO::Chain const& unit) override
    {
        // A clip holds many edit units and the last one may be incomplete, so the number is
        // rounded: 2.6 counts as 3 and 0.4 as 0.
        auto const editUnits = static_cast<std::uint32_t>(roundedToNearest(editUnitsIn(unit)));
        collector<MetadataCollector>()->processEditUnit(decoder_.info(), editRate_, editUnits);
    }

    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override
    {
        return std::make_unique<MetadataCollector>(setup, getUniversalLabel());
    }

    Decoder& decoder_; // The reader of the base class keeps it alive.
    WrappingKind wrappingKind_ = AES3_WRAPPING;
    std::optional<Essence::SampleCountSelector> sampleCounts_; // It needs the sampling rate of the first packet.
    std::uint64_t soundInUnit_ = 0;
};

EssenceAnalyzer::EssenceAnalyzer(SharedPtr<DataIO::SliceSource> source)
    : AnalyzerFacade(std::in_place_type<Impl>, SharedPtr<Decoder>(new Decoder(std::move(source))))
{
}

unsigned char EssenceAnalyzer::itemTypeIdentifier() const
{
    return impl<Impl>().isTransportStream() ? ItemType::GC_DATA : ItemType::GC_SOUND;
}

unsigned char EssenceAnalyzer::essenceElementType() const
{
    if (impl<Impl>().isTransportStream())
        return TRANSPORT_STREAM_ELEMENT;
    unsigned char const scheme = impl().wrappingScheme();
    // Schemes other than frame and clip share the element type for custom wrapping.
    return scheme == FRAME_WRAPPING || scheme == CLIP_WRAPPING ? scheme : CUSTOM_WRAPPED_ELEMENT;
}

Rational<int> EssenceAnalyzer::audioSamplingRate() const
{
    Decoder& decoder = impl<Impl>().decoder();
    // Preloading makes the decoder read far enough to know its info, so this works before the
    // first edit unit.
    QUORVEL_ENFORCE(InvalidState, decoder.preload(), "impl_ -> source_.preload ()", "S302M analyzer not initialized.");
    return decoder.info().samplingFrequency;
}

void EssenceAnalyzer::groupEditUnits(unsigned int numberOfEditUnits) { impl<Impl>().groupEditUnits(numberOfEditUnits); }

void EssenceAnalyzer::wrappingScheme(unsigned char scheme) { impl().wrappingScheme(scheme); }

void EssenceAnalyzer::wrappingKind(WrappingKind kind) { impl<Impl>().wrappingKind(kind); }

} // namespace Quorvel::GenericContainer::AES3::S302M
