#pragma once

#include "SequenceProperties.h"

#include <optional>

namespace Quorvel::Metadata::Structural {
class GenericPictureEssenceDescriptor;
}

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Follows the video signal type of a stream. A property whose value changes within the stream is taken out of the
/// descriptor, as no value holds for all pictures.
class ColourSignal {
public:
    /// Takes the next SPS, and tells whether the descriptor must be written anew.
    bool receive(SequenceParameterSet const& sps);
    /// Writes the reference levels and the colour labels into a CDCI or RGBA descriptor.
    void describe(
        Metadata::Structural::GenericPictureEssenceDescriptor& descriptor, SequenceProperties const& sequence) const;

    bool operator==(ColourSignal const&) const = default;

private:
    // Each of these is unset until the stream gives it, and -1 once it has changed.
    std::optional<int> fullRange_;
    std::optional<int> primaries_;
    std::optional<int> transfer_;
    std::optional<int> matrix_;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
