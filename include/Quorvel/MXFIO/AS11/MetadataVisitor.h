#pragma once

#include <Quorvel/Templates/SharedPtr.h>

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::MXFIO::AS11 {

/// A host implements this to have the last word on the header metadata of an AS-11 file.
class MetadataVisitor {
public:
    virtual ~MetadataVisitor() = default;

    /// Gets the header metadata after the writer has finished it, and before it is rewritten in the file.
    virtual void visit(Templates::SharedPtr<Metadata::PartitionMetadata> metadata) = 0;
};

} // namespace Quorvel::MXFIO::AS11
