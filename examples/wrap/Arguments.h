#pragma once

#include "../jobs/Wrapping.h"

#include <optional>
#include <string>
#include <vector>

namespace Wrap {

using Jobs::Layout, Jobs::Rate;

/// The extension of an input is the name of its kind behind a full stop.
inline constexpr char const* KINDS[] = {"m2v", "h264", "m4v", "vc3", "prores", "j2c", "exr", "dv", "wav", "mp2", "aac"};

/// What the command line asks for.
struct Arguments {
    std::optional<Rate> rate;
    Layout layout = Layout::FRAME_WRAPPED;
    std::string output;
    std::vector<std::string> inputs;
};

/// Returns nothing for a command line that makes no sense.
std::optional<Arguments> parseArguments(std::vector<std::string> const& words);
void printUsage();

} // namespace Wrap
