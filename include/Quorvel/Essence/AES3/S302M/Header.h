#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <cstddef>
#include <cstdint>

namespace Quorvel::Essence::AES3::S302M {

/// The four bytes in front of the samples of a SMPTE 302M packet.
class Header {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Makes a header of zeros: no payload, two channels of 16 bits.
    Header() = default;
    explicit Header(std::uint8_t const* bytes);

    static constexpr std::size_t size() { return 4; }
    void serialize(std::uint8_t* out) const;

    /// The bytes of payload that follow the header.
    std::uint16_t audioPacketSize() const;
    void audioPacketSize(std::uint16_t size);
    std::uint8_t numberOfChannels() const;
    /// Ignores any number but 2, 4, 6 and 8.
    void numberOfChannels(std::uint8_t channels);
    std::uint8_t channelIdentification() const;
    void channelIdentification(std::uint8_t identification);
    /// Throws InvalidFormat when the header has the reserved code.
    std::uint8_t bitsPerSample() const;
    /// Ignores any number but 16, 20 and 24.
    void bitsPerSample(std::uint8_t bits);

private:
    std::uint32_t word_ = 0;
};

} // namespace Quorvel::Essence::AES3::S302M
