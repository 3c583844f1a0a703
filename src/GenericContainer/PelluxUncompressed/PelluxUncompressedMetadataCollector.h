#pragma once

#include "PictureFormat.h"
#include <Quorvel/GenericContainer/PictureCollector.h>

namespace Quorvel::GenericContainer::PelluxUncompressed {

/// Describes a stream of uncompressed pictures by its first frame, and counts the others.
class PelluxUncompressedMetadataCollector : public PictureCollector {
public:
    using PictureCollector::PictureCollector;

    /// `header` is that of the VC-3 frame beside the planes, or null. Throws as pictureFormatOf does.
    void processEditUnit(std::vector<PelluxPacked::PlaneInfo> const& planes, VC3::VC3Header const* header);
};

} // namespace Quorvel::GenericContainer::PelluxUncompressed
