/*
 * Keeps one table of the structural set classes and turns it into forward declarations.
 * QUORVEL_STRUCTURAL_SETS is an X-macro: its user hands it the name of a macro with two
 * parameters, which is expanded once for each row, so code that needs one item for each class can
 * be generated from the same rows. Following the second column from row to row gives a visitor's
 * whole fallback path, such as DMSegment, CommentMarker, Event, Segment, StructuralComponent,
 * TrackableMetadataSet, MetadataSet. Rows are not in order of inheritance, since SourceClip comes
 * before SourceReference, so an expansion must not count on a row's second class having appeared
 * already.
 */
#pragma once

/// QUORVEL_STRUCTURAL_SETS lists every structural set class that visitors know, with the class whose operation a
/// visitor falls back on: the base class, but for clips of descriptive metadata, which never count as source clips.
#define QUORVEL_STRUCTURAL_SETS(X)                                                                                     \
    X(TrackableMetadataSet, MetadataSet)                                                                               \
    X(Preface, TrackableMetadataSet)                                                                                   \
    X(Identification, MetadataSet)                                                                                     \
    X(ContentStorage, TrackableMetadataSet)                                                                            \
    X(EssenceContainerData, TrackableMetadataSet)                                                                      \
    X(GenericPackage, TrackableMetadataSet)                                                                            \
    X(MaterialPackage, GenericPackage)                                                                                 \
    X(SourcePackage, GenericPackage)                                                                                   \
    X(Track, TrackableMetadataSet)                                                                                     \
    X(TimelineTrack, Track)                                                                                            \
    X(EventTrack, Track)                                                                                               \
    X(StaticTrack, Track)                                                                                              \
    X(StructuralComponent, TrackableMetadataSet)                                                                       \
    X(Sequence, TrackableMetadataSet)                                                                                  \
    X(SourceClip, SourceReference)                                                                                     \
    X(TimecodeComponent, StructuralComponent)                                                                          \
    X(DMSegment, CommentMarker)                                                                                        \
    X(DMSourceClip, StructuralComponent)                                                                               \
    X(PackageMarkerObject, TrackableMetadataSet)                                                                       \
    X(ApplicationObject, TrackableMetadataSet)                                                                         \
    X(ApplicationPlugInObject, ApplicationObject)                                                                      \
    X(ApplicationReferencedObject, ApplicationObject)                                                                  \
    X(DescriptiveFramework, TrackableMetadataSet)                                                                      \
    X(DescriptiveObject, TrackableMetadataSet)                                                                         \
    X(GenericDescriptor, TrackableMetadataSet)                                                                         \
    X(FileDescriptor, GenericDescriptor)                                                                               \
    X(GenericPictureEssenceDescriptor, FileDescriptor)                                                                 \
    X(CDCIEssenceDescriptor, GenericPictureEssenceDescriptor)                                                          \
    X(RGBAEssenceDescriptor, GenericPictureEssenceDescriptor)                                                          \
    X(GenericSoundEssenceDescriptor, FileDescriptor)                                                                   \
    X(GenericDataEssenceDescriptor, FileDescriptor)                                                                    \
    X(MPEG2VideoDescriptor, CDCIEssenceDescriptor)                                                                     \
    X(MPEG4VisualSubDescriptor, SubDescriptor)                                                                         \
    X(MPEGAudioDescriptor, GenericSoundEssenceDescriptor)                                                              \
    X(AES3AudioEssenceDescriptor, WAVEAudioEssenceDescriptor)                                                          \
    X(SMPTE331MTimeDateItemDescriptor, FileDescriptor)                                                                 \
    X(WAVEAudioEssenceDescriptor, GenericSoundEssenceDescriptor)                                                       \
    X(PhysicalDescriptor, GenericDescriptor)                                                                           \
    X(WAVEAudioPhysicalDescriptor, ImportDescriptor)                                                                   \
    X(MultipleDescriptor, FileDescriptor)                                                                              \
    X(Locator, TrackableMetadataSet)                                                                                   \
    X(NetworkLocator, Locator)                                                                                         \
    X(TextLocator, Locator)                                                                                            \
    X(UnknownChunkSet, TrackableMetadataSet)                                                                           \
    X(SubDescriptor, TrackableMetadataSet)                                                                             \
    X(JPEG2000PictureSubDescriptor, SubDescriptor)                                                                     \
    X(AVCSubDescriptor, SubDescriptor)                                                                                 \
    X(AACSubDescriptor, SubDescriptor)                                                                                 \
    X(MCALabelSubDescriptor, SubDescriptor)                                                                            \
    X(AudioChannelLabelSubDescriptor, MCALabelSubDescriptor)                                                           \
    X(SoundfieldGroupLabelSubDescriptor, MCALabelSubDescriptor)                                                        \
    X(GroupOfSoundfieldGroupsLabelSubDescriptor, MCALabelSubDescriptor)                                                \
    X(TapeDescriptor, PhysicalDescriptor)                                                                              \
    X(StereoscopicPictureSubDescriptor, SubDescriptor)                                                                 \
    X(TimedTextDescriptor, GenericDataEssenceDescriptor)                                                               \
    X(TimedTextResourceSubDescriptor, SubDescriptor)                                                                   \
    X(ImportDescriptor, PhysicalDescriptor)                                                                            \
    X(EventTextDescriptor, GenericDataEssenceDescriptor)                                                               \
    X(STLDescriptor, EventTextDescriptor)                                                                              \
    X(STLSubDescriptor, SubDescriptor)                                                                                 \
    X(ContainerConstraintsSubDescriptor, SubDescriptor)                                                                \
    X(SourceReference, Segment)                                                                                        \
    X(Segment, StructuralComponent)                                                                                    \
    X(Event, Segment)                                                                                                  \
    X(CommentMarker, Event)                                                                                            \
    X(ANCPacketsDescriptor, GenericDataEssenceDescriptor)                                                              \
    X(VBIDataDescriptor, GenericDataEssenceDescriptor)

namespace Quorvel::Metadata::Structural {

// Next goes unused because a forward declaration has no place for a base class, but the macro must
// still take two arguments, since each row passes two. MetadataSet, which stands only in the
// second column, therefore gets no declaration from this expansion. The semicolon belongs to the
// macro because nothing separates the rows: the rows for STLDescriptor and STLSubDescriptor become
// "class STLDescriptor; class STLSubDescriptor;", and without it the declarations would run
// together and fail to compile.
#define X(Class, Next) class Class;
// Passing the bare name X works because a function-like macro is expanded only where a parenthesis
// follows: the name first goes into the rows, and the rescan then expands each row. This has to
// stay inside the namespace, or it would declare other classes than the ones the headers define.
// The types are left incomplete, which is enough for pointers and references, as where Sequence
// returns a StructuralComponent pointer, but not for deriving or calling a member. Repeating such
// a declaration is harmless. X is undefined afterwards so that the short name is free for other
// uses.
QUORVEL_STRUCTURAL_SETS(X)
#undef X

} // namespace Quorvel::Metadata::Structural
