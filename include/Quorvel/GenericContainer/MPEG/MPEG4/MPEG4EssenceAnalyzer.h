#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/GenericContainer/MPEG/VideoWrappingKind.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

/// Cuts an MPEG-4 visual elementary stream (ISO/IEC 14496-2) into edit units: one video object plane (VOP) each, with
/// the headers in front of it. The first one begins at a visual object sequence header.
///
/// A VOP that is not coded is an edit unit too, except for the placeholders of a stream with packed B-VOPs. These
/// follow a B-VOP, repeat the time of the I- or P-VOP before it and stand for no picture. Their bytes count as skipped.
///
/// The edit rate always comes from the stream; setting it has no effect. A layer without fixed_vop_rate is taken to
/// have a picture for each tick of its vop_time_increment_resolution, or for each 1001 ticks of 24000, 30000 and 60000.
///
/// Without `validate(true)` the essence ends quietly at a change of the frame rate. With it that throws InvalidFormat,
/// as does a change of the picture's size or interlacing. A header that does not belong in front of a VOP always ends
/// the essence quietly. A visual object that is no video and a resolution of 0 always throw InvalidFormat.
class MPEG4EssenceAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    using WrappingKind = VideoWrappingKind;

    /// `streamID` is the stream_id that the essence container label names, usually 0xE0.
    MPEG4EssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, std::uint8_t streamID);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;

    /// The scheme is 1 for frame wrapping, which is the default, and 2 for clip wrapping.
    void wrappingScheme(std::uint8_t scheme);
    void wrappingKind(WrappingKind kind);

    /// Keeps all headers in the edit units, which is the default. Otherwise they hold only the headers of groups and
    /// of VOPs, and decoders depend on the layer header in a private item of the descriptor. A layer header that is
    /// too long for that item, or differs from the one before, is kept in any case.
    void storeAll(bool store);
    /// Fills each group of VOPs but the last up to that many bytes with 0x7F. A size below 2 means no padding.
    void paddGOVs(unsigned int size);
    /// Prepares the essence for decoders that take a fixed layer header from the private item of the descriptor. The
    /// stream may then begin at any header, each group gets a header and is padded, and the descriptor has a height
    /// of 288 or 240. Every call sets the padding size to 0, and store-all to the opposite of `on`.
    void decoderSonySpecificInfo(bool on);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
