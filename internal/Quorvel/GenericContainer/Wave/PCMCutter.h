/*
 * Cuts the PCM or A-law sound of a WAVE stream into edit units by filling in the hooks of
 * PCMAnalyzer_impl. The stream's reader supplies the sampling rate, block size and coding, while a
 * sample alignment tells whether units have a constant size.
 */
#pragma once

#include <Quorvel/Essence/Audio/SampleAlignment.h>
#include <Quorvel/GenericContainer/PCMAnalyzer_impl.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveExtendedReader.h>

namespace Quorvel::GenericContainer::Wave {

/// The implementation of the WAVE analyzer for PCM and A-law sound, and for streams that are refused.
class PCMCutter final : public PCMAnalyzer_impl {
public:
    PCMCutter(EssenceAnalyzer& owner, Templates::SharedPtr<WaveExtendedReader> const& wave);

    void options(WaveEssenceAnalyzer::Options const& options);
    unsigned char essenceElementType() const;

    Types::UniversalLabel getUniversalLabel() const override;
    // At 48000 samples per second, 25 units per second hold 1920 samples each, but 30000/1001
    // would need 1601.6, so those units must differ in size.
    bool isCBE() const override { return alignment_.isConstant(); }
    int boundedEditUnitSize() const override;

private:
    Templates::Rational<int> samplingRate() const override { return static_cast<int>(wave_.samplesPerSecond()); }
    std::uint64_t blockAlign() const override { return wave_.numberBlockAlign(); }
    bool synchronize(unsigned long long maxSkip, DataIO::SyncResult& result) override;
    void cutUnit(DataIO::Chain& unit) override;
    bool validateBody(DataIO::Chain const& unit) override;
    void restartCycle() override;
    void putBack(DataIO::Chain& firstUnit) override;
    void describeUnit(DataIO::Chain const& unit) override;
    std::unique_ptr<MetadataBuilder> makeCollector(MetadataBuilder::Setup const& setup) override;

    // False does not prove PCM, since a refused stream with another format tag gives it too.
    bool isALaw() const { return wave_.compressionType() == WAVE_FORMAT_ALAW; }
    // Silence depends on the coding: 8-bit PCM in WAVE is unsigned and rests at 0x80, wider PCM at
    // 0.
    std::uint8_t silentByte() const;
    std::uint64_t startSilenceLeft() const;
    bool isDropped(DataIO::Chain const& unit) const;
    bool needsCompleting(DataIO::Chain const& unit) const;

    WaveExtendedReader const& wave_; // The reader of the base class keeps it alive.
    WaveEssenceAnalyzer::Options options_;
    Essence::Audio::SampleAlignment alignment_;
    // All sizes are in bytes.
    std::uint64_t startSilenceSize_ = 0;
    std::uint64_t startSilenceDelivered_ = 0;
    std::uint64_t fullSizeOfUnit_ = 0;
    std::uint64_t soundInUnit_ = 0;
};

} // namespace Quorvel::GenericContainer::Wave
