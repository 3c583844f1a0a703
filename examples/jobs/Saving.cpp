/*
 * Copies the essence of an MXF file into new files, one for each stored track. The constructor of
 * Saver lists the tracks by BodySID and track number. Then save() reads the packets once, in the
 * order of the file, and hands each essence element to its track, and finish() collects the notes
 * and gives the files their names. These calls share the map of tracks and its counts, so they
 * must come in this order. saveTracks first reads the metadata with a reader of its own, because
 * the tracks must be known before the first packet is copied.
 */
#include "Saving.h"

#include "parts/BroadcastExtension.h"
#include "parts/CheckedStream.h"
#include "parts/EssenceElements.h"
#include "parts/EssenceTracks.h"
#include "parts/TrackFile.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
namespace fs = std::filesystem;

namespace {

// The most that a 32-bit size field can tell, 4294967295 bytes.
constexpr std::uint64_t LARGEST_WAVE = 0xFFFFFFFF;

/// A track whose essence is in the file.
struct StoredTrack {
    // This and the track point into the metadata, which must outlive the Saver.
    SourcePackage const* package;
    TimelineTrack const* track;
    FileForm form;
    std::wstring path; // without the extension
    // Null until the first element of the track comes. By this finish() and giveNames() know which
    // tracks have essence.
    std::unique_ptr<TrackFile> file = nullptr;
    // Includes the empty elements that append() puts in for missing ones.
    std::uint64_t elementCount = 0;

    // For the path "out/clip-1" and the extension ".wav" this is "out/clip-1.wav", but for a
    // sequence it stays "out/clip-1".
    fs::path fullPath() const { return Utils::wstringToString(form.isSequence ? path : path + form.extension); }
    std::string name() const { return fullPath().filename().string(); }
};

class Saver {
public:
    /// The path lacks the numbers of the tracks.
    Saver(Preface const& preface, MaterialPackage const& programme, std::wstring const& path);

    /// Reads the whole file.
    void save(DataIO::DataSource& mxf);
    /// Gives the new files their names.
    Notes finish();

private:
    void add(SourcePackage const& package, TimelineTrack const& track, std::uint32_t bodySID, std::wstring const& path);
    void copyEssence(DataIO::DataSource& mxf);
    void append(KLV::Packet& packet, ElementName const& element);
    void createFile(StoredTrack& stored) const;
    std::uint64_t countFrames(ElementName const& element);
    void tellOfTimes();
    void giveNames();

