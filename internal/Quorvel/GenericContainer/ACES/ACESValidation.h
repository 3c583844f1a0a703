#pragma once

namespace Quorvel::GenericContainer::ACES {

class ACESImageInformation;

/// Throws InvalidFormat for the first attribute that SMPTE ST 2065-4 requires and that is missing or has a value that
/// it does not allow. The attributes of the geometry are checked where they are used.
void validateRequiredAttributes(ACESImageInformation const& information);

/// Throws InvalidFormat when the size, the aspect ratio or the presence of alpha differs between two frames.
void validateBitstreamConsistency(ACESImageInformation const& previous, ACESImageInformation const& current);

} // namespace Quorvel::GenericContainer::ACES
