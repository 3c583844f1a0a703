#pragma once

// Makes MXF files from files of pictures and sound.

#include "Wrapping.h"

#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>

#include <string>
#include <vector>

namespace Jobs {

/// Opens files one after another as a single stream, such as a folder with a file for each picture. One that is missing
/// or empty throws, since all later pictures would come too early.
Bytes openFiles(std::vector<std::wstring> paths);

struct PictureDefaults {
    Quorvel::Types::Rational aspectRatio{16, 9};
    Quorvel::Types::UniversalLabel colorPrimaries = Quorvel::Metadata::Structural::ColorPrimariesULs::itu709();
    Quorvel::Types::UniversalLabel transferCharacteristic =
        Quorvel::Metadata::Structural::TransferCharacteristicsULs::itu709();
    Quorvel::Types::UniversalLabel codingEquations = Quorvel::Metadata::Structural::CodingEquationsULs::itu709();
};

/// Says what the streams do not tell of their pictures, and changes nothing else. It is called in
/// WrapOptions::describe.
void describePictures(Quorvel::Metadata::Structural::SourcePackage const& source, PictureDefaults const& defaults = {});

/// Writes an OP-Atom file, which has a single track. `analyzerOf` lists the kinds. `rate` is that of the pictures, also
/// for their sound, and `start` that of the clip. When it is undefined, the essence tells it. The layout in the options
/// does not count.
Notes wrapAsOPAtom(std::wstring const& kind, Bytes const& essence, Quorvel::Utils::TimeCode const& start,
    Rate const& rate, wchar_t const* output, Dictionary const& dictionary, WrapOptions const& options = {});

/// A track and the file that it gets.
struct AtomInput {
    std::wstring kind; // as `analyzerOf` has it
    Bytes essence;
    std::wstring output;
};

/// Does the same for all tracks of a clip, and ties their files together: each names the other tracks too. PCM that
/// is shorter than the pictures is followed by silence.
Notes wrapAsOPAtom(std::vector<AtomInput> const& tracks, Quorvel::Utils::TimeCode const& start, Rate const& rate,
    Dictionary const& dictionary, WrapOptions const& options = {});

} // namespace Jobs
