#include <Quorvel/Metadata/PartitionMetadata.h>

#include <Quorvel/KLV/Packet.h>
#include <Quorvel/Metadata/DarkParsedGroup.h>
#include <Quorvel/Metadata/ForEachStrongReference.h>
#include <Quorvel/Metadata/Listeners/MetadataIndexListener.h>
#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>
#include <Quorvel/Metadata/MetadataSetFactory.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Utils/Dotted.h>

#include <algorithm>

namespace Quorvel::Metadata {

namespace {

/// Whether the library can read the items of a set although it does not know the class.
bool canBeParsed(KLV::Key const& key) { return key.localTagFieldLength() == 2 && key.lengthFieldLength() != 0; }

bool hasIdentity(MetadataSet const& set, Types::UUID const& identity)
{
    Types::UUID const* const own = set.instanceUID();
    return own && *own == identity;
}

bool contains(std::vector<Templates::SharedPtr<PartitionMetadataListener>> const& listeners,
    Templates::SharedPtr<PartitionMetadataListener> const& listener)
{
    return std::find(listeners.begin(), listeners.end(), listener) != listeners.end();
}

/// Whether a listener remembers elements by their values. It hears of a change to them after all others, which may
/// prevent it.
bool keepsBooks(Templates::SharedPtr<PartitionMetadataListener> const& listener)
{
    return dynamic_cast<Listeners::MetadataIndexListener const*>(listener.get()) ||
           dynamic_cast<Listeners::MetadataSetRelationshipManager const*>(listener.get());
}

template <typename Set>
std::uint32_t appendParents(StoredSets const& sets, Types::UUID const* child, std::vector<Set*>& parents)
{
    std::size_t const before = parents.size();
    if (child) {
        for (auto const& [key, set] : sets)
            forEachStrongReference(*set, false, [&, parent = set.get()](Types::UUID const& identity) {
                if (identity == *child)
                    parents.push_back(parent);
            });
    }
    return static_cast<std::uint32_t>(parents.size() - before);
}

} // namespace

PartitionMetadata::PartitionMetadata(std::unique_ptr<PartitionDictionary> dictionary)
    : dictionary_(std::move(dictionary)),
      listeners_(new ListenerList),
      index_(new Listeners::DefaultMetadataIndexListener)
{
}

PartitionMetadata::~PartitionMetadata()
{
    while (!sets_.empty())
        destroy(*sets_.begin()->second);
}

template <typename Event>
void PartitionMetadata::tell(Event const& event)
{
    auto const listeners = listeners_; // the event may replace the list
    for (auto const& listener : *listeners)
        event(*listener);
    event(*index_);
}

template <typename Event>
void PartitionMetadata::tellChange(Event const& event)
{
    changedSerialization();
    tell(event);
}

KLV::Key PartitionMetadata::keyFor(KLV::Key key)
{
    tell([&](PartitionMetadataListener& listener) { listener.metadataSetKey(key); });
    return key;
}

MetadataSet* PartitionMetadata::load(KLV::Packet& packet)
{
    KLV::Key const key = keyFor(packet.key());
    packet.key(key);
    std::unique_ptr<MetadataSet> set;
    if (auto const* const metaMetadataSet = dictionary_->dictionary()->find(key)) {
        set = MetadataSetFactory::instance().create(key, metaMetadataSet, this);
    } else if (canBeParsed(key)) {
        set = std::make_unique<DarkParsedGroup>(key, this);
    } else {
        addDarkMetadataSet(std::make_unique<DarkMetadataSet>(packet));
        return nullptr;
    }
    set->load(packet, *dictionary_, true);
    return store(std::move(set));
}

MetadataSet* PartitionMetadata::createMetadataSet(KLV::Key const& wantedKey)
{
    KLV::Key const key = keyFor(wantedKey);
    auto const* const metaMetadataSet = dictionary_->dictionary()->find(key);
    if (!metaMetadataSet)
        QUORVEL_THROW(
            NotFound, L"A MetaMetadataSet with Key " + Utils::dotted(key) + L" was not found in the Dictionary.");
    auto set = MetadataSetFactory::instance().create(key, metaMetadataSet, this);
    auto* const identity = dynamic_cast<SimpleElement*>(set->findOrNull(MetadataULs::instanceUID()));
    if (!identity)
        QUORVEL_THROW(NotFound,
            L"InstanceUID not found in Metadata Set with key " + Utils::dotted(key) + L" Check Metadata Set builder.");
    using namespace Types::Factories;
    identity->set(std::make_unique<Types::UUID>(UID::generateUUID(UID::TIME_SNAP_VERSION_1)));
    return store(std::move(set));
}

MetadataSet* PartitionMetadata::store(std::unique_ptr<MetadataSet> set)
{
    MetadataSet* const stored = set.get();
    stored->position_ = sets_.emplace(stored->key(), std::move(set));
    tellChange([=](PartitionMetadataListener& listener) { listener.createdMetadataSet(stored); });
    return stored;
}

bool PartitionMetadata::removeMetadataSet(Types::UUID const& instanceUID)
{
    Types::UUID const identity = instanceUID; // often part of the set that goes
    auto const found = find(MetadataULs::instanceUID(), identity);
    if (found.size() == 1 && found.front()->position_ && hasIdentity(*found.front(), identity))
        return remove(*found.front());
    for (auto const& [key, set] : sets_)
        if (hasIdentity(*set, identity) && remove(*set))
            return true;
    return false;
}

bool PartitionMetadata::remove(MetadataSet& set)
{
    struct Removal {
        Removal(std::vector<MetadataSet const*>& all, MetadataSet const& set) : all(all) { all.push_back(&set); }
        ~Removal() { all.pop_back(); }
        bool isDone() const { return !all.back(); } // by a listener
        std::vector<MetadataSet const*>& all;
    } const removal(removals_, set);
    try {
        tellOfRemoval(set);
    } catch (Exceptions::NotFound const&) {
        return removal.isDone();
    }
    if (!removal.isDone())
        destroy(set);
    return true;
}

void PartitionMetadata::tellOfRemoval(MetadataSet& set)
{
    changedSerialization();
    auto const listeners = listeners_;
    // Backwards, as those that keep books may prevent it.
    for (auto listener = listeners->rbegin(); listener != listeners->rend(); ++listener) {
        (*listener)->removedMetadataSet(&set);
        if (!removals_.back()) // It has removed the set itself, which has told all others.
            return;
    }
    index_->removedMetadataSet(&set);
}

void PartitionMetadata::destroy(MetadataSet& set)
{
    for (auto*& removed : removals_)
        if (removed == &set)
            removed = nullptr;
    auto const node = sets_.extract(*set.position_); // so that nobody finds the set while it goes
    set.position_.reset();
}

void PartitionMetadata::addDarkMetadataSet(std::unique_ptr<DarkMetadataSet> set)
{
    darkSets_.push_back(std::move(set));
}

std::vector<MetadataSet*> PartitionMetadata::find(KLV::Key const& key) const
{
    std::vector<MetadataSet*> found;
    auto const [first, last] = sets_.equal_range(key);
    std::transform(first, last, std::back_inserter(found), [](auto const& entry) { return entry.second.get(); });
    return found;
}

std::vector<MetadataSet*> PartitionMetadata::find(
    Types::UniversalLabel const& label, Types::SimpleDataType const& value) const
{
    return index_->find(label, value);
}

MetadataSet* PartitionMetadata::findFirst(Types::UniversalLabel const& label, Types::SimpleDataType const& value) const
{
    return index_->findFirst(label, value);
}

std::uint32_t PartitionMetadata::parentSets(MetadataSet const* child, std::vector<MetadataSet const*>& parents) const
{
    return appendParents(sets_, child->instanceUID(), parents);
}

std::uint32_t PartitionMetadata::parentSets(MetadataSet* child, std::vector<MetadataSet*>& parents) const
{
    return appendParents(sets_, child->instanceUID(), parents);
}

void PartitionMetadata::addedElement(
    MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element, Types::BaseType const& value)
{
    tellChange([&](PartitionMetadataListener& listener) { listener.addedElement(set, metaElement, element, value); });
}

void PartitionMetadata::updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
    Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue)
{
    tellChange([&](PartitionMetadataListener& listener) {
        listener.updatedElement(set, metaElement, element, oldValue, newValue);
    });
}

