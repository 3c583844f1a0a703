#pragma once

#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <cstdint>

namespace Quorvel::DataIO {
class SliceSource;
}

namespace Quorvel::GenericContainer::Wave {

class PCMCutter;
class WaveExtendedReader;

/// Cuts a WAVE or broadcast WAVE stream into edit units, for the mappings of SMPTE ST 382 and, for A-law, ST 388.
///
/// PCM and A-law are cut at the edit rate, which is 25/1 until it is set: at 48 kHz and 30000/1001 the units hold 1602,
/// 1601, 1602, 1601 and 1602 sample frames. MPEG audio is handed out frame by frame, as its own analyzer does it, and
/// the options for PCM do not apply to it. Set all options before `setMetadata`.
class WaveEssenceAnalyzer : public AnalyzerFacade<SoundAnalyzer> {
public:
    static constexpr unsigned char FRAME_WRAPPING = 1;
    static constexpr unsigned char CLIP_WRAPPING = 2;
    static constexpr unsigned char CUSTOM_WRAPPING = 8;

    /// Reads the chunks in front of the sound. When the stream is no WAVE or its format is refused (floating point and
    /// RF64 are), `preload` answers false. Throws NotEnoughData when the stream ends inside the format or "bext" chunk.
    explicit WaveEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;
    /// Throws InvalidState when no format chunk was decoded.
    Templates::Rational<int> audioSamplingRate() const override;
    /// Throws InvalidValue for 0. Groups make clip wrapping at a high edit rate fast, and do not suit frame wrapping.
    void groupEditUnits(unsigned int numberOfEditUnits) override;
    /// The default is FRAME_WRAPPING.
    virtual void wrappingScheme(unsigned char scheme);

    /// Labels and describes PCM as AES3 sound. A broadcast extension is then left out of the metadata.
    void wrapInAES3(bool wrap);
    /// Completes a short last unit with silence. In frame wrapping at a constant size that happens anyway when the unit
    /// lacks fewer than 20 bytes, since no fill item is that small.
    void fillUpFinalEditUnitWithZeros(bool fillUp);
    bool fillUpFinalEditUnitWithZeros() const { return options_.fillUpFinalEditUnit; }
    /// Puts so many seconds of silence in front of the sound.
    void startSilenceDuration(Templates::Rational<long long> seconds);
    /// Drops a short last unit that has no more than this many sample frames.
    void minimumSamplesAtLastEditUnit(std::uint16_t count);
    std::uint16_t minimumSamplesAtLastEditUnit() const { return options_.minimumSamplesAtLastEditUnit; }

private:
    friend class PCMCutter;

    struct Options {
        bool wrapInAES3 = false;
        bool fillUpFinalEditUnit = false;
        std::uint16_t minimumSamplesAtLastEditUnit = 0;
        Templates::Rational<long long> startSilenceDuration;
    };
    /// This wrapper keeps the private constructor out of the overloads that a host's argument can match.
    struct Input {
        Templates::SharedPtr<WaveExtendedReader> wave;
    };

    explicit WaveEssenceAnalyzer(Input const& input);
    bool isMPEG() const;
    void passOptionsOn();

    Templates::SharedPtr<WaveExtendedReader> wave_;
    Options options_;
};

} // namespace Quorvel::GenericContainer::Wave
