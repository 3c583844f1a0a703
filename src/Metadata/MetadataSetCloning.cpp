/*
 * Copies a set, alone or with the sets that it holds by strong references, into the same owner or
 * another one. clone gathers the sets, create makes a copy of each with a new identity, and fill
 * then brings in the values, with strong references turned to the new identities. For each element
 * a visit method leaves the value in value_, and add puts it into the copy: directly, by way of
 * bytes when the property is not the same one there, or as an invalid element.
 */
#include <Quorvel/Metadata/MetadataSet.h>

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Metadata/ElementAccess.h>
#include <Quorvel/Metadata/ForEachValue.h>
#include <Quorvel/Metadata/LoadItem.h>
#include <Quorvel/Metadata/MetadataSetFactory.h>
#include <Quorvel/Metadata/MetadataSetOwner.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/PartitionDictionary.h>
#include <Quorvel/Metadata/StrongReferences.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Factories/UID.h>

#include <map>

namespace Quorvel::Metadata {

namespace {

using MetaMetadata::UnknownAttribute;
using Types::UUID;

bool isInstanceUID(Element const& element)
{
    return element.metaElement() && element.metaElement()->universalLabel() == MetadataULs::instanceUID();
}

/// Copies a set alone or with all that it owns, to the same owner or to another one.
class Cloner final : Visitors::ElementVisitor {
public:
    Cloner(MetadataSetOwner const* source, MetadataSetOwner& target, bool deep)
        : source_(source),
          target_(target),
          deep_(deep)
    {
    }

    MetadataSet* clone(MetadataSet const& root)
    {
        std::vector<MetadataSet const*> sets{&root};
        // The children are found through the owner; without one, a deep clone copies just the
        // root. The root has to stay first in sets, because clone returns the first copy.
        if (deep_ && source_) {
            std::set<UUID> visited;
            getChildStrongReferencesRecursive(*source_, root, sets, visited, true, true);
        }
        // All copies have their identities before one refers to another.
        std::vector<MetadataSet*> copies;
        for (MetadataSet const* const set : sets)
            copies.push_back(create(*set));
        for (std::size_t i = 0; i < sets.size(); ++i)
            fill(*copies[i], *sets[i]);
        return copies.front();
    }

private:
    MetadataSet* create(MetadataSet const& set)
    {
        // Another target has its own dictionary, so the class is looked up there by the key.
        auto const* const metaMetadataSet =
            &target_ == source_ ? set.metaMetadataSet() : target_.partitionDictionary()->dictionary()->find(set.key());
        auto created = MetadataSetFactory::instance().create(set.key(), metaMetadataSet, &target_);
        // The pointer is taken before the copy is moved to the target.
        MetadataSet* const copy = created.get();
        target_.metadataSetCloned(set, std::move(created), deep_);

        using namespace Types::Factories;
        UUID const identity = UID::generateUUID(UID::TIME_SNAP_VERSION_1);
        // A copy without a class has no such property; it gets the new identity in fill, through
        // visit.
        if (auto* const property = dynamic_cast<SimpleElement*>(copy->findOrNull(MetadataULs::instanceUID())))
            property->set(std::make_unique<UUID>(identity));
        // If two sets have the same identity, the first keeps its entry, and references lead to
        // its copy.
        if (set.instanceUID())
            identities_.emplace(*set.instanceUID(), identity);
        return copy;
    }

    void fill(MetadataSet& copy, MetadataSet const& set)
    {
        forEachValue(set, true, [&](Element const& element) {
            // The copy may have its new identity from create already, which the old one must not
            // replace.
            if (isInstanceUID(element) && copy.instanceUID())
                return;
            element.accept(*this);
            // An empty value_ means that the property is left out. The move leaves it empty for
            // the next element.
            if (value_)
                add(copy, element, std::move(value_));
        });
    }

    // Each leaves the value that the copy of the element has, or none.
    void visit(SimpleElement const& element) override
    {
        UUID const* const identity = element.metadataSet().instanceUID();
        if (identity && isInstanceUID(element)) // of a set without a class
            value_ = std::make_unique<UUID>(identities_.at(*identity));
        else
            value_ = element.value()->clone();
    }
    void visit(ArrayElement const& element) override { value_ = element.value()->clone(); }
    void visit(BatchElement const& element) override { value_ = element.value()->clone(); }
    void visit(ReferenceElement const& element) override { value_ = referenceToCopy(*element.value()); }
    void visit(ArrayReferenceElement const& element) override { value_ = referencesToCopies(*element.value()); }
    void visit(BatchReferenceElement const& element) override { value_ = referencesToCopies(*element.value()); }

