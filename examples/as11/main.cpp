// Writes an AS-11 file for the UK DPP, and its side-car. Frameworks.cpp has the values that describe the programme.

#include "../Host.h"
#include "../jobs/Delivering.h"
#include "Frameworks.h"

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorHD_UKDPPShim.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorSD_UKDPPShim.h>
#include <Quorvel/MXFIO/AS11/SideCarGenerator.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Utils/Text.h>
#include <Quorvel/Utils/Time.h>

#include <cstdio>
#include <filesystem>
#include <iostream>
#include <span>
#include <stdexcept>
#include <vector>

using namespace Quorvel;
using namespace Quorvel::MXFIO::AS11;
using Host::withFile;
using Templates::SharedPtr;
using Dictionary = SharedPtr<MetaMetadata::Dictionary>;
using Sink = SharedPtr<DataIO::RandomAccessDataSink>;
namespace fs = std::filesystem;

namespace {

constexpr int READ_SIZE = 256 * 1024;
constexpr int SINK_BUFFER_SIZE = 128 * 1024;
constexpr int MD5_DIGITS = 32;

struct Input {
    fs::path name;
    SharedPtr<DataIO::SliceSource> stream;
};

struct Job {
    fs::path output;
    fs::path sideCar;
    std::vector<Input> inputs; // The pictures come first.

