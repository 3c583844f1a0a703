/*
 * Gives the kinds of structural metadata set the constant keys that identify them in KLV data, so
 * that code can name a set class instead of spelling out bytes. The key text is a template
 * argument, which makes each key a type of its own with a value known at compile time. Being
 * inline, each constant is one object in the whole program, however many source files include it.
 * Keys identify whole sets, while the properties inside them have their labels in
 * StructuralMetadataULs. Names such as sequence and contentStorage occur in both namespaces with
 * different bytes, so qualify them where they are used.
 */
#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the keys of the structural set classes of SMPTE ST 377-1 and the standards around it.
namespace Quorvel::Metadata::Structural::StructuralMetadataKeys {

inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.09.00"> fillerObject;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.47.00"> aes3AudioEssenceDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.5c.00"> ancPacketsDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.61.00"> applicationPlugInObject;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.62.00"> applicationReferencedObject;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.28.00"> cdciEssenceDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.18.00"> contentStorage;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.41.00"> dmSegment;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.45.00"> dmSourceClip;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.23.00"> essenceContainerData;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.43.00"> genericDataEssenceDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.27.00"> genericPictureEssenceDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.42.00"> genericSoundEssenceDescriptor;
// The three kinds of track stand apart in this list but have neighbouring tenth bytes: 39 for
// eventTrack, 3a for staticTrack and 3b for timelineTrack.
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.39.00"> eventTrack;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.30.00"> identification;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.5a.00"> jpeg2000PictureSubDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.6e.00"> avcSubDescriptor;
// Only the tenth byte tells the two kinds of package apart, 36 here and 37 for sourcePackage.
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.36.00"> materialPackage;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.5e.00"> mpegAudioDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.78.00"> aacSubDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.68.00"> mpeg4VisualSubDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.51.00"> mpeg2VideoDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.44.00"> multipleDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.32.00"> networkLocator;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.60.00"> packageMarkerObject;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.2f.00"> preface;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.29.00"> rgbaEssenceDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.2e.00"> tapeDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.63.00"> stereoscopicPictureSubDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.64.00"> timedTextDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.65.00"> timedTextResourceSubDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.4a.00"> importDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.0f.00"> sequence;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.46.00"> smpte331MTimeDateItemDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.11.00"> sourceClip;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.37.00"> sourcePackage;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.3a.00"> staticTrack;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.33.00"> textLocator;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.14.00"> timecodeComponent;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.3b.00"> timelineTrack;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.4f.00"> unknownChunkSet;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.5b.00"> vbiDataDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.48.00"> waveAudioEssenceDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.50.00"> waveAudioPhysicalDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.6b.00"> audioChannelLabelSubDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.6c.00"> soundfieldGroupLabelSubDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.6d.00"> groupOfSoundfieldGroupsLabelSubDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.70.00"> stlDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.71.00"> stlSubDescriptor;
inline constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.67.00"> containerConstraintsSubDescriptor;
// The first byte is 7f, where the keys above have 53; eventTextDescriptor at the end of the list
// has 7f too. It is part of the key and must not be evened out to match the neighbours.
inline constexpr KLV::SetKey<"7f.01.01.0d.01.01.01.01.01.25.00"> fileDescriptor;
// The cryptographic keys leave the common pattern at the sixth byte, 04 instead of 01, and are
// told apart by the ninth: 01 for the framework and 02 for the context.
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.02.01.00.00"> cryptographicFramework;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.02.02.00.00"> cryptographicContext;
// The two p2 keys share their first nine bytes with each other but not with the keys above. The
// tenth byte separates them, 01 for static and 02 for event.
inline constexpr KLV::SetKey<"01.01.09.0e.0e.01.01.11.01.01.00"> p2_static_framework;
inline constexpr KLV::SetKey<"01.01.09.0e.0e.01.01.11.01.02.00"> p2_event_framework;
inline constexpr KLV::SetKey<"7f.01.01.0d.01.01.01.01.01.6f.00"> eventTextDescriptor;

} // namespace Quorvel::Metadata::Structural::StructuralMetadataKeys
