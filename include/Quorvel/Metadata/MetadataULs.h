#pragma once

#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::Metadata {

/// The labels of the properties that the sets themselves depend on.
struct MetadataULs {
    /// The label of no property.
    static Types::UniversalLabel const& null();
    static Types::UniversalLabel const& instanceUID();
    static Types::UniversalLabel const& thisGenerationUID();
    static Types::UniversalLabel const& trackID();
    static Types::UniversalLabel const& packageUID();
    static Types::UniversalLabel const& linkedPackageUID();
    static Types::UniversalLabel const& packages();
};

} // namespace Quorvel::Metadata
