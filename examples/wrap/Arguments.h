#pragma once

#include "Wrap.h"

#include <optional>
#include <string>
#include <vector>

namespace Wrap {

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
