#pragma once

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <memory>

namespace Quorvel::Metadata {
class MetadataSet;
class PartitionMetadata;
} // namespace Quorvel::Metadata

namespace Quorvel::XML {

/// Writes header metadata as RegXML (SMPTE ST 2001-1): the root set with all that it owns, without the properties that
/// the classes do not declare. The header metadata must have been read or built with the dictionary mxf_regxml.bin.
class RegXMLSerializer {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Borrows the set at which documents start, which belongs to the header metadata that `serialize` is given. With
    /// null, as at first, they start at the Preface.
    void setRootMetadataSet(Metadata::MetadataSet const* set) { rootSet_ = set; }

    /// Returns the document in UTF-8, without an XML declaration.
    ///
    /// Throws OperationNotAllowed for a dictionary that is not made for RegXML, and NotFound when there is no Preface
    /// to start at. What RegXML cannot express fails the whole document: a dark set throws InvalidElement, a reference
    /// to a missing set KeyNotFound, a value outside its enumeration InvalidValue, and a cycle of owners InvalidFormat.
    std::unique_ptr<DataIO::Slice> serialize(Metadata::PartitionMetadata const& metadata);

private:
    Metadata::MetadataSet const* rootSet_ = nullptr;
};

} // namespace Quorvel::XML
