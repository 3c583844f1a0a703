#pragma once

#include <Quorvel/Metadata/Structural/FileDescriptor.h>

#include <cstdint>

namespace Quorvel::Metadata::Structural {

/// FrameLayoutModes tells how the lines of a frame are stored: the values of the property FrameLayout. With
/// SeparateFields a packet holds both fields, which in JPEG 2000 are two code streams.
enum class FrameLayoutModes : std::uint32_t { FullFrame, SeparateFields, SingleField, MixedFields, SegmentedFrame };

/// GenericPictureEssenceDescriptor describes pictures: their geometry and what their samples stand for. Sizes and
/// offsets are in pixels and lines, those of one field when the fields are stored apart.
class GenericPictureEssenceDescriptor : public FileDescriptor {
public:
    using FileDescriptor::FileDescriptor;
    GenericPictureEssenceDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the video signal that the pictures come from.
    Types::SignalStandard const* signalStandard() const;
    void signalStandard(Types::SignalStandard const* value);

    /// Returns one of FrameLayoutModes.
    Types::UInt8 const* frameLayout() const;
    void frameLayout(Types::UInt8 const* value);

    /// These properties give the stored rectangle, which holds every pixel in the file.
    Types::UInt32 const* storedWidth() const;
    void storedWidth(Types::UInt32 const* value);
    Types::UInt32 const* storedHeight() const;
    void storedHeight(Types::UInt32 const* value);
    Types::Int32 const* storedF2Offset() const;
    void storedF2Offset(Types::Int32 const* value);

    /// These properties give the sampled rectangle, the part of the stored one that was sampled from the source.
    Types::UInt32 const* sampledWidth() const;
    void sampledWidth(Types::UInt32 const* value);
    Types::UInt32 const* sampledHeight() const;
    void sampledHeight(Types::UInt32 const* value);
    Types::Int32 const* sampledXOffset() const;
    void sampledXOffset(Types::Int32 const* value);
    Types::Int32 const* sampledYOffset() const;
    void sampledYOffset(Types::Int32 const* value);

    /// These properties give the display rectangle, the part of the sampled one that is to be shown. Without them that
    /// is the stored one. With SeparateFields the picture that is shown has twice this height.
    Types::UInt32 const* displayHeight() const;
    void displayHeight(Types::UInt32 const* value);
    Types::UInt32 const* displayWidth() const;
    void displayWidth(Types::UInt32 const* value);
    Types::Int32 const* displayXOffset() const;
    void displayXOffset(Types::Int32 const* value);
    Types::Int32 const* displayYOffset() const;
    void displayYOffset(Types::Int32 const* value);
    Types::Int32 const* displayF2Offset() const;
    void displayF2Offset(Types::Int32 const* value);

    /// These properties give the active area, which is the picture without the bars of a letterbox.
    Types::UInt32 const* activeHeight() const;
    void activeHeight(Types::UInt32 const* value);
    Types::UInt32 const* activeWidth() const;
    void activeWidth(Types::UInt32 const* value);
    Types::UInt32 const* activeXOffset() const;
    void activeXOffset(Types::UInt32 const* value);
    Types::UInt32 const* activeYOffset() const;
    void activeYOffset(Types::UInt32 const* value);

    /// Returns the ratio of width to height of the picture as it is shown. A ratio of 0 says that it is not known.
    Types::Rational const* aspectRatio() const;
    void aspectRatio(Types::Rational const* value);

    Types::UInt8 const* activeFormatDescriptor() const;
    void activeFormatDescriptor(Types::UInt8 const* value);

    /// The alternative center cuts name other aspect ratios that the picture was framed for.
    unsigned int alternativeCenterCutsCount() const;
    Types::UniversalLabel const* alternativeCenterCut(unsigned int index) const;
    void appendAlternativeCenterCut(Types::UniversalLabel const& value);
    void removeAlternativeCenterCut(unsigned int index);

    /// The video line map gives, for each field, the line of the signal from which its first line comes.
    unsigned int videoLineMapCount() const;
    Types::Int32 const* videoLineMap(unsigned int index) const;
    void addVideoLineMap(unsigned int index, Types::Int32 const& value);
    void removeVideoLineMap(unsigned int index);

    /// Returns 0 when the lowest alpha value is transparent, and 1 when the highest is.
    Types::UInt8 const* alphaTransparency() const;
    void alphaTransparency(Types::UInt8 const* value);

    /// Returns the transfer characteristic.
    Types::UniversalLabel const* captureGamma() const;
    void captureGamma(Types::UniversalLabel const* value);

    /// These properties say to how many bytes each stored picture is aligned, and how many unused bytes it has at its
    /// start and its end.
    Types::UInt32 const* imageAlignmentOffset() const;
    void imageAlignmentOffset(Types::UInt32 const* value);
    Types::UInt32 const* imageStartOffset() const;
    void imageStartOffset(Types::UInt32 const* value);
    Types::UInt32 const* imageEndOffset() const;
    void imageEndOffset(Types::UInt32 const* value);

    /// Returns the number of the field that comes first in time, 1 or 2.
    Types::UInt8 const* fieldDominance() const;
    void fieldDominance(Types::UInt8 const* value);

    /// Returns the label of the compression.
    Types::UniversalLabel const* pictureEssenceCoding() const;
    void pictureEssenceCoding(Types::UniversalLabel const* value);

    /// Returns how luma and colour difference are made from red, green and blue.
    Types::UniversalLabel const* codingEquations() const;
    void codingEquations(Types::UniversalLabel const* value);

    Types::UniversalLabel const* colorPrimaries() const;
    void colorPrimaries(Types::UniversalLabel const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
