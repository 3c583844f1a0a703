#pragma once

#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <cstdint>

namespace Quorvel::DataIO {
class SliceSource;
}

namespace Quorvel::GenericContainer::AES3 {

/// Hands out the SMPTE 331M AES3 elements of a stream, the sound of D-10, each unchanged as an edit unit.
///
/// The sample count of the first element gives the edit rate: 24, 25, 30, 50, 30000/1001 or 60000/1001. The stream must
/// begin with an element. It ends quietly at a malformed header, at the count of any other rate and at a cut element.
/// With `validate(true)` it throws InvalidFormat when further elements follow such a header, and when the rate changes.
/// `universalLabel` and `setMetadata` throw InvalidState until `preload` has succeeded.
class AES3EssenceAnalyzer : public AnalyzerFacade<SoundAnalyzer> {
public:
    /// The bit rate of the D-10 pictures that the sound goes with, which is a part of the essence container label.
    enum S356MConstraints : std::uint32_t {
        /// The elements are labelled as plain AES3 sound, with the element type 0 until `wrappingScheme` is called.
        /// Other readers, such as ffmpeg, unpack such elements only under the key of D-10, and so play these as noise.
        BITRATE_OTHER_MBPS = 0,
        BITRATE_50_MBPS = 1,
        BITRATE_40_MBPS = 3,
        BITRATE_30_MBPS = 5
    };

    /// The word length is that of a professional channel status. Without one, or with `wordLengthFromSamples`, it is
    /// estimated from the first rows of a few elements, so a short 24-bit clip that starts silent is called 16-bit.
    AES3EssenceAnalyzer(
        Templates::SharedPtr<DataIO::SliceSource> source, S356MConstraints constraints, bool wordLengthFromSamples);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;
    Templates::Rational<int> audioSamplingRate() const override;
    /// Does nothing, as an edit unit is always one element.
    void groupEditUnits(unsigned int /*count*/) override {}

    /// Sets the wrapping byte of the label and the element type: 3 for frame and 4 for clip wrapping. Throws
    /// InvalidState unless the constraints are BITRATE_OTHER_MBPS.
    void wrappingScheme(unsigned char scheme);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::AES3
