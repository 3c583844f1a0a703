#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/GenericContainer/VC3/CompressionIDs.h>

namespace Quorvel::GenericContainer::VC3 {

/// Says how the start of each frame is found.
enum SYNCHRONIZATION_SYNC_WORD_STRATEGY : int {
    /// The stream begins with a frame, and each frame begins where the one before it ends.
    DONT_SEARCH_SYNC_WORD = 0,
    /// Up to `maximumToSkip` bytes before each frame are passed over, and a larger gap between two frames throws
    /// InvalidFormat. The search finds only frames of at most 1088 lines, whose headers have 640 bytes.
    SEARCH_SYNC_WORD = 1,
};

/// Cuts a stream of VC-3 frames (SMPTE ST 2019-1) into edit units, which are wrapped as SMPTE ST 2019-4 maps them. Each
/// field of a field-coded stream is an edit unit of half a frame; the container joins the two. Without validation, a
/// field in mid-stream whose partner is missing lasts a whole frame.
///
/// A header that cannot be decoded throws InvalidFormat. With validation, which is on by default, so do a header that
/// breaks the standard and one whose picture format differs from that before. A last frame that is cut short, or
/// lacks its second field, is dropped.
///
/// At a variable bit rate a frame ends only where a header of the same picture format follows. A frame whose header is
/// damaged or has another format therefore becomes a part of the frame before it, and throws only when the two together
/// are too large for one.
class VC3EssenceAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    /// The stream does not state its frame rate. `editRate` gives it, and the setter of that name does not change it.
    VC3EssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> const& editRate,
        SYNCHRONIZATION_SYNC_WORD_STRATEGY strategy);

    unsigned char itemTypeIdentifier() const override;
    /// Throws InvalidValue for any wrapping scheme but 1 and 2.
    unsigned char essenceElementType() const override;
    /// Chooses frame wrapping (1, the default) or clip wrapping (2).
    virtual void wrappingScheme(unsigned char scheme);

    /// Does the opposite of `validate`.
    void dontValidate(bool dontValidate);
    /// Lets validation accept any header version number, since some encoders write a wrong one.
    void skipHeaderVersionValidation(bool skip);
    /// Lets validation accept the compression IDs 1300 and 1301, for which it otherwise throws OperationNotAllowed.
    void allowPelluxGX(bool allow);

    /// Returns the compression ID of the header that was read last, or 0 before the first.
    unsigned int compressionID() const;
    /// Tells whether that header says that the colours are multiplied by alpha.
    bool alphaPremultiplied() const;

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::VC3
