/*
 * Turns the command-line words into an Arguments value and prints the usage text. parseArguments
 * walks the words once, hands the value of --rate to parseRate, and checks the combination as a
 * whole at the end. A refusal is an empty optional without a reason, so the caller has to print
 * the usage itself.
 */
#include "Arguments.h"

#include <iostream>
#include <sstream>

namespace Wrap {

namespace {

std::optional<Rate> parseRate(std::string const& text)
{
    std::istringstream stream(text);
    int numerator = 0;
    int denominator = 1;
    stream >> numerator;
    // "25" ends the stream at once and keeps the denominator 1, while "30000/1001" goes on to read
    // 1001.
    if (!stream.eof() && stream.get() == '/')
        stream >> denominator;
    // The whole text must be used up: "25x" leaves the stream short of its end, and "25/" makes
    // the second read fail. Zero and negative parts are refused here, before a Rate is made of
    // them.
    if (stream.fail() || !stream.eof() || numerator <= 0 || denominator <= 0)
        return std::nullopt;
    return Rate(numerator, denominator);
}

} // namespace

std::optional<Arguments> parseArguments(std::vector<std::string> const& words)
{
    Arguments arguments;
    for (std::size_t i = 0; i < words.size(); ++i) {
        std::string const& word = words[i];
        bool const hasValue = i + 1 < words.size();
        // An option that lacks its value as the last word falls through to the branch for unknown
        // options and is refused.
        if (word == "-o" && hasValue) {
            arguments.output = words[++i];
        } else if (word == "--rate" && hasValue) {
            arguments.rate = parseRate(words[++i]);
            if (!arguments.rate)
                return std::nullopt;
        } else if ((word == "--clip" || word == "--op-atom") && arguments.layout == Layout::FRAME_WRAPPED) {
            arguments.layout = word == "--clip" ? Layout::CLIP_WRAPPED : Layout::OP_ATOM;
        } else if (word.starts_with('-')) {
            return std::nullopt;
        } else {
            arguments.inputs.push_back(word);
        }
    }
    bool const hasTooManyInputs = arguments.layout != Layout::FRAME_WRAPPED && arguments.inputs.size() > 1;
    if (arguments.output.empty() || arguments.inputs.empty() || hasTooManyInputs)
        return std::nullopt;
    return arguments;
}

void printUsage()
{
    std::cerr << "Usage: wrap [--rate N/D] [--clip | --op-atom] -o OUTPUT INPUT...\n"
                 "Writes a frame-wrapped OP1a file with a track for each input.\n"
                 "  --rate N/D  the edit rate; else that of the first picture stream, else 25/1\n"
                 "  --clip      a clip-wrapped OP1a file of one input\n"
                 "  --op-atom   an OP-Atom file of one input\n"
                 "The extension tells the kind of an input:";
    for (char const* const kind : KINDS)
        std::cerr << " ." << kind;
    std::cerr << '\n';
}

} // namespace Wrap
