#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/GenericContainer/AnalyzerFacade.h>
#include <Quorvel/Metadata/Structural/GenericPictureEssenceDescriptor.h>

#include <cstdint>

namespace Quorvel::GenericContainer::JPEG2000 {

/// Cuts a stream of JPEG 2000 codestreams (ISO/IEC 15444-1) into edit units (SMPTE ST 422). JP2 files need
/// `maximumToSkip`, which drops the boxes around their codestreams; 4096 bytes are mostly enough.
///
/// After the first edit unit, a damaged codestream and more than `maximumToSkip` bytes between two codestreams throw
/// InvalidFormat. With validation, which is off by default, so do a codestream of a digital cinema profile that breaks
/// the constraints of SMPTE ST 429-4 and one whose image has another size than the first. When the codestreams are
/// fields, `finalize` throws InvalidFormat if their number is odd. A last codestream that is cut short before its EOC
/// marker is not handed out.
///
/// Options are set before the first read, and `preload` reads the first edit unit.
class JPEG2000EssenceAnalyzer : public AnalyzerFacade<PictureAnalyzer> {
public:
    /// The values are byte 14 of the essence container label.
    ///
    /// The labels of INTERLACED_FIELD_PER_PACKET and FIELD_WRAPPING mean one field in each KLV packet, and the analyzer
    /// hands out single fields for them. The multiplexer nevertheless joins the two fields of a frame in one packet.
    enum WrappingScheme : std::uint32_t {
        /// Frame wrapping that does not say how the pictures are scanned ("FU").
        FRAME_WRAPPING = 1,
        /// Clip wrapping ("Cn").
        CLIP_WRAPPING = 2,
        /// Each codestream is a field and an edit unit of half a frame's duration ("I1").
        INTERLACED_FIELD_PER_PACKET = 3,
        /// Each codestream is a field, and two of them make an edit unit ("I2").
        INTERLACED_FRAME_PER_PACKET = 4,
        /// Each codestream is a field and an edit unit of half a frame's duration ("F1").
        FIELD_WRAPPING = 5,
        /// Each codestream is a progressive frame ("P1").
        PROGRESSIVE_FRAME_WRAPPING = 6,
    };

    /// What the components are, which a codestream does not say. Y'CbCr gets a CDCI descriptor, RGB and XYZ an RGBA
    /// descriptor, and any other value a generic picture descriptor.
    enum ColorSpace : std::uint32_t { YCBCR, RGB, XYZ };

    /// `editRate` counts frames, also when the codestreams are fields. The last argument has no effect.
    JPEG2000EssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> const& editRate,
        WrappingScheme scheme, ColorSpace colorSpace, bool);
    /// Chooses FRAME_WRAPPING. With separate, single or mixed fields each codestream lasts half a frame.
    JPEG2000EssenceAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source, Templates::Rational<int> const& editRate,
        Metadata::Structural::FrameLayoutModes frameLayout, ColorSpace colorSpace, bool);

    unsigned char itemTypeIdentifier() const override;
    unsigned char essenceElementType() const override;
    unsigned char essenceElementCount(unsigned char proposed) override;
    /// Also sets the frame layout that the scheme implies.
    void wrappingScheme(WrappingScheme scheme);

private:
    class Impl;
};

} // namespace Quorvel::GenericContainer::JPEG2000
