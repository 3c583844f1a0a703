#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Utils/SMPTETimeCode.h>

#include <array>
#include <cstdint>

namespace Quorvel::Essence::MPEG {

/// A time code as it stands in SMPTE 328M user data: the 64 bits of SMPTE 12M with a marker bit after every 16 of them,
/// and 4 zero bits.
struct S328M_TIME_CODE {
    std::array<std::uint8_t, 9> bytes{};

    friend bool operator==(S328M_TIME_CODE const&, S328M_TIME_CODE const&) = default;
};

/// These functions convert between that record and a time code. `thirtyFrameFamily` is true at 30000/1001, 30,
/// 60000/1001 and 60 frames per second. Only that family has drop frame, and its field phase stands in another bit.
namespace S328MHelpers {

/// The colour frame flag and the binary groups are ignored. Digits that stand for no frame throw InvalidValue.
Utils::TimeCode decodeS328MTimecode(
    S328M_TIME_CODE const& record, Templates::Rational<int> rate, bool thirtyFrameFamily);

/// The colour frame flag and the binary groups of the result are 0.
S328M_TIME_CODE encodeS328MTimecode(Utils::TimeCode const& timeCode, bool thirtyFrameFamily);

} // namespace S328MHelpers

} // namespace Quorvel::Essence::MPEG
