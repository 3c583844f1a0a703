#pragma once

#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstdint>

namespace Quorvel::Metadata::Structural {
class GenericSoundEssenceDescriptor;
}

namespace Quorvel::Types {
class Timestamp;
}

namespace Quorvel::GenericContainer::Wave {

class WaveExtendedReader;

/// Describes PCM and A-law sound from a WAVE stream, counted in edit units.
///
/// Unless the sound is wrapped as AES3, a broadcast extension gives the package its creation date and, if it has one,
/// its UMID. Its texts go into a DMS-1 clip framework on a track of its own, and its coding history into a physical
/// source package that the sound track refers to.
class WaveMetadataCollector : public MetadataBuilder {
public:
    WaveMetadataCollector(Setup const& setup, Types::UniversalLabel const& essenceContainerLabel, bool wrapInAES3);

    /// Counts a unit that spans so many edit units. The first one makes the track and all other sets.
    void receiveHeaders(
        WaveExtendedReader const& reader, Templates::Rational<int> const& editRate, std::uint32_t editUnits);
    /// Asks for a generic sound descriptor in place of the WAVE one. It has no effect on sound that is wrapped as AES3.
    void forceGenericDescriptor(bool force) { forcedGeneric_ = force; }
    void finish() override;

private:
    template <typename Descriptor>
    Descriptor& createSoundDescriptor(KLV::Key const& key, WaveExtendedReader const& reader);
    void createDescriptor(WaveExtendedReader const& reader);
    void createAES3Descriptor(WaveExtendedReader const& reader);

    void parseBExtInfoMetadata(WaveExtendedReader const& reader);
    Types::Timestamp updateSourcePackage(WaveExtendedReader const& reader);
    void createClipFramework(WaveExtendedReader const& reader);
    void appendCodingHistory(WaveExtendedReader const& reader, Types::Timestamp const& created);
    void closeDescriptiveTrack();

    Types::UniversalLabel essenceContainerLabel_;
    bool wrapInAES3_;
    bool forcedGeneric_ = false;
    Metadata::Structural::TimelineTrack* physicalTrack_ = nullptr;
    Metadata::Structural::TimelineTrack* descriptiveTrack_ = nullptr;
};

} // namespace Quorvel::GenericContainer::Wave
