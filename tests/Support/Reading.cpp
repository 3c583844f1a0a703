/*
 * Opens an MXF file for a test and copies what its readers deliver into plain values. OpenFile
 * makes the chosen reader, then checks the header partition, its metadata, the preface and the
 * content storage, on which its other methods rely. The readAll functions pull edit units one by
 * one into deliveries, which tracksOf sorts by track and joinedBytes strings together.
 */
#include <Support/Reading.h>

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Support/StandardDictionary.h>

namespace Quorvel::Tests {

namespace {

using namespace Metadata::Structural;

constexpr int SOURCE_BUFFER_SIZE = 32 * 1024;

// Turns a pointer into a reference, or throws NotFound with the message, so that an incomplete
// file fails with a reason instead of a null dereference.
template <typename T>
T& required(T* pointer, char const* message)
{
    if (!pointer)
        QUORVEL_THROW(NotFound, message);
    return *pointer;
}

// Copies the value's bytes out of the packet, because the caller uses the same edit unit again for
// the next read.
Delivery deliveryOf(std::uint32_t trackID, MXFIO::ElementReader::EditUnit const& unit)
{
    return {trackID, bytesOf(unit.packet->value()), unit.packet->length(), unit.position, unit.duration, unit.precharge,
        unit.rollout};
}

} // namespace

OpenFile::OpenFile(std::wstring const& path, ReaderKind kind)
    : ownSource_(std::make_unique<DataIO::File::FileDataSource>(path.c_str(), SOURCE_BUFFER_SIZE))
{
    open(*ownSource_, kind, MXFIO::Partition::DEFAULT_FLAGS);
}

OpenFile::OpenFile(std::vector<std::uint8_t> const& bytes, ReaderKind kind)
    : ownSource_(std::make_unique<DataIO::Memory::MemoryDataSource>(bytes.data(), bytes.size()))
{
    open(*ownSource_, kind, MXFIO::Partition::DEFAULT_FLAGS);
}

// Leaves ownSource_ empty: the source remains the caller's, who must keep it alive while the file
// is read.
OpenFile::OpenFile(DataIO::RandomAccessDataSource& source, ReaderKind kind, MXFIO::Partition::Flags flags)
{
    open(source, kind, flags);
}

void OpenFile::open(DataIO::RandomAccessDataSource& source, ReaderKind kind, MXFIO::Partition::Flags flags)
{
    if (kind == ReaderKind::READER2)
        reader_ = std::make_unique<MXFIO::Reader2>(source, standardDictionary(), MAX_SKIP, flags);
    else
        reader_ = std::make_unique<MXFIO::Reader>(source, standardDictionary(), MAX_SKIP, flags);
    MXFIO::Partition const& header = required(reader_->headerPartition(), "The file has no header partition.");
    preface_ = findPreface(required(header.metadata().get(), "The header partition has no metadata."));
    // The result is not needed. The check lets materialPackage, essence and container use the
    // preface and its content storage without testing them again.
    required(required(preface_, "There is no preface.").contentStorage(), "There is no content storage.");
}

MaterialPackage& OpenFile::materialPackage() const
{
    ContentStorage const& storage = *preface_->contentStorage();
    MaterialPackage* package = nullptr;
    // Stops at the first material package. The cast gives null for packages of other kinds, which
    // keeps the loop going.
    for (unsigned int i = 0; !package && i < storage.packagesCount(); ++i)
        package = dynamic_cast<MaterialPackage*>(storage.package(i));
    return required(package, "There is no material package.");
}

std::unique_ptr<MXFIO::EssenceReader> OpenFile::essence(
    Templates::SharedPtr<MXFIO::ContentStorageProfile> const& profile) const
{
    return std::make_unique<MXFIO::EssenceReader>(*reader_, *preface_, materialPackage(), false, false, profile);
}

std::unique_ptr<MXFIO::ContentStorageReader> OpenFile::container() const
{
    // Only the first essence container is read, even if the file has more.
    auto& data = required(preface_->contentStorage()->essenceContainerData(0), "There is no essence container.");
    return std::make_unique<MXFIO::ContentStorageReader>(*reader_, data, true, true, nullptr);
}

std::string bytesOf(KLV::Value& value)
{
    std::vector<std::uint8_t> bytes;
    // Reads from the present position on, so a value that has been read in part gives only its
    // rest.
    KLV::readMore(value, value.remaining(), bytes);
    return {reinterpret_cast<char const*>(bytes.data()), bytes.size()};
}

Deliveries readAll(MXFIO::EssenceReader& reader, std::size_t count)
{
    Deliveries deliveries;
    // The count is tested before each read, so with a count of 2 the third edit unit stays in the
    // reader for a later call. A unit without a packet marks the end, and what came before it is
    // returned.
    for (MXFIO::EssenceReader::ElementEditUnit unit; deliveries.size() < count;) {
        reader.nextElementEditUnit(MAX_SKIP, unit);
        if (!unit.editUnit.packet)
            break;
        deliveries.push_back(deliveryOf(unit.trackID, unit.editUnit));
    }
    return deliveries;
}

Deliveries readAll(MXFIO::ElementReader& reader, std::size_t count)
{
    Deliveries deliveries;
    for (MXFIO::ElementReader::EditUnit unit; deliveries.size() < count;) {
        reader.nextEditUnit(MAX_SKIP, unit);
        if (!unit.packet)
            break;
        // An element reader's edit unit names no track, so 0 stands in the track ID.
        deliveries.push_back(deliveryOf(0, unit));
    }
    return deliveries;
}

std::vector<Deliveries> tracksOf(MXFIO::EssenceReader& reader)
{
    std::map<std::uint32_t, Deliveries> byTrackID;
    for (Delivery& delivery : readAll(reader))
        byTrackID[delivery.trackID].push_back(std::move(delivery));
    std::vector<Deliveries> tracks;
    // The result follows the reader's order of tracks, not the order of the IDs in the map. A
    // track that delivered nothing still gets an empty list, so positions match essenceTrackIDs.
    for (std::uint32_t const trackID : reader.essenceTrackIDs())
        tracks.push_back(std::move(byTrackID[trackID]));
    return tracks;
}

std::string joinedBytes(Deliveries const& deliveries)
{
    std::string bytes;
    for (Delivery const& delivery : deliveries)
        bytes += delivery.bytes;
    return bytes;
}

} // namespace Quorvel::Tests
