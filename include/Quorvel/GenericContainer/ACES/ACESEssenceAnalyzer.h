#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>

namespace Quorvel::GenericContainer::ACES {

/// Cuts a stream of ACES frames, which are whole OpenEXR files (SMPTE ST 2065-4) one behind the other, into edit units
/// (SMPTE ST 2065-5).
///
/// Without an edit rate from the host it takes the first frame's captureRate; a frame that states another one throws
/// EditRateMismatch, and a host that sets another one InvalidState. A frame that breaks the standard, or differs from
/// the one before in its geometry or its number of bytes, throws InvalidFormat whatever `validate` says.
class ACESEssenceAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    explicit ACESEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source);

    unsigned char itemTypeIdentifier() const override;
    /// Throws InvalidValue for a wrapping scheme other than 1 and 2.
    unsigned char essenceElementType() const override;
    /// Chooses frame wrapping with 1, which is the default, or clip wrapping with 2.
    virtual void wrappingScheme(unsigned char scheme);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::ACES
