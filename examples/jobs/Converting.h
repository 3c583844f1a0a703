#pragma once

// Makes MXF files from files of pictures and sound.

#include "Wrapping.h"

#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>

#include <string>
#include <vector>

namespace Jobs {

inline constexpr unsigned char FRAME_WRAPPING = 1;
inline constexpr unsigned char CLIP_WRAPPING = 2;

/// Makes the analyzer for a kind of essence:
/// - m2v, d10: MPEG-1 and MPEG-2 video. The second kind throws where a stream is not D-10, and labels it so.
/// - h264, avc-intra: H.264 byte streams. The second kind throws where a stream is not AVC-Intra, and labels it so.
/// - m4v: MPEG-4 visual
/// - vc3: VC-3, also known as DNxHD
/// - prores: ProRes, for frame wrapping only
/// - j2c: JPEG 2000, one picture behind the other, also in JP2 files. A cinema profile makes it XYZ, and equal sampling
///   of all components RGB; any other is Y'CbCr.
/// - j2c-ycbcr, j2c-rgb, j2c-xyz: JPEG 2000 whose components are known
/// - exr: ACES
/// - dv: DV, whose sound stays within the pictures
/// - wav, mp2, aac: sound
/// - anc, vbi: ANC data, such as captions, and VBI data, in elements of SMPTE ST 436
///
/// `rate` is that of the pictures, which many streams do not tell. One that contradicts the stream throws, or has no
/// effect. With 0 the stream has to tell it.
Analyzer analyzerOf(
    std::wstring const& kind, Bytes const& essence, Rate const& rate, unsigned char scheme = FRAME_WRAPPING);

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

/// Writes an OP-Atom file, which has a single track. `rate` is that of the pictures, also for their sound, and `start`
/// that of the clip. When it is undefined, the essence tells it. The layout in the options does not count.
Notes wrapAsOPAtom(std::wstring const& kind, Bytes const& essence, Quorvel::Utils::TimeCode const& start,
    Rate const& rate, wchar_t const* output, Dictionary const& dictionary, WrapOptions const& options = {});

struct AtomInput {
    std::wstring kind;
    Bytes essence;
    std::wstring output;
};

/// Does the same for all tracks of a clip, and ties their files together: each names the other tracks too. PCM that
/// is shorter than the pictures is followed by silence.
Notes wrapAsOPAtom(std::vector<AtomInput> const& tracks, Quorvel::Utils::TimeCode const& start, Rate const& rate,
    Dictionary const& dictionary, WrapOptions const& options = {});

} // namespace Jobs
