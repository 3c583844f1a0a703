/*
 * Creates metadata sets from the elements of a document. Reading a set makes it from its class,
 * then takes in its attributes, its child elements and its extension container, in this order. A
 * reference property leads back to read for each set nested in it, so the depth of the document
 * becomes recursion. The new InstanceUIDs and the replaced local tags are kept in the reader, so
 * the sets of an import have to go through the same one for their links and tags to agree.
 */
#include "SetReader.h"

#include "ValueReader.h"

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/AllowedReferences.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <xercesc/dom/DOMElement.hpp>

namespace Quorvel::XML2Partition {

using namespace Metadata;
using xercesc::DOMElement;
namespace Names = XMLBuilder::Names;

namespace {

// The cast is unchecked, so `list` must be an element whose definition is that of a collection.
MetaMetadata::MetaCollectionElement const& definitionOfList(Element const& list)
{
    return static_cast<MetaMetadata::MetaCollectionElement const&>(*list.metaElement());
}

bool isMisplaced(Element const& property)
{
    return exactly<MetaMetadata::MisplacedAttribute>(property.metaAttribute().get());
}

} // namespace

SetReader::SetReader(PartitionMetadata& metadata, DictionaryIndex& index, ReferenceMap identities)
    : metadata_(metadata),
      index_(index),
      identities_(std::move(identities))
{
}

MetadataSet* SetReader::read(DOMElement const& element)
{
    MetaMetadata::MetaMetadataSet const* const setClass = index_.findClass(element);
    if (!setClass)
        return nullptr;
    MetadataSet& set = *metadata_.createMetadataSet(setClass->key());
    // The attributes are read first, as an argument of the call, so that a child element for the
    // same property is ignored.
    readProperties(set, element, readAttributes(set, element));
    if (DOMElement const* const container = XMLBuilder::findChild(element, Names::EXTENSION_CONTAINER))
        readExtensions(set, *container);
    return &set;
}

/// Returns the properties that the attributes have given.
SetReader::Definitions SetReader::readAttributes(MetadataSet& set, DOMElement const& element)
{
    Definitions given;
    if (auto const instanceUID = index_.findIdentifier(element, Names::INSTANCE_UID)) {
        readInstanceUID(set, *instanceUID);
        given.push_back(set.find(MetadataULs::instanceUID())->metaElement());
    }
    if (auto const generationUID = index_.findIdentifier(element, Names::GENERATION_UID)) {
        // A set without this property, or with one that is not simple, ignores the attribute. The
        // property is then not reported as given.
        Element* const property = set.findOrNull(Structural::StructuralMetadataULs::generationUID());
        if (auto* const generation = dynamic_cast<SimpleElement*>(property)) {
            generation->set(readUUID(*generationUID).clone());
            given.push_back(generation->metaElement());
        }
    }
    return given;
}

/// Reads the first element of each property. `done` holds the properties that the attributes have given already.
void SetReader::readProperties(MetadataSet& set, DOMElement const& element, Definitions done)
{
    for (auto const* child = element.getFirstElementChild(); child; child = child->getNextElementSibling()) {
        // A child that the class does not declare is passed over without an error.
        MetaMetadata::MetaElement const* const definition = index_.findProperty(*child, *set.metaMetadataSet());
        if (!definition || std::find(done.begin(), done.end(), definition) != done.end())
            continue;
        // The property counts as done before its value is read. If its first element is empty and
        // a second one has a value, the second is still ignored.
        done.push_back(definition);
        // The InstanceUID must go through the map of identities instead of being stored as
        // written, or links to a renewed set would miss it. An empty element leaves the set with
        // the one it was made with.
        if (definition->universalLabel() != MetadataULs::instanceUID())
            readProperty(*set.find(definition->universalLabel()), *child);
        else if (child->hasChildNodes())
            readInstanceUID(set, instanceUIDIn(*child));
    }
}

void SetReader::readExtensions(MetadataSet& set, DOMElement const& container)
{
    for (auto const* child = container.getFirstElementChild(); child; child = child->getNextElementSibling()) {
        // The whole dictionary is searched here, not just the class. A known property is stored as
        // misplaced and read like others, while an unknown one is kept as bytes.
        if (MetaMetadata::MetaElement const* const definition = index_.findProperty(*child)) {
            Element::Attribute attribute(new MetaMetadata::MisplacedAttribute(*definition));
            readProperty(*set.createInvalidElement(std::move(attribute)), *child);
        } else {
            DarkProperty(*child).addTo(set, *metadata_.partitionDictionary(), replacedTags_);
        }
    }
}

/// Gives the set the InstanceUID to which the written one is mapped. Without such an entry, it maps the written one to
/// the InstanceUID that the set was made with.
void SetReader::readInstanceUID(MetadataSet& set, std::u16string const& written)
{
    // Say a link to A came first and mapped it to N: the set now gets N. If the set comes first
    // with its own U, A is mapped to U, and later links to A lead there.
    auto const [entry, isNew] = identities_.try_emplace(written, *set.instanceUID());
    if (!isNew)
        setValue(set, MetadataULs::instanceUID(), &entry->second);
}

// Reads by the kind of element that the set made for the property. The last branch casts without a
// check, so whatever is not simple and not a reference of either kind must be a CollectionElement.
void SetReader::readProperty(Element& property, DOMElement const& element)
{
    Types::Identifiers::Identifier const type = property.metaElement()->dataType();
    if (auto* const simple = dynamic_cast<SimpleElement*>(&property)) {
        // Without a value the property is left as it is.
        if (auto value = readValue(type, element))
            simple->set(std::move(value));
    } else if (auto* const single = dynamic_cast<ReferenceElement*>(&property)) {
        // Further child elements are ignored, as the property holds a single reference.
        DOMElement const* const target = element.getFirstElementChild();
        if (auto reference = target ? readReference(property, type, *target) : nullptr)
            single->setUnverifiedReference(std::move(reference));
    } else if (auto* const references = dynamic_cast<CollectionReferenceElement*>(&property)) {
        readReferences(*references, element);
    } else {
        static_cast<CollectionElement&>(property).set(readCollection(definitionOfList(property), element));
    }
}

void SetReader::readReferences(CollectionReferenceElement& property, DOMElement const& element)
{
    MetaMetadata::MetaCollectionElement const& definition = definitionOfList(property);
    auto references = emptyCollection(definition);
    // Children that give no reference are left out, so the list can be shorter than the one in the
    // document, or empty.
    for (auto const* child = element.getFirstElementChild(); child; child = child->getNextElementSibling())
        if (auto reference = readReference(property, definition.dataSubType(), *child))
            references->append(std::move(reference));
    property.set(std::move(references));
}

/// Returns null for an element that is neither a link with a target nor a set of a known class.
std::unique_ptr<Types::Reference> SetReader::readReference(
    Element const& property, Types::Identifiers::Identifier type, DOMElement const& element)
{
    Types::UUID const* const target = isLink(element) ? readLink(element) : readNestedSet(property, element);
    if (!target)
        return nullptr;
    if (type == Types::Identifiers::StrongReference)
        return std::make_unique<Types::StrongReference>(*target);
    return std::make_unique<Types::WeakReference>(*target);
}

/// A link that comes before its set decides on the new InstanceUID of that set.
Types::UUID const* SetReader::readLink(DOMElement const& link)
{
    using namespace Types::Factories::UID;
    auto const written = targetOf(link);
    if (!written)
        return nullptr;
    auto entry = identities_.find(*written);
    if (entry == identities_.end())
        entry = identities_.emplace(*written, generateUUID(TIME_SNAP_VERSION_1)).first;
    // An unordered_map does not move its elements when it grows, so this address outlasts later
    // insertions.
    return &entry->second;
}

Types::UUID const* SetReader::readNestedSet(Element const& property, DOMElement const& element)
{
    // The nested set is complete, with the sets below it, before the reference to it is made.
    MetadataSet const* const set = read(element);
    if (!set)
        return nullptr;
    // The check is for properties in their proper place. A misplaced one takes the set as the
    // document nests it.
    if (!isMisplaced(property))
        checkIfSetCanBeReferenced(property.metaElement(), set);
    // This comes after read, which may have replaced the InstanceUID that the set was made with.
    return set->instanceUID();
}

} // namespace Quorvel::XML2Partition
