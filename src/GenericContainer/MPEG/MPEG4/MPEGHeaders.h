#pragma once

#include <Quorvel/Essence/MPEG/MPEG4/MPEG4Types.h>
#include <Quorvel/Essence/MPEG/MPEG4/VideoObjectLayer.h>
#include <Quorvel/Essence/MPEG/MPEG4/VideoObjectPlane.h>
#include <Quorvel/Templates/Rational.h>

#include <optional>

namespace Quorvel::GenericContainer::MPEG::MPEG4 {

/// The latest header of each kind. Those of the group and of the plane belong to one edit unit.
struct MPEGHeaders {
    /// Forgets what belongs to one edit unit only.
    void reset();

    /// Returns the pictures per second of the layer. Throws InvalidFormat when it has a resolution of 0.
    Templates::Rational<int> frameRate() const;
    /// Returns the width of a pixel over its height, or nothing when the layer does not give a valid one.
    std::optional<Templates::Rational<int>> pixelAspectRatio() const;

    /// These are the bytes of the headers that go into the edit unit.
    DataIO::Chain storedBytes;
    Essence::MPEG::MPEG4::VisualObjectSequence visualObjectSequence;
    Essence::MPEG::MPEG4::VisualObject visualObject;
    /// The bytes of the layer reach up to the next start code.
    Essence::MPEG::MPEG4::VideoObjectLayer videoObjectLayer;
    std::optional<Essence::MPEG::MPEG4::GroupOfVideoObjectPlane> groupOfVideoObjectPlane;
    std::optional<Essence::MPEG::MPEG4::VideoObjectPlane> videoObjectPlane;

    /// This is the option `decoderSonySpecificInfo` of the analyzer.
    bool decoderSpecificInfo = false;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG4
