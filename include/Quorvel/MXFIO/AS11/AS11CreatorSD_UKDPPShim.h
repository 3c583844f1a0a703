#pragma once

#include <Quorvel/MXFIO/AS11/AS11Creator_SD.h>

namespace Quorvel::MXFIO::AS11 {

/// Writes an AS-11 SD file for the UK DPP: it lists their scheme, and its timecodes start at 09:58:00:00. The
/// constructors are those of `AS11Creator_SD`, which says what options an analyzer needs.
class AS11CreatorSD_UKDPPShim : public AS11Creator_SD {
public:
    AS11CreatorSD_UKDPPShim(Templates::SharedPtr<DataIO::SliceSource> video,
        Templates::SharedPtr<DataIO::RandomAccessDataSink> sink,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);
    AS11CreatorSD_UKDPPShim(Templates::SharedPtr<GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer> video,
        Templates::SharedPtr<DataIO::RandomAccessDataSink> sink,
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary);

    Templates::SharedPtr<Metadata::PartitionMetadata> createStructuralMetadata() override;
};

} // namespace Quorvel::MXFIO::AS11
