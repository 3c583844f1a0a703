#pragma once

#include <Quorvel/Essence/JPEG2000/JPEG2000Types.h>
#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>

#include <cstdint>

/// What follows from the profile that a codestream declares in its Rsiz.
namespace Quorvel::GenericContainer::JPEG2000 {

bool isCinemaProfile(std::uint16_t rSiz);

/// Throws InvalidFormat for an IMF profile with a main level or a sub-level that does not exist.
Types::UniversalLabel pictureEssenceCodingOf(std::uint16_t rSiz);

/// Throws InvalidFormat for the first constraint of SMPTE ST 429-4 that a codestream breaks.
void validateSmpte429EssenceConstrains(
    Essence::JPEG2000::ImageTileSize const& siz, JPEG2000EssenceAnalyzer::ColorSpace colorSpace);

} // namespace Quorvel::GenericContainer::JPEG2000
