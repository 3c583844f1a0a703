/*
 * Turns the metadata of a partition into a Xerces DOM document and, on request, into text. An
 * export takes the lock, picks a root set and a dictionary, and then has one SetWriter add the
 * root set, the dark sets and the floating sets, in that order. The writer gathers namespaces as
 * it goes, and they are declared on the root element at the end. Without a partition or a root set
 * the result is a null document, not an error.
 */
#include <Quorvel/XMLBuilder/Partition2XML.h>

#include "SetWriter.h"

#include <Quorvel/Metadata/ForEachStrongReference.h>
#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Platform/Synchronization.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLBuilder/TextForms.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <xercesc/dom/DOM.hpp>

#include <mutex>

namespace Quorvel::XMLBuilder {

using Metadata::MetadataSet;
using Metadata::PartitionMetadata;

namespace {

/// An export makes values cache what they decode, so two of them cannot share a partition.
Platform::Synchronization::Mutex& exportMutex()
{
    // The mutex is never destroyed, so it stays usable while static objects are torn down at exit.
    static auto& mutex = *new Platform::Synchronization::Mutex;
    return mutex;
}

// Returns null if there is no Preface, and the first one found if there are several.
MetadataSet const* prefaceOf(PartitionMetadata const& metadata)
{
    auto const prefaces = metadata.find(Metadata::MetadataKeys::preface());
    return prefaces.empty() ? nullptr : prefaces.front();
}

bool hasSetWithoutClass(PartitionMetadata const& metadata)
{
    return std::any_of(
        metadata.begin(), metadata.end(), [](auto const& entry) { return !entry.second->metaMetadataSet(); });
}

/// Returns the sets that the Preface does not own, in the order of their keys. Unlike the order in which header
/// metadata is serialised, this bears with cycles and with sets that have two owners.
std::vector<MetadataSet const*> floatingSetsOf(PartitionMetadata const& metadata)
{
    MetadataSet const* const preface = prefaceOf(metadata);
    if (!preface)
        QUORVEL_THROW(NotFound, "Didn't find MetadataSet with specified key.");

    // The walk starts at the Preface and follows strong references. A set is queued only when it
    // first enters reached, so a cycle such as A owns B owns A comes to an end.
    std::unordered_set<MetadataSet const*> reached{preface};
    for (std::vector pending{preface}; !pending.empty();) {
        MetadataSet const& owner = *pending.back();
        pending.pop_back();
        Metadata::forEachStrongReference(owner, true, [&](Types::UUID const& instanceUID) {
            MetadataSet const* const owned = metadata.findFirst(Metadata::MetadataULs::instanceUID(), instanceUID);
            if (owned && reached.insert(owned).second)
                pending.push_back(owned);
        });
    }

    std::vector<MetadataSet const*> floating;
    for (auto const& [key, set] : metadata)
        if (!reached.contains(set.get()))
            floating.push_back(set.get());
    return floating;
}

void appendTo(std::u16string& buffer, OwnedDocument const& document, XMLUtils::EncodingType encoding)
{
    // A null document leaves the buffer as it was.
    if (document)
        XMLUtils::domToBuffer(document.get(), buffer, encoding);
}

} // namespace

// Xerces frees a document through release(), along with the nodes that belong to it; delete must
// not be used on it.
void ReleaseDocument::operator()(xercesc::DOMNode* document) const noexcept { document->release(); }

OwnedDocument partition2XML(
    PartitionMetadata* partitionMetadata, bool nestStrongReferences, bool structuralMetadataOnly)
{
    // The overload called below locks the same mutex again on this thread, so the mutex has to
    // allow recursive locking.
    std::lock_guard const lock(exportMutex());
    MetadataSet const* const preface = partitionMetadata ? prefaceOf(*partitionMetadata) : nullptr;
    return partition2XML(partitionMetadata, preface, nestStrongReferences, structuralMetadataOnly);
}

OwnedDocument partition2XML(PartitionMetadata* partitionMetadata, MetadataSet const* rootSet, bool nestStrongReferences,
    bool structuralMetadataOnly)
{
    std::lock_guard const lock(exportMutex());
    if (!partitionMetadata || !rootSet)
        return nullptr;
    // A set without a class is exported as the bytes that it has in a file.
    Metadata::PartitionDictionary const dictionary = hasSetWithoutClass(*partitionMetadata)
                                                         ? partitionMetadata->dictionaryWithLocalTags()
                                                         : partitionMetadata->partitionDictionary()->copy();

    return XMLUtils::translateErrors([&] {
        xercesc::DOMElement& root = *XMLUtils::createXmlDocument(MUX.prefix, MUX.uri, L":MetadataSets");
        // Owning the document from here on means that an exception from the writer still releases
        // it.
        OwnedDocument document(root.getOwnerDocument());
        NamespaceMap namespaces;
        declare(MUX, namespaces);

        SetWriter writer(
            *partitionMetadata, dictionary, {nestStrongReferences, structuralMetadataOnly}, root, namespaces);
        writer.writeRootSet(*rootSet);
        writer.writeDarkSets();
        // Sets that were put off during the two calls above are written here too, so this call has
        // to come last. It fails if the partition has no Preface, even when the caller named a
        // root set.
        writer.writeFloatingSets(floatingSetsOf(*partitionMetadata));

        // The writer can add to the map until its last set is done, so the declarations have to
        // wait until now.
        for (auto const& [uri, prefix] : namespaces)
            addDeclaration(root, prefix, uri);
        return document;
    });
}

void partition2XML(PartitionMetadata* partitionMetadata, bool nestStrongReferences, bool structuralMetadataOnly,
    XMLUtils::EncodingType encoding, std::u16string& buffer)
{
    // The lock covers the building of the DOM. Turning it into text happens after the inner call
    // has returned and let the lock go.
    appendTo(buffer, partition2XML(partitionMetadata, nestStrongReferences, structuralMetadataOnly), encoding);
}

void partition2XML(PartitionMetadata* partitionMetadata, MetadataSet const* rootSet, bool nestStrongReferences,
    bool structuralMetadataOnly, XMLUtils::EncodingType encoding, std::u16string& buffer)
{
    appendTo(buffer, partition2XML(partitionMetadata, rootSet, nestStrongReferences, structuralMetadataOnly), encoding);
}

XMLUtils::UnicodeString const& getPrefix()
{
    static auto const& prefix = *new XMLUtils::UnicodeString(wideOf(MUX.prefix).c_str());
    return prefix;
}

XMLUtils::UnicodeString const& getNamespaceURI()
{
    static auto const& uri = *new XMLUtils::UnicodeString(wideOf(MUX.uri).c_str());
    return uri;
}

} // namespace Quorvel::XMLBuilder
