// Writes an AS-11 file for the UK DPP, and its side-car. Frameworks.cpp has the values that describe the programme.

#include "../Host.h"
#include "Frameworks.h"
#include "MD5.h"

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorHD_UKDPPShim.h>
#include <Quorvel/MXFIO/AS11/AS11CreatorSD_UKDPPShim.h>
#include <Quorvel/MXFIO/AS11/SideCarGenerator.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Utils/Time.h>

#include <filesystem>
#include <iostream>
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

struct Job {
    fs::path output;
    fs::path picture;
    std::vector<fs::path> sounds;

    fs::path sideCar() const { return fs::path(output).replace_extension(".xml"); }
    bool isHD() const { return picture.extension() == ".h264"; }
};

SharedPtr<DataIO::SliceSource> open(fs::path const& input)
{
    return SharedPtr<DataIO::SliceSource>(
        new DataIO::File::FileSliceSource(Host::libraryPath(input).c_str(), READ_SIZE, READ_SIZE));
}

Sink create(fs::path const& output)
{
    auto const path = Host::libraryPath(output, O_WRONLY | O_CREAT);
    return Sink(new DataIO::File::FileDataSink(path.c_str(), false, SINK_BUFFER_SIZE));
}

/// Each WAVE file becomes a track.
std::unique_ptr<AS11Creator> hdCreator(Job const& job, Sink const& sink, Dictionary const& dictionary)
{
    auto creator = std::make_unique<AS11CreatorHD_UKDPPShim>(open(job.picture), sink, dictionary);
    for (unsigned int order = 1; fs::path const& sound : job.sounds)
        withFile(sound, [&] { creator->addAudioTrack(open(sound), order++); });
    return creator;
}

/// The WAVE files become the channels of one track.
std::unique_ptr<AS11Creator> sdCreator(Job const& job, Sink const& sink, Dictionary const& dictionary)
{
    auto creator = std::make_unique<AS11CreatorSD_UKDPPShim>(open(job.picture), sink, dictionary);
    std::string names; // The files are read together, so a failure names all of them.
    for (fs::path const& sound : job.sounds) {
        withFile(sound, [&] { creator->addWavTrackToAESTrack(open(sound)); });
        names += (names.empty() ? "" : ", ") + sound.string();
    }
    withFile(names, [&] { creator->generateS331Track(); });
    return creator;
}

/// Returns the number of frames, which is that of the shortest input.
long long writeProgramme(Job const& job, Dictionary const& dictionary)
{
    Sink const sink = create(job.output);
    auto const creator = withFile(
        job.picture, [&] { return job.isHD() ? hdCreator(job, sink, dictionary) : sdCreator(job, sink, dictionary); });
    describeProgramme(*creator, job.isHD());

    GenericContainer::Source& essence = *creator->createCreator()->creatorSources().front();
    Metadata::Structural::SourcePackage const& filePackage = *essence.sourcePackage();
    Templates::Rational<int> const rate = essence.packageRate();

    // A host that knows its parts adds them now. Here the one part lasts as long as the essence, so it comes last.
    while (creator->writeUnit() != MXFIO::Creator::BEFORE_FOOTER) {
    }
    long long const frames = Utils::Time::convertSecondsToEditUnit(packageDurationInSeconds(filePackage), rate);
    describePart(*creator, static_cast<unsigned long long>(frames));

    while (creator->writeUnit() != MXFIO::Creator::FINISHED) {
    }
    return frames;
}

void writeSideCar(Job const& job, Dictionary const& dictionary)
{
    SharedPtr<DataIO::RandomAccessDataSource> const file(
        new DataIO::File::FileDataSource(Host::libraryPath(job.output).c_str(), -1));
    std::wstring const checksum = md5Of(*file);
    std::wstring const mediaPath = Utils::stringToWstring(job.output);
    SideCarGenerator(file, create(job.sideCar()), dictionary, checksum, mediaPath, SEARCH_HEADER_PARTITION).doAction();
}

/// Makes sure that an input exists and will survive, before anything is written.
void checkInput(Job const& job, fs::path const& input)
{
    std::error_code missing;
    if (fs::equivalent(input, job.output, missing) || fs::equivalent(input, job.sideCar(), missing))
        throw Host::Failure{input, "An output must not be one of the inputs."};
    withFile(input, [&] { open(input); });
}

void run(Job const& job)
{
    Dictionary const dictionary = withFile(Utils::wstringToString(DICTIONARY), Host::loadDictionary);
    checkInput(job, job.picture);
    for (fs::path const& sound : job.sounds)
        checkInput(job, sound);
    // An old side-car must not vouch for a file that fails.
    withFile(job.sideCar(), [&] { return fs::is_regular_file(job.sideCar()) && fs::remove(job.sideCar()); });

    long long const frames = withFile(job.output, [&] { return writeProgramme(job, dictionary); });
    withFile(job.sideCar(), [&] { writeSideCar(job, dictionary); });
    std::cout << job.output.string() << ": " << frames << " frames, side-car " << job.sideCar().string() << '\n';
}

} // namespace

int main(int argc, char* argv[])
{
    std::vector<fs::path> const arguments(argv + 1, argv + argc);
    if (arguments.size() < 4 || arguments[0] != "-o" || arguments[1].extension() == ".xml" ||
        (arguments[2].extension() != ".h264" && arguments[2].extension() != ".m2v")) {
        std::cerr << "Usage: as11 -o OUTPUT.mxf PICTURE SOUND.wav...\n"
                     "PICTURE is AVC-Intra (.h264) for HD or D-10 (.m2v) for SD. The side-car is OUTPUT.xml.\n";
        return 1;
    }
    try {
        run({arguments[1], arguments[2], {arguments.begin() + 3, arguments.end()}});
        return 0;
    } catch (Host::Failure const& failure) {
        std::cerr << failure.file << ": " << failure.reason << '\n';
        return 1;
    }
}
