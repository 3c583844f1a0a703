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
#include <stdexcept>
#include <vector>

using namespace Quorvel;
using namespace Quorvel::MXFIO::AS11;
using Templates::SharedPtr;
using Dictionary = SharedPtr<MetaMetadata::Dictionary>;
using Sink = SharedPtr<DataIO::RandomAccessDataSink>;
namespace fs = std::filesystem;

namespace {

constexpr int READ_SIZE = 256 * 1024;
constexpr int SINK_BUFFER_SIZE = 128 * 1024;

struct Job {
    fs::path output;
    fs::path sideCar;
    fs::path picture;
    std::vector<fs::path> sounds;
    /// A failure names this file, which is the one being worked on.
    fs::path current{};

    bool isHD() const { return picture.extension() == ".h264"; }

    SharedPtr<DataIO::SliceSource> open(fs::path const& input)
    {
        current = input;
        return SharedPtr<DataIO::SliceSource>(
            new DataIO::File::FileSliceSource(Host::libraryPath(input).c_str(), READ_SIZE, READ_SIZE));
    }

    Sink create(fs::path const& file)
    {
        current = file;
        auto const path = Host::libraryPath(file, O_WRONLY | O_CREAT);
        return Sink(new DataIO::File::FileDataSink(path.c_str(), false, SINK_BUFFER_SIZE));
    }
};

/// Each WAVE file becomes a track.
std::unique_ptr<AS11Creator> hdCreator(Job& job, Sink const& sink, Dictionary const& dictionary)
{
    auto creator = std::make_unique<AS11CreatorHD_UKDPPShim>(job.open(job.picture), sink, dictionary);
    for (unsigned int order = 1; fs::path const& sound : job.sounds)
        creator->addAudioTrack(job.open(sound), order++);
    return creator;
}

/// The WAVE files become the channels of one track.
std::unique_ptr<AS11Creator> sdCreator(Job& job, Sink const& sink, Dictionary const& dictionary)
{
    auto creator = std::make_unique<AS11CreatorSD_UKDPPShim>(job.open(job.picture), sink, dictionary);
    for (fs::path const& sound : job.sounds)
        creator->addWavTrackToAESTrack(job.open(sound));
    creator->generateS331Track();
    return creator;
}

/// Returns the number of frames, which is that of the shortest input.
long long writeProgramme(Job& job, Dictionary const& dictionary)
{
    Sink const sink = job.create(job.output);
    auto const creator = job.isHD() ? hdCreator(job, sink, dictionary) : sdCreator(job, sink, dictionary);
    job.current = job.output;
    describeProgramme(*creator, job.isHD());

    GenericContainer::Source& essence = *creator->createCreator()->creatorSources().front();
    Metadata::Structural::SourcePackage const& filePackage = *essence.sourcePackage();
    Templates::Rational<int> const rate = essence.packageRate();

    // A host that knows its parts adds them now. Here the one part lasts as long as the essence, so it comes last.
    while (creator->writeUnit() != MXFIO::Creator::BEFORE_FOOTER) {}
    long long const frames = Utils::Time::convertSecondsToEditUnit(packageDurationInSeconds(filePackage), rate);
    describePart(*creator, static_cast<unsigned long long>(frames));

    while (creator->writeUnit() != MXFIO::Creator::FINISHED) {}
    return frames;
}

void writeSideCar(Job& job, Dictionary const& dictionary)
{
    SharedPtr<DataIO::RandomAccessDataSource> const file(
        new DataIO::File::FileDataSource(Host::libraryPath(job.output).c_str(), -1));
    std::wstring const checksum = md5Of(*file);
    std::wstring const mediaPath = Utils::stringToWstring(job.output);
    SideCarGenerator(file, job.create(job.sideCar), dictionary, checksum, mediaPath, SEARCH_HEADER_PARTITION).doAction();
}

/// Makes sure that the inputs can be opened and will survive, before anything is written.
void checkInputs(Job& job)
{
    std::vector<fs::path> inputs = job.sounds;
    inputs.insert(inputs.begin(), job.picture);
    for (fs::path const& input : inputs) {
        job.open(input);
        std::error_code missing;
        if (fs::equivalent(input, job.output, missing) || fs::equivalent(input, job.sideCar, missing))
            throw std::runtime_error("An output must not be one of the inputs.");
    }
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
    Job job{arguments[1], fs::path(arguments[1]).replace_extension(".xml"), arguments[2],
        {arguments.begin() + 3, arguments.end()}};
    try {
        job.current = Utils::wstringToString(DICTIONARY);
        Dictionary const dictionary = Host::loadDictionary();
        checkInputs(job);
        job.current = job.sideCar;
        if (fs::is_regular_file(job.sideCar))
            fs::remove(job.sideCar); // An old side-car must not vouch for a file that fails.
        long long const frames = writeProgramme(job, dictionary);
        writeSideCar(job, dictionary);
        std::cout << job.output.string() << ": " << frames << " frames, side-car " << job.sideCar.string() << '\n';
        return 0;
    } catch (...) {
        std::cerr << job.current.string() << ": " << Host::currentReason() << '\n';
        return 1;
    }
}
