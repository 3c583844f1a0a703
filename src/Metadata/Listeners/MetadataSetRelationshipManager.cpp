/*
 * Keeps track of which elements refer to which set, and removes sets along with what they own.
 * references_ leads from an identity to the elements with strong and weak references to it, and
 * referrers_ from an element back to the identities. Notifications about elements keep both up to
 * date through add and remove. cascadeDelete starts a Cascade and asks the metadata to remove the
 * set; removedMetadataSet, when told of it, removes the children in the same way and then clears
 * the references that are left.
 */
#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>

#include <Quorvel/Metadata/ElementAccess.h>
#include <Quorvel/Metadata/ForEachStrongReference.h>
#include <Quorvel/Metadata/NestingLimit.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Dotted.h>

#include <algorithm>

namespace Quorvel::Metadata::Listeners {

namespace {

using MetaMetadata::MetaElement;

/// Calls `f` with the references that a value consists of.
template <typename F>
void forEachReference(Types::BaseType const& value, F f)
{
    if (auto const* const reference = dynamic_cast<Types::Reference const*>(&value))
        return f(*reference);
    auto const* const list = dynamic_cast<Types::Collection const*>(&value);
    for (std::uint32_t i = 0; list && i < list->size(); ++i) {
        auto const* const reference = dynamic_cast<Types::Reference const*>(&list->at(i));
        if (!reference)
            return;
        f(*reference);
    }
}

/// Whether a list has a reference twice, as damaged ones do: its element still refers to the set when one of them goes.
bool isListedAgain(Types::Collection const& list, unsigned int index)
{
    auto const* const reference = dynamic_cast<Types::Reference const*>(&list.at(index));
    for (std::uint32_t i = 0; reference && i < list.size(); ++i)
        if (i != index && static_cast<Types::Reference const&>(list.at(i)).uuid() == reference->uuid())
            return true;
    return false;
}

/// Takes the references to a set out of an element, whether the dictionary allows that or not.
void clearReferences(Element& element, Types::UUID const& identity)
{
    auto* const list = dynamic_cast<CollectionReferenceElement*>(&element);
    if (!list)
        return ElementAccess::replace(element, nullptr);
    // Goes from the back, because a removal shifts the items behind it: from A, B, A it takes
    // index 2, then 0, and B is left.
    for (std::uint32_t i = list->size(); i-- > 0;)
        if (static_cast<Types::Reference const&>(list->at(i)).uuid() == identity)
            ElementAccess::remove(*list, i);
}

} // namespace

void MetadataSetRelationshipManager::add(Element& element, Types::Reference const& reference)
{
    auto& entry = references_[reference.uuid()];
    if (!entry)
        entry.reset(new ReferenceEntry);
    bool const isStrong = dynamic_cast<Types::StrongReference const*>(&reference);
    // A list can name one set twice, but its element is entered once, so referrers_ gets an entry
    // just when the insertion was new.
    if ((isStrong ? entry->strongReferences : entry->weakReferences).insert(&element).second)
        referrers_.emplace(&element, reference.uuid());
}

void MetadataSetRelationshipManager::remove(Element& element, Types::UUID const& identity)
{
    auto const found = references_.find(identity);
    if (found == references_.end())
        return;
    auto& [weakReferences, strongReferences] = *found->second;
    // The pair may be unknown, for instance when the reference has already been cleared. Going on
    // would let find_if return last, which must not be erased.
    if (weakReferences.erase(&element) + strongReferences.erase(&element) == 0)
        return;
    auto const [first, last] = referrers_.equal_range(&element);
    referrers_.erase(std::find_if(first, last, [&](auto const& entry) { return entry.second == identity; }));
    if (weakReferences.empty() && strongReferences.empty())
        references_.erase(found);
}

void MetadataSetRelationshipManager::addedElement(
    MetadataSet&, MetaElement const*, Element& element, Types::BaseType const& value)
{
    forEachReference(value, [&](Types::Reference const& reference) { add(element, reference); });
}

void MetadataSetRelationshipManager::removedElement(
    MetadataSet&, MetaElement const*, Element& element, Types::BaseType const& oldValue)
{
    forEachReference(oldValue, [&](Types::Reference const& reference) { remove(element, reference.uuid()); });
}

void MetadataSetRelationshipManager::updatedElement(MetadataSet& set, MetaElement const* metaElement, Element& element,
    Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue)
{
    removedElement(set, metaElement, element, oldValue);
    addedElement(set, metaElement, element, newValue);
}

void MetadataSetRelationshipManager::updatedElement(MetadataSet& set, MetaElement const* metaElement, Element& element,
    Types::Collection const& oldCollection, Types::Collection const& newCollection)
{
    // The old references have to go first. When A, B becomes A, C, adding first would find A
    // already entered, and the removal would then take it out.
    removedElement(set, metaElement, element, oldCollection);
    addedElement(set, metaElement, element, newCollection);
}

void MetadataSetRelationshipManager::updatedElementCollection(MetadataSet& set, MetaElement const* metaElement,
    Element& element, Types::Collection const& collection, unsigned int index, Types::BaseType const* item)
{
    // Without an item, the one at index is going and can still be read from the list. When index 0
    // goes from A, B, A, nothing is removed here, as the element still refers to A through index
    // 2.
    if (item)
        addedElement(set, metaElement, element, *item);
    else if (index < collection.size() && !isListedAgain(collection, index))
        removedElement(set, metaElement, element, collection.at(index));
}

// Null for a null set, for one without an InstanceUID and for one that nothing refers to.
// canDeleteMetadataSet relies on remove dropping an entry as soon as both its sets are empty.
ReferenceEntry const* MetadataSetRelationshipManager::referencesTo(MetadataSet const* set) const
{
    Types::UUID const* const identity = set ? set->instanceUID() : nullptr;
    auto const found = identity ? references_.find(*identity) : references_.end();
    return found == references_.end() ? nullptr : found->second.get();
}

std::uint32_t MetadataSetRelationshipManager::metadataSetStrongRefs(
    MetadataSet const* set, std::set<Element*>& elements) const
{
    if (ReferenceEntry const* const entry = referencesTo(set))
        elements.insert(entry->strongReferences.begin(), entry->strongReferences.end());
    return static_cast<std::uint32_t>(elements.size());
}

std::uint32_t MetadataSetRelationshipManager::metadataSetWeakRefs(
    MetadataSet const* set, std::set<Element*>& elements) const
{
    if (ReferenceEntry const* const entry = referencesTo(set))
        elements.insert(entry->weakReferences.begin(), entry->weakReferences.end());
    return static_cast<std::uint32_t>(elements.size());
}

bool MetadataSetRelationshipManager::canDeleteMetadataSet(MetadataSet const* set) const { return !referencesTo(set); }

MetadataSet const* MetadataSetRelationshipManager::parentSet(MetadataSet const* set) const
{
    ReferenceEntry const* const entry = referencesTo(set);
    bool const hasParent = entry && !entry->strongReferences.empty();
    return hasParent ? &(*entry->strongReferences.begin())->metadataSet() : nullptr;
}

MetadataSet* MetadataSetRelationshipManager::parentSet(MetadataSet* set)
{
    // The cast picks the const overload; without it the function would call itself.
    return const_cast<MetadataSet*>(parentSet(static_cast<MetadataSet const*>(set)));
}

bool MetadataSetRelationshipManager::cascadeDelete(MetadataSet* set)
{
    Types::UUID const* const identity = set ? set->instanceUID() : nullptr;
    if (!identity)
        return false;
    Cascade cascade;
    // removedMetadataSet sees by cascade_ that a cascade is running. The previous value comes back
    // on the way out, also when an exception is thrown.
    struct Restore {
        Cascade*& current;
        Cascade* previous;
        ~Restore() { current = previous; }
    } const restore{cascade_, std::exchange(cascade_, &cascade)};
    return metadata_->removeMetadataSet(*identity);
}

void MetadataSetRelationshipManager::removedMetadataSet(MetadataSet* set)
{
    // In a plain removal no references are cleared, and with enforcement on, a set that is still
    // referenced stops it with an exception.
    if (!cascade_) {
        if (enforceReferentialIntegrity_ && !canDeleteMetadataSet(set))
            QUORVEL_THROW(
                OperationNotAllowed, "Cannot removed this MetadataSet because is referenced by other Metadata Set");
        return;
    }
    Types::UUID const identity = *set->instanceUID(); // by which the set is being removed
    // An identity may come up once in a cascade. With A owning B and B owning A, the removal of B
    // asks for A again, whose identity is in sets already. A set that two siblings share is no
    // such case, because its removal clears both references before the second sibling lists its
    // children.
    if (!cascade_->sets.insert(identity).second || cascade_->depth > NESTING_LIMIT)
        QUORVEL_THROW(InvalidFormat, L"Circular reference in MXF file! InstanceUID: " + Utils::dotted(identity));
    removeChildren(*set);
    clearReferencesTo(identity);
}

void MetadataSetRelationshipManager::removeChildren(MetadataSet const& set)
{
    std::vector<Types::UUID> children; // the set's references go with them
    forEachStrongReference(set, true, [&](Types::UUID const& child) { children.push_back(child); });
    // Kept in a local, since nested removals change cascade_->depth: for a set at depth 1 each
    // child starts at 2, even after an earlier one went down to 5.
    unsigned int const depth = cascade_->depth + 1;
    for (Types::UUID const& child : children) {
        cascade_->depth = depth;
        metadata_->removeMetadataSet(child);
    }
}

void MetadataSetRelationshipManager::clearReferencesTo(Types::UUID const& identity)
{
    // Looked up anew each turn, because clearing an element can report the change and so erase the
    // entry. A turn takes at least one element out, so the loop ends.
    for (auto found = references_.find(identity); found != references_.end(); found = references_.find(identity)) {
        auto const& [weakReferences, strongReferences] = *found->second;
        Element& element = **(weakReferences.empty() ? strongReferences : weakReferences).begin();
        clearReferences(element, identity);
        remove(element, identity); // in case that nobody has reported the change
    }
}

} // namespace Quorvel::Metadata::Listeners
