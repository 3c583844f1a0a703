/*
 * Names the properties that structural metadata sets can hold, so that code reaches a property
 * through a constant instead of through bytes. Each text gives nine bytes, and as a universal
 * label has sixteen, the other seven have to come from PropertyLabel. A set uses the labels of its
 * own group and those of its base classes: an AES3AudioEssenceDescriptor also draws on the groups
 * for WAVE, sound and file descriptors. Labels are grouped by class and not by value, so one run
 * of numbers can be spread over several groups; search the whole list before adding a value.
 */
#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the labels of the properties of the structural set classes, each under the class that brings it
/// in.
namespace Quorvel::Metadata::Structural::StructuralMetadataULs {

/// Sixteen zero bytes stand for no label.
inline constexpr KLV::Constant<Types::UniversalLabel, KLV::Bytes<16>{}> null;

// Any set
inline constexpr KLV::PropertyLabel<"02.05.20.07.01.08.00.00.00"> generationUID;
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.01.01.00.00"> objectClass;
// This links a set to the application plug-in objects attached to it. The label is one step away
// from packageMarker, with 0e against 0f in the seventh byte.
inline constexpr KLV::PropertyLabel<"0c.06.01.01.04.02.0e.00.00"> applicationPlugInBatch;
// Other sets refer to a set by this identifier: a strong reference such as contentStorage or
// tracks stores the InstanceUID of its target. Two sets of one partition must therefore not share
// a value, and changing it without changing the references cuts the set off from its owner.
inline constexpr KLV::PropertyLabel<"01.01.01.15.02.00.00.00.00"> instanceUID;

// Preface
inline constexpr KLV::PropertyLabel<"02.07.02.01.10.02.04.00.00"> lastModifiedDate;
// Only the sixth byte separates version, 05, from objectModelVersion, 04. They are different
// properties with values of different sizes, so a swap would also make the value unreadable.
inline constexpr KLV::PropertyLabel<"02.03.01.02.01.05.00.00.00"> version;
inline constexpr KLV::PropertyLabel<"02.03.01.02.01.04.00.00.00"> objectModelVersion;
// This is a weak reference: it points at a package that ContentStorage already owns, so setting or
// clearing it neither adds nor removes a package.
inline constexpr KLV::PropertyLabel<"04.06.01.01.04.01.08.00.00"> primaryPackage;
// This is the link from the Preface to its ContentStorage set, not the key of that set. From here
// the tree goes on through packages, tracks, sequence and structuralComponents down to the clips.
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.02.01.00.00"> contentStorage;
inline constexpr KLV::PropertyLabel<"05.01.02.02.03.00.00.00.00"> operationalPattern;
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.06.04.00.00"> identificationList;
// The plural belongs to the Preface and collects the container labels used in the file, while
// essenceContainer further down is the one label of a single file descriptor. A container that a
// descriptor names has to be listed here as well, since readers decide from this list whether they
// can handle the file.
inline constexpr KLV::PropertyLabel<"05.01.02.02.10.02.01.00.00"> essenceContainers;
inline constexpr KLV::PropertyLabel<"05.01.02.02.10.02.02.00.00"> dmSchemes;
inline constexpr KLV::PropertyLabel<"0c.01.02.02.10.02.03.00.00"> applicationSchemesBatch;
// The run 0e.04.04.05 continues in the EssenceContainerData group: 03 is here, and 04, 05 and 06
// are precedingIndexTable, followingIndexTable and isSparse.
inline constexpr KLV::PropertyLabel<"0e.04.04.05.03.00.00.00.00"> isRIPPresent;

// Identification
inline constexpr KLV::PropertyLabel<"02.05.20.07.01.01.00.00.00"> thisGenerationUID;
inline constexpr KLV::PropertyLabel<"02.05.20.07.01.02.01.00.00"> companyName;
inline constexpr KLV::PropertyLabel<"02.05.20.07.01.03.01.00.00"> productName;
inline constexpr KLV::PropertyLabel<"02.05.20.07.01.04.00.00.00"> productVersion;
inline constexpr KLV::PropertyLabel<"02.05.20.07.01.05.01.00.00"> versionString;
inline constexpr KLV::PropertyLabel<"02.05.20.07.01.07.00.00.00"> productUID;
// Three modification dates differ only in the seventh byte: 03 here, 04 for lastModifiedDate of
// the Preface and 05 for packageModifiedDate.
inline constexpr KLV::PropertyLabel<"02.07.02.01.10.02.03.00.00"> modifiedDate;
inline constexpr KLV::PropertyLabel<"02.05.20.07.01.0a.00.00.00"> toolkitVersion;
inline constexpr KLV::PropertyLabel<"02.05.20.07.01.06.01.00.00"> platform;

// ContentStorage
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.05.01.00.00"> packages;
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.05.02.00.00"> essenceContainerData;

// EssenceContainerData
inline constexpr KLV::PropertyLabel<"02.06.01.01.06.01.00.00.00"> linkedPackageUID;
// The two stream identifiers are easy to swap: 05 in the fifth byte is indexSID and 04 is bodySID.
// A swap would send a reader looking for essence in the index stream.
inline constexpr KLV::PropertyLabel<"04.01.03.04.05.00.00.00.00"> indexSID;
inline constexpr KLV::PropertyLabel<"04.01.03.04.04.00.00.00.00"> bodySID;
inline constexpr KLV::PropertyLabel<"0e.04.04.05.04.00.00.00.00"> precedingIndexTable;
inline constexpr KLV::PropertyLabel<"0e.04.06.02.07.00.00.00.00"> singularPartitionUsage;
inline constexpr KLV::PropertyLabel<"0e.04.04.05.05.00.00.00.00"> followingIndexTable;
inline constexpr KLV::PropertyLabel<"0e.04.04.05.06.00.00.00.00"> isSparse;

// Packages
inline constexpr KLV::PropertyLabel<"01.01.01.15.10.00.00.00.00"> packageUID;
inline constexpr KLV::PropertyLabel<"01.01.03.03.02.01.00.00.00"> packageName;
inline constexpr KLV::PropertyLabel<"02.07.02.01.10.02.05.00.00"> packageModifiedDate;
inline constexpr KLV::PropertyLabel<"02.07.02.01.10.01.03.00.00"> packageCreationDate;
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.06.05.00.00"> tracks;
// SourcePackage is the class that has this link, through its descriptor(). When the link leads to
// a MultipleDescriptor, the descriptors below that one are matched to the tracks by linkedTrackID.
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.02.03.00.00"> descriptor;

// The marker of a MaterialPackage
inline constexpr KLV::PropertyLabel<"0c.06.01.01.04.02.0f.00.00"> packageMarker;
// The two mark positions below count edit units of the track named here, so they mean nothing
// without it: position 250 is 10 seconds on a track of 25 units a second, but 5 seconds on one of
// 50.
inline constexpr KLV::PropertyLabel<"0c.06.01.01.03.0e.00.00.00"> timebaseReferenceTrackID;
inline constexpr KLV::PropertyLabel<"0a.07.02.01.03.01.0e.00.00"> packageMarkInPosition;
inline constexpr KLV::PropertyLabel<"0a.07.02.01.03.02.04.00.00"> packageMarkOutPosition;

// Tracks
inline constexpr KLV::PropertyLabel<"02.01.07.01.01.00.00.00.00"> trackID;
inline constexpr KLV::PropertyLabel<"02.01.07.01.02.01.00.00.00"> trackName;
// Clips and descriptors refer to a track by its trackID, not by this number. In a SourcePackage
// whose essence is in the file, the number ties the track to its essence elements by matching the
// last four bytes of their keys.
inline constexpr KLV::PropertyLabel<"02.01.04.01.03.00.00.00.00"> trackNumber;
// A TimelineTrack uses editRate and origin, and an EventTrack uses eventEditRate and eventOrigin.
// The two rates are separate labels, 05 against 02 in the fifth byte, so code that handles both
// kinds of track has to choose the label by class.
inline constexpr KLV::PropertyLabel<"02.05.30.04.05.00.00.00.00"> editRate;
inline constexpr KLV::PropertyLabel<"02.07.02.01.03.01.03.00.00"> origin;
inline constexpr KLV::PropertyLabel<"02.05.30.04.02.00.00.00.00"> eventEditRate;
inline constexpr KLV::PropertyLabel<"05.07.02.01.03.01.0b.00.00"> eventOrigin;
// This is the link from a track to the set that holds its content. The key of a Sequence set has
// the same name in StructuralMetadataKeys.
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.02.04.00.00"> sequence;

// Sequences and structural components
inline constexpr KLV::PropertyLabel<"02.04.07.01.00.00.00.00.00"> dataDefinition;
// Sequence and StructuralComponent both have this property and dataDefinition, although neither
// class derives from the other, so one label serves both. For a sequence of two clips lasting 100
// and 150 edit units, the value that agrees with them is 250.
inline constexpr KLV::PropertyLabel<"02.07.02.02.01.01.03.00.00"> duration;
// The order of these references carries meaning, because components play one after the other. A
// component has no start time here; it follows from the durations of those before it.
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.06.09.00.00"> structuralComponents;

// TimecodeComponent
inline constexpr KLV::PropertyLabel<"02.04.04.01.01.02.06.00.00"> roundedTimecodeBase;
// The value is a count of frames from 00:00:00:00, not packed digits. With a roundedTimecodeBase
// of 25, the timecode 01:00:00:00 is 3600 × 25 = 90000.
inline constexpr KLV::PropertyLabel<"02.07.02.01.03.01.05.00.00"> startTimecode;
// Drop-frame counting skips two frame numbers in each minute but every tenth, which changes how
// startTimecode is worked out. At a base of 30 an hour has 108000 numbers, of which 54 × 2 = 108
// are skipped, so 01:00:00;00 is 107892.
inline constexpr KLV::PropertyLabel<"01.04.04.01.01.05.00.00.00"> dropFrame;
inline constexpr KLV::PropertyLabel<"02.04.04.01.01.02.01.00.00"> tcSampleRate;
inline constexpr KLV::PropertyLabel<"01.04.04.02.01.00.00.00.00"> sourceTimecodeType;
inline constexpr KLV::PropertyLabel<"02.04.07.03.00.00.00.00.00"> tcDataStream;
inline constexpr KLV::PropertyLabel<"01.04.04.01.01.04.00.00.00"> includeSync;

// SourceClip
inline constexpr KLV::PropertyLabel<"02.07.02.01.03.01.04.00.00"> startPosition;
// A TrackID is unique only within its package, so sourceTrackID has meaning only together with
// this value. Change the two as a pair when a clip is pointed elsewhere.
inline constexpr KLV::PropertyLabel<"02.06.01.01.03.01.00.00.00"> sourcePackageID;
inline constexpr KLV::PropertyLabel<"02.06.01.01.03.02.00.00.00"> sourceTrackID;
// Both this and monoSourceTrackIDs are lists of numbers that narrow or spell out the source of a
// clip, but the first holds channels within one track and the second holds tracks.
inline constexpr KLV::PropertyLabel<"07.06.01.01.03.07.00.00.00"> channelIDs;
inline constexpr KLV::PropertyLabel<"08.06.01.01.03.08.00.00.00"> monoSourceTrackIDs;

// DMSegment and DMSourceClip
inline constexpr KLV::PropertyLabel<"02.07.02.01.03.03.03.00.00"> eventStartPosition;
inline constexpr KLV::PropertyLabel<"02.05.30.04.04.01.00.00.00"> eventComment;
// The segment and the source clip each have a label of their own for the tracks they describe: 05
// in the fifth byte here, and 06 with another first byte in dmSourceClipTrackIDs. The longer names
// keep the two from being taken for one property.
inline constexpr KLV::PropertyLabel<"04.01.07.01.05.00.00.00.00"> dmSegmentTrackIDs;
inline constexpr KLV::PropertyLabel<"05.06.01.01.04.02.0c.00.00"> dmFramework;
// The labels that begin with 0c.05.20.07.01 form one run, 0b to 11 in the sixth byte, spread over
// this group and the next. This one is 0e, and linkedDescriptiveFrameworkPlugInID, 0c, is the
// other end of the link: a framework stores the ID of the segment's plug-in there.
inline constexpr KLV::PropertyLabel<"0c.05.20.07.01.0e.00.00.00"> descriptiveMetadataPlugInID;
inline constexpr KLV::PropertyLabel<"0c.04.06.08.04.00.00.00.00"> descriptiveMetadataScheme;
inline constexpr KLV::PropertyLabel<"0c.05.20.07.01.10.00.00.00"> descriptiveMetadataApplicationEnvironmentID;
inline constexpr KLV::PropertyLabel<"05.01.07.01.06.00.00.00.00"> dmSourceClipTrackIDs;

// Application metadata plug-ins, and what descriptive metadata links to
inline constexpr KLV::PropertyLabel<"0c.06.01.01.04.01.0b.00.00"> baseClass;
inline constexpr KLV::PropertyLabel<"0c.05.20.07.01.0d.00.00.00"> applicationPlugInInstanceID;
inline constexpr KLV::PropertyLabel<"0c.04.06.08.03.00.00.00.00"> applicationScheme;
inline constexpr KLV::PropertyLabel<"0c.05.20.07.01.0f.00.00.00"> applicationEnvironmentID;
// The value repeats an applicationPlugInInstanceID, so the link is found by comparing the two IDs.
// Giving a plug-in a new ID leaves the objects linked to it without their target.
inline constexpr KLV::PropertyLabel<"0c.05.20.07.01.0b.00.00.00"> linkedApplicationPlugInInstanceID;
inline constexpr KLV::PropertyLabel<"0c.05.20.07.01.0c.00.00.00"> linkedDescriptiveFrameworkPlugInID;
inline constexpr KLV::PropertyLabel<"0c.05.20.07.01.11.00.00.00"> linkedDescriptiveObjectPlugInID;

// File descriptors
inline constexpr KLV::PropertyLabel<"05.06.01.01.03.05.00.00.00"> linkedTrackID;
// This is the rate of the units in which containerDuration counts, not necessarily the rate of the
// audio samples, which is audioSamplingRate. Sound wrapped in frames at 25 a second can have 25/1
// here and 48000/1 there, and a containerDuration of 250 is then 10 seconds.
inline constexpr KLV::PropertyLabel<"01.04.06.01.01.00.00.00.00"> sampleRate;
inline constexpr KLV::PropertyLabel<"01.04.06.01.02.00.00.00.00"> containerDuration;
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.01.02.00.00"> essenceContainer;
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.01.03.00.00"> codec;
inline constexpr KLV::PropertyLabel<"02.06.01.01.04.06.03.00.00"> locators;
inline constexpr KLV::PropertyLabel<"09.06.01.01.04.06.10.00.00"> subDescriptors;
// Not an alias of subDescriptors: the seventh byte is 0b here and 10 there, so a value stored
// under one label is not found under the other.
inline constexpr KLV::PropertyLabel<"04.06.01.01.04.06.0b.00.00"> subDescriptorUIDs;

// Locators
inline constexpr KLV::PropertyLabel<"01.01.02.01.01.01.00.00.00"> urlString;
inline constexpr KLV::PropertyLabel<"02.01.04.01.02.01.00.00.00"> locatorName;

// GenericPictureEssenceDescriptor
inline constexpr KLV::PropertyLabel<"02.04.01.06.01.00.00.00.00"> pictureEssenceCoding;
inline constexpr KLV::PropertyLabel<"02.04.01.02.01.01.03.01.00"> codingEquations;
inline constexpr KLV::PropertyLabel<"09.04.01.02.01.01.06.01.00"> colorPrimaries;
// Height comes before width in the stored, sampled, display and active groups, while X comes
// before Y in the offsets. Heights depend on frameLayout: when the fields are stored apart they
// count the lines of one field, so 1080 interlaced lines are given as 540.
inline constexpr KLV::PropertyLabel<"01.04.01.05.02.01.00.00.00"> storedHeight;
inline constexpr KLV::PropertyLabel<"01.04.01.05.02.02.00.00.00"> storedWidth;
// Sampled and display properties share one run in the sixth byte, 07 to 0a for sampled and 0b to
// 0e for display. The active rectangle further down has the same order again from 13 to 16, with
// another first byte.
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.07.00.00.00"> sampledHeight;
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.08.00.00.00"> sampledWidth;
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.09.00.00.00"> sampledXOffset;
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.0a.00.00.00"> sampledYOffset;
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.0b.00.00.00"> displayHeight;
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.0c.00.00.00"> displayWidth;
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.0d.00.00.00"> displayXOffset;
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.0e.00.00.00"> displayYOffset;
inline constexpr KLV::PropertyLabel<"0e.04.01.05.01.13.00.00.00"> activeHeight;
inline constexpr KLV::PropertyLabel<"0e.04.01.05.01.14.00.00.00"> activeWidth;
inline constexpr KLV::PropertyLabel<"0e.04.01.05.01.15.00.00.00"> activeXOffset;
inline constexpr KLV::PropertyLabel<"0e.04.01.05.01.16.00.00.00"> activeYOffset;
inline constexpr KLV::PropertyLabel<"02.04.01.02.01.01.01.02.00"> captureGamma;
inline constexpr KLV::PropertyLabel<"01.04.01.03.01.04.00.00.00"> frameLayout;
// The list holds the line of the video signal on which the picture begins, one entry for each
// field. Interlaced video of 1080 lines, for example, has 21 and 584.
inline constexpr KLV::PropertyLabel<"02.04.01.03.02.05.00.00.00"> videoLineMap;
inline constexpr KLV::PropertyLabel<"01.04.01.01.01.01.00.00.00"> aspectRatio;
inline constexpr KLV::PropertyLabel<"02.05.20.01.02.00.00.00.00"> alphaTransparency;
inline constexpr KLV::PropertyLabel<"02.04.18.01.01.00.00.00.00"> imageAlignmentOffset;
inline constexpr KLV::PropertyLabel<"02.04.01.03.01.06.00.00.00"> fieldDominance;
inline constexpr KLV::PropertyLabel<"02.04.18.01.02.00.00.00.00"> imageStartOffset;
inline constexpr KLV::PropertyLabel<"02.04.18.01.03.00.00.00.00"> imageEndOffset;
inline constexpr KLV::PropertyLabel<"05.04.05.01.13.00.00.00.00"> signalStandard;
// The order here is not numeric: storedF2Offset is 08 and displayF2Offset below it is 07 in the
// sixth byte.
inline constexpr KLV::PropertyLabel<"05.04.01.03.02.08.00.00.00"> storedF2Offset;
inline constexpr KLV::PropertyLabel<"05.04.01.03.02.07.00.00.00"> displayF2Offset;
inline constexpr KLV::PropertyLabel<"05.04.01.03.02.09.00.00.00"> activeFormatDescriptor;
inline constexpr KLV::PropertyLabel<"0e.04.01.03.02.0b.00.00.00"> alternativeCenterCuts;

// CDCIEssenceDescriptor
inline constexpr KLV::PropertyLabel<"02.04.01.05.03.0a.00.00.00"> componentDepth;
// Horizontal and vertical subsampling together give the colour format: 2 and 1 for 4:2:2, 2 and 2
// for 4:2:0. Their labels differ in more than one byte, so one cannot be derived from the other.
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.05.00.00.00"> horizontalSubsampling;
inline constexpr KLV::PropertyLabel<"01.04.01.05.01.06.00.00.00"> colorSiting;
// The reference levels and colorRange depend on componentDepth and must change with it.
// Narrow-range video has black 16, white 235 and range 225 at 8 bits, and 64, 940 and 897 at 10
// bits.
inline constexpr KLV::PropertyLabel<"01.04.01.05.03.03.00.00.00"> blackRefLevel;
inline constexpr KLV::PropertyLabel<"01.04.01.05.03.04.00.00.00"> whiteRefLevel;
inline constexpr KLV::PropertyLabel<"02.04.01.05.03.05.00.00.00"> colorRange;
inline constexpr KLV::PropertyLabel<"02.04.18.01.04.00.00.00.00"> paddingBits;
inline constexpr KLV::PropertyLabel<"02.04.01.05.01.10.00.00.00"> verticalSubsampling;
inline constexpr KLV::PropertyLabel<"02.04.01.05.03.07.00.00.00"> alphaSampleDepth;
inline constexpr KLV::PropertyLabel<"05.03.01.02.01.0a.00.00.00"> reversedByteOrder;

// RGBAEssenceDescriptor
inline constexpr KLV::PropertyLabel<"05.04.01.05.03.0b.00.00.00"> componentMaxRef;
// CDCI and RGBA labels share the run 03 to 0e in the sixth byte. The maximum comes before the
// minimum in both pairs here: 0b and 0c for the components, 0d and 0e for alpha.
inline constexpr KLV::PropertyLabel<"05.04.01.05.03.0c.00.00.00"> componentMinRef;
inline constexpr KLV::PropertyLabel<"05.04.01.05.03.0d.00.00.00"> alphaMaxRef;
inline constexpr KLV::PropertyLabel<"05.04.01.05.03.0e.00.00.00"> alphaMinRef;
inline constexpr KLV::PropertyLabel<"05.04.01.04.04.01.00.00.00"> scanningDirection;
// The layout lists the components of a pixel in order, each with its depth in bits, and a reader
// cannot split pixels without it. When pixels are indices into palette, paletteLayout does the
// same for the palette's entries.
inline constexpr KLV::PropertyLabel<"02.04.01.05.03.06.00.00.00"> pixelLayout;
inline constexpr KLV::PropertyLabel<"02.04.01.05.03.08.00.00.00"> palette;
inline constexpr KLV::PropertyLabel<"02.04.01.05.03.09.00.00.00"> paletteLayout;

// GenericSoundEssenceDescriptor
inline constexpr KLV::PropertyLabel<"05.04.02.03.01.01.01.00.00"> audioSamplingRate;
inline constexpr KLV::PropertyLabel<"04.04.02.03.03.04.00.00.00"> quantizationBits;
inline constexpr KLV::PropertyLabel<"04.04.02.03.01.04.00.00.00"> lockedUnlocked;
inline constexpr KLV::PropertyLabel<"01.04.02.01.01.03.00.00.00"> audioRefLevel;
inline constexpr KLV::PropertyLabel<"01.04.02.01.01.01.00.00.00"> electroSpatialFormulation;
inline constexpr KLV::PropertyLabel<"02.04.02.04.02.00.00.00.00"> soundEssenceCompression;
inline constexpr KLV::PropertyLabel<"05.04.02.01.01.04.00.00.00"> channelCount;
inline constexpr KLV::PropertyLabel<"05.04.02.07.01.00.00.00.00"> dialNorm;
inline constexpr KLV::PropertyLabel<"0e.04.02.01.01.06.00.00.00"> referenceImageEditRate;
inline constexpr KLV::PropertyLabel<"0e.04.02.01.01.07.00.00.00"> referenceAudioAlignmentLevel;

// SMPTE331MTimeDateItemDescriptor
inline constexpr KLV::PropertyLabel<"05.04.04.01.02.01.00.00.00"> dateTimeRate;
// The four labels of this group run from 01 to 04 in the sixth byte, in the same order as the
// accessors of SMPTE331MTimeDateItemDescriptor.
inline constexpr KLV::PropertyLabel<"05.04.04.01.02.02.00.00.00"> dateTimeDropFrame;
inline constexpr KLV::PropertyLabel<"05.04.04.01.02.03.00.00.00"> dateTimeEmbeded;
inline constexpr KLV::PropertyLabel<"05.04.04.01.02.04.00.00.00"> dateTimeKind;

// AES3AudioEssenceDescriptor
inline constexpr KLV::PropertyLabel<"05.04.02.05.01.06.00.00.00"> emphasis;
// This label belongs to the run of blockAlign and sequenceOffset in the WAVE group, where it is 03
// after their 01 and 02, and not to the run of its neighbours here.
inline constexpr KLV::PropertyLabel<"05.04.02.03.02.03.00.00.00"> blockStartOffset;
inline constexpr KLV::PropertyLabel<"05.04.02.05.01.01.00.00.00"> auxBitsMode;
// The mode says, for each channel, how channel status is carried, and it decides whether
// fixedChannelStatusData is needed. A block of AES3 channel status has 192 bits, so the fixed data
// takes 24 bytes for each channel. userDataMode and fixedUserData form a pair in the same way.
inline constexpr KLV::PropertyLabel<"05.04.02.05.01.02.00.00.00"> channelStatusMode;
inline constexpr KLV::PropertyLabel<"05.04.02.05.01.03.00.00.00"> fixedChannelStatusData;
inline constexpr KLV::PropertyLabel<"05.04.02.05.01.04.00.00.00"> userDataMode;
inline constexpr KLV::PropertyLabel<"05.04.02.05.01.05.00.00.00"> fixedUserData;
inline constexpr KLV::PropertyLabel<"11.04.02.05.01.07.00.00.00"> linkedTimecodeTrackID;
inline constexpr KLV::PropertyLabel<"11.04.02.05.01.08.00.00.00"> smpte337mDataStreamNumber;

// MPEGAudioDescriptor
inline constexpr KLV::PropertyLabel<"0a.04.02.04.03.01.02.00.00"> mpegAudioBitRate;

// MPEG2VideoDescriptor
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.02.00.00"> singleSequence;
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.03.00.00"> constantBFrames;
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.04.00.00"> codedContentType;
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.05.00.00"> lowDelay;
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.06.00.00"> closedGOP;
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.07.00.00"> identicalGOP;
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.08.00.00"> maxGOP;
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.09.00.00"> bPictureCount;
// The last two labels are not in numeric order: bitRate is 0b and profileAndLevel is 0a. Despite
// its general name, bitRate is the property of MPEG-2 video only; MPEG audio, MPEG-4 Visual and
// AVC each have labels of their own.
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.0b.00.00"> bitRate;
inline constexpr KLV::PropertyLabel<"05.04.01.06.02.01.0a.00.00"> profileAndLevel;

// MPEG4VisualSubDescriptor
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.02.00.00"> mpeg4VisualSingleSequence;
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.03.00.00"> mpeg4VisualConstantBVOPs;
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.04.00.00"> mpeg4VisualCodedContentType;
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.05.00.00"> mpeg4VisualLowDelay;
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.06.00.00"> mpeg4VisualClosedGOV;
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.07.00.00"> mpeg4VisualIdenticalGOV;
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.08.00.00"> mpeg4VisualMaxGOV;
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.09.00.00"> mpeg4VisualBVOPCount;
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.0b.00.00"> mpeg4VisualBitRate;
inline constexpr KLV::PropertyLabel<"0d.04.01.06.02.02.0a.00.00"> mpeg4VisualProfileAndLevel;

// WAVEAudioEssenceDescriptor
inline constexpr KLV::PropertyLabel<"05.04.02.03.02.01.00.00.00"> blockAlign;
inline constexpr KLV::PropertyLabel<"05.04.02.03.02.02.00.00.00"> sequenceOffset;
// For PCM sound this follows from other properties and must be kept in step with them: blockAlign
// is the channel count times the bytes of a sample, and avgBps is blockAlign times the sampling
// rate. Two channels of 24 bits at 48000 Hz give 2 × 3 = 6 and 6 × 48000 = 288000. The unit is
// bytes a second, whereas bitRate counts bits.
inline constexpr KLV::PropertyLabel<"05.04.02.03.03.05.00.00.00"> avgBps;
inline constexpr KLV::PropertyLabel<"07.04.02.01.01.05.00.00.00"> channelAssignment;
// The nine peak labels run from 06 to 0e in the sixth byte and describe one peak envelope, as in
// the levl chunk of a Broadcast Wave file. The others say how to read peakEnvelopeData.
inline constexpr KLV::PropertyLabel<"08.04.02.03.01.06.00.00.00"> peakEnvelopeVersion;
inline constexpr KLV::PropertyLabel<"08.04.02.03.01.07.00.00.00"> peakEnvelopeFormat;
inline constexpr KLV::PropertyLabel<"08.04.02.03.01.08.00.00.00"> pointsPerPeakValue;
inline constexpr KLV::PropertyLabel<"08.04.02.03.01.09.00.00.00"> peakEnvelopeBlockSize;
inline constexpr KLV::PropertyLabel<"08.04.02.03.01.0a.00.00.00"> peakChannels;
inline constexpr KLV::PropertyLabel<"08.04.02.03.01.0b.00.00.00"> peakFrames;
inline constexpr KLV::PropertyLabel<"08.04.02.03.01.0c.00.00.00"> peakOfPeaksPosition;
inline constexpr KLV::PropertyLabel<"08.04.02.03.01.0d.00.00.00"> peakEnvelopeTimestamp;
// Without the properties above, these bytes cannot be divided up. Two channels, 100 peak frames,
// two points for each value and 16-bit points make 2 × 100 × 2 × 2 = 800 bytes.
inline constexpr KLV::PropertyLabel<"08.04.02.03.01.0e.00.00.00"> peakEnvelopeData;

// WAVEAudioPhysicalDescriptor
inline constexpr KLV::PropertyLabel<"05.04.02.05.02.01.01.00.00"> codingHistory;
inline constexpr KLV::PropertyLabel<"05.04.02.03.02.05.00.00.00"> fileSecurityReport;
inline constexpr KLV::PropertyLabel<"05.04.02.03.02.06.00.00.00"> fileSecurityWave;
inline constexpr KLV::PropertyLabel<"05.04.02.05.02.02.01.00.00"> basicData;
// The labels from basicData to cueSheet run from 02 to 08 in the sixth byte, each with 01 in the
// seventh; codingHistory opens that run with 01, and the two fileSecurity labels between them
// belong to another.
inline constexpr KLV::PropertyLabel<"05.04.02.05.02.03.01.00.00"> startModulation;
inline constexpr KLV::PropertyLabel<"05.04.02.05.02.04.01.00.00"> qualityEvent;
inline constexpr KLV::PropertyLabel<"05.04.02.05.02.05.01.00.00"> endModulation;
inline constexpr KLV::PropertyLabel<"05.04.02.05.02.06.01.00.00"> qualityParameter;
inline constexpr KLV::PropertyLabel<"05.04.02.05.02.07.01.00.00"> operatorComment;
inline constexpr KLV::PropertyLabel<"05.04.02.05.02.08.01.00.00"> cueSheet;
// This links to UnknownChunkSet sets, one for each chunk that no other property covers, so that
// such chunks can be kept and written back.
inline constexpr KLV::PropertyLabel<"08.06.01.01.04.06.0f.00.00"> unknownBWFChunks;

// UnknownChunkSet
inline constexpr KLV::PropertyLabel<"08.04.06.08.02.00.00.00.00"> chunkID;
// The length has to agree with the number of bytes in chunkData, so set the two together.
inline constexpr KLV::PropertyLabel<"08.04.06.09.03.00.00.00.00"> chunkLength;
inline constexpr KLV::PropertyLabel<"08.04.07.04.00.00.00.00.00"> chunkData;

// JPEG2000PictureSubDescriptor
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.01.00.00.00"> rsiz;
// The sizes and offsets take their names from the SIZ marker of a JPEG 2000 codestream and have to
// agree with it. Xsiz is the right edge of the image on the reference grid and not its width,
// which is Xsiz less XOsiz: 2048 less 128 gives 1920.
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.02.00.00.00"> xsiz;
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.03.00.00.00"> ysiz;
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.04.00.00.00"> xOsiz;
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.05.00.00.00"> yOsiz;
// A tile as large as the image area, with both origins at zero, means that the picture is one
// tile. With an xsiz of 4096, an xTsiz of 1024 makes 4096 / 1024 = 4 columns of tiles.
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.06.00.00.00"> xTsiz;
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.07.00.00.00"> yTsiz;
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.08.00.00.00"> xTOsiz;
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.09.00.00.00"> yTOsiz;
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.0a.00.00.00"> csiz;
// The value has one entry for each component, so its count must equal csiz. An entry has three
// bytes: the depth and the horizontal and vertical spacing of the samples.
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.0b.00.00.00"> pictureComponentSizing;
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.0c.00.00.00"> codingStyleDefault;
inline constexpr KLV::PropertyLabel<"0a.04.01.06.03.0d.00.00.00"> quantisationDefault;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.03.0e.00.00.00"> j2cLayout;

// AVCSubDescriptor
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.0e.00.00"> avcDecodingDelay;
// In this group the seventh byte matches the MPEG-2 property of the same meaning where there is
// one: 03 here as in constantBFrames, 08 for the largest GOP as in maxGOP. Properties without such
// a counterpart, such as avcDecodingDelay with 0e, have other numbers, so the lines do not stand
// in numeric order.
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.03.00.00"> avcConstantBPictureFlag;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.04.00.00"> avcCodedContentKind;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.06.00.00"> avcClosedGOPIndicator;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.07.00.00"> avcIdenticalGOPIndicator;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.08.00.00"> avcMaximumGOPSize;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.09.00.00"> avcMaximumBPictureCount;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.0b.00.00"> avcMaximumBitrate;
// Average and maximum bit rate are separate properties, 14 and 0b in the seventh byte. For a
// stream of variable rate the average does not tell how large a decoder's input buffer must be.
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.14.00.00"> avcAverageBitrate;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.0a.00.00"> avcProfile;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.0c.00.00"> avcProfileConstraint;
// AVC keeps profile, constraints and level in three properties, while profileAndLevel of MPEG-2
// puts profile and level into one. Values cannot be carried from one to the other unchanged.
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.0d.00.00"> avcLevel;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.0f.00.00"> avcMaximumRefFrames;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.10.00.00"> avcSequenceParameterSetFlag;
inline constexpr KLV::PropertyLabel<"0e.04.01.06.06.01.11.00.00"> avcPictureParameterSetFlag;

// AACSubDescriptor
inline constexpr KLV::PropertyLabel<"0e.04.02.04.03.01.04.00.00"> aacSamplingFrequency;
// Together with aacSamplingFrequency, 04, and mpegAudioBitRate, 02, this label forms a run in the
// seventh byte, although the bit rate belongs to MPEGAudioDescriptor.
inline constexpr KLV::PropertyLabel<"0e.04.02.04.03.01.03.00.00"> aacChannelConfiguration;

// The cryptographic framework and context
inline constexpr KLV::PropertyLabel<"09.06.01.01.04.02.0d.00.00"> contextHolder;
// The context is found in two ways: the framework's contextHolder refers to its set, and encrypted
// essence names it by this ID. A new ID therefore has to be written in the essence as well.
inline constexpr KLV::PropertyLabel<"09.01.01.15.11.00.00.00.00"> cryptographicContextID;
// The descriptor of encrypted essence names the encrypted container, so this property keeps the
// label of the container inside. Without it a reader could not tell what the essence is once it is
// decrypted.
inline constexpr KLV::PropertyLabel<"09.06.01.01.02.02.00.00.00"> sourceContainerFormat;
inline constexpr KLV::PropertyLabel<"09.02.09.03.01.01.00.00.00"> cipherAlgorithm;
inline constexpr KLV::PropertyLabel<"09.02.09.03.02.01.00.00.00"> mICAlgorithm;
// The value identifies the key that decrypts the essence and is not the key itself, which has to
// reach the reader by another way.
inline constexpr KLV::PropertyLabel<"09.02.09.03.01.02.00.00.00"> cryptographicKeyID;

// TimedTextDescriptor and TimedTextResourceSubDescriptor
inline constexpr KLV::PropertyLabel<"0c.01.01.15.12.00.00.00.00"> resourceID;
inline constexpr KLV::PropertyLabel<"0c.04.09.05.00.00.00.00.00"> ucsEncoding;
inline constexpr KLV::PropertyLabel<"08.01.02.01.05.01.00.00.00"> namespaceURI;
// A resource that goes with the timed text, such as a font or an image, has its own ID here, 13 in
// the fourth byte, while resourceID, 12, identifies the text itself.
inline constexpr KLV::PropertyLabel<"0c.01.01.15.13.00.00.00.00"> ancillaryResourceID;
inline constexpr KLV::PropertyLabel<"07.04.09.02.01.00.00.00.00"> mimeMediaType;

// EventTextDescriptor and STLSubDescriptor
inline constexpr KLV::PropertyLabel<"0e.03.02.01.08.01.00.00.00"> eventTextKind;
// STLSubDescriptor has this property beside stlLineNumber, so that the lines of one subtitle
// stream can be in different languages.
inline constexpr KLV::PropertyLabel<"0d.03.01.01.02.02.15.00.00"> eventTextLanguageCode;
// STLDescriptor is the class that has this property. Its type is Position, so the timecode is
// stored as a number and not as text.
inline constexpr KLV::PropertyLabel<"0e.07.02.01.02.02.02.00.00"> stlReferencePointTimecode;
// The accessor's type is UInt8, so a line number has to fit in one byte, from 0 to 255.
inline constexpr KLV::PropertyLabel<"0e.03.02.01.08.02.00.00.00"> stlLineNumber;

// GenericDataEssenceDescriptor
inline constexpr KLV::PropertyLabel<"03.04.03.03.02.00.00.00.00"> dataEssenceCoding;

} // namespace Quorvel::Metadata::Structural::StructuralMetadataULs
