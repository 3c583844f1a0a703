#pragma once

#include <Quorvel/Metadata/Listeners/ChangeRecorder.h>
#include <Quorvel/Types/UUID.h>

#include <optional>

namespace Quorvel::Metadata::Structural {
class Identification;
}

namespace Quorvel::Metadata::Listeners {

/// GenerationUIDWriterListener lets all sets that have changed refer to the Identification of the application that has
/// changed them. A host adds it before the changes and calls `commit` after them.
class GenerationUIDWriterListener final : public ChangeRecorder {
public:
    /// Sets the Identification for all further commits. It belongs to the same partition, and the host has filled it
    /// and added it to the preface. Without one, the next commit adds a new one that names nobody, so that the header
    /// metadata lacks required properties.
    void setIdentification(Structural::Identification const* identification);
    void reset() { identification_.reset(); }

    void createdMetadataSet(MetadataSet* set) override;

private:
    void mark(PartitionMetadata& metadata, std::vector<MetadataSet*> const& changedSets) override;

    std::optional<Types::UUID> identification_; // its InstanceUID
};

} // namespace Quorvel::Metadata::Listeners