    std::unique_ptr<Types::StrongReference> referenceToCopy(Types::SimpleDataType const& reference) const
    {
        // Gives null for weak references, for a clone that is not deep and for a set that was not
        // copied, so a reference made here leads to a copy.
        auto const* const strong = deep_ ? dynamic_cast<Types::StrongReference const*>(&reference) : nullptr;
        auto const found = strong ? identities_.find(strong->uuid()) : identities_.end();
        return found == identities_.end() ? nullptr : std::make_unique<Types::StrongReference>(found->second);
    }

    template <typename List>
    std::unique_ptr<List> referencesToCopies(List const& references) const
    {
        // The first item speaks for the whole list. Sets that were not copied are passed over: if
        // B is missing, A, B, C becomes the copies of A and C. A strong list of which nothing is
        // left is still returned, but empty.
        if (!deep_ || references.size() == 0 || !dynamic_cast<Types::StrongReference const*>(&references.at(0)))
            return nullptr;
        auto copies = std::make_unique<List>(static_cast<int>(references.elementSize()));
        for (std::uint32_t i = 0; i < references.size(); ++i)
            if (auto reference = referenceToCopy(references.at(i)))
                copies->append(std::move(reference));
        return copies;
    }

    void add(MetadataSet& copy, Element const& original, std::unique_ptr<Types::BaseType> value)
    {
        MetaMetadata::MetaElement const* const metaElement = original.metaElement();
        Element* element = metaElement ? copy.findOrNull(metaElement->universalLabel()) : nullptr;
        // The same property object on both sides lets the value be taken as it is. Otherwise, or
        // when the copy has no class, it goes through bytes.
        if (metaElement && (!element || element->metaElement() != metaElement))
            return addAsBytes(copy, metaElement->universalLabel(), *value);
        if (!metaElement)
            element = copy.createInvalidElement(attributeOfCopy(original.metaAttribute()));
        ElementAccess::replace(*element, std::move(value));
    }

    /// Leaves it to the target's dictionary what becomes of a property, as if it was read from a file.
    void addAsBytes(MetadataSet& copy, Types::UniversalLabel const& label, Types::BaseType const& value)
    {
        DataIO::Memory::MemoryDataSink sink;
        value.serialize(sink);
        // Points into the sink, which has to live until loadItem is done.
        std::span<std::uint8_t const> const bytes(sink.rawBuffer(), sink.serializedSize());
        PartitionDictionary& dictionary = *target_.partitionDictionary();
        loadItem(copy, {*dictionary.findOrGenerate(label), bytes.size(), bytes}, dictionary, false);
    }

    /// The tags of unknown properties are those of the partition.
    Element::Attribute attributeOfCopy(Element::Attribute const& attribute)
    {
        auto const* const unknown = dynamic_cast<UnknownAttribute const*>(attribute.get());
        // Within one owner the tag keeps its meaning, so the attribute can be used again.
        if (!unknown || &target_ == source_)
            return attribute;
        return Element::Attribute(
            new UnknownAttribute(tagInTarget(unknown->localTag()), unknown->reason(), unknown->cutOffProperty()));
    }

    Types::LocalTag tagInTarget(Types::LocalTag const& tag)
    {
        PartitionDictionary& dictionary = *target_.partitionDictionary();
        if (auto const* const label = source_ ? source_->partitionDictionary()->resolve(tag, false).label : nullptr)
            return *dictionary.findOrGenerate(*label);
        // Without a label, the tag itself is kept if the target does not use it. The choice is
        // remembered because createInvalidElement reserves the tag: a second set with the same tag
        // could otherwise find it used and get a different one.
        auto const [entry, isNew] = tagsWithoutLabel_.try_emplace(tag, tag);
        if (isNew && dictionary.isUsed(tag))
            entry->second = dictionary.generateTag();
        return entry->second;
    }

    MetadataSetOwner const* source_;
    MetadataSetOwner& target_;
    bool deep_;
    std::map<UUID, UUID> identities_;                             // of the copies, by those of the sets
    std::map<Types::LocalTag, Types::LocalTag> tagsWithoutLabel_; // in the target, by those in the source
    std::unique_ptr<Types::BaseType> value_;
};

} // namespace

MetadataSet* MetadataSet::clone(bool deep, MetadataSetOwner* target) const
{
    if (!target)
        target = owner_;
    if (!target)
        QUORVEL_THROW(InvalidValue, "A set without an owner can only be cloned into header metadata that is given.");
    return Cloner(owner_, *target, deep).clone(*this);
}

} // namespace Quorvel::Metadata
