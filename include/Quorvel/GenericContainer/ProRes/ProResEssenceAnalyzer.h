#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>

namespace Quorvel::GenericContainer::ProRes {

/// Cuts a stream of ProRes frames (SMPTE RDD 36) into edit units for frame wrapping (SMPTE RDD 44).
///
/// Without an edit rate from the host it takes that of the first frame, and throws InvalidFormat if that states none,
/// as in streams of ffmpeg; a frame that states another one throws EditRateMismatch. A damaged frame, a frame that is
/// cut short behind its headers, and more than `maximumToSkip` bytes between two frames throw InvalidFormat. With
/// validation, which is on by default, so do a frame header that breaks the standard and one whose coding parameters
/// differ from those before.
class ProResEssenceAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    /// The stream does not state `componentDepth`, the bits in a sample, so it goes into the descriptor as it is given.
    ProResEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, unsigned int componentDepth);

    unsigned char itemTypeIdentifier() const override;
    /// Throws InvalidValue for any wrapping scheme but 1.
    unsigned char essenceElementType() const override;
    /// Sets byte 14 of the essence container label. The mapping defines only the default, 1, for frame wrapping.
    virtual void wrappingScheme(unsigned char scheme);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::ProRes
