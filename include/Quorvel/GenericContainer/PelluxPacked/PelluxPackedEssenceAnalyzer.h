#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>

namespace Quorvel::GenericContainer::PelluxPacked {

/// Says what a stream is expected to hold. The planes of its frames decide what it is taken for.
enum class PackedAnalyzerType { Plain = 0, PelluxStitched = 1 };

/// Hands out each 'pack' box of a stream as one edit unit; docs/packed-pictures.md has the format.
///
/// A stream of ordinary planes gets no track and no descriptor, so take the `PelluxUncompressedEssenceAnalyzer` for
/// that. A stream whose plane is a grid of AVC tiles gets both, for the whole picture; to parse the tiles, the analyzer
/// reads some frames ahead.
///
/// Damaged boxes, bytes between two frames and tiles that differ from each other throw InvalidFormat. With validation,
/// which is on by default, so does a frame with other planes than the first. A last frame that is cut short is dropped.
class PelluxPackedEssenceAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    /// An edit rate other than 0 cannot be changed before the essence ends. With PelluxStitched, `setMetadata` reads
    /// the first frame if that has not been read, and throws InvalidFormat when there is none.
    PelluxPackedEssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source,
        Templates::Rational<int> const& editRate, PackedAnalyzerType type);

    /// Hands out the frames that were read ahead even after `finalize`.
    bool nextEditUnit(EditUnit& unit) override;
    /// Reads one more frame ahead and shows it in `unit`; `nextEditUnit` still hands it out in its turn. Returns false
    /// when the stream has no further frame.
    bool nextEditUnitCached(EditUnit& unit);

    unsigned char itemTypeIdentifier() const override;
    /// Throws InvalidValue for any wrapping scheme but 1 and 2.
    unsigned char essenceElementType() const override;
    /// Chooses frame wrapping (1, the default) or clip wrapping (2).
    void wrappingScheme(unsigned char scheme);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::PelluxPacked
