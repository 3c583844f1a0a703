#pragma once

#include <Quorvel/GenericContainer/DV/DVInfo.h>
#include <Quorvel/GenericContainer/DV/DVPacks.h>

#include <cstdint>
#include <optional>

/// What the header block and the packs of a channel frame mean. Each function stores in a DVInfo, or returns, the
/// parameters that one of them states, and relies on those that the functions declared before it have stored.
namespace Quorvel::GenericContainer::DV {

/// The sound of one channel frame.
struct AudioFormat {
    NUMBER_OF_AUDIOCHANNELS_PER_BLOCK channelsPerBlock;
    std::uint32_t samplingRate;
    std::uint32_t sampleCount;
    std::uint32_t quantizationBits;
};

inline bool is625Lines(DVInfo const& info) { return info.getSourceCoding() == SOURCE_CODING_625_50; }

/// Reads the variant and the line system. Mixed application IDs throw InvalidFormat when `validate` is set, and count
/// as IEC 61834 otherwise.
void parseHeader(HeaderBlock const& header, bool validate, DVInfo& info);
void parseSignalType(VAUXSourcePack const& pack, DVInfo& info);
void parseInterlaceFlag(VAUXSourceControlPack const& pack, DVInfo& info);
void parseAspectRatio(VAUXSourceControlPack const& pack, DVInfo& info);
void parseChannelNumber(HeaderBlock const& header, DVInfo& info);

/// The edit rate that a valid pack states for a 720p picture in native mode, if it does.
std::optional<Templates::Rational<int>> nativeEditRate(NativeModePack const& pack, DVInfo const& info);
/// The edit rate of the video signal. Throws InvalidFormat when the signal type is unknown.
Templates::Rational<int> signalEditRate(DVInfo const& info);

/// Ignores a pack that holds no timecode. Digits that stand for no frame throw InvalidValue when `validate` is set.
void parseTimecode(TimecodePack const& pack, bool validate, DVInfo& info);

/// Returns nothing for a pack that is empty, has a reserved code, or claims more samples than a channel frame holds.
std::optional<AudioFormat> parseAudioSourcePack(AAUXSourcePack const& pack, DVInfo const& info);

} // namespace Quorvel::GenericContainer::DV
