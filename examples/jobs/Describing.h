#pragma once

// Says in a finished file which languages it speaks, what its channels are, and what happens when.

#include "Editing.h"
#include "parts/Common.h"

#include <Quorvel/Metadata/Structural/DCinemaMCALabels.h> // has the labels of channels
#include <Quorvel/Types/UniversalLabel.h>

#include <string>
#include <vector>

namespace Jobs {

struct Scene {
    long long start; // in frames from the beginning of the file
    long long duration;
    std::wstring title;
};

/// What is empty stays as it is in the file.
struct Description {
    std::vector<std::string> languages = {}; // of the sound tracks, in their order
    std::wstring title = {};
    std::vector<Scene> scenes = {};
};

/// Copies a file, with the room that the description needs, and describes the copy. The output may be the input. When
/// this throws, the output is as it was.
Notes describeClip(
    wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, Description const& description);

// The following functions work within `edit`. Few files have room for titles and scenes, so `copyWithRoom` comes first.

/// Takes a language by RFC 5646, such as "en-GB", for each sound track, in their order. Channels without a label become
/// numbered sources.
void setLanguages(HeaderMetadata const& metadata, std::vector<std::string> const& languages);

/// Returns the descriptors of the sound tracks, in their order.
std::vector<Quorvel::Metadata::Structural::GenericSoundEssenceDescriptor*> soundDescriptorsOf(
    HeaderMetadata const& metadata);

/// Says what a channel is: one of DCinemaMCALabels.h or IMFCommonAudioLabels.h, or with null a numbered source. The
/// first channel has the number 1. A label that it has already is changed, and keeps its language.
Quorvel::Metadata::Structural::MCALabelSubDescriptor& labelChannel(Quorvel::Metadata::PartitionMetadata& metadata,
    Quorvel::Metadata::Structural::GenericSoundEssenceDescriptor& sound, unsigned int number,
    Quorvel::Types::UniversalLabel const* kind = nullptr);

/// Sets the main title by DMS-1 (SMPTE ST 380).
void addTitle(HeaderMetadata const& metadata, std::wstring const& title);

/// Adds a track of scenes by DMS-1. They stand in the order of time, and do not overlap.
void addScenes(HeaderMetadata const& metadata, std::vector<Scene> const& scenes);

} // namespace Jobs
