#pragma once

#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <cstdint>

namespace Quorvel::DataIO {
class SliceSource;
}

namespace Quorvel::GenericContainer::AES3::S302M {

/// Decodes a stream of SMPTE 302M packets to PCM, and cuts that into edit units of AES3 sound (SMPTE ST 382).
///
/// The edit rate is 25/1 until it is set. The last unit may be short; in frame wrapping at a constant size it is
/// completed with silence when it lacks fewer than 20 bytes, since no fill item is that small. A packet with other
/// channels or bits than the first one throws InvalidFormat. Any other bad packet ends the sound, and with
/// `validate(true)` throws InvalidFormat when more packets follow. Set all options before `setMetadata`.
class EssenceAnalyzer : public AnalyzerFacade<SoundAnalyzer> {
public:
    enum WrappingKind : std::uint32_t {
        AES3_WRAPPING,
        /// Clip-wrapped sound is labelled as the data element of a transport stream. Other wrappings stay as they are.
        TRANSPORT_STREAM_WRAPPING
    };

    explicit EssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;
    /// Reads the first packet if need be, and throws InvalidState when that is not valid.
    Templates::Rational<int> audioSamplingRate() const override;
    /// Throws InvalidValue for 0. Groups make clip wrapping at a high edit rate fast, and do not suit frame wrapping.
    void groupEditUnits(unsigned int numberOfEditUnits) override;

    /// The scheme is 3 for frame wrapping, which is the default, and 4 for clip wrapping.
    virtual void wrappingScheme(unsigned char scheme);
    void wrappingKind(WrappingKind kind);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::AES3::S302M
