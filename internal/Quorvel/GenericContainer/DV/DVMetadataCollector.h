#pragma once

#include <Quorvel/GenericContainer/DV/DVInfo.h>
#include <Quorvel/GenericContainer/DV/DVListener.h>
#include <Quorvel/GenericContainer/MetadataBuilder.h>

#include <optional>

namespace Quorvel::GenericContainer::DV {

/// Describes a DV stream by its first picture: with a picture track and a CDCI descriptor and, if that picture has
/// sound, with a sound track and a sound descriptor too.
class DVMetadataCollector : public MetadataBuilder, public DVListener {
public:
    /// With `validate`, a picture whose raster, sampling or line system differs from the first's throws InvalidFormat.
    DVMetadataCollector(Setup const& setup, bool validate);

    void processEditUnit(DVInfo& info) override;

private:
    void createPictureDescriptor(DVInfo& info);
    void createSoundTrackAndDescriptor(DVInfo& info);
    void validateInfo(DVInfo& info) const;

    bool validate_;
    std::optional<DVInfo> referenceDVInfo_;
};

} // namespace Quorvel::GenericContainer::DV
