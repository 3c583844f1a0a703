#pragma once

#include <Quorvel/GenericContainer/S436M/S436MBaseAnalyzer.h>

namespace Quorvel::GenericContainer::S436M {

/// Carries the ancillary data packets of SMPTE ST 436 into a generic container.
class ANCPacketsAnalyzer : public S436MBaseAnalyzer {
public:
    using S436MBaseAnalyzer::S436MBaseAnalyzer;

    Types::UniversalLabel universalLabel() const override;
    unsigned char essenceElementType() const override;
    Metadata::Structural::FileDescriptor* createMetadataSet(Metadata::PartitionMetadata& metadata) override;
};

} // namespace Quorvel::GenericContainer::S436M
