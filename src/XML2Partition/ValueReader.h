#pragma once

#include <Quorvel/Types/Collection.h>
#include <Quorvel/Types/UUID.h>
#include <Quorvel/XMLUtils/Xerces.h>

#include <memory>
#include <string>

namespace Quorvel::MetaMetadata {
class MetaCollectionElement;
}

// The values of the library's own XML form, in both of its vocabularies.
namespace Quorvel::XML2Partition {

/// Returns null for a type that has no form, and for an empty element unless its type is one of texts or bytes.
std::unique_ptr<Types::SimpleDataType> readValue(
    Types::Identifiers::Identifier type, xercesc::DOMElement const& element);

/// Makes an item of each child element that gives a value. The items are no references.
std::unique_ptr<Types::Collection> readCollection(
    MetaMetadata::MetaCollectionElement const& definition, xercesc::DOMElement const& element);

/// Returns an array or a batch, as the property asks for, without items.
std::unique_ptr<Types::Collection> emptyCollection(MetaMetadata::MetaCollectionElement const& definition);

/// Takes the dotted form and the URN.
Types::UUID readUUID(std::u16string const& text);

} // namespace Quorvel::XML2Partition
