#include <Quorvel/GenericContainer/DV/DVPacks.h>

#include <Quorvel/DataIO/MemoryBitReader.h>

namespace Quorvel::GenericContainer::DV {

namespace {

constexpr std::size_t PACK_SIZE = 5;
constexpr std::size_t FIRST_SUBCODE_BLOCK = 1;
constexpr std::size_t LAST_VAUX_BLOCK = VAUXSourceControlPack::BLOCK;
constexpr std::size_t SOURCE_PACK = 9;
constexpr std::size_t SOURCE_CONTROL_PACK = 10;
constexpr std::size_t BINARY_GROUP_PACK = 13;

/// The offset in a VAUX or audio block of the pack with that number.
constexpr std::size_t packOffset(std::size_t number) { return DIF_BLOCK_ID_SIZE + number * PACK_SIZE; }

/// The offset in a subcode block of the pack in the sync block with that number.
constexpr std::size_t subcodePackOffset(std::size_t number)
{
    constexpr std::size_t SYNC_BLOCK_ID_SIZE = 3;
    return DIF_BLOCK_ID_SIZE + number * (SYNC_BLOCK_ID_SIZE + PACK_SIZE) + SYNC_BLOCK_ID_SIZE;
}

std::span<std::uint8_t const> packAt(ChannelFrame const& frame, std::size_t block, std::size_t offset)
{
    return frame.block(0, block).subspan(offset, PACK_SIZE);
}

void load(TimecodePack::Digits& digits, DataIO::MemoryBitReader& bits, unsigned int bitsOfTens)
{
    digits.tens.load(bits, bitsOfTens);
    digits.units.load(bits);
}

} // namespace

HeaderBlock::HeaderBlock(DIFBlock block)
{
    DataIO::MemoryBitReader bits(block);
    bits.skipBits(12); // SCT, reserved, arbitrary bits, Dseq
    FSC.load(bits);
    FSP.load(bits);
    bits.skipBits(10); // reserved, DBN
    DSF.load(bits);
    bits.skipBits(12); // reserved
    APT.load(bits);
    TF1.load(bits);
    bits.skipBits(4); // reserved
    AP1.load(bits);
    TF2.load(bits);
    bits.skipBits(4); // reserved
    AP2.load(bits);
    TF3.load(bits);
    bits.skipBits(4); // reserved
    AP3.load(bits);
}

TimecodePack::TimecodePack(ChannelFrame const& frame)
{
    DataIO::MemoryBitReader bits(packAt(frame, FIRST_SUBCODE_BLOCK, subcodePackOffset(3)));
    packHeader.load(bits);
    bits.skipBits(1); // CF
    DF.load(bits);
    load(frames, bits, 2);
    bits.skipBits(1); // PC or BGF0
    load(seconds, bits, 3);
    bits.skipBits(1); // BGF0 or BGF2
    load(minutes, bits, 3);
    bits.skipBits(2); // BGF2 or PC, BGF1
    load(hours, bits, 2);
}

VAUXSourcePack::VAUXSourcePack(ChannelFrame const& frame)
{
    DataIO::MemoryBitReader bits(packAt(frame, LAST_VAUX_BLOCK, packOffset(SOURCE_PACK)));
    bits.skipBits(24); // pack header, PC1, PC2
    bits.skipBits(3);  // reserved, 50/60
    STYPE.load(bits);
}

VAUXSourceControlPack::VAUXSourceControlPack(ChannelFrame const& frame)
{
    DataIO::MemoryBitReader bits(packAt(frame, BLOCK, packOffset(SOURCE_CONTROL_PACK)));
    bits.skipBits(16); // pack header, PC1
    bits.skipBits(5);  // reserved
    DISP.load(bits);
    bits.skipBits(3); // FF, FS, FC
    IL.load(bits);
}

void VAUXSourceControlPack::writeDisplayMode(std::uint8_t* block, DisplayMode mode)
{
    constexpr std::uint8_t DISP_BITS = 0b111;
    std::uint8_t& pc2 = block[packOffset(SOURCE_CONTROL_PACK) + 2];
    pc2 = static_cast<std::uint8_t>((pc2 & ~DISP_BITS) | mode);
}

NativeModePack::NativeModePack(ChannelFrame const& frame)
{
    constexpr std::uint8_t VAUX_BINARY_GROUP = 0x64;
    constexpr std::uint8_t SUBCODE_BINARY_GROUP = 0x14;
    constexpr std::uint8_t CHECK_PATTERN = 0x55;

    auto const pack = packAt(frame, LAST_VAUX_BLOCK, packOffset(BINARY_GROUP_PACK));
    auto const sum = static_cast<std::uint8_t>(pack[1] + pack[2] + pack[3]);
    isValid = (pack[0] == VAUX_BINARY_GROUP || pack[0] == SUBCODE_BINARY_GROUP) && pack[4] == (sum ^ CHECK_PATTERN);

    DataIO::MemoryBitReader bits(pack);
    bits.skipBits(10); // pack header, unused user bits
    wholeRate.load(bits);
    rateFromHost.load(bits);
    bits.skipBits(2); // unused user bits
    mode.load(bits);
    int const tens = Utils::readBits<int>(bits, 4);
    picturesPerSecond = 10 * tens + Utils::readBits<int>(bits, 4);
}

AAUXSourcePack::AAUXSourcePack(ChannelFrame const& frame)
{
    DataIO::MemoryBitReader bits(packAt(frame, AUDIO_BLOCK_TO_BLOCK[3], packOffset(0)));
    bits.skipBits(10); // pack header, LF, reserved
    AF_SIZE.load(bits);
    bits.skipBits(1); // SM
    CHN.load(bits);
    bits.skipBits(7); // PA, AUDIO MODE, reserved, ML
    is50Hz.load(bits);
    bits.skipBits(6); // the rest of STYPE, EF, TC
    SMP.load(bits);
    QU.load(bits);
}

} // namespace Quorvel::GenericContainer::DV
