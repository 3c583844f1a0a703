#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>

namespace Quorvel::GenericContainer::PelluxUncompressed {

/// Hands out each 'pack' box of a stream as one edit unit, and describes its uncompressed planes or its VC-3 frame with
/// an alpha plane; docs/packed-pictures.md has the format. Other programs do not know these boxes, and that page tells
/// how to wrap uncompressed pictures in a form that they do know.
///
/// Damaged boxes, bytes between two frames and planes that make no picture throw InvalidFormat. With validation, which
/// is on by default, so do a frame with other planes than the first and a VC-3 frame that is not valid. A last frame
/// that is cut short is dropped.
class PelluxUncompressedEssenceAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    /// An edit rate other than 0 cannot be changed before the essence ends.
    PelluxUncompressedEssenceAnalyzer(
        Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> const& editRate);

    unsigned char itemTypeIdentifier() const override;
    /// Throws InvalidValue for any wrapping scheme but 1 and 2.
    unsigned char essenceElementType() const override;
    /// Chooses frame wrapping (1, the default) or clip wrapping (2).
    void wrappingScheme(unsigned char scheme);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::PelluxUncompressed
