#pragma once

#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::GenericContainer::ACES {

class ACESImageInformation;

/// Describes an ACES stream by its first frame, with an RGBA descriptor.
class ACESMetadataCollector : public MetadataBuilder {
public:
    ACESMetadataCollector(Setup const& setup, Types::UniversalLabel const& essenceContainer);

    /// Throws InvalidFormat when the first frame's geometry makes no sense, or its display window is larger than its
    /// data window.
    void processEditUnit(ACESImageInformation const& image, Templates::Rational<int> const& editRate);

private:
    Types::UniversalLabel essenceContainer_;
};

} // namespace Quorvel::GenericContainer::ACES
