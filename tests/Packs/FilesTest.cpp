/*
 * Runs whole files through the KLV reader, packet by packet. Intact samples are copied and must
 * come out byte for byte the same. Damaged and random bytes go through walk, which counts packets
 * and lets only the library's own exceptions end its work quietly. damage produces the broken
 * variants, and the peak memory of all this is held under a limit, so that a false length or count
 * can't cause a huge allocation unnoticed.
 */
#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/Exceptions/BaseException.h>
#include <Quorvel/KLV/KeyPatterns.h>
#include <Quorvel/KLV/LocalElement.h>
#include <Quorvel/KLV/PacketBuffer.h>
#include <Quorvel/KLV/ReadRest.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Packs/PrimerPack.h>
#include <Quorvel/Packs/RandomIndexPack.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Utils/Padding.h>
#include <Support/Bytes.h>
#include <Support/Paths.h>
#include <Support/PeakMemory.h>
#include <Support/TemporaryFolder.h>

#include <gtest/gtest.h>

#include <random>

using namespace Quorvel;
using namespace Quorvel::Packs;
using namespace Quorvel::Tests;

namespace {

/// Writes a packet again: partition packs and random index packs from what was understood of them, all others from
/// their bytes. (A primer would come out in the order of its tags.)
void copy(KLV::Packet& packet, DataIO::DataSink& sink)
{
    if (isPartitionPack(packet.key()))
        return PartitionPack(packet).serialize(sink);
    if (isRandomIndexPack(packet.key()))
        return RandomIndexPack(packet).serialize(sink);
    // Takes over the width of the length field as well; a shorter or longer one would shift every
    // byte after it.
    KLV::PacketBuffer buffer(packet.key(), packet.berLength(), packet.length());
    Bytes const value = KLV::readRest(packet.value());
    buffer.write(value.data(), value.size());
    buffer.writeTo(sink);
}

TEST(Files, AreTheSameWhenWrittenAgain)
{
    for (wchar_t const* const name : {L"op1a-mpeg2-pcm.mxf", L"opatom-pcm.mxf"}) {
        Bytes const bytes = readFile(dataFile(name));
        DataIO::BorrowedDataSource source(bytes);
        KLV::Reader reader(source);
        DataIO::Memory::MemoryDataSink sink;
        std::uint64_t skipped = 0;
        // Skipped bytes are not copied, so they would show up as a difference in the comparison
        // below.
        while (!source.endOfStream())
            copy(*reader.nextKLV(skipped, 0), sink);
        EXPECT_TRUE(bytesOf(sink) == bytes) << name;
    }
}

/// Reads whatever can be understood of a packet.
void read(KLV::Packet& packet)
{
    // The packs are built and dropped at once, since only parsing them matters here. In a local
    // set, the value of each element is read to its end, so that the next one starts at the
    // following tag.
    if (isPartitionPack(packet.key()))
        PartitionPack{packet};
    else if (isPrimerPack(packet.key()))
        PrimerPack{packet};
    else if (isRandomIndexPack(packet.key()))
        RandomIndexPack{packet};
    else if (isMXFDefaultLocalSet(packet.key()))
        while (!packet.value().endOfStream())
            readRest(KLV::LocalElement(packet.value()).value());
    else
        readRest(packet.value());
}

/// Reads a file as far as it goes and returns the number of its packets. Only the library's exceptions may end that.
int walk(Bytes const& bytes)
{
    DataIO::BorrowedDataSource source(bytes);
    KLV::Reader reader(source);
    int packets = 0;
    // Two levels of handlers: a failure inside a packet costs only that packet, while a failure to
    // find the next one ends the walk. Anything else, such as std::bad_alloc, escapes and fails
    // the test.
    try {
        while (!source.endOfStream()) {
            std::uint64_t skipped = 0;
            auto const packet = reader.nextKLV(skipped, bytes.size());
            // Counted before its content is read, so a packet that can't be understood still
            // counts.
            ++packets;
            try {
                read(*packet);
            } catch (Exceptions::BaseException const&) { // the next packet may be whole
            }
        }
    } catch (Exceptions::BaseException const&) {
    }
    return packets;
}

/// A file with one packet of each kind.
Bytes smallFile()
{
    // One ready label serves wherever a label is needed, as walk asks only for well-formed values.
    Types::UniversalLabel const label(PRIMER_PACK_KEY);
    auto labels = std::make_unique<Types::Batch>(16);
    labels->append(label.clone());
    PrimerPack primer;
    primer.add(Types::LocalTag(PRIMER_PACK_KEY), label);
    RandomIndexPack index;
    index.add(1, 0);

    DataIO::Memory::MemoryDataSink file;
    PartitionPack(
        buildPartitionPackKey(PartitionPack::HEADER_PARTITION, false, true), 1, 0, 0, label, std::move(labels))
        .serialize(file);
    primer.serialize(file);
    // Two local elements, each with a tag of two bytes and a length of two: 4 + 4 and 4 + 2 bytes,
    // 14 in all.
    Bytes const items = {0x3C, 0x0A, 0, 4, 1, 2, 3, 4, 0x3C, 0x0B, 0, 2, 5, 6};
    KLV::PacketBuffer set(KLV::Key(KLV::INDEXTABLE_SEGMENT_KEY), 4, items.size());
    set.write(items.data(), items.size());
    set.writeTo(file);
    Utils::writeFillKLV(file, 30, 4);
    index.serialize(file);
    return Bytes(file.rawBuffer(), file.rawBuffer() + file.serializedSize());
}

/// Tries a file cut short, and with numbers of several sizes put over its bytes, at every `step`th place.
void damage(Bytes const& file, std::size_t step)
{
    for (std::size_t i = 0; i < file.size(); i += step) {
        // The first round, with i = 0, walks an empty file.
        walk(Bytes(file.begin(), file.begin() + static_cast<std::ptrdiff_t>(i)));
        // Read as length fields, 0x84 0x40 0 0 0 says 1 GiB, and the two starting with 0x88 say
        // 2^63 - 1 and 2^64 - 1. Read as a number of four bytes, 0x3F 0xFF 0xFF 0xFF is 2^30 - 1.
        // With the shortened file this makes nine walks for each place.
        for (Bytes const& number : {Bytes{0}, Bytes{0xFF}, Bytes{static_cast<std::uint8_t>(file[i] ^ 1)},
                 Bytes{0x84, 0x40, 0, 0, 0}, Bytes{0x3F, 0xFF, 0xFF, 0xFF}, Bytes(4, 0xFF),
                 Bytes{0x88, 0x7F, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}, joined({{0x88}, Bytes(8, 0xFF)})}) {
            Bytes damaged = file;
            // Near the end only the part of the number that fits is copied, so the file keeps its
            // size.
            std::copy_n(number.begin(), std::min(number.size(), file.size() - i),
                damaged.begin() + static_cast<std::ptrdiff_t>(i));
            walk(damaged);
        }
    }
}

TEST(Files, DamageEndsInAnExceptionOrAShorterWalk)
{
    // Without five readable packets to start from, the damage below would prove little, hence the
    // ASSERT.
    ASSERT_EQ(walk(smallFile()), 5);
    Bytes const sample = readFile(dataFile(L"opatom-pcm.mxf"));
    long const peak = peakMemoryOf([&] {
        damage(smallFile(), 1);
        // A step of 7 shares no factor with the 16 bytes of a key, so over time the damage falls
        // on every offset within 16. The sample must be at least 5,632 bytes long.
        damage(Bytes(sample.begin(), sample.begin() + 5'632), 7); // up to the essence
    });
    EXPECT_LT(peak, 512); // the sanitizers need most of that
}

TEST(Files, GarbageTakesLittleMoreMemoryThanItsSize)
{
    constexpr long SIZE = 16; // MiB
    Bytes garbage(SIZE * 1024 * 1024);
    // The generator has its default seed, so each run sees the same garbage.
    std::generate(garbage.begin(), garbage.end(), std::minstd_rand());
    // Says 16,776,960 bytes, 256 less than the 16 MiB of garbage, so key, length and value fit in
    // the file.
    Bytes const length = {0x83, 0xFF, 0xFF, 0x00};
    Bytes const partitionPack(std::begin(FIXED_PARTITION_PACK_KEY), std::end(FIXED_PARTITION_PACK_KEY));
    Bytes const fill(KLV::FILL_ITEM_PACK_KEY, KLV::FILL_ITEM_PACK_KEY + 16);
    // The labels case has 80 bytes of fields, then a count of 0x0FFF00 = 1,048,320 labels of 16
    // bytes. These 16,773,120 bytes do fit in the packet, so the count can't be refused as too
    // large. The last case promises nearly 4 GiB that the file doesn't have.
    struct {
        char const* content;
        Bytes start;
    } const cases[] = {
        {"partitions", joined({Bytes(std::begin(RIP_KEY), std::end(RIP_KEY)), length})},
        {"labels", joined({partitionPack, {2, 4, 0}, length, Bytes(80), {0, 0x0F, 0xFF, 0, 0, 0, 0, 16}})},
        {"bytes", joined({fill, length})},
        {"bytes that are not there", joined({fill, {0x84, 0xFF, 0xFF, 0xFF, 0xFF}})},
    };
    for (auto const& [content, start] : cases) {
        std::copy(start.begin(), start.end(), garbage.begin());
        // The extra 4 MiB leave room for one copy of the value, but not for two.
        EXPECT_LT(peakMemoryOf([&] { walk(garbage); }), SIZE + 4) << content;
    }
}

} // namespace
