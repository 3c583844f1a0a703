#pragma once

#include <Quorvel/Templates/Rational.h>

#include <cstdint>

namespace Quorvel::Metadata {
class MetadataSet;
class PartitionMetadata;
} // namespace Quorvel::Metadata

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

struct MPEGHeaders;

/// The private item of the descriptor holds a layer header of at most this many bytes.
inline constexpr std::uint64_t MAX_LAYER_SIZE_IN_ITEM = 79;

/// Adds that item, which no dictionary knows, to the descriptor. It holds a video object start code and a layer header:
/// a fixed one if the headers ask for that and there is one for the rate and the pixels, and else the stream's own.
void addDecoderSpecificInfo(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet& descriptor,
    MPEGHeaders const& headers, Templates::Rational<int> const& editRate);

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
