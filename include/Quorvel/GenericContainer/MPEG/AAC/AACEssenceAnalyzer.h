#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::AAC {

/// Cuts AAC LC in ADTS framing (ISO/IEC 13818-7, ISO/IEC 14496-3) into edit units of one frame each. The first frame
/// describes the stream; SBR data in it doubles the audio sampling rate. The edit rate is the rate of blocks of 1024
/// samples unless another one is set, which throws InvalidState once reading has started.
///
/// The frames must follow each other directly, whatever the maximum to skip: any other byte, and so ADIF and LATM,
/// throws NotImplemented. Another profile or an invalid header throws InvalidFormat, as does another sampling frequency
/// than that of the first frame unless validation, which is on by default, is switched off. A cut last frame is
/// dropped.
class AACEssenceAnalyzer : public AnalyzerFacade<SoundAnalyzer> {
public:
    explicit AACEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;
    /// Returns 0 before the first frame has been read.
    Templates::Rational<int> audioSamplingRate() const override;
    /// Does nothing, as an edit unit is always one frame.
    void groupEditUnits(unsigned int count) override;

    /// The scheme is 1 for frame wrapping, which is the default, and 2 for clip wrapping.
    virtual void wrappingScheme(std::uint8_t scheme);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::MPEG::AAC
