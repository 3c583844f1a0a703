#pragma once

// Writes the header metadata of a file as XML, and reads them back.

#include "Editing.h"
#include "parts/Common.h"

#include <string>

namespace Jobs {

/// Returns the header metadata of a file, with their final values if it has these.
HeaderMetadata headerMetadataOf(wchar_t const* path, Dictionary const& dictionary);

/// Returns header metadata in UTF-8, in the library's own form, which loses no value. With `nestsSets` each set stands
/// where another one owns it. That is easier to read, but not every file can be restored from it.
std::string toXML(Quorvel::Metadata::PartitionMetadata& metadata, bool nestsSets = false);
/// Returns header metadata as RegXML (SMPTE ST 2001-1) for other tools. They must have been read with the dictionary
/// for RegXML, and throw where RegXML cannot express them.
std::string toRegXML(Quorvel::Metadata::PartitionMetadata const& metadata);

/// These save the header metadata of the file `path` in one of the two forms as `document`, and replace that.
void saveXML(wchar_t const* path, wchar_t const* document, Dictionary const& dictionary);
void saveRegXML(wchar_t const* path, wchar_t const* document, Dictionary const& regXMLDictionary);

/// Replaces the header metadata by those of a document that `saveXML` has written, perhaps with changes. The file is
/// the one that it came from, or a copy of that. Throws when no package of the file is in the document.
Notes restoreFromXML(wchar_t const* path, wchar_t const* document, Dictionary const& dictionary);
/// Does the same within `edit`, also together with other changes.
Change restoredFrom(std::wstring const& document);

} // namespace Jobs
