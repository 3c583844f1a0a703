/*
 * Writes sets as DOM elements in one of two layouts. Nested, an owned set stands inside the
 * property that refers to it; flat, sets are siblings and the properties hold links. writeSet
 * turns a set into an element with its properties, and writeReference decides where a target goes.
 * written_ keeps a set from being written twice, siblings_ is the stack of the flat layout, and
 * displaced_ holds sets that are put off until writeFloatingSets, which therefore has to run last.
 */
#include "SetWriter.h"

#include "ValueWriter.h"

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/ForEachStrongReference.h>
#include <Quorvel/Types/IdentifierKinds.h>
#include <Quorvel/Types/OpaqueValues.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/XMLBuilder/DarkSets.h>
#include <Quorvel/XMLBuilder/TextForms.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::XMLBuilder {

using namespace xercesc;

namespace {

/// Each nested set takes up to three levels of elements, and the parser refuses more than 256 of them.
constexpr unsigned int MOST_NESTED_SETS = 64;

constexpr char16_t AMBIGUOUS_REFERENCE[] = u"MULTIPLE_METADATASETS_REF";

// The form has two prefixes for this attribute. Xerces declares the second on each element that uses it.
constexpr char16_t NESTED_TARGET[] = u"s377mTypes:TargetInstance";
constexpr char16_t FLAT_TARGET[] = u"types:TargetInstance";

bool isStrong(Types::Reference const& reference) { return Metadata::exactly<Types::StrongReference>(&reference); }

/// Tells whether the dictionary does not know the set's class, as with a DarkParsedGroup and its clones.
bool isDarkGroup(Metadata::MetadataSet const& set) { return !set.metaMetadataSet(); }

bool isListOfReferences(MetaMetadata::MetaElement const& definition)
{
    return isCollection(definition.dataType()) &&
           isReference(static_cast<MetaMetadata::MetaCollectionElement const&>(definition).dataSubType());
}

} // namespace

SetWriter::SetWriter(Metadata::PartitionMetadata const& metadata, Metadata::PartitionDictionary const& dictionary,
    Layout layout, DOMElement& root, NamespaceMap& namespaces)
    : metadata_(metadata),
      dictionary_(dictionary),
      layout_(layout),
      root_(root),
      namespaces_(namespaces)
{
    written_.reserve(metadata.size());
    if (layout.nestStrongReferences)
        return;
    // If sets A and B share an InstanceUID and find returns A, the turn of B marks A. It is enough
    // to mark A, as links get their targets from find as well.
    for (auto const& [key, set] : metadata)
        if (Types::UUID const* const instanceUID = set->instanceUID())
            if (Set const* const first = find(*instanceUID); first != set.get())
                ambiguous_.insert(first);
}

void SetWriter::writeDarkSets()
{
    for (auto set = metadata_.darkBegin(); set != metadata_.darkEnd(); ++set)
        appendDarkMetadataSet(set->get(), root_.getOwnerDocument(), &floatingContainer(), namespaces_, &dictionary_);
}

void SetWriter::writeFloatingSets(std::vector<Set const*> const& sets)
{
    // Writing a tree can add to the end of the queue, so the loop tests it anew each time. The
    // written_ check drops sets that have found a place in the meantime.
    displaced_.insert(displaced_.end(), sets.begin(), sets.end());
    for (; !displaced_.empty(); displaced_.pop_front())
        if (Set const* const set = displaced_.front(); !written_.contains(set))
            writeTree(*set, floatingContainer());
}

// Writes a set before those that it refers to. If it pushes A and then B, the reversal puts A on
// top, so A and its own references come before B. In the nested layout nothing is pushed, and the
// loop runs once.
void SetWriter::writeTree(Set const& top, DOMElement& parent)
{
    siblings_.push_back(&top);
    while (!siblings_.empty()) {
        Set const& set = *siblings_.back();
        siblings_.pop_back();
        auto const others = std::ssize(siblings_);
        writeSet(set, parent, 0);
        std::reverse(siblings_.begin() + others, siblings_.end()); // Its first reference is followed first.
    }
}

