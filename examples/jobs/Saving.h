#pragma once

// Saves the essence of MXF files.

#include "parts/Common.h"

#include <string>

namespace Jobs {

/// Saves each track as a file, whose name is that of the MXF file and a number: clip-1.m2v, clip-2.wav. The folder is
/// made when it is missing, and may have files of others, but none of these names.
///
/// Saves all that is stored, also what the programme does not play. Throws for a file that is damaged or cut short, and
/// then leaves nothing.
Notes saveTracks(wchar_t const* path, std::wstring const& folder, Dictionary const& dictionary);

} // namespace Jobs
