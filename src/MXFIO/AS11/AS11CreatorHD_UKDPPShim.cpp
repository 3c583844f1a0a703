/*
 * Extends the HD writer for the UK DPP shim. Both constructors pass the finished base object to
 * startAtLineUp, and the structural metadata gets the UKDPP scheme on top of the AS-11 ones.
 */
#include <Quorvel/MXFIO/AS11/AS11CreatorHD_UKDPPShim.h>

#include "UKDPP.h"

#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>

namespace Quorvel::MXFIO::AS11 {

using Templates::SharedPtr;

AS11CreatorHD_UKDPPShim::AS11CreatorHD_UKDPPShim(SharedPtr<DataIO::SliceSource> video,
    SharedPtr<DataIO::RandomAccessDataSink> sink, SharedPtr<MetaMetadata::Dictionary> dictionary)
    : AS11Creator_HD(std::move(video), std::move(sink), std::move(dictionary))
{
    startAtLineUp(*this);
}

AS11CreatorHD_UKDPPShim::AS11CreatorHD_UKDPPShim(SharedPtr<GenericContainer::MPEG::AVC::AVCEssenceAnalyzer> video,
    SharedPtr<DataIO::RandomAccessDataSink> sink, SharedPtr<MetaMetadata::Dictionary> dictionary)
    : AS11Creator_HD(std::move(video), std::move(sink), std::move(dictionary))
{
    startAtLineUp(*this);
}

SharedPtr<Metadata::PartitionMetadata> AS11CreatorHD_UKDPPShim::createStructuralMetadata()
{
    auto metadata = AS11Creator_HD::createStructuralMetadata();
    // The base call must come first: before the metadata exists, addScheme would start the build
    // itself.
    addScheme(Metadata::AS11::UKDPPMetadataKeys::udkpp_scheme());
    return metadata;
}

} // namespace Quorvel::MXFIO::AS11
