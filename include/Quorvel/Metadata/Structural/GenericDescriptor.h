#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// GenericDescriptor describes the essence of a source package, or the thing that it was made from.
class GenericDescriptor : public TrackableMetadataSet {
public:
    using TrackableMetadataSet::TrackableMetadataSet;

    /// The locators name places to look for the essence, the best one first.
    unsigned int locatorsCount() const;
    Locator* locator(unsigned int index) const;
    void addLocator(unsigned int index, Locator const* locator);
    void removeLocator(unsigned int index);

    /// The sub-descriptors give details for which the descriptor itself has no properties.
    unsigned int linkedSubDescriptorsCount() const;
    SubDescriptor* linkedSubDescriptor(unsigned int index) const;
    void addLinkedSubDescriptor(unsigned int index, SubDescriptor const* descriptor);
    void removeLinkedSubDescriptor(unsigned int index);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
