#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Utils/SMPTETimeCode.h>

#include <cstdint>
#include <optional>

namespace Quorvel::GenericContainer {

/// The bits of the flags of an index entry (SMPTE ST 377-1).
namespace IndexFlags {
/// Decoding can start here. The I picture of an open GOP does not have this flag, since the B pictures that are stored
/// behind it and shown before it need the GOP before.
inline constexpr unsigned char RANDOM_ACCESS = 0x80;
inline constexpr unsigned char SEQUENCE_HEADER = 0x40;
inline constexpr unsigned char FORWARD_PREDICTION = 0x20;
inline constexpr unsigned char BACKWARD_PREDICTION = 0x10;
inline constexpr unsigned char PREDICTION = FORWARD_PREDICTION | BACKWARD_PREDICTION;
inline constexpr unsigned char OFFSETS_OUT_OF_RANGE = 0x08;
/// These bits have the meaning that the mapping of the essence gives them.
inline constexpr unsigned char MAPPING = 0x0F;
} // namespace IndexFlags

/// What an analyzer knows about the index entry of an edit unit. The container derives the offsets that are not given
/// from the prediction flags, if the essence has temporal dependencies.
struct IndexParameters {
    /// The position at which the picture is shown, counted within its group of pictures.
    signed char temporalReference = 0;
    unsigned char flags = IndexFlags::RANDOM_ACCESS;
    std::optional<signed char> temporalOffset;
    std::optional<signed char> keyFrameOffset;
    /// Sound of which each sample frame has this many bytes can be cut between any two of them, so a clip that has it
    /// in units of several edit units is still indexed by the edit unit. 0 stands for essence that cannot be cut.
    std::uint64_t sampleFrameSize = 0;
};

/// One edit unit of essence, as an analyzer hands it out. It owns its slices, so it is moved or cloned.
struct EditUnit {
    /// False means that there is no edit unit.
    bool valid = false;
    DataIO::Chain data;
    /// The duration is in seconds.
    Templates::Rational<int> duration;
    /// The number of input bytes that were passed over or rejected while this unit was read.
    unsigned long long skippedByteCount = 0;
    /// The timecode is undefined when the essence carries none.
    Utils::TimeCode timecode;
    IndexParameters index;

    /// Returns a unit that views the same bytes.
    EditUnit clone() const { return {valid, data.clone(), duration, skippedByteCount, timecode, index}; }
};

} // namespace Quorvel::GenericContainer
