// Saves the essence of an MXF file, one file for each track of its first material package.

#include "../Host.h"

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <list>
#include <map>
#include <utility>

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Host::withFile;
namespace fs = std::filesystem;

namespace {

/// So many bytes that are no KLV packet are passed over. The standard allows a run-in of up to 64 KiB.
constexpr std::uint64_t MAXIMUM_TO_SKIP = 65536;
/// With a buffer of this size, one read of the file gets all the small packets between two pictures.
constexpr int SOURCE_BUFFER_SIZE = 32 * 1024;
/// Essence is written in pieces of this size, which cost the system least.
constexpr std::size_t PIECE_SIZE = 256 * 1024;

/// This is the file of one track.
class Output {
public:
    explicit Output(std::string name)
        : name_(std::move(name)),
          sink_(Host::libraryPath(name_, O_WRONLY | O_CREAT).c_str(), false, 0)
    {
    }

    /// Returns false when the value ends before the length that it claims.
    bool append(KLV::Value& value)
    {
        ++packets_;
        while (std::uint64_t const count = value.read(piece_.data() + used_, piece_.size() - used_)) {
            if ((used_ += count) == piece_.size())
                flush();
        }
        return value.remaining() == 0;
    }

    void finish()
    {
        flush();
        std::cout << name_ << ": " << sink_.absoluteOffset() << " bytes in " << packets_ << " packets\n";
    }

private:
    void flush()
    {
        withFile(name_, [&] { sink_.write(piece_.data(), std::exchange(used_, 0)); });
    }

    std::string name_;
    DataIO::File::FileDataSink sink_;
    std::vector<std::uint8_t> piece_ = std::vector<std::uint8_t>(PIECE_SIZE);
    std::size_t used_ = 0;
    std::uint64_t packets_ = 0;
};

MaterialPackage const& firstMaterialPackage(Preface const& preface)
{
    ContentStorage const* const storage = preface.contentStorage();
    for (unsigned int i = 0; storage && i < storage->packagesCount(); ++i) {
        if (auto const* const package = dynamic_cast<MaterialPackage const*>(storage->package(i)))
            return *package;
    }
    throw std::runtime_error("The file has no material package.");
}

/// Returns the tracks that the reader delivers, in the order of the package.
std::list<TimelineTrack*> tracksOf(MXFIO::EssenceReader const& essence)
{
    std::vector<std::uint32_t> const ids = essence.essenceTrackIDs();
    std::list<TimelineTrack*> tracks;
    getAllEssenceTracks(essence.package(), tracks);
    tracks.remove_if([&](TimelineTrack const* track) {
        return !track->trackID() || !track->editRate() ||
               std::find(ids.begin(), ids.end(), track->trackID()->value()) == ids.end();
    });
    if (tracks.empty())
        throw std::runtime_error("The file holds no essence of its material package.");
    return tracks;
}

/// Clip-wrapped sound comes one edit unit at a time, and that may be a single sample.
Templates::Rational<int> readingRateOf(std::list<TimelineTrack*> const& tracks)
{
    constexpr int HIGHEST_PICTURE_RATE = 1000;
    for (TimelineTrack const* const track : tracks) {
        if (track->editRate()->value() <= HIGHEST_PICTURE_RATE)
            return track->editRate()->value();
    }
    return 1;
}

/// Returns false when the essence is cut short.
bool saveTracks(MXFIO::EssenceReader& essence, std::string const& file, fs::path const& folder)
{
    std::list<TimelineTrack*> const tracks = tracksOf(essence);
    essence.changeMasterEditRate(readingRateOf(tracks));

    withFile(folder, [&] { fs::create_directories(folder); });
    std::list<Output> outputs;
    std::map<std::uint32_t, Output*> outputOfTrack;
    for (TimelineTrack const* const track : tracks) {
        fs::path const name = folder / ("track-" + std::to_string(outputs.size() + 1));
        if (std::error_code missing; fs::equivalent(file, name, missing))
            throw std::runtime_error("The file would be overwritten by one of its tracks.");
        withFile(name, [&] { outputOfTrack.emplace(track->trackID()->value(), &outputs.emplace_back(name)); });
    }

    bool isWhole = true;
    MXFIO::EssenceReader::ElementEditUnit unit;
    for (essence.nextElementEditUnit(MAXIMUM_TO_SKIP, unit); unit.editUnit.packet;
         essence.nextElementEditUnit(MAXIMUM_TO_SKIP, unit)) {
        if (auto const output = outputOfTrack.find(unit.trackID); output != outputOfTrack.end())
            isWhole &= output->second->append(unit.editUnit.packet->value());
    }
    for (Output& output : outputs)
        output.finish();
    return isWhole;
}

void unwrap(std::string const& file, fs::path const& folder)
{
    DataIO::File::FileDataSource source(Host::libraryPath(file).c_str(), SOURCE_BUFFER_SIZE);
    MXFIO::Reader2 reader(source, Host::loadDictionary(), MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    auto const metadata = reader.backwardFirstPartitionWithFinalMetadata()->metadata();
    Preface const* const preface = metadata ? findPreface(*metadata) : nullptr;
    if (!preface)
        throw std::runtime_error("The file has no header metadata.");

    MXFIO::EssenceReader essence(reader, *preface, firstMaterialPackage(*preface), false, false, nullptr);
    if (!saveTracks(essence, file, folder) || !reader.footerPartition())
        std::cerr << file << ": Warning: the file is cut short. What it has of its essence was saved.\n";
}

} // namespace

int main(int argc, char* argv[])
{
    if (argc != 3) {
        std::cerr << "Usage: unwrap FILE FOLDER\n"
                     "Writes the essence of each track of the first material package to FOLDER/track-1, track-2, ...\n";
        return 1;
    }
    try {
        withFile(argv[1], [&] { unwrap(argv[1], argv[2]); });
        return 0;
    } catch (Host::Failure const& failure) {
        std::cerr << failure.file << ": " << failure.reason << '\n';
        return 1;
    }
}
