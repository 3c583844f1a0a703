#pragma once

#include <Quorvel/GenericContainer/S436M/S436MBaseAnalyzer.h>

namespace Quorvel::GenericContainer::S436M {

/// Carries the lines of the vertical blanking interval of SMPTE ST 436 into a generic container.
class VBIDataAnalyzer : public S436MBaseAnalyzer {
public:
    using S436MBaseAnalyzer::S436MBaseAnalyzer;

    Types::UniversalLabel universalLabel() const override;
    unsigned char essenceElementType() const override;
    Metadata::Structural::FileDescriptor* createMetadataSet(Metadata::PartitionMetadata& metadata) override;
};

} // namespace Quorvel::GenericContainer::S436M
