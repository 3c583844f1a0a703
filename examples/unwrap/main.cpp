// Saves the essence of an MXF file, one file for each track of its first material package.

#include "../Host.h"
#include "../jobs/parts/EssenceTracks.h"
#include "SavedEssence.h"

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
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
using Jobs::essenceTracksOf, Jobs::Seconds;
namespace fs = std::filesystem;

namespace {

/// With a buffer of this size, one read of the file gets all the small packets between two pictures.
constexpr int SOURCE_BUFFER_SIZE = 32 * 1024;
/// Essence is written in pieces of this size, which cost the system least.
constexpr std::size_t PIECE_SIZE = 256 * 1024;

/// This is the file of one track.
class Output {
public:
    /// The package says that the track lasts so long, which is negative when it does not know.
    Output(std::string name, Seconds const& duration, Seconds const& editUnit)
        : name_(std::move(name)),
          missing_(duration),
          editUnit_(editUnit),
          sink_(Host::libraryPath(name_, O_WRONLY | O_CREAT).c_str(), false, 0)
    {
    }

    void append(KLV::Packet& packet, Jobs::PlayedBytes const& played, Seconds const& duration)
    {
        ++packets_;
        missing_ = missing_ - duration;
        KLV::Value& value = packet.value();
        value.skip(played.begin);
        std::uint64_t left = played.end - played.begin;
        while (std::uint64_t const count =
                   value.readUpTo(piece_.data() + used_, std::min<std::uint64_t>(piece_.size() - used_, left))) {
            left -= count;
            if ((used_ += count) == piece_.size())
                writePiece();
        }
        hasCutPacket_ |= left > 0;
    }

    std::string const& name() const { return name_; }
    /// Sound may start or end within an edit unit of the track, and then it plays a little less than the track lasts.
    bool isWhole() const { return !hasCutPacket_ && missing_ < editUnit_; }

    void finish()
    {
        writePiece();
        withFile(name_, [&] {
            if (!sink_.flush()) // A file server may tell only now that it is full.
                throw std::system_error(errno, std::generic_category());
        });
        std::cout << name_ << ": " << sink_.absoluteOffset() << " bytes in " << packets_ << " packets\n";
    }

private:
    void writePiece()
    {
        withFile(name_, [&] { sink_.write(piece_.data(), std::exchange(used_, 0)); });
    }