void SetWriter::writeSet(Set const& set, DOMElement& parent, unsigned int depth)
{
    // The mark is set before the properties are followed, so a cycle that leads back to this set
    // does not write it again.
    if (!written_.insert(&set).second)
        return;
    if (isDarkGroup(set))
        return writeDarkGroup(set);

    XMLName const& name = declaredName(*set.metaMetadataSet());
    DOMElement& element = appendElement(parent, name.uri16.c_str(), name.qualified16.c_str());
    writeInvalidProperties(set, element, depth + 1);
    for (Property const& property : order_.propertiesOf(set))
        if (!writeAsAttribute(property, element))
            writeProperty(property, element, depth + 1);
}

void SetWriter::writeDarkGroup(Set const& group)
{
    root_.appendChild(&floatingContainer()); // This moves it behind the sets that are written so far.
    appendMetadataSetHasDark(
        &group, &metadata_, root_.getOwnerDocument(), &floatingContainer(), namespaces_, &dictionary_);
    // The sets that the group owns are only queued here; writeFloatingSets gives them elements of
    // their own.
    Metadata::forEachStrongReference(group, true, [&](Types::UUID const& instanceUID) {
        if (Set const* const owned = find(instanceUID))
            displaced_.push_back(owned);
    });
}

void SetWriter::writeInvalidProperties(Set const& set, DOMElement& setElement, unsigned int depth)
{
    if (set.invalidSize() == 0)
        return;
    DOMElement& container = *retrieveExtensionsNode(setElement.getOwnerDocument(), &setElement);
    for (auto it = set.invalidBegin(); it != set.invalidEnd(); ++it) {
        Metadata::Element const& element = **it;
        if (element.empty())
            continue;
        // An entry without a MetaElement goes out as bytes. One that has a definition is written
        // like a normal property, but inside the container.
        if (!element.metaElement())
            writeDarkProperty(element, container);
        else if (Property const misplaced{*element.metaElement(), element.value()}; !isEmptyCollection(misplaced))
            writeProperty(misplaced, container, depth);
    }
    // A container left empty, as when none of the entries has a value, is not appended.
    if (container.hasChildNodes())
        setElement.appendChild(&container);
}

void SetWriter::writeDarkProperty(Metadata::Element const& property, DOMElement& container)
{
    auto const& tag = dynamic_cast<MetaMetadata::UnknownAttribute const&>(*property.metaAttribute()).localTag();
    Types::UniversalLabel const* const label = dictionary_.resolve(tag, false).label;

    std::u16string const uri = declareGroups(namespaces_);
    DOMElement& element = appendElement(container, uri.c_str(), Names::DARK_PROPERTY);
    // A label is enough to identify a property with a dynamic tag. The local tag is added if it is
    // static, or if there is no label to go by.
    if (tag.isStaticLocalTag() || !label)
        element.setAttributeNS(uri.c_str(), Names::STATIC_LOCAL_TAG, utf16Of(Utils::dotted(tag)).c_str());
    if (label)
        element.setAttributeNS(uri.c_str(), Names::UNIVERSAL_LABEL, utf16Of(Utils::dotted(*label)).c_str());

    // A host may have stored a value of any class here, but the import can only take it for bytes.
    ByteView const bytes = bytesOf(dynamic_cast<Types::SimpleDataType const&>(*property.value()));
    writeValue(Types::Unknown(bytes.data(), bytes.size()), element, namespaces_);
}

/// Returns false for a property that is none of the two identifiers that stand as attributes.
bool SetWriter::writeAsAttribute(Property const& property, DOMElement& setElement)
{
    // Both the exact class of the value and the qualified name have to match, so other UUID
    // properties stay elements.
    auto const* const uuid = Metadata::exactly<Types::UUID>(property.value);
    if (!uuid)
        return false;
    XMLName const& name = declaredName(property.definition);
    if (name.qualified16 != Names::INSTANCE_UID && name.qualified16 != Names::GENERATION_UID)
        return false;
    setElement.setAttributeNS(name.uri16.c_str(), name.qualified16.c_str(), utf16Of(Utils::dotted(*uuid)).c_str());
    return true;
}

