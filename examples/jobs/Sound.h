#pragma once

// Prepares sound for wrapping, and wraps D-10.

#include "Wrapping.h" // has `analyzerOf`, for `durationOf`

// A host joins channels with these, or wraps SMPTE 302M.
#include <Quorvel/Essence/Converters/PCMAudioChannelMixer.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMWaveReader.h>
#include <Quorvel/GenericContainer/AES3/S302M/EssenceAnalyzer.h>

#include <string>
#include <vector>

namespace Jobs {

struct Sound {
    std::wstring file;
    Seconds duration = 0; // With 0, the file is taken to its end.
};

/// Makes one WAVE file of all parts, each cut to its duration or filled up with silence. It keeps all channels and
/// bits, unless told otherwise, and the broadcast extension of the first part. Channels are counted from 0. The output
/// may be one of the files. Throws where the files differ in their sampling rate or lack a channel.
Notes writeSound(std::vector<Sound> const& parts, wchar_t const* output, std::vector<int> channels = {}, int bits = 0);

/// Reads the pictures to their end. Throws where they are damaged.
Seconds durationOf(Analyzer const& pictures);

/// Wraps pictures of 30, 40 or 50 Mbit/s by SMPTE 356M with the sound of WAVE files at 48 kHz. These fill up to eight
/// channels in their order, and mono files must come in pairs. Without a `start` it is the timecode of the pictures.
Notes wrapD10(wchar_t const* pictureFile, std::vector<std::wstring> const& soundFiles,
    Quorvel::Utils::TimeCode const& start, wchar_t const* output, Dictionary const& dictionary,
    WrapOptions const& options = {});

} // namespace Jobs
