#include <Quorvel/GenericContainer/Timecode12M.h>

#include <Quorvel/ByteCoders/Endian.h>

namespace Quorvel::GenericContainer {

namespace {

// The eight bytes are handled as one little-endian word, so that these are the numbers of its bits.

/// A decimal field has four bits of units, and behind them the tens.
struct Digits {
    int position;
    unsigned tensMask;
};
constexpr Digits FRAMES{0, 0x3};
constexpr Digits SECONDS{8, 0x7};
constexpr Digits MINUTES{16, 0x7};
constexpr Digits HOURS{24, 0x3};
constexpr int DROP_FRAME = 6;
constexpr int COLOR_FRAME = 7;
constexpr int BINARY_GROUPS = 32;

/// The other flags have different places in the 25-frame and in the 30-frame system.
struct FlagPositions {
    int fieldPhase;
    int binaryGroupFlags[3];
};

FlagPositions flagPositions(unsigned char frameRate)
{
    return frameRate == 25 || frameRate == 50 ? FlagPositions{31, {15, 30, 23}} : FlagPositions{15, {23, 30, 31}};
}

std::uint64_t bit(int position, bool set) { return std::uint64_t{set} << position; }

bool isSet(std::uint64_t word, int position) { return (word >> position & 1) != 0; }

std::uint64_t coded(Digits digits, unsigned value)
{
    return std::uint64_t{(value / 10 & digits.tensMask) << 4 | value % 10} << digits.position;
}

unsigned char decoded(std::uint64_t word, Digits digits)
{
    std::uint64_t const field = word >> digits.position;
    return static_cast<unsigned char>((field >> 4 & digits.tensMask) * 10 + (field & 0xF));
}

std::uint64_t extendedBits(Utils::TimeCodeExtended const& timecode)
{
    constexpr int FLAG_COUNT = 3;
    constexpr int GROUP_COUNT = 8;
    auto const& groups = timecode.binaryGroups();
    std::uint64_t word = bit(COLOR_FRAME, timecode.colorFrame());
    for (int i = 0; i < FLAG_COUNT; ++i)
        word |= bit(flagPositions(timecode.frameRate()).binaryGroupFlags[i], (groups[i] & 1) != 0);
    // The first group of each pair takes the upper half of its byte.
    for (int i = 0; i < GROUP_COUNT; ++i)
        word |= std::uint64_t{groups[FLAG_COUNT + i] & 0xFU} << (BINARY_GROUPS + 4 * (i ^ 1));
    return word;
}

} // namespace

void writeTimecode12M(Timecode12M& out, Utils::TimeCode const& timecode)
{
    std::uint64_t word = coded(FRAMES, timecode.frames()) | coded(SECONDS, timecode.seconds()) |
                         coded(MINUTES, timecode.minutes()) | coded(HOURS, timecode.hours()) |
                         bit(DROP_FRAME, timecode.dropFrame()) |
                         bit(flagPositions(timecode.frameRate()).fieldPhase, timecode.fieldPhase());
    if (auto const* const extended = dynamic_cast<Utils::TimeCodeExtended const*>(&timecode))
        word |= extendedBits(*extended);
    ByteCoders::storeLittleEndian(word, out.bytes.data());
}

Utils::TimeCode readTimecode12M(Timecode12M const& in, unsigned char frameRate)
{
    auto const word = ByteCoders::loadLittleEndian<std::uint64_t>(in.bytes.data());
    return {frameRate, decoded(word, HOURS), decoded(word, MINUTES), decoded(word, SECONDS), decoded(word, FRAMES),
        isSet(word, DROP_FRAME), isSet(word, flagPositions(frameRate).fieldPhase)};
}

void writeTimecode331M(Timecode331M& out, Utils::TimeCode const& timecode)
{
    constexpr std::uint8_t TYPE_TIMECODE_12M = 0x81;
    out.type = TYPE_TIMECODE_12M;
    writeTimecode12M(out.timecode, timecode);
}

} // namespace Quorvel::GenericContainer
