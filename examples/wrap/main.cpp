// Writes an MXF file from raw essence. The jobs have the steps that a host copies; this file has what a program needs
// around them.

#include "../Host.h"
#include "../jobs/Converting.h"
#include "../jobs/parts/WatchedAnalyzer.h"
#include "Arguments.h"

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Utils/Text.h>
#include <Quorvel/Utils/Time.h>
#include <Quorvel/Version.h>

#include <algorithm>
#include <filesystem>
#include <iostream>

using namespace Quorvel;
using namespace Wrap;
using Host::Failure;
using Host::withFile;
using Jobs::Analyzer, Jobs::Seconds, Jobs::hasPictures;
namespace fs = std::filesystem;

namespace {

// An opened input together with its name, which messages need. The cast in usage() relies on
// open() getting a watched analyzer, and throws std::bad_cast for another.
struct Input {
    std::string name;
    Analyzer analyzer;

    Jobs::WatchedAnalyzer& usage() const { return dynamic_cast<Jobs::WatchedAnalyzer&>(*analyzer); }
};

// Picks the kind by the extension in lower case, so "A.WAV" matches "wav". A name without an
// extension matches nothing and is refused.
Input open(std::string const& name, Rate const& rate, Layout layout)
{
    std::string extension = fs::path(name).extension();
    std::transform(extension.begin(), extension.end(), extension.begin(), [](unsigned char c) { return tolower(c); });
    auto const kind = std::find_if(
        std::begin(KINDS), std::end(KINDS), [&](std::string const& known) { return extension == "." + known; });
    if (kind == std::end(KINDS))
        throw std::runtime_error("The extension names no known kind of essence.");
    Analyzer const analyzer =
        Jobs::analyzerOf(Utils::stringToWstring(*kind), Jobs::openFile(Host::libraryPath(name).c_str()), rate,
            layout == Layout::FRAME_WRAPPED ? Jobs::FRAME_WRAPPING : Jobs::CLIP_WRAPPING);
    analyzer->maximumToSkip(0); // All bytes shall get into the file.
    return {name, analyzer};
}

/// Returns the rate that a picture stream states, or 0. An analyzer that has begun to read takes no other rate, so one
/// of its own is used.
Rate ownRateOf(std::string const& name)
{
    Analyzer const probe = open(name, 0, Layout::FRAME_WRAPPED).analyzer;
    try {
        // Sound is not read at all here, since hasPictures is tested first. It gives 0, as does a
        // picture stream without a first edit unit.
        return hasPictures(*probe) && probe->preload() ? probe->editRate() : 0;
    } catch (Exceptions::InvalidFormat const&) {
        return 0; // Some analyzers refuse to work without a rate. Any other fault shows again when they have one.
    }
}

// The rate given by the user wins. Otherwise the inputs are probed in the order of the command
// line until one states a rate above 0, so later inputs are not probed.
Rate editRateOf(Arguments const& arguments)
{
    if (arguments.rate)
        return *arguments.rate;
    for (std::string const& name : arguments.inputs)
        if (Rate const rate = withFile(name, [&] { return ownRateOf(name); }); rate > 0)
            return rate;
    return 25;
}

/// Opens an input and reads its first edit unit, so that a bad one fails before the output is touched.
Input openAndCheck(std::string const& name, std::string const& output, Rate const& rate, Layout layout)
{
    // The output usually does not exist yet. The error code takes up that case, and the comparison
    // is then false instead of throwing. It compares the files themselves, so another spelling or
    // a link to an input is noticed too.
    std::error_code missing;
    if (fs::equivalent(name, output, missing))
        throw std::runtime_error("The output must not be one of the inputs.");
    Input input = open(name, rate, layout);
    input.analyzer->editRate(rate);
    if (!input.analyzer->preload() || input.analyzer->done())
        throw std::runtime_error("The file has no essence of the kind that its extension names.");
    // One file has one edit rate. With --rate 25 a stream of 30000/1001 is refused, and so is a
    // second picture stream whose rate differs from that of the first.
    if (hasPictures(*input.analyzer) && input.analyzer->editRate() != rate)
        throw std::runtime_error("The pictures have another rate than the file is to have.");
    // The question goes to the analyzer inside the watcher, and a null result means that the input
    // is not sound.
    auto const* const sound = dynamic_cast<GenericContainer::SoundAnalyzer const*>(&input.usage().original());
    // Each edit unit needs at least one sample. An edit rate of 48000 with sound of 48000 Hz just
    // passes.
    if (sound && sound->audioSamplingRate() < rate)
        throw std::runtime_error("The edit rate is higher than the sampling rate.");
    return input;
}

// The layout and the rate must be those with which the inputs were opened, because the analyzers
// are already set to them.
Jobs::WrapOptions optionsFor(Rate const& rate, Layout layout)
{
    Types::UUID const product(KLV::Bytes("7b.1c.52.0e.93.6a.4d.21.b8.5f.0c.e4.71.a9.36.d2").values);
    return {
        .file = {.application = {L"Quorvel", L"wrap", Version::versionString(), product}, .mayBeIncomplete = true},
        .layout = layout,
        .rate = rate,
        .start = Utils::TimeCode(25),
    };
}

/// Writes the file, or leaves none. Returns how long it lasts.
Seconds write(std::vector<Input> const& inputs, std::string const& output, Jobs::WrapOptions const& options)
{
    constexpr int SINK_BUFFER_SIZE = 128 * 1024;
    // The dictionary is loaded before the sink is opened, so a failure here leaves an existing
    // output as it was.
    auto const dictionary = withFile(Utils::wstringToString(DICTIONARY), Host::loadDictionary);
    // The sink is opened outside the try block below, so an output that cannot be opened is not
    // removed either.
    auto const sink = withFile(output, [&] {
        auto const path = Host::libraryPath(output, O_WRONLY | O_CREAT);
        return std::make_unique<DataIO::File::FileDataSink>(path.c_str(), false, SINK_BUFFER_SIZE);
    });
    std::vector<Analyzer> analyzers;
    for (Input const& input : inputs)
        analyzers.push_back(input.analyzer);
    try {
        auto const metadata = wrapInto(analyzers, *sink, dictionary, options);
        return packageDurationInSeconds(Jobs::materialPackageOf(metadata.get()));
    } catch (...) {
        std::error_code ignored;
        // Only a regular file is removed, so a device given as output stays. The canonical path
        // leads through a symbolic link to the file that was written. Errors of the removal are
        // dropped so that they do not replace the exception being handled.
        if (fs::is_regular_file(output, ignored))
            fs::remove(fs::canonical(output, ignored), ignored);
        // The first input whose analyzer has failed gets the blame. If there is none, the fault is
        // put down to the output.
        auto const culprit =
            std::find_if(inputs.begin(), inputs.end(), [](auto& input) { return input.usage().hasFailed(); });
        throw Failure{culprit == inputs.end() ? output : culprit->name, Jobs::currentReason()};
    }
}

/// The shortest input ends the file, and an analyzer stops quietly at what it does not understand.
bool isUsedToItsEnd(Input const& input, Seconds const& duration, Rate const& rate)
{
    Jobs::WatchedAnalyzer& usage = input.usage();
    // The difference times the rate is the number of edit units taken beyond the end of the file.
    // At 25/1, 10.04 s against 10 s gives 1 and counts, while 10.02 s gives 0.5 and is let pass.
    bool const wasReadAhead = (usage.essenceSeconds() - duration) * Seconds(rate) >= 1;
    return !usage.hadMore() && !wasReadAhead && usage.unusedBytes() == 0;
}

void report(std::vector<Input> const& inputs, std::string const& output, Seconds const& duration, Rate const& rate)
{
    std::cout << output << ": " << Utils::Time::convertSecondsToEditUnit(duration, rate) << " edit units at "
              << rate.numerator() << '/' << rate.denominator();
    // An output such as a pipe or a device has no file size to ask for.
    if (fs::is_regular_file(output))
        std::cout << ", " << fs::file_size(output) << " bytes";
    std::cout << '\n';
    // These numbers count the inputs from 1 in the order of the command line. Each line is
    // flushed, so the list is out before the warnings go to the error stream.
    for (int number = 1; Input const& input : inputs)
        std::cout << "  track " << number++ << ": " << input.name << std::endl;
    for (Input const& input : inputs)
        if (!isUsedToItsEnd(input, duration, rate))
            std::cerr << input.name << ": Warning: the input was not used to its end.\n";
}

// The rate comes first, because each input is opened and checked with it. All inputs must pass
// before write() opens the output, so one bad input leaves it alone.
void run(Arguments const& arguments)
{
    Rate const rate = editRateOf(arguments);
    std::vector<Input> inputs;
    for (std::string const& name : arguments.inputs)
        inputs.push_back(withFile(name, [&] { return openAndCheck(name, arguments.output, rate, arguments.layout); }));
    Seconds const duration = write(inputs, arguments.output, optionsFor(rate, arguments.layout));
    // The report comes after write() has returned, so a failure in it does not remove the finished
    // file.
    withFile(arguments.output, [&] { report(inputs, arguments.output, duration, rate); });
}

} // namespace

int main(int argc, char* argv[])
{
    auto const arguments = parseArguments({argv + 1, argv + argc});
    if (!arguments) {
        printUsage();
        return 1;
    }
    try {
        run(*arguments);
        return 0;
    } catch (Failure const& failure) {
        // Bad usage and a failed run both end with status 1. Only the text on the error stream
        // tells them apart.
        std::cerr << failure.file << ": " << failure.reason << '\n';
        return 1;
    }
}
