#pragma once

#include <Quorvel/Utils/BitField.h>

#include <cstdint>

namespace Quorvel::DataIO {
class BitSliceReader;
}

/// The syntax structures of ITU-T H.264. Their members have the names of the standard's syntax elements. An element
/// that the stream leaves out is 0, not the value that the standard infers, and an absent part is an empty pointer.
/// Loading throws InvalidFormat for a value that does not fit its member, and NotEnoughData when the stream ends; a
/// structure whose load failed must not be used.
namespace Quorvel::Essence::MPEG::AVC {

// These stand for the standard's descriptors u(n), ue(v) and se(v). The number is the width of the value in bits.
using Flag = Utils::Flag;
template <unsigned int BITS>
using U8 = Utils::BitField<std::uint8_t, BITS>;
using U16 = Utils::BitField<std::uint16_t, 16>;
using U32 = Utils::BitField<std::uint32_t, 32>;
using U64 = Utils::BitField<std::uint64_t, 64>;
using UE8 = Utils::ExpGolombBitField<std::uint8_t>;
using UE16 = Utils::ExpGolombBitField<std::uint16_t>;
using UE32 = Utils::ExpGolombBitField<std::uint32_t>;
using SE8 = Utils::SignedExpGolombBitField<std::int8_t>;
using SE32 = Utils::SignedExpGolombBitField<std::int32_t>;

} // namespace Quorvel::Essence::MPEG::AVC
