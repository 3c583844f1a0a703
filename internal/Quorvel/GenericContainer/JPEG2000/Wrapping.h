#pragma once

#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>

namespace Quorvel::GenericContainer::JPEG2000 {

/// How the codestreams of a stream make frames and edit units.
struct Wrapping {
    using Analyzer = JPEG2000EssenceAnalyzer;
    using FrameLayoutModes = Metadata::Structural::FrameLayoutModes;

    /// Changes the scheme and, if the standard defines it, all that follows from it.
    void choose(Analyzer::WrappingScheme newScheme);

    bool hasDefinedScheme() const
    {
        return scheme >= Analyzer::FRAME_WRAPPING && scheme <= Analyzer::PROGRESSIVE_FRAME_WRAPPING;
    }
    /// Tells whether the label of the scheme counts fields rather than frames.
    bool hasFieldRate() const
    {
        return scheme == Analyzer::INTERLACED_FIELD_PER_PACKET || scheme == Analyzer::FIELD_WRAPPING;
    }
    /// Tells whether each codestream is a field.
    bool isFieldBased() const
    {
        return frameLayout >= FrameLayoutModes::SeparateFields && frameLayout <= FrameLayoutModes::MixedFields;
    }
    unsigned char codestreamsPerEditUnit() const { return scheme == Analyzer::INTERLACED_FRAME_PER_PACKET ? 2 : 1; }
    Types::UniversalLabel essenceContainer() const;

    Analyzer::WrappingScheme scheme = Analyzer::FRAME_WRAPPING;
    FrameLayoutModes frameLayout = FrameLayoutModes::FullFrame;
    /// The version of the register that first had the label of the scheme.
    std::uint8_t labelVersion = 0x07;
};

} // namespace Quorvel::GenericContainer::JPEG2000