    Input const& picture() const { return inputs.front(); }
    std::span<Input const> sounds() const { return std::span(inputs).subspan(1); }
    bool isHD() const { return picture().name.extension() == ".h264"; }
};

Input open(fs::path const& name, Job const& job)
{
    std::error_code missing;
    if (fs::equivalent(name, job.output, missing) || fs::equivalent(name, job.sideCar, missing))
        throw std::runtime_error("An output must not be one of the inputs.");
    auto const path = Host::libraryPath(name);
    return {
        name, SharedPtr<DataIO::SliceSource>(new DataIO::File::FileSliceSource(path.c_str(), READ_SIZE, READ_SIZE))};
}

Sink create(fs::path const& output)
{
    auto const path = Host::libraryPath(output, O_WRONLY | O_CREAT);
    return Sink(new DataIO::File::FileDataSink(path.c_str(), false, SINK_BUFFER_SIZE));
}

/// Each WAVE file becomes a track, and AS-11 HD wants a single channel in each.
std::unique_ptr<AS11Creator> hdCreator(Job const& job, Sink const& sink, Dictionary const& dictionary)
{
    auto creator = std::make_unique<AS11CreatorHD_UKDPPShim>(job.picture().stream, sink, dictionary);
    for (unsigned int order = 1; Input const& sound : job.sounds())
        withFile(sound.name, [&] { creator->addAudioTrack(sound.stream, order++); });
    return creator;
}

/// The WAVE files become the channels of one track.
std::unique_ptr<AS11Creator> sdCreator(Job const& job, Sink const& sink, Dictionary const& dictionary)
{
    auto creator = std::make_unique<AS11CreatorSD_UKDPPShim>(job.picture().stream, sink, dictionary);
    std::string names; // The files are read together, so a failure names all of them.
    for (Input const& sound : job.sounds()) {
        withFile(sound.name, [&] { creator->addWavTrackToAESTrack(sound.stream); });
        names += (names.empty() ? "" : ", ") + sound.name.string();
    }
    withFile(names, [&] { creator->generateS331Track(); });
    return creator;
}

/// Returns the number of frames, which is that of the shortest input.
long long writeProgramme(Job const& job, Dictionary const& dictionary)
{
    Sink const sink = create(job.output);
    auto const creator = withFile(job.picture().name,
        [&] { return job.isHD() ? hdCreator(job, sink, dictionary) : sdCreator(job, sink, dictionary); });
    describeProgramme(*creator, job.isHD());

    GenericContainer::Source& essence = *creator->createCreator()->creatorSources().front();
    Metadata::Structural::SourcePackage const& filePackage = *essence.sourcePackage();
    Templates::Rational<int> const rate = essence.packageRate();

    // A host that knows its parts adds them now. Here the one part lasts as long as the essence, so it comes last.
    while (creator->writeUnit() != MXFIO::Creator::BEFORE_FOOTER) {
    }
    long long const frames = Utils::Time::convertSecondsToEditUnit(packageDurationInSeconds(filePackage), rate);
    Jobs::addParts(*creator, {{0, frames}});

    while (creator->writeUnit() != MXFIO::Creator::FINISHED) {
    }
    return frames;
}

/// Asks the program md5sum, since the library computes no checksums. The file becomes the standard input, so that its
/// name never reaches the shell.
std::wstring md5Of(fs::path const& file)
{
    std::FILE* const md5sum = std::freopen(file.c_str(), "rb", stdin) ? popen("md5sum 2>/dev/null", "r") : nullptr;
    if (!md5sum)
        throw std::system_error(errno, std::generic_category());
    char digits[MD5_DIGITS];
    bool const isWhole = std::fread(digits, sizeof digits, 1, md5sum) == 1;
    if (pclose(md5sum) != 0 || !isWhole)
        throw std::runtime_error("The program md5sum has given no checksum.");
    return {std::begin(digits), std::end(digits)};
}

void writeSideCar(Job const& job, Dictionary const& dictionary)
{
    SharedPtr<DataIO::RandomAccessDataSource> const file(
        new DataIO::File::FileDataSource(Host::libraryPath(job.output).c_str(), -1));
    std::wstring const checksum = md5Of(job.output);
    std::wstring const mediaName = Utils::stringToWstring(job.output.filename());
    SideCarGenerator(file, create(job.sideCar), dictionary, checksum, mediaName, SEARCH_HEADER_PARTITION).doAction();
}

void run(fs::path const& output, std::span<fs::path const> inputs)
{
    Dictionary const dictionary = withFile(Utils::wstringToString(DICTIONARY), Host::loadDictionary);
    Job job{output, fs::path(output).replace_extension(".xml"), {}};
    for (fs::path const& name : inputs)
        job.inputs.push_back(withFile(name, [&] { return open(name, job); }));
    // An old side-car must not vouch for a file that fails.
    withFile(job.sideCar, [&] { return fs::is_regular_file(job.sideCar) && fs::remove(job.sideCar); });

    long long const frames = withFile(output, [&] { return writeProgramme(job, dictionary); });
    withFile(job.sideCar, [&] { writeSideCar(job, dictionary); });
    std::cout << output.string() << ": " << frames << " frames, side-car " << job.sideCar.string() << std::endl;

    // The shortest input ends the file, and an analyzer stops quietly at some damage. A rest that the analyzer has
    // already read ahead goes unnoticed here.
    for (Input const& input : job.inputs)
        if (!input.stream->endOfStream())
            std::cerr << input.name.string() << ": Warning: the input was not used to its end.\n";
}

} // namespace

int main(int argc, char* argv[])
{
    std::vector<fs::path> const arguments(argv + 1, argv + argc);
    if (arguments.size() < 4 || arguments[0] != "-o" || arguments[1].extension() == ".xml" ||
        (arguments[2].extension() != ".h264" && arguments[2].extension() != ".m2v")) {
        std::cerr << "Usage: as11 -o OUTPUT.mxf PICTURE SOUND.wav...\n"
                     "PICTURE is AVC-Intra (.h264) for HD or D-10 (.m2v) for SD. The side-car is OUTPUT.xml.\n"
                     "For HD, each SOUND has one channel.\n";
        return 1;
    }
    try {
        run(arguments[1], std::span(arguments).subspan(2));
        return 0;
    } catch (Host::Failure const& failure) {
        std::cerr << failure.file << ": " << failure.reason << '\n';
        return 1;
    }
}
