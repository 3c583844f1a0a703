/*
 * Turns system metadata whose lengths are little-endian into a KLV set with big-endian block
 * lengths. The constructor takes a block count and then the tagged blocks from the reader, and
 * gathers them in blocks_ in the form in which they are written. serialize puts the identifier and
 * the count into the key and appends the gathered bytes unchanged.
 */
#include <Quorvel/GenericContainer/D10/SystemMetadataSet.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::GenericContainer::D10 {

namespace {

constexpr KLV::SetKey<"43.01.01.0d.01.03.01.04.01.00.00"> METADATA_SET_KEY;
constexpr int IDENTIFIER_BYTE = 14;
constexpr int BLOCK_COUNT_BYTE = 15;

/// A link block has no length, and is not counted among the blocks of its set.
constexpr std::uint8_t LINK_TAG = 0x80;
constexpr std::uint64_t LINK_LENGTH = 2;

constexpr char const* CUT_SHORT = "Not enough data to read System Metadata Set";

} // namespace

SystemMetadataSet::SystemMetadataSet(ElementIdentifier identifier, DataIO::SliceReader& reader)
    : identifier_(identifier)
{
    reader.readLittleEndian(blockCount_);
    // Link blocks leave the counter alone: a count of 2 can cover a block, a link and a block. A
    // link after the last counted block is not read here.
    for (unsigned int counted = 0; counted < blockCount_;) {
        std::uint8_t tag = 0;
        reader.readLittleEndian(tag);
        if (tag == LINK_TAG) {
            readLinkBlock(reader);
        } else {
            readBlock(tag, reader);
            ++counted;
        }
    }
}

void SystemMetadataSet::serialize(DataIO::Chain& chain, bool force)
{
    // A set without counted blocks is left out of the chain unless the caller forces it.
    if (blockCount_ == 0 && !force)
        return;
    KLV::Key key = METADATA_SET_KEY();
    key[IDENTIFIER_BYTE] = identifier_;
    key[BLOCK_COUNT_BYTE] = blockCount_;
    chain.push_back(keyAndLength(key, blocks_.size(), SHORT_BER_SIZE));
    chain.push_back(blocks_);
}

void SystemMetadataSet::readLinkBlock(DataIO::SliceReader& reader)
{
    QUORVEL_ENFORCE(NotEnoughData, reader.hasData(LINK_LENGTH), "data_.data_size () == LINK_LENGTH", CUT_SHORT);
    blocks_.push_back(DataIO::newSlice({&LINK_TAG, 1}));
    reader.read(LINK_LENGTH, blocks_);
}

void SystemMetadataSet::readBlock(std::uint8_t tag, DataIO::SliceReader& reader)
{
    std::uint16_t length = 0;
    reader.readLittleEndian(length);
    // Checked before the header is stored, so a block that is cut short adds nothing to blocks_.
    QUORVEL_ENFORCE(NotEnoughData, reader.hasData(length), "data_.data_size () == length_", CUT_SHORT);

    std::uint8_t header[1 + sizeof length]{tag};
    // A length of 258 arrives as the bytes 02 01 and is stored behind the tag as 01 02.
    ByteCoders::storeBigEndian(length, header + 1);
    blocks_.push_back(DataIO::newSlice(header));
    reader.read(length, blocks_);
}

} // namespace Quorvel::GenericContainer::D10
