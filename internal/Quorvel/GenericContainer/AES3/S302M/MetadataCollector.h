#pragma once

#include <Quorvel/Essence/AES3/AES3Info.h>
#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstdint>

namespace Quorvel::GenericContainer::AES3::S302M {

/// Describes the sound of a SMPTE 302M stream with an AES3 descriptor, and counts it in edit units.
class MetadataCollector : public MetadataBuilder {
public:
    MetadataCollector(Setup const& setup, Types::UniversalLabel const& label);

    /// Counts a unit that spans so many edit units. The first one counts at least 1, and makes the track and the
    /// descriptor.
    void processEditUnit(
        Essence::AES3::AES3Info const& info, Templates::Rational<int> const& editRate, std::uint32_t editUnitCount);

private:
    void createDescriptors(Essence::AES3::AES3Info const& info);

    Types::UniversalLabel label_;
};

} // namespace Quorvel::GenericContainer::AES3::S302M