    std::string name_;
    Seconds missing_;
    Seconds editUnit_;
    bool hasCutPacket_ = false;
    DataIO::File::FileDataSink sink_;
    std::vector<std::uint8_t> piece_ = std::vector<std::uint8_t>(PIECE_SIZE);
    std::size_t used_ = 0;
    std::uint64_t packets_ = 0;
};

/// Returns the tracks that the reader delivers, in the order of the package.
std::list<TimelineTrack*> tracksOf(MXFIO::EssenceReader const& essence)
{
    std::vector<std::uint32_t> const ids = essence.essenceTrackIDs();
    std::list<TimelineTrack*> tracks = essenceTracksOf(essence.package());
    tracks.remove_if([&](TimelineTrack const* track) {
        std::uint32_t const id = track->trackID() ? track->trackID()->value() : 0;
        bool const isDelivered = track->trackID() && track->editRate() && std::count(ids.begin(), ids.end(), id) > 0;
        if (!isDelivered) // Its essence may be in another file, or within that of another track as in DV.
            std::cout << "No essence of its own was found for the track with the ID " << id << ".\n";
        return !isDelivered;
    });
    if (tracks.empty())
        throw std::runtime_error("No essence was found for the tracks of the material package.");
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

/// Appends all essence to the outputs of its tracks, and returns false when the file is damaged.
bool appendEssence(MXFIO::EssenceReader& essence, Templates::Rational<int> const& rate,
    std::map<std::uint32_t, Output*> const& outputOfTrack, SavedEssence& saved)
{
    bool isDamaged = false;
    for (MXFIO::EssenceReader::ElementEditUnit unit; Jobs::readNext(essence, unit, isDamaged);) {
        // Where a stream was cut between B pictures, one that is displayed behind the end stands in for a missing one.
        bool const isBehindEnd = unit.duration == 0 && unit.editUnit.rollout > 0;
        if (auto const output = outputOfTrack.find(unit.trackID); output != outputOfTrack.end()) {
            output->second->append(*unit.editUnit.packet, Jobs::playedBytes(unit, essence.readRollout()),
                isBehindEnd ? MXFIO::editUnits2Seconds(1, rate) : unit.duration);
            saved.add(*unit.editUnit.packet);
        }
    }
    return !isDamaged;
}

/// Finishes the outputs after reading has failed. That failure is reported later, and so must not be replaced.
void saveWhatWasRead(std::list<Output>& outputs)
{
    for (Output& output : outputs) {
        try {
            output.finish();
        } catch (Host::Failure const& failure) {
            std::cerr << failure.file << ": " << failure.reason << '\n';
        }
    }
}

std::list<Output> saveTracks(
    MXFIO::EssenceReader& essence, std::string const& file, fs::path const& folder, SavedEssence& saved)
{
    std::list<TimelineTrack*> const tracks = tracksOf(essence);
    Templates::Rational<int> const rate = readingRateOf(tracks);
    essence.changeMasterEditRate(rate);

    withFile(folder, [&] { fs::create_directories(folder); });
    std::list<Output> outputs;
    std::map<std::uint32_t, Output*> outputOfTrack;
    for (TimelineTrack const* const track : tracks) {
        fs::path const name = folder / ("track-" + std::to_string(outputs.size() + 1));
        if (std::error_code missing; fs::equivalent(file, name, missing))
            throw std::runtime_error("The file would be overwritten by one of its tracks.");
        // Only an index tells how much follows behind the durations so far.
        Seconds const duration = essence.readRollout() ? essence.indexableDuration() : Jobs::durationOf(*track);
        std::uint32_t const trackID = track->trackID()->value();
        Seconds const editUnit = MXFIO::editUnits2Seconds(1, track->editRate()->value());
        withFile(name, [&] { outputs.emplace_back(name, duration, editUnit); });
        outputOfTrack.emplace(trackID, &outputs.back());
    }

    bool isWhole = false;
    try {
        isWhole = appendEssence(essence, rate, outputOfTrack, saved);
    } catch (Host::Failure const&) { // An output cannot be written.
        throw;
    } catch (...) {
        saveWhatWasRead(outputs);
        throw;
    }
    for (Output& output : outputs)
        output.finish();
    if (!isWhole)
        std::cerr << file << ": Warning: the file is damaged. Bytes that belong to no packet were left out.\n";
    return outputs;
}

/// Tells whether that partition or an earlier one has closed header metadata.
bool hasFinalMetadata(MXFIO::Reader2& reader, MXFIO::Partition& last)
{
    MXFIO::Partition* partition = &last;
    while (partition && (partition->partitionPack().isOpen() || partition->partitionPack().headerByteCount() == 0))
        partition = reader.previousPartition(partition);
    return partition;
}

/// Prints what the package does not play, and warns of what belongs to its tracks or to none.
void tellOfTheRest(
    std::string const& file, SavedEssence& saved, ContentStorage const& storage, GenericPackage const& package)
{
    auto const partlyPlayed = Jobs::partlyPlayedTracks(storage, package);
    for (auto const& [trackID, element] : partlyPlayed)
        std::cout << "Not all essence with the BodySID " << element.bodySID
                  << " was saved. The package plays only a part of its track " << trackID << ".\n";
    bool const lacksTracks = saved.elementCount() < essenceTracksOf(package).size();
    SavedEssence::Rest const rest = saved.findRest(partlyPlayed, /*searchesAll*/ lacksTracks);
    for (Jobs::ElementName const& element : rest.elements) {
        std::ostream& stream = isData(element) && !lacksTracks ? std::cout : std::cerr << file << ": Warning: ";
        stream << tellOfUnsaved(element) << '\n';
    }
    if (rest.goesOn)
        std::cerr << file << ": Warning: the essence goes on behind the end of its tracks. That part was not saved.\n";
}

void unwrap(std::string const& file, fs::path const& folder)
{
    DataIO::File::FileDataSource source(Host::libraryPath(file).c_str(), SOURCE_BUFFER_SIZE);
    MXFIO::Reader2 reader(source, Host::loadDictionary(), Jobs::MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    MXFIO::Partition& partition = *reader.backwardFirstPartitionWithFinalMetadata();
    auto const metadata = partition.metadata();
    Preface const* const preface = metadata ? findPreface(*metadata) : nullptr;
    if (!preface)
        throw std::runtime_error("The file has no header metadata.");

    Templates::SharedPtr<MXFIO::ContentStorageProfile> const profile(new Jobs::EditorProfile);
    MXFIO::EssenceReader essence(reader, *preface, Jobs::materialPackageOf(metadata.get()), false, false, profile);
    bool const isCutShort = !reader.footerPartition(); // It may be finished while it is read.
    if (!hasFinalMetadata(reader, partition)) // The durations are those so far, and essence may go on behind them.
        essence.readRollout(true);
    SavedEssence saved(reader);
    std::list<Output> const outputs = saveTracks(essence, file, folder, saved);
    tellOfTheRest(file, saved, *preface->contentStorage(), essence.package());
    if (isCutShort)
        std::cerr << file << ": Warning: the file is cut short. What it has of its essence was saved.\n";
    for (Output const& output : outputs) {
        if (!output.isWhole())
            std::cerr << output.name() << ": Warning: some of the essence of this track is missing from the file.\n";
    }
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
