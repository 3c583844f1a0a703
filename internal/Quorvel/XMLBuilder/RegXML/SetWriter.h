#pragma once

#include <Quorvel/XMLBuilder/DictionaryNames.h>
#include <Quorvel/XMLBuilder/SchemaOrder.h>
#include <Quorvel/XMLBuilder/XMLDocumentSerializer.h>

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::XMLBuilder::RegXML {

// The attributes "uid" and "escaped" have this namespace.
inline constexpr wchar_t REG_PREFIX[] = L"reg";
inline constexpr wchar_t REG_URI[] = L"http://www.smpte-ra.org/schemas/2001-2/2013/aaf";

/// Writes the sets of one RegXML document. It borrows the document and the header metadata.
class SetWriter {
public:
    SetWriter(XMLDocumentSerializer& document, Metadata::PartitionMetadata const& metadata);

    /// Writes the set, with all that it owns, into the element that is open.
    void write(Metadata::MetadataSet const& set);

    XMLDocumentSerializer& document() const { return document_; }
    Metadata::PartitionMetadata const& metadata() const { return metadata_; }

private:
    void startNode(MetaMetadata::PropertyMap const& entry);
    void writeUniqueID(Metadata::MetadataSet const& set);

    XMLDocumentSerializer& document_;
    Metadata::PartitionMetadata const& metadata_;
    DictionaryNames names_;
    SchemaOrder order_{SchemaOrder::NegativeIndexes::FIRST};
    unsigned int depth_ = 0;
    std::uint64_t setsWritten_ = 0;
};

} // namespace Quorvel::XMLBuilder::RegXML
