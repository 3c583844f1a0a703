// Writes an MXF file from raw essence. Wrap.cpp has the steps that a host copies; this file has what a program needs
// around them.

#include "../Host.h"
#include "Arguments.h"
#include "Formats.h"
#include "Watched.h"

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Utils/Time.h>

#include <algorithm>
#include <filesystem>
#include <iostream>

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using namespace Wrap;
using GenericContainer::EssenceAnalyzer;
using Host::Failure;
using Host::withFile;
using Seconds = Templates::Rational<long long>;
namespace fs = std::filesystem;

namespace {

struct Input {
    std::string name;
    Format const& format;
    Analyzer analyzer;

    Usage const& usage() const { return dynamic_cast<Usage const&>(*analyzer); }
};

Input open(std::string const& name, Options const& options)
{
    std::string extension = fs::path(name).extension();
    std::transform(extension.begin(), extension.end(), extension.begin(), [](unsigned char c) { return tolower(c); });
    auto const format = std::find_if(
        formats().begin(), formats().end(), [&](Format const& known) { return known.extension == extension; });
    if (format == formats().end())
        throw std::runtime_error("The extension names no known kind of essence.");
    Stream const stream(new DataIO::File::FileSliceSource(Host::libraryPath(name).c_str(), READ_SIZE, READ_SIZE));
    return {name, *format, format->makeAnalyzer(stream, options)};
}

bool hasPictures(EssenceAnalyzer& analyzer)
{
    auto const kind = analyzer.essenceAnalyzerType();
    return kind == EssenceAnalyzer::Picture || kind == EssenceAnalyzer::Compound;
}

/// Returns the rate that a picture stream states, or 0. An analyzer that has begun to read takes no other rate, so one
/// of its own is used.
Rate ownRateOf(std::string const& name)
{
    Analyzer const probe = open(name, {.editRate = 0}).analyzer;
    try {
        return hasPictures(*probe) && probe->preload() ? probe->editRate() : 0;
    } catch (Exceptions::InvalidFormat const&) {
        return 0; // Some analyzers refuse to work without a rate. Any other fault shows again when they have one.
    }
}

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
Input openAndCheck(std::string const& name, std::string const& output, Options const& options)
{
    std::error_code missing;
    if (fs::equivalent(name, output, missing))
        throw std::runtime_error("The output must not be one of the inputs.");
    Input input = open(name, options);
    input.analyzer->editRate(options.editRate);
    if (!input.analyzer->preload() || input.analyzer->done())
        throw std::runtime_error("The file has no essence of the kind that its extension names.");
    if (hasPictures(*input.analyzer) && input.analyzer->editRate() != options.editRate)
        throw std::runtime_error("The pictures have another rate than the file is to have.");
    auto const* const sound = dynamic_cast<GenericContainer::SoundAnalyzer const*>(input.analyzer.get());
    if (sound && sound->audioSamplingRate() < options.editRate)
        throw std::runtime_error("The edit rate is higher than the sampling rate.");
    return input;
}

/// Writes the file, or leaves none.
Templates::SharedPtr<Metadata::PartitionMetadata> write(
    std::vector<Input> const& inputs, std::string const& output, Options const& options)
{
    auto const dictionary = withFile(Utils::wstringToString(DICTIONARY), Host::loadDictionary);
    auto const sink = withFile(output, [&] {
        auto const path = Host::libraryPath(output, O_WRONLY | O_CREAT);
        return std::make_unique<DataIO::File::FileDataSink>(path.c_str(), false, SINK_BUFFER_SIZE);
    });
    std::vector<Analyzer> analyzers;
    for (Input const& input : inputs)
        analyzers.push_back(input.analyzer);
    try {
        return wrap(dictionary, analyzers, *sink, options);
    } catch (...) {
        std::error_code ignored;
        if (fs::is_regular_file(output, ignored))
            fs::remove(fs::canonical(output, ignored), ignored);
        auto const culprit = std::find_if(inputs.begin(), inputs.end(), [](auto& in) { return in.usage().failed; });
        throw Failure{culprit == inputs.end() ? output : culprit->name, Host::currentReason()};
    }
}

Seconds durationOf(Metadata::PartitionMetadata const& metadata)
{
    ContentStorage const& storage = *findPreface(metadata)->contentStorage();
    for (unsigned int i = 0; i < storage.packagesCount(); ++i)
        if (auto const* const package = dynamic_cast<MaterialPackage const*>(storage.package(i)))
            return packageDurationInSeconds(*package);
    return 0;
}

/// The shortest input ends the file, and an analyzer stops quietly at what it does not understand.
bool isUsedToItsEnd(Input const& input, Seconds const& duration, Rate const& editRate)
{
    Usage const& usage = input.usage();
    bool const wasReadAhead = (usage.seconds - duration) * Seconds(editRate) >= 1;
    bool const hasBytesLeft = !input.format.hasOwnHeader && usage.bytes < fs::file_size(input.name);
    return !usage.hadMore && !wasReadAhead && !hasBytesLeft;
}

void report(std::vector<Input> const& inputs, std::string const& output, Seconds const& duration, Rate const& rate)
{
    std::cout << output << ": " << Utils::Time::convertSecondsToEditUnit(duration, rate) << " edit units at "
              << rate.numerator() << '/' << rate.denominator();
    if (fs::is_regular_file(output))
        std::cout << ", " << fs::file_size(output) << " bytes";
    std::cout << '\n';
    for (int number = 1; Input const& input : inputs)
        std::cout << "  track " << number++ << ": " << input.name << std::endl;
    for (Input const& input : inputs)
        if (!isUsedToItsEnd(input, duration, rate))
            std::cerr << input.name << ": Warning: the input was not used to its end.\n";
}

void run(Arguments const& arguments)
{
    Options const options{editRateOf(arguments), arguments.layout};
    std::vector<Input> inputs;
    for (std::string const& name : arguments.inputs)
        inputs.push_back(withFile(name, [&] { return openAndCheck(name, arguments.output, options); }));
    auto const metadata = write(inputs, arguments.output, options);
    withFile(arguments.output, [&] { report(inputs, arguments.output, durationOf(*metadata), options.editRate); });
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
        std::cerr << failure.file << ": " << failure.reason << '\n';
        return 1;
    }
}
