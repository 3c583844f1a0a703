#pragma once

#include <Quorvel/MXFIO/EssenceReader.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>

#include <map>
#include <string>
#include <vector>

/// Opens MXF files as a host does, and reads their essence: `tracksOf(*OpenFile(path).essence())`.
namespace Quorvel::Tests {

inline constexpr std::uint64_t MAX_SKIP = 65536;

enum class ReaderKind { READER, READER2 };

/// This is a file whose header metadata has been read. The constructors throw when it has no material package.
class OpenFile {
public:
    explicit OpenFile(std::wstring const& path, ReaderKind kind = ReaderKind::READER2);
    explicit OpenFile(std::vector<std::uint8_t> const& bytes, ReaderKind kind = ReaderKind::READER2);
    /// Borrows the source.
    explicit OpenFile(DataIO::RandomAccessDataSource& source, ReaderKind kind = ReaderKind::READER2,
        MXFIO::Partition::Flags flags = MXFIO::Partition::DEFAULT_FLAGS);

    MXFIO::Reader& reader() const { return *reader_; }
    Metadata::Structural::Preface& preface() const { return *preface_; }
    Metadata::Structural::MaterialPackage& materialPackage() const;
    /// Returns a new reader of the first material package.
    std::unique_ptr<MXFIO::EssenceReader> essence(
        Templates::SharedPtr<MXFIO::ContentStorageProfile> const& profile = nullptr) const;
    /// Returns a new reader of the first essence container.
    std::unique_ptr<MXFIO::ContentStorageReader> container() const;

private:
    void open(DataIO::RandomAccessDataSource& source, ReaderKind kind, MXFIO::Partition::Flags flags);

    std::unique_ptr<DataIO::RandomAccessDataSource> ownSource_;
    std::unique_ptr<MXFIO::Reader> reader_;
    Metadata::Structural::Preface* preface_ = nullptr;
};

/// This is an edit unit that has been delivered and read.
struct Delivery {
    std::uint32_t trackID = 0;
    /// These are fewer than `length` when the file is cut short.
    std::string bytes;
    std::uint64_t length = 0;
    long long position = 0;
    std::uint32_t duration = 0;
    std::uint32_t precharge = 0;
    std::uint32_t rollout = 0;
};
using Deliveries = std::vector<Delivery>;

/// Returns what is left of a value, or as much as the file has of it.
std::string bytesOf(KLV::Value& value);
/// Reads to the end, or at most `count` edit units.
Deliveries readAll(MXFIO::EssenceReader& reader, std::size_t count = SIZE_MAX);
Deliveries readAll(MXFIO::ElementReader& reader, std::size_t count = SIZE_MAX);
/// Reads to the end, and returns the edit units of each track, in the order in which the tracks deliver.
std::vector<Deliveries> tracksOf(MXFIO::EssenceReader& reader);

/// Returns one field of every edit unit: `each(track, &Delivery::position)`.
template <typename T>
std::vector<T> each(Deliveries const& deliveries, T Delivery::*field)
{
    std::vector<T> values;
    for (Delivery const& delivery : deliveries)
        values.push_back(delivery.*field);
    return values;
}

/// Returns the bytes of all edit units in a row.
std::string joinedBytes(Deliveries const& deliveries);

} // namespace Quorvel::Tests
