/*
 * Extends the SD writer for the UK DPP shim. Both constructors pass the finished base object to
 * startAtLineUp, and building the structural metadata also adds the UKDPP scheme.
 */
#include <Quorvel/MXFIO/AS11/AS11CreatorSD_UKDPPShim.h>

#include "UKDPP.h"

#include <Quorvel/Metadata/AS11/UKDPPMetadataKeys.h>

namespace Quorvel::MXFIO::AS11 {

using Templates::SharedPtr;

AS11CreatorSD_UKDPPShim::AS11CreatorSD_UKDPPShim(SharedPtr<DataIO::SliceSource> video,
    SharedPtr<DataIO::RandomAccessDataSink> sink, SharedPtr<MetaMetadata::Dictionary> dictionary)
    : AS11Creator_SD(std::move(video), std::move(sink), std::move(dictionary))
{
    startAtLineUp(*this);
}

AS11CreatorSD_UKDPPShim::AS11CreatorSD_UKDPPShim(
    SharedPtr<GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer> video,
    SharedPtr<DataIO::RandomAccessDataSink> sink, SharedPtr<MetaMetadata::Dictionary> dictionary)
    : AS11Creator_SD(std::move(video), std::move(sink), std::move(dictionary))
{
    startAtLineUp(*this);
}

SharedPtr<Metadata::PartitionMetadata> AS11CreatorSD_UKDPPShim::createStructuralMetadata()
{
    // This throws while WAVE streams still wait for generateS331Track, and then no scheme is
    // added. It must precede addScheme, which needs the built metadata.
    auto metadata = AS11Creator_SD::createStructuralMetadata();
    addScheme(Metadata::AS11::UKDPPMetadataKeys::udkpp_scheme());
    return metadata;
}

} // namespace Quorvel::MXFIO::AS11