void SetWriter::writeProperty(Property const& property, DOMElement& parent, unsigned int depth)
{
    XMLName const& name = declaredName(property.definition);
    DOMElement& element = appendElement(parent, name.uri16.c_str(), name.qualified16.c_str());
    // An empty or absent collection leaves an element without content. Returning here also keeps a
    // null value from being dereferenced below.
    if (isEmptyCollection(property))
        return;
    if (isListOfReferences(property.definition)) {
        auto const& list = static_cast<Types::Collection const&>(*property.value);
        // The element of a list stays even if its targets are filtered out, unlike that of a
        // single reference below.
        for (std::uint32_t i = 0; i < list.size(); ++i)
            writeReference(dynamic_cast<Types::Reference const&>(list.at(i)), element, depth);
    } else if (isReference(property.definition.dataType())) {
        writeReference(static_cast<Types::Reference const&>(*property.value), element, depth);
        if (!element.hasChildNodes()) // The target is filtered out.
            parent.removeChild(&element);
    } else {
        writeValue(*property.value, element, namespaces_);
    }
}

void SetWriter::writeReference(Types::Reference const& reference, DOMElement& property, unsigned int depth)
{
    Set const* const target = find(reference.uuid());
    if (!target)
        writeLink(reference, nullptr, property);
    else if (layout_.nestStrongReferences)
        writeNestedReference(reference, *target, property, depth);
    else
        writeFlatReference(reference, *target, property);
}

void SetWriter::writeNestedReference(
    Types::Reference const& reference, Set const& target, DOMElement& property, unsigned int depth)
{
    if (isFilteredOut(target))
        return;
    bool const isToBeWritten = isStrong(reference) && !written_.contains(&target);
    // A set at depth 63 is the deepest that is nested: its properties have depth 64, so their
    // targets get a link and wait in displaced_. At up to three levels for a set, 64 sets take at
    // most 192 of the parser's 256.
    if (isToBeWritten && !isDarkGroup(target) && depth < MOST_NESTED_SETS)
        return writeSet(target, property, depth);

    writeLink(reference, &target, property);
    // The property holds just the link to a dark group, as writeSet puts the group itself into the
    // floating container.
    if (isToBeWritten && isDarkGroup(target))
        writeSet(target, property, depth);
    else if (isToBeWritten)
        displaced_.push_back(&target);
}

void SetWriter::writeFlatReference(Types::Reference const& reference, Set const& target, DOMElement& property)
{
    writeLink(reference, &target, property);
    // A dark group is followed even through a weak reference, and the filter does not apply to it.
    // Other targets are followed only if they are owned and not filtered out.
    if (isDarkGroup(target) || (isStrong(reference) && !isFilteredOut(target)))
        siblings_.push_back(&target);
}

/// Writes the "_REF" element that names the target by its InstanceUID.
void SetWriter::writeLink(Types::Reference const& reference, Set const* target, DOMElement& property)
{
    // These defaults serve a target that is missing or has no class, and so has no class name to
    // build the link from.
    char16_t const* uri = MUX.uri;
    std::u16string name = Names::DANGLING_REFERENCE;
    char16_t const* attribute = FLAT_TARGET;
    if (target && !isDarkGroup(*target)) {
        XMLName const& className = names_.of(*target->metaMetadataSet());
        uri = className.uri16.c_str();
        name = ambiguous_.contains(target) ? AMBIGUOUS_REFERENCE : className.qualified16 + Names::REFERENCE_SUFFIX;
        attribute = layout_.nestStrongReferences ? NESTED_TARGET : FLAT_TARGET;
    }
    declare(TYPES, namespaces_);
    DOMElement& link = appendElement(property, uri, name.c_str());
    link.setAttributeNS(TYPES.uri, attribute, utf16Of(reference.toString()).c_str());
}

Metadata::MetadataSet const* SetWriter::find(Types::UUID const& instanceUID) const
{
    return metadata_.findFirst(Metadata::MetadataULs::instanceUID(), instanceUID);
}

bool SetWriter::isFilteredOut(Set const& set) const
{
    return layout_.structuralMetadataOnly && !KLV::isStructuralMetadataSet(set.key());
}

XMLName const& SetWriter::declaredName(MetaMetadata::PropertyMap const& entry)
{
    XMLName const& name = names_.of(entry);
    // The first prefix seen for a namespace is kept. The map belongs to the caller, which declares
    // its entries on the root after the sets are written.
    namespaces_.try_emplace(name.uri, name.prefix);
    return name;
}

DOMElement& SetWriter::floatingContainer()
{
    // The node is fetched on first use and then kept, so an export with nothing to put in it does
    // not ask for it.
    if (!floatingContainer_)
        floatingContainer_ = retrieveFloatingDarkMetadataNode(root_.getOwnerDocument(), &root_);
    return *floatingContainer_;
}

} // namespace Quorvel::XMLBuilder
