#include <Quorvel/Essence/AES3/Bursts.h>

#include <Quorvel/Essence/AES3/AES3Info.h>

#include <algorithm>

namespace Quorvel::Essence::AES3 {

namespace {

// A burst starts with four words of zeros and the sync words Pa and Pb. The next word, Pc, has the data type.
constexpr std::uint8_t PREAMBLE_16[]{0, 0, 0, 0, 0, 0, 0, 0, 0x72, 0xF8, 0x1F, 0x4E};
constexpr std::uint8_t PREAMBLE_20[]{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x20, 0x87, 0x6F, 0xF0, 0xE1, 0x54};
constexpr std::uint8_t PREAMBLE_24[]{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x72, 0xF8, 0x96, 0x1F, 0x4E, 0xA5};
constexpr std::uint8_t DATA_TYPE_MASK = 0x1F;

std::span<std::uint8_t const> preambleFor(unsigned bitsPerSample)
{
    if (bitsPerSample == 16)
        return PREAMBLE_16;
    return bitsPerSample == 20 ? PREAMBLE_20 : PREAMBLE_24;
}

bool isKnown(std::uint8_t type)
{
    return type == DATA_TYPE_AC3 || type == DATA_TYPE_MPEG1_LAYER1 || type == DATA_TYPE_MPEG1_LAYER23 ||
           type == DATA_TYPE_MPEG2_LAYER1 || type == DATA_TYPE_DOLBY_E;
}

} // namespace

std::uint8_t findBurstDataType(std::span<std::uint8_t const> pcm, unsigned bitsPerSample)
{
    auto const preamble = preambleFor(bitsPerSample);
    auto const burst = std::search(pcm.begin(), pcm.end(), preamble.begin(), preamble.end());
    // The data type is in the lower of the top two bytes of Pc.
    std::size_t const typeOffset = preamble.size() + (bitsPerSample == 16 ? 0 : 1);
    if (static_cast<std::size_t>(pcm.end() - burst) <= typeOffset)
        return AES3Info::NO_DATA_TYPE;
    std::uint8_t const type = burst[typeOffset] & DATA_TYPE_MASK;
    return isKnown(type) ? type : AES3Info::NO_DATA_TYPE;
}

} // namespace Quorvel::Essence::AES3
