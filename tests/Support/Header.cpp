/*
 * Takes header metadata out of files, parses it into sets and writes it back as bytes. The bytes
 * that headerOf returns begin where readHeader expects them to, at the primer pack. Parsing needs
 * that pack first, because the partition's dictionary is built from it before a set is loaded.
 */
#include <Support/Header.h>

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Packs/PartitionPack.h>

#include <stdexcept>

namespace Quorvel::Tests {

namespace {

std::unique_ptr<KLV::Packet> next(KLV::Reader& reader)
{
    std::uint64_t skipped = 0;
    return reader.nextKLV(skipped, 0);
}

} // namespace

std::unique_ptr<Metadata::PartitionMetadata> emptyPartition(
    Templates::SharedPtr<MetaMetadata::Dictionary> const& dictionary)
{
    return std::make_unique<Metadata::PartitionMetadata>(
        std::make_unique<Metadata::PartitionDictionary>(dictionary, std::make_unique<Packs::PrimerPack>()));
}

Bytes headerOf(std::wstring const& path)
{
    DataIO::File::FileDataSource file(path.c_str(), -1);
    KLV::Reader reader(file);
    Packs::PartitionPack const partition(*next(reader));
    // This must be noted before the next packet is read, which moves the file on. If that packet
    // is a fill item, the header metadata starts behind it.
    std::uint64_t start = file.absoluteOffset();
    if (auto const packet = next(reader); KLV::isFillItem(packet->key()))
        start += packet->klvLength();
    Bytes header(partition.headerByteCount());
    file.seek(start);
    // A file that ends early gives fewer bytes than the partition pack announces, and the buffer
    // shrinks to them.
    header.resize(file.read(header.data(), header.size()));
    return header;
}

std::unique_ptr<Metadata::PartitionMetadata> readHeader(
    Bytes const& header, Templates::SharedPtr<MetaMetadata::Dictionary> const& dictionary)
{
    DataIO::BorrowedDataSource source(header);
    KLV::Reader reader(source);
    auto primer = std::make_unique<Packs::PrimerPack>(*next(reader));
    auto metadata = std::make_unique<Metadata::PartitionMetadata>(
        std::make_unique<Metadata::PartitionDictionary>(dictionary, std::move(primer)));
    while (!source.endOfStream()) {
        auto const packet = next(reader);
        // In SMPTE keys, this byte is 2 for groups, that is sets and packs. Others, such as fill
        // items, hold no metadata to load.
        if (packet->key()[4] != 0x02)
            continue;
        // Only these two failures cost no more than the set concerned. Any other exception ends
        // the reading and reaches the caller.
        try {
            metadata->load(*packet);
        } catch (Exceptions::InvalidLength const&) {
        } catch (Exceptions::InvalidMetadataSet const&) {
        }
    }
    return metadata;
}

Bytes written(Metadata::PartitionMetadata& metadata)
{
    DataIO::Memory::MemoryDataSink sink;
    // The size is asked for with the same choices as the writing below, or the two could not be
    // compared.
    std::uint64_t const expectedSize = metadata.serializedSize(true, true);
    metadata.serialize(sink, true, Metadata::PartitionMetadata::KeyOrder, true);
    if (sink.serializedSize() != expectedSize)
        throw std::logic_error("The header metadata does not have the size that it says.");
    return bytesOf(sink);
}

} // namespace Quorvel::Tests
