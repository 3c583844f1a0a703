#pragma once

#include <Quorvel/MXFIO/AS11/AS11Creator_HD.h>

namespace Quorvel::MXFIO::AS11 {

/// Writes an AS-11 HD file for the UK DPP: it lists their scheme, and its timecodes start at 09:58:00:00. The
/// constructors are those of `AS11Creator_HD`, which says what options an analyzer needs.
class AS11CreatorHD_UKDPPShim : public AS11Creator_HD {
public:
    AS11CreatorHD_UKDPPShim(Templates::SharedPtr<DataIO::SliceSource> video,
        Templates::SharedPtr<DataIO::RandomAccessDataSink> sink,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);
    AS11CreatorHD_UKDPPShim(Templates::SharedPtr<GenericContainer::MPEG::AVC::AVCEssenceAnalyzer> video,
        Templates::SharedPtr<DataIO::RandomAccessDataSink> sink,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);

    Templates::SharedPtr<Metadata::PartitionMetadata> createStructuralMetadata() override;
};

} // namespace Quorvel::MXFIO::AS11