    // These references and the pointers in tracks_ do not keep the metadata alive. The caller has
    // to.
    ContentStorage const& storage_;
    MaterialPackage const& programme_;
    std::map<ElementName, StoredTrack> tracks_;
    std::vector<std::string> elsewhere_; // These tracks have their essence in other files.
    // A set, so that an element is told of once, however many packets it has.
    std::set<ElementName> withoutTrack_;
    bool hasDocuments_ = false;
    /// For each BodySID, the first element with pictures and how many of them have come.
    std::map<std::uint32_t, std::pair<ElementName, std::uint64_t>> frames_;
    Notes notes_;
};

/// Tells whether a key would be that of an element if one of its bytes were another. Writers disagree about the element
/// count.
bool isDamagedKey(KLV::Key const& key, ElementName const& element)
{
    // The place of the element count within the key, counted from 0. A key that differs only here
    // is not damaged.
    constexpr int ELEMENT_COUNT = 13;
    KLV::Key const right = MXFIO::trackNumber2Key(Types::UInt32(element.trackNumber));
    int differences = 0;
    for (int i = 0; i < key.size(); ++i)
        differences += i != ELEMENT_COUNT && key[i] != right[i];
    // Two or more other bytes mean a packet of another kind, which may be ignored. With one,
    // damage is the likelier reason.
    return differences == 1;
}

std::string joined(std::vector<std::string> const& words)
{
    std::string list;
    for (std::string const& word : words)
        list += (list.empty() ? "" : ", ") + word;
    return list;
}

Saver::Saver(Preface const& preface, MaterialPackage const& programme, std::wstring const& path)
    : storage_(*preface.contentStorage()),
      programme_(programme)
{
    for (unsigned int i = 0; i < storage_.packagesCount(); ++i) {
        auto const* const package = dynamic_cast<SourcePackage const*>(storage_.package(i));
        // A source package without a file descriptor, such as that of a tape, describes no essence
        // that could be stored here.
        if (!package || !package->packageUID() || !dynamic_cast<FileDescriptor const*>(package->descriptor()))
            continue;
        EssenceContainerData const* const container = storage_.essenceContainerData(*package->packageUID());
        // 0 stands for a package without essence in this file. Then add() puts its tracks into
        // elsewhere_.
        std::uint32_t const bodySID = container && container->bodySID() ? container->bodySID()->value() : 0;
        for (TimelineTrack const* const track : timedEssenceTracks(*package))
            add(*package, *track, bodySID, path);
    }
}

void Saver::add(
    SourcePackage const& package, TimelineTrack const& track, std::uint32_t bodySID, std::wstring const& path)
{
    std::string const name = std::to_string(track.trackID()->value());
    ElementName const element{bodySID, track.trackNumber() ? track.trackNumber()->value() : 0};
    // Tracks with the same BodySID and track number share their packets, so the first one gets the
    // file and the others a note.
    if (auto const other = tracks_.find(element); other != tracks_.end()) {
        notes_.push_back("The essence of track " + name + " is within " + other->second.name() + ".");
    } else if (bodySID == 0) {
        elsewhere_.push_back(name);
    } else {
        // Counts the stored tracks and does not use the track ID. When the second of three tracks
        // is elsewhere, the files still end in -1 and -2.
        std::wstring const number = std::to_wstring(tracks_.size() + 1);
        FileDescriptor const* const descriptor = fileDescriptorForTrack(package, track.trackID()->value());
        StoredTrack stored{&package, &track, formOf(descriptor), path + L"-" + number};
        // Tested before a packet is read, so that a name in use stops the work while nothing has
        // been written.
        if (fs::exists(stored.fullPath()))
            throw std::runtime_error(stored.fullPath().string() + " exists already.");
        tracks_.emplace(element, std::move(stored));
    }
}

void Saver::save(DataIO::DataSource& mxf)
{
    CheckedStream stream(mxf);
    try {
        copyEssence(stream);
    } catch (Exceptions::IOError const&) {
        // A failure of reading goes out unchanged, since it tells nothing about the content of the
        // file.
        throw;
    } catch (Exceptions::BaseException const&) {
        if (stream.faults(/*withIndexes*/ false).empty()) // Otherwise they say better what is wrong.
            throw;
    }
    // The copy may come to its end without an exception although the stream has found faults. The
    // first of them is told.
    if (Faults const faults = stream.faults(/*withIndexes*/ false); !faults.empty())
        throw std::runtime_error("The file is damaged. " + faults[0]);
}

void Saver::copyEssence(DataIO::DataSource& mxf)
{
    KLV::Reader packets(mxf);
    std::uint64_t skipped = 0;
    std::uint32_t bodySID = 0;
    packets.peekNextKey(skipped, MAXIMUM_TO_SKIP); // This passes over the run-in.
    while (!mxf.endOfStream()) {
        auto const packet = packets.nextKLV(skipped, 0);
        if (Packs::isPartitionPack(packet->key())) {
            Packs::PartitionPack const pack(*packet);
            // An essence packet does not name its container. The BodySID of the last partition
            // pack holds for the packets up to the next one.
            bodySID = pack.bodySID();
            hasDocuments_ = hasDocuments_ || pack.isGenericStreamsPartition();
        } else if (isEssenceElement(packet->key())) {
            append(*packet, {bodySID, MXFIO::key2TrackNumber(packet->key())});
        } else if (std::any_of(tracks_.begin(), tracks_.end(),
                       [&](auto const& entry) { return isDamagedKey(packet->key(), entry.first); })) {
            throw std::runtime_error("The file is damaged. An essence packet has a wrong key.");
        }
        packet->value().discard(); // A packet that is dropped would hide what the source throws.
    }
}

void Saver::append(KLV::Packet& packet, ElementName const& element)
{
    // Must come before the return below, because pictures have to be counted even when they belong
    // to no track.
    std::uint64_t const frameCount = countFrames(element);
    auto const found = tracks_.find(element);
    if (found == tracks_.end()) {
        withoutTrack_.insert(element);
        return;
    }
    StoredTrack& stored = found->second;
    if (!stored.file)
        createFile(stored);
    // The first increment counts the element at hand, the others the empty ones before it. With 2
    // elements so far and the fifth picture in the container, the count goes to 3, two empty
    // elements raise it to 5, and the real one is then stored as the fifth.
    for (++stored.elementCount; stored.form.needsAllFrames && stored.elementCount < frameCount; ++stored.elementCount) {
        DataIO::Memory::MemoryDataSource nothing(nullptr, 0);
        KLV::Value missing(nothing, 0);
        stored.file->append(missing);
    }
    stored.file->append(packet.value());
}

/// Returns the number of pictures in the container so far, or 0 if it has none.
std::uint64_t Saver::countFrames(ElementName const& element)
{
    // An entry that exists is kept, so a second element with pictures in the same container
    // neither replaces the first nor counts.
    if (hasPictures(element))
        frames_.try_emplace(element.bodySID, element, 0);
    auto const frames = frames_.find(element.bodySID);
    if (frames == frames_.end())
        return 0;
    auto& [pictures, count] = frames->second;
    // Adds 1 for the element whose pictures are counted, and 0 for others, which just learn the
    // count.
    return count += element == pictures;
}

void Saver::createFile(StoredTrack& stored) const
{
    // The start time of the package itself goes first. That of the programme stands in when there
    // is none.
    std::optional<Seconds> const start = startTimeOf(*stored.package);
    std::string const extension =
        broadcastExtensionOf(*stored.package, *stored.track, start ? start : startTimeOf(programme_));
    FileDescriptor const* const descriptor = fileDescriptorForTrack(*stored.package, stored.track->trackID()->value());
    stored.file = createTrackFile(stored.path, descriptor, extension);
}

Notes Saver::finish()
{
    if (!elsewhere_.empty())
        notes_.push_back("These tracks have their essence in other files: " + joined(elsewhere_) + ".");
    if (hasDocuments_)
        notes_.push_back("The documents beside the essence were left out. See genericStreamsOf.");
    for (ElementName const& element : withoutTrack_)
        notes_.push_back(tellOfUnsaved(element));
    tellOfTimes();
    bool hasEssence = false;
    for (auto const& [element, stored] : tracks_) {
        hasEssence = hasEssence || stored.file;
        if (!stored.file)
            notes_.push_back("Track " + std::to_string(stored.track->trackID()->value()) + " has no essence.");
        else if (!stored.form.hint.empty())
            notes_.push_back(stored.name() + ": " + stored.form.hint);
    }
    if (!hasEssence)
        throw std::runtime_error("The file has no essence that belongs to a track.");
    // Comes after the check above, so that no name is given when the run is going to fail there.
    giveNames();
    // The size can be asked only now, when the file is complete and stands under its full path.
    for (auto const& [element, stored] : tracks_)
        if (stored.form.extension == L".wav" && stored.file && fs::file_size(stored.fullPath()) > LARGEST_WAVE)
            notes_.push_back(stored.name() + " is larger than a WAVE header can tell, which not all programs read.");
    // Moves the notes out of the member, so finish() is good for one call.
    return std::move(notes_);
}

/// All files get their names, or none.
void Saver::giveNames()
{
    std::vector<fs::path> finished;
    try {
        for (auto const& [element, stored] : tracks_)
            if (stored.file) {
                stored.file->finish();
                // Noted only after finish() has succeeded, so that the clean-up removes just the
                // files that this loop has named.
                finished.push_back(stored.fullPath());
            }
    } catch (...) {
        // An error while removing must not replace the exception that is on its way. remove_all
        // takes a folder as well as a single file.
        std::error_code ignored;
        for (fs::path const& path : finished)
            fs::remove_all(path, ignored);
        throw;
    }
}

/// What is stored may begin before the programme does, and go on behind it.
void Saver::tellOfTimes()
{
    std::vector<std::string> partlyPlayed;
    Seconds precharge;
    for (auto const& [trackID, element] : partlyPlayedTracks(storage_, programme_))
        if (auto const stored = tracks_.find(element); stored != tracks_.end())
            partlyPlayed.push_back(stored->second.name());
    // The longest precharge of the stored tracks is told. An origin of 10 at 25 edit units per
    // second makes 0.4 seconds.
    for (auto const& [element, stored] : tracks_)
        if (Types::Position const* const origin = stored.track->origin())
            precharge = std::max(precharge, Seconds(origin->value()) / Seconds(stored.track->editRate()->value()));
    if (precharge > 0)
        notes_.push_back("The new files begin " + inSeconds(precharge) + " before the programme.");
    if (!partlyPlayed.empty())
        notes_.push_back("The programme plays only a part of these files: " + joined(partlyPlayed) + ".");
}

} // namespace

Notes saveTracks(wchar_t const* path, std::wstring const& folder, Dictionary const& dictionary)
{
    DataIO::File::FileDataSource file(path, 32 * 1024);
    MXFIO::Reader2 reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    // Has to stay in scope until the end, as the programme and the Saver refer to what it owns.
    auto const metadata = reader.backwardFirstPartitionWithFinalMetadata()->metadata();
    MaterialPackage const& programme = materialPackageOf(metadata.get());

    fs::path const directory = Utils::wstringToString(folder);
    // Does nothing when the folder is there already.
    fs::create_directories(directory);
    fs::path const name = fs::path(Utils::wstringToString(path)).stem();
    Saver saver(*findPreface(*metadata), programme, pathOf(directory / name));
    // The reader has moved the position, and the copy must see the file from its first byte.
    file.seek(0);
    saver.save(file);
    return saver.finish();
}

} // namespace Jobs
