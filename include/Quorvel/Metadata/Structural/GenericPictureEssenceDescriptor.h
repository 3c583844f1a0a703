#pragma once

#include <Quorvel/Metadata/Structural/FileDescriptor.h>

#include <cstdint>

namespace Quorvel::Metadata::Structural {

/// How the lines of a frame are stored: the values of the property FrameLayout.
enum class FrameLayoutModes : std::uint32_t { FullFrame, SeparateFields, SingleField, MixedFields, SegmentedFrame };

/// Describes pictures: their geometry and what their samples stand for. Sizes and offsets are in pixels and lines,
/// those of one field when the fields are stored apart.
class GenericPictureEssenceDescriptor : public FileDescriptor {
public:
    using FileDescriptor::FileDescriptor;
    GenericPictureEssenceDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// The video signal that the pictures come from.
    Types::SignalStandard const* signalStandard() const;
    void signalStandard(Types::SignalStandard const* value);

    /// One of FrameLayoutModes.
    Types::UInt8 const* frameLayout() const;
    void frameLayout(Types::UInt8 const* value);

    /// All that is stored.
    Types::UInt32 const* storedWidth() const;
    void storedWidth(Types::UInt32 const* value);
    Types::UInt32 const* storedHeight() const;
    void storedHeight(Types::UInt32 const* value);
    Types::Int32 const* storedF2Offset() const;
    void storedF2Offset(Types::Int32 const* value);

    /// The part of it that was sampled from the source.
    Types::UInt32 const* sampledWidth() const;
    void sampledWidth(Types::UInt32 const* value);
    Types::UInt32 const* sampledHeight() const;
    void sampledHeight(Types::UInt32 const* value);
    Types::Int32 const* sampledXOffset() const;
    void sampledXOffset(Types::Int32 const* value);
    Types::Int32 const* sampledYOffset() const;
    void sampledYOffset(Types::Int32 const* value);

    /// The part of the sampled picture that is to be shown.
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

    /// The picture proper, without the bars of a letterbox.
    Types::UInt32 const* activeHeight() const;
    void activeHeight(Types::UInt32 const* value);
    Types::UInt32 const* activeWidth() const;
    void activeWidth(Types::UInt32 const* value);
    Types::UInt32 const* activeXOffset() const;
    void activeXOffset(Types::UInt32 const* value);
    Types::UInt32 const* activeYOffset() const;
    void activeYOffset(Types::UInt32 const* value);

    /// Width to height, as shown.
    Types::Rational const* aspectRatio() const;
    void aspectRatio(Types::Rational const* value);

    Types::UInt8 const* activeFormatDescriptor() const;
    void activeFormatDescriptor(Types::UInt8 const* value);

    /// Other cuts that the picture was framed for.
    unsigned int alternativeCenterCutsCount() const;
    Types::UniversalLabel const* alternativeCenterCut(unsigned int index) const;
    void appendAlternativeCenterCut(Types::UniversalLabel const& value);
    void removeAlternativeCenterCut(unsigned int index);

    /// For each field, the line of the signal from which its first line comes.
    unsigned int videoLineMapCount() const;
    Types::Int32 const* videoLineMap(unsigned int index) const;
    void addVideoLineMap(unsigned int index, Types::Int32 const& value);
    void removeVideoLineMap(unsigned int index);

    /// Which end of the range of alpha values is transparent.
    Types::UInt8 const* alphaTransparency() const;
    void alphaTransparency(Types::UInt8 const* value);

    /// The transfer characteristic.
    Types::UniversalLabel const* captureGamma() const;
    void captureGamma(Types::UniversalLabel const* value);

    /// To how many bytes each stored picture is aligned, and how many unused ones it has at its start and its end.
    Types::UInt32 const* imageAlignmentOffset() const;
    void imageAlignmentOffset(Types::UInt32 const* value);
    Types::UInt32 const* imageStartOffset() const;
    void imageStartOffset(Types::UInt32 const* value);
    Types::UInt32 const* imageEndOffset() const;
    void imageEndOffset(Types::UInt32 const* value);

    /// Which of the two fields comes first in time.
    Types::UInt8 const* fieldDominance() const;
    void fieldDominance(Types::UInt8 const* value);

    /// The compression.
    Types::UniversalLabel const* pictureEssenceCoding() const;
    void pictureEssenceCoding(Types::UniversalLabel const* value);

    /// How luma and colour difference are made from red, green and blue.
    Types::UniversalLabel const* codingEquations() const;
    void codingEquations(Types::UniversalLabel const* value);

    Types::UniversalLabel const* colorPrimaries() const;
    void colorPrimaries(Types::UniversalLabel const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
