#pragma once

// Corrects what a finished file says about its essence. The essence itself stays as it is.

#include "parts/Common.h"

// A host sets these labels in `correctPictures`.
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstdint>
#include <functional>
#include <map>
#include <string>

namespace Jobs {

/// Changes one copy of the header metadata.
using Change = std::function<void(HeaderMetadata const&)>;

/// Changes the header metadata of a file in place. A file may have several copies of them: this calls `change` for
/// each, and writes all of them or none. Throws std::length_error when the file has too little room, and refuses
/// changes that leave a required property empty or give pictures an impossible shape.
///
/// Until all is written, FILE.undo beside the file has its old bytes. When the process or the disk fails in between,
/// the next edit or copy puts them back first. So a file takes one edit or copy at a time.
Notes edit(wchar_t const* path, Dictionary const& dictionary, Change const& change);

/// Lets a change name the application in the file, and mark what has changed with its date and author. Each time takes
/// about 180 bytes of the room.
Change recorded(Change const& change, Application const& application = {});

/// Copies a file and gives each copy of its header metadata at least so many bytes more. The output may be the input,
/// unless that may still be written.
void copyWithRoom(
    wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, std::uint64_t room = 65536);
/// Also changes the copy, before it gets its name.
Notes copyWithRoom(wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, std::uint64_t room,
    Change const& change);

/// Gives the programme another name.
Notes rename(wchar_t const* path, Dictionary const& dictionary, wchar_t const* name);

/// Takes a timecode as ffprobe and mediainfo show it, such as "10:00:00:00". Drop frame stays as the file has it. All
/// packages that started with the old timecode get the new one.
Notes setStartTimecode(wchar_t const* path, Dictionary const& dictionary, char const* text);

/// Calls `correct` for the descriptors of all pictures.
Notes correctPictures(wchar_t const* path, Dictionary const& dictionary,
    std::function<void(Quorvel::Metadata::Structural::GenericPictureEssenceDescriptor& pictures)> const& correct);

// The following functions work within `edit`.

/// Sets a property that has no setter. The value must have the type of the property, which mxf-elements.xsd tells.
void setProperty(Quorvel::Metadata::MetadataSet& set, Quorvel::Types::UniversalLabel const& property,
    Quorvel::Types::SimpleDataType const& value);

/// Removes a set with all that it owns, and the references to it. Null, as for a track that a package does not have,
/// changes nothing. The essence of a removed track stays in the file.
void remove(Quorvel::Metadata::PartitionMetadata& metadata, Quorvel::Metadata::MetadataSet* set);

/// Returns the texts of the comments on the programme by their names.
std::map<std::wstring, std::wstring> commentsOf(HeaderMetadata const& metadata);

/// Adds a comment to the programme, or replaces the text of the one with that name.
void setComment(HeaderMetadata const& metadata, std::wstring const& name, std::wstring const& text);

} // namespace Jobs
