#pragma once

#include <Quorvel/Essence/AES3/ChannelStatus.h>
#include <Quorvel/Essence/Wave/PCMInfo.h>

#include <compare>
#include <cstdint>
#include <tuple>

namespace Quorvel::Essence::AES3 {

/// Describes an AES3 stream: its PCM format and what its channel status says, in the raw values of that block.
struct AES3Info : Wave::PCMInfo {
    static constexpr std::uint8_t NO_DATA_TYPE = 0xFF;

    /// Is true when the sampling frequency is not locked.
    bool lockIndication = false;
    ChannelStatus::UseOfAuxiliarySampleBits useOfAuxiliarySampleBits{};
    ChannelStatus::ChannelMode channelMode{};
    ChannelStatus::AudioSignalEmphasis audioSignalEmphasis{};
    ChannelStatusDataFormat channelStatusData{};
    /// The SMPTE 338M data type of the bursts that the stream carries in place of PCM.
    std::uint8_t dataType = NO_DATA_TYPE;

    /// Comparisons go field by field, and leave out `channelStatusData` and `dataType`.
    friend std::strong_ordering operator<=>(AES3Info const& a, AES3Info const& b)
    {
        auto const compared = [](AES3Info const& info) {
            return std::tie(static_cast<PCMInfo const&>(info), info.lockIndication, info.useOfAuxiliarySampleBits,
                info.channelMode, info.audioSignalEmphasis);
        };
        return compared(a) <=> compared(b);
    }
    friend bool operator==(AES3Info const& a, AES3Info const& b) { return std::is_eq(a <=> b); }
};

} // namespace Quorvel::Essence::AES3