void PartitionMetadata::updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
    Types::Collection const& oldCollection, Types::Collection const& newCollection)
{
    tellChange([&](PartitionMetadataListener& listener) {
        listener.updatedElement(set, metaElement, element, oldCollection, newCollection);
    });
}

void PartitionMetadata::updatedElementCollection(MetadataSet& set, MetaMetadata::MetaElement const* metaElement,
    Element& element, Types::Collection const& collection, unsigned int index, Types::BaseType const* item)
{
    tellChange([&](PartitionMetadataListener& listener) {
        listener.updatedElementCollection(set, metaElement, element, collection, index, item);
    });
}

void PartitionMetadata::removedElement(
    MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element, Types::BaseType const& oldValue)
{
    tellChange(
        [&](PartitionMetadataListener& listener) { listener.removedElement(set, metaElement, element, oldValue); });
}

void PartitionMetadata::destroyedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement,
    Element& element, Types::BaseType const& value) noexcept
{
    tellChange([&](PartitionMetadataListener& listener) {
        try {
            listener.removedElement(set, metaElement, element, value);
        } catch (...) { // the others must hear of it all the same
        }
    });
}

void PartitionMetadata::metadataSetCloned(MetadataSet const&, std::unique_ptr<MetadataSet> clone, bool)
{
    store(std::move(clone));
}

void PartitionMetadata::addMetadataListener(
    Templates::SharedPtr<PartitionMetadataListener> listener, bool generateAllEvents)
{
    bool const isNew = !(listener == index_) && !contains(*listeners_, listener);
    if (isNew) {
        auto listeners = std::make_unique<ListenerList>(*listeners_);
        auto const books = std::find_if(listeners->begin(), listeners->end(), keepsBooks);
        listeners->insert(keepsBooks(listener) ? listeners->end() : books, listener);
        listeners_.reset(listeners.release());
    }
    // An index that knows everything already would only have it twice.
    if (generateAllEvents && (isNew || !dynamic_cast<Listeners::MetadataIndexListener*>(listener.get())))
        tellAll(*listener);
}

void PartitionMetadata::removeMetadataListener(Templates::SharedPtr<PartitionMetadataListener> listener)
{
    auto listeners = std::make_unique<ListenerList>(*listeners_);
    std::erase(*listeners, listener);
    listeners_.reset(listeners.release());
}

void PartitionMetadata::setMetadataIndexListener(Templates::SharedPtr<Listeners::MetadataIndexListener> listener)
{
    if (!listener)
        listener.reset(new Listeners::DefaultMetadataIndexListener);
    if (listener == index_)
        return;
    if (contains(*listeners_, listener))
        removeMetadataListener(listener);
    else
        tellAll(*listener);
    index_ = std::move(listener);
}

void PartitionMetadata::tellAll(PartitionMetadataListener& listener) const
{
    for (auto const& [key, set] : sets_) {
        listener.createdMetadataSet(set.get());
        forEachValue(*set, true, [&](Element& element) {
            listener.addedElement(element.metadataSet(), element.metaElement(), element, *element.value());
        });
    }
}

} // namespace Quorvel::Metadata
