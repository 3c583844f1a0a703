#pragma once

// DV and AVI have pictures and sound in one stream. Here each gets an analyzer of its own.

#include "Wrapping.h" // has `wrap`, which takes these analyzers

#include <functional>
#include <string>
#include <vector>

namespace Jobs {

struct DVOptions {
    /// With true the pictures say that the sound within them is not valid, for programs that would prefer it to that of
    /// the tracks. This changes a bit of each picture, so the DV cannot be saved as it was.
    bool marksSoundAsInvalid = false;
};

/// Opens a DV stream with 16-bit sound at 48 kHz. The pictures come first, and then each pair of channels that the
/// format has room for, with silence where there is no sound.
std::vector<Analyzer> openDV(wchar_t const* path, DVOptions const& options = {});
std::vector<Analyzer> openDV(Opener const& open, DVOptions const& options = {});

struct AVIOptions {
    DVOptions dv = {};
    /// Makes the analyzer of pictures that are neither DV, H.264, MPEG-1, MPEG-2 nor MPEG-4, best with `analyzerOf`.
    /// The compression is the code that the file has for them, in capitals, such as "AVDN".
    std::function<Analyzer(std::string const& compression, Bytes const& stream, Rate const& rate)> openPictures =
        nullptr;
};

/// Opens the pictures and the PCM of an AVI file, in the order that they have there.
///
/// Where the capture has lost a picture of DV, the one before it is shown again. `wrap` throws when others were lost.
std::vector<Analyzer> openAVI(wchar_t const* path, AVIOptions const& options = {});
std::vector<Analyzer> openAVI(Opener const& open, AVIOptions const& options = {});

} // namespace Jobs
