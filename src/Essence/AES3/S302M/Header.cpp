#include <Quorvel/Essence/AES3/S302M/Header.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <array>
#include <span>

namespace Quorvel::Essence::AES3::S302M {

namespace {

/// The place of a field in the header, which is read as one big-endian word.
struct Field {
    unsigned shift;
    std::uint32_t mask;

    std::uint32_t get(std::uint32_t word) const { return word >> shift & mask; }
    void set(std::uint32_t& word, std::uint32_t value) const { word = (word & ~(mask << shift)) | value << shift; }

    /// Stores the index that `value` has among the meanings of the field's codes, if it is there.
    void setCodeOf(std::uint32_t& word, std::uint8_t value, std::span<std::uint8_t const> meanings) const
    {
        auto const found = std::find(meanings.begin(), meanings.end(), value);
        if (found != meanings.end())
            set(word, static_cast<std::uint32_t>(found - meanings.begin()));
    }
};

constexpr Field AUDIO_PACKET_SIZE{16, 0xFFFF};
constexpr Field NUMBER_CHANNELS{14, 0x3};
constexpr Field CHANNEL_IDENTIFICATION{6, 0xFF};
constexpr Field BITS_PER_SAMPLE{4, 0x3};

constexpr std::array<std::uint8_t, 4> CHANNELS_BY_CODE{2, 4, 6, 8};
constexpr std::array<std::uint8_t, 3> BITS_BY_CODE{16, 20, 24};

} // namespace

Header::Header(std::uint8_t const* bytes) : word_(ByteCoders::loadBigEndian<std::uint32_t>(bytes)) {}

void Header::serialize(std::uint8_t* out) const { ByteCoders::storeBigEndian(word_, out); }

std::uint16_t Header::audioPacketSize() const { return static_cast<std::uint16_t>(AUDIO_PACKET_SIZE.get(word_)); }
void Header::audioPacketSize(std::uint16_t size) { AUDIO_PACKET_SIZE.set(word_, size); }

std::uint8_t Header::numberOfChannels() const { return CHANNELS_BY_CODE[NUMBER_CHANNELS.get(word_)]; }
void Header::numberOfChannels(std::uint8_t channels) { NUMBER_CHANNELS.setCodeOf(word_, channels, CHANNELS_BY_CODE); }

std::uint8_t Header::channelIdentification() const
{
    return static_cast<std::uint8_t>(CHANNEL_IDENTIFICATION.get(word_));
}
void Header::channelIdentification(std::uint8_t identification) { CHANNEL_IDENTIFICATION.set(word_, identification); }

std::uint8_t Header::bitsPerSample() const
{
    std::uint32_t const code = BITS_PER_SAMPLE.get(word_);
    if (code >= BITS_BY_CODE.size())
        QUORVEL_THROW(InvalidFormat, "AES3 S302M stream contains an invalid number of bits per sample");
    return BITS_BY_CODE[code];
}
void Header::bitsPerSample(std::uint8_t bits) { BITS_PER_SAMPLE.setCodeOf(word_, bits, BITS_BY_CODE); }

} // namespace Quorvel::Essence::AES3::S302M
