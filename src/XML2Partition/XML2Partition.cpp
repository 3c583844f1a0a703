/*
 * Imports an XML document into the metadata of a partition and returns the sets that were read.
 * The entry points differ in how they load the document; importDocument then checks it and passes
 * its root to readSets. There the survey of the document comes before the first set is read.
 * Elements below the root that give no set are passed over, except for the floating container,
 * whose children are read as well.
 */
#include <Quorvel/XML2Partition/XML2Partition.h>

#include "SetReader.h"
#include "Survey.h"

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>
#include <Quorvel/XMLUtils/Documents.h>
#include <Quorvel/XMLUtils/Parser.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::XML2Partition {

using Metadata::MetadataSet;
using Metadata::PartitionMetadata;
using xercesc::DOMElement;

namespace {

using Sets = std::list<MetadataSet*>;

// A child that gives no set is kept as a dark set. It goes to the metadata and does not appear in
// `sets`.
void readFloatingSets(DOMElement const& container, SetReader& reader, PartitionMetadata& metadata, Sets& sets)
{
    for (auto const* child = container.getFirstElementChild(); child; child = child->getNextElementSibling()) {
        if (MetadataSet* const set = reader.read(*child))
            sets.push_back(set);
        else
            DarkSet(*child).addTo(metadata);
    }
}

Sets readSets(DOMElement const& root, DictionaryIndex& index, PartitionMetadata& metadata)
{
    // The survey runs while the reader's arguments are built, so the local tags it reserves are
    // taken before any set is made.
    SetReader reader(metadata, index, survey(root, index, metadata));
    Sets sets;
    for (auto const* child = root.getFirstElementChild(); child; child = child->getNextElementSibling()) {
        if (MetadataSet* const set = reader.read(*child))
            sets.push_back(set);
        else if (XMLBuilder::hasName(*child, XMLBuilder::Names::FLOATING_CONTAINER))
            readFloatingSets(*child, reader, metadata, sets);
    }
    return sets;
}

/// Imports the document that `load` returns, and releases it.
template <typename Load>
Sets importDocument(PartitionMetadata& metadata, Load load)
{
    // Loading happens inside this call too, so errors of the parser are translated like those of
    // the import.
    return XMLUtils::translateErrors([&] {
        DictionaryIndex index(metadata.partitionDictionary()->dictionary());
        // Released at the end of the scope, also after an exception, so nothing that is returned
        // may point into the document.
        XMLUtils::Released<xercesc::DOMDocument> const document(load());
        if (!document || !document->getDocumentElement())
            QUORVEL_THROW(ParseError, "The document has no root element");
        return readSets(*document->getDocumentElement(), index, metadata);
    });
}

} // namespace

// The metadata pointer must not be null: it is dereferenced before the file is loaded.
Sets getPartitionMetadataFromFile(wchar_t const* path, PartitionMetadata* partitionMetadata)
{
    return importDocument(*partitionMetadata, [&] {
        xercesc::DOMDocument* const document = XMLUtils::loadDocumentFromFile(path);
        // Throws here, with the path in the message, before importDocument would report a null
        // document as a ParseError.
        QUORVEL_ENFORCE(
            IOError, document, "document != 0", L"Couldn't load document from " + std::wstring(path) + L" file.");
        return document;
    });
}

Sets getPartitionMetadataFromBuffer(unsigned char const* bytes, unsigned int size, PartitionMetadata* partitionMetadata)
{
    return importDocument(*partitionMetadata, [&] { return XMLUtils::loadDocumentFromBuffer(bytes, size); });
}

Sets getPartitionMetadataFromString(std::wstring const& xml, PartitionMetadata* partitionMetadata)
{
    return importDocument(*partitionMetadata, [&] { return XMLUtils::loadDocumentFromText(xml.c_str()); });
}

} // namespace Quorvel::XML2Partition
