#pragma once

#include <Quorvel/GenericContainer/MetadataBuilder.h>

namespace Quorvel::GenericContainer::S436M {

class S436MBaseAnalyzer;

/// Describes ANC or VBI data. Nothing in the descriptor depends on the essence, so the constructor makes all sets.
class S436MMetadataCollector final : public MetadataBuilder {
public:
    S436MMetadataCollector(Setup const& setup, S436MBaseAnalyzer& owner);

    void incrementPositionCounter() { ++positionCounter_; }
    /// Writes the number of edit units as the duration, also in place of one that was announced.
    void finish() override;

private:
    S436MBaseAnalyzer& owner_;
    Metadata::Structural::FileDescriptor* descriptor_;
    long long positionCounter_ = 0;
};

} // namespace Quorvel::GenericContainer::S436M
