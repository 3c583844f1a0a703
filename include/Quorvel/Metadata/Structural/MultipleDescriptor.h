/*
 * Keeps an indexed list of file descriptors and is a FileDescriptor itself, so it can stand
 * wherever a single one is expected.
 */
#pragma once

#include <Quorvel/Metadata/Structural/FileDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// MultipleDescriptor describes essence with many tracks, by one descriptor for each.
class MultipleDescriptor : public FileDescriptor {
public:
    MultipleDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    unsigned int subDescriptorsCount() const;
    // Even a const MultipleDescriptor hands out a descriptor that the caller can change.
    FileDescriptor* subDescriptor(unsigned int index) const;
    void addSubDescriptor(unsigned int index, FileDescriptor const* descriptor);
    void removeSubDescriptor(unsigned int index);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
