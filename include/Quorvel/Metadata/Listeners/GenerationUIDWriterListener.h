#pragma once

#include <Quorvel/Metadata/Listeners/ChangeRecorder.h>
#include <Quorvel/Types/UUID.h>

#include <optional>

namespace Quorvel::Metadata::Structural {
class Identification;
}

namespace Quorvel::Metadata::Listeners {

/// GenerationUIDWriterListener lets all sets that have changed refer to the Identification of the application that has
/// changed them.
class GenerationUIDWriterListener final : public ChangeRecorder {
public:
    /// Sets the Identification, one of the same partition, for all further commits. Without one, the next commit adds a
    /// new one to the preface.
    void setIdentification(Structural::Identification const* identification);
    void reset() { identification_.reset(); }

    void createdMetadataSet(MetadataSet* set) override;

private:
    void mark(PartitionMetadata& metadata, std::vector<MetadataSet*> const& changedSets) override;

    std::optional<Types::UUID> identification_; // its InstanceUID
};

} // namespace Quorvel::Metadata::Listeners
