#pragma once

#include <Quorvel/Essence/ProRes/ProResTypes.h>

#include <optional>

namespace Quorvel::GenericContainer::ProRes {

/// The syntax structures of one frame, as the analyzer has read them.
struct ProResFrameData {
    Essence::ProRes::Frame frame;
    Essence::ProRes::FrameHeader header;
    Essence::ProRes::Picture firstPicture;
    /// Only an interlaced frame has a second picture.
    std::optional<Essence::ProRes::Picture> secondPicture;
};

} // namespace Quorvel::GenericContainer::ProRes
