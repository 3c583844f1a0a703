#pragma once

#include <Quorvel/Essence/AES3/S302M/Header.h>
#include <Quorvel/Essence/Audio/Samples.h>
#include <Quorvel/Templates/Enforcement.h>

#include <array>
#include <cstddef>
#include <cstdint>

namespace Quorvel::Essence::AES3::S302M {

/// One AES3 subframe: a sample, aligned to the top of 24 bits, and its V, U and C bits.
struct Subframe {
    std::uint32_t sample = 0;
    bool invalid = false;
    bool user = false;
    bool channelStatus = false;
};

/// The subframes of two channels at one moment.
struct SamplePair {
    Subframe first;
    Subframe second;
    /// The F bit: a channel status block starts here, in both channels.
    bool blockStart = false;
};

/// The bytes of one sample frame in the payload of a packet.
inline std::size_t frameSize(Header const& header)
{
    return (header.bitsPerSample() + 4u) * header.numberOfChannels() / 8;
}

inline constexpr auto REVERSED_BITS = [] {
    std::array<std::uint8_t, 256> table{};
    for (unsigned byte = 0; byte < table.size(); ++byte) {
        for (unsigned bit = 0; bit < 8; ++bit)
            table[byte] |= static_cast<std::uint8_t>((byte >> bit & 1) << (7 - bit));
    }
    return table;
}();

/// Packs and unpacks pairs of 16, 20 or 24 bits. SMPTE 302M fills each byte from its most significant bit with the bits
/// in the order in which AES3 sends them, so with every byte reversed a pair is one little-endian number.
template <unsigned Bits>
class PairCodec {
    static constexpr unsigned V_BIT = Bits;
    static constexpr unsigned U_BIT = Bits + 1;
    static constexpr unsigned C_BIT = Bits + 2;
    static constexpr unsigned F_BIT = Bits + 3;
    static constexpr unsigned SUBFRAME_BITS = Bits + 4;
    static constexpr unsigned UNUSED_SAMPLE_BITS = Audio::AES3_SAMPLE_BITS - Bits;

public:
    /// The bytes of a sample as PCM, and those of a packed pair.
    static constexpr unsigned PCM_SAMPLE_SIZE = (Bits + 7) / 8;
    static constexpr std::size_t SIZE = 2 * SUBFRAME_BITS / 8;

    static SamplePair decode(std::uint8_t const* in)
    {
        std::uint64_t bits = 0;
#pragma GCC unroll 7
        for (std::size_t i = 0; i < SIZE; ++i)
            bits |= std::uint64_t{REVERSED_BITS[in[i]]} << 8 * i;
        return {unpack(bits), unpack(bits >> SUBFRAME_BITS), isSet(bits, F_BIT)};
    }

    static void encode(SamplePair const& pair, std::uint8_t* out)
    {
        std::uint64_t const bits =
            pack(pair.first) | std::uint64_t{pair.blockStart} << F_BIT | pack(pair.second) << SUBFRAME_BITS;
#pragma GCC unroll 7
        for (std::size_t i = 0; i < SIZE; ++i)
            out[i] = REVERSED_BITS[bits >> 8 * i & 0xFF];
    }

private:
    static bool isSet(std::uint64_t bits, unsigned index) { return bits >> index & 1; }

    static Subframe unpack(std::uint64_t bits)
    {
        return {static_cast<std::uint32_t>(bits << UNUSED_SAMPLE_BITS) & Audio::AES3_SAMPLE_MASK, isSet(bits, V_BIT),
            isSet(bits, U_BIT), isSet(bits, C_BIT)};
    }

    static std::uint64_t pack(Subframe const& subframe)
    {
        return subframe.sample >> UNUSED_SAMPLE_BITS | std::uint64_t{subframe.invalid} << V_BIT |
               std::uint64_t{subframe.user} << U_BIT | std::uint64_t{subframe.channelStatus} << C_BIT;
    }
};

/// Calls `action` with the PairCodec for the samples of a packet.
template <typename Action>
void withPairCodec(Header const& header, Action&& action)
{
    switch (header.bitsPerSample()) {
    case 16:
        return action(PairCodec<16>());
    case 20:
        return action(PairCodec<20>());
    default:
        return action(PairCodec<24>());
    }
}

/// Throws NotImplemented for 20-bit packets, which the converters from and to SMPTE 302M do not take.
inline void refuse20Bits(unsigned bitsPerSample)
{
    if (bitsPerSample == 20)
        QUORVEL_THROW(NotImplemented, "AES3 source still does not support 20 bit per sample.");
}

} // namespace Quorvel::Essence::AES3::S302M
