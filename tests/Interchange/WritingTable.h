#pragma once

#include <functional>
#include <string>
#include <vector>

/// The table of the files that the example `wrap` writes for independent programs to read. A codec only adds rows.
namespace Quorvel::Tests::Writing {

/// Makes a file of raw essence at the path.
using Maker = std::function<void(std::wstring const& path)>;

/// Returns a maker that runs ffmpeg with these arguments in front of the path.
Maker byFfmpeg(std::string const& arguments);
/// Returns a maker that copies a file of tests/data, so many times in a row.
Maker copyOf(std::wstring const& fixture, int times = 1);

struct Input {
    /// The extension chooses the analyzer.
    std::wstring extension;
    Maker make;
    /// This is what ffprobe says about the stream in our file: "codec,width,height" or "codec,sampling rate,channels".
    /// It is empty for essence that ffmpeg does not know in MXF; then only our own reader is asked for the essence.
    std::string stream;
    /// ffmpeg needs these options in front of `-i` to read the raw file, such as "-f j2k_pipe".
    std::string inputOptions = {};
};

struct Row {
    /// The name of the test, in letters, digits and underscores.
    std::string name;
    /// The options of `wrap`, such as "--clip" or "--rate 24/1".
    std::string options;
    std::vector<Input> inputs;
    /// The file must have so many edit units at this rate.
    long long editUnits;
    int rateNumerator = 25;
    int rateDenominator = 1;
    std::string timecode = "00:00:00:00";
    /// A seek to this picture of the first input must give that picture; -1 leaves the seek out. The picture should be
    /// one at which decoding can begin.
    int seekPicture = -1;
};

std::vector<Row> rows();

} // namespace Quorvel::Tests::Writing
