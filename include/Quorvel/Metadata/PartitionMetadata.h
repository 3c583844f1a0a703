#pragma once

#include <Quorvel/Metadata/DarkMetadataSet.h>
#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Metadata/MetadataSetOwner.h>
#include <Quorvel/Metadata/PartitionDictionary.h>
#include <Quorvel/Metadata/PartitionMetadataListener.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <cstdint>
#include <memory>
#include <vector>

namespace Quorvel::Metadata {

namespace Listeners {
class MetadataIndexListener;
}

/// PartitionMetadata is the header metadata of one partition. It owns the sets, tells its listeners of every change to
/// them, and writes them with the primer pack that their local tags need.
class PartitionMetadata final : public MetadataSetOwner {
public:
    QUORVEL_CLASS_ALLOCATION;

    enum SerializationOrder {
        /// The Preface comes first, and the other sets follow in the order of their keys.
        KeyOrder,
        /// Each set is followed by all that it owns.
        ForwardReferencesDepthFirst,
        /// Each set is followed by the sets that it refers to, and these by what they own.
        ForwardReferencesChildrenFirst,
        /// This is ForwardReferencesDepthFirst, after moving material packages and timecode tracks to the front of
        /// their lists, where they stay.
        MaterialPackageFirst,
        /// The Preface comes first, then the structural sets and then the others, both backwards. This order tests
        /// decoders.
        DecoderTest,
        /// This is DecoderTest with all experimental sets in front.
        DecoderTestExperimentalFirst,
    };

    using DarkSets = std::vector<std::unique_ptr<DarkMetadataSet>>;

    explicit PartitionMetadata(std::unique_ptr<PartitionDictionary> dictionary);
    PartitionMetadata(PartitionMetadata const&) = delete;
    PartitionMetadata& operator=(PartitionMetadata const&) = delete;
    ~PartitionMetadata() override;

    /// Makes a set of a packet that follows the primer pack. Returns null when the packet is kept as a dark set. Throws
    /// InvalidLength or InvalidMetadataSet for a damaged one, which leaves nothing behind.
    MetadataSet* load(KLV::Packet& packet);
    /// Returns a new set with a new InstanceUID. Throws NotFound when the dictionary has no class with that key.
    MetadataSet* createMetadataSet(KLV::Key const& key);
    /// Removes and deletes the set alone. Returns false when there is none, or when a listener keeps it by throwing
    /// NotFound. What the set owns stays and is still written, and so do the references to it:
    /// `Listeners::MetadataSetRelationshipManager::cascadeDelete` removes all of that.
    bool removeMetadataSet(Types::UUID const& instanceUID);
    void addDarkMetadataSet(std::unique_ptr<DarkMetadataSet> set);

    /// Returns the sets with exactly that key, in the order in which they came.
    std::vector<MetadataSet*> find(KLV::Key const& key) const;
    /// These find sets only by the properties by which sets refer to each other, such as InstanceUID and TrackID.
    std::vector<MetadataSet*> find(
        Types::UniversalLabel const& label, Types::SimpleDataType const& value) const override;
    MetadataSet* findFirst(Types::UniversalLabel const& label, Types::SimpleDataType const& value) const override;
    /// Appends the sets with a strong reference to `child`, once for each reference, and returns how many these are.
    std::uint32_t parentSets(MetadataSet const* child, std::vector<MetadataSet const*>& parents) const;
    std::uint32_t parentSets(MetadataSet* child, std::vector<MetadataSet*>& parents) const;

    /// Returns the number of sets, not counting dark sets.
    std::uint32_t size() const { return static_cast<std::uint32_t>(sets_.size()); }
    StoredSets::const_iterator begin() const { return sets_.begin(); }
    StoredSets::const_iterator end() const { return sets_.end(); }
    DarkSets::const_iterator darkBegin() const { return darkSets_.begin(); }
    DarkSets::const_iterator darkEnd() const { return darkSets_.end(); }

    /// With `generateAllEvents`, the listener hears of everything that is there already.
    void addMetadataListener(Templates::SharedPtr<PartitionMetadataListener> listener, bool generateAllEvents);
    void removeMetadataListener(Templates::SharedPtr<PartitionMetadataListener> listener);
    /// Returns a token that expires with this object, for listeners that may outlive it.
    std::weak_ptr<void const> lifetime() const { return lifetime_; }
    /// Replaces the index behind `find`; null installs a new one of the usual kind.
    void setMetadataIndexListener(Templates::SharedPtr<Listeners::MetadataIndexListener> listener);

    // These apply the operations of MetadataSet with the same names to all sets.
    void openElements(std::vector<Element*>& elements) const;
    void incompleteElements(std::vector<Element*>& elements) const;
    void possiblyOpenElements(std::vector<Element*>& elements) const;
    void possiblyIncompleteElements(std::vector<Element*>& elements) const;
    void possiblyForbiddenElements(std::vector<Element*>& elements) const;
    void getSemanticsValidationElements(std::vector<Element*>& elements) const;

    PartitionDictionary* partitionDictionary() override { return dictionary_.get(); }
    PartitionDictionary const* partitionDictionary() const override { return dictionary_.get(); }
    /// Sees to it that the primer pack has every property that may be written.
    void generateLocalTags();
    /// Returns the dictionary as `generateLocalTags` would make it, and leaves that of the partition alone.
    PartitionDictionary dictionaryWithLocalTags() const;

    /// Returns the KAG size to which the first set is aligned behind the primer pack. 0 and 1 mean no alignment.
    std::uint32_t prefaceKAGSize() const { return prefaceKAGSize_; }
    void prefaceKAGSize(std::uint32_t size) { prefaceKAGSize_ = size; }
    /// Returns how many bytes `serialize` writes, with the same flags, to a sink that stands on the KAG. Properties
    /// that the primer pack lacks are counted as if it had them.
    std::uint64_t serializedSize(bool withDark, bool withPrimer);
    /// Writes the sets. With `withDark` it also writes the dark sets and the properties that the dictionary does not
    /// know. With `withPrimer` the primer pack and its fill item come first. Writes nothing when some of it cannot be
    /// written, such as a text that is too long for its property.
    ///
    /// Without `withPrimer`, a property that the primer pack lacks throws LocalTagNotFound. With it, the primer pack in
    /// memory gets such properties, even when the sink only serves a trial, and then the file needs the new one too.
    /// The same holds after `MetadataSet::clone` or an import of XML has brought properties that the dictionary does
    /// not know.
    ///
    /// That primer pack lists every public property that the sets may have. A small one, for a file with little room,
    /// takes a call of `partitionDictionary()->findOrGenerate` for each property that has a value. The host then writes
    /// the pack with `partitionDictionary()->primer()->serialize`, and the sets without `withPrimer`.
    void serialize(DataIO::DataSink& sink, bool withDark, SerializationOrder order, bool withPrimer);
    /// Appends all sets to `order`: first the Preface, then what it owns, then the sets that nothing owns, whose number
    /// is returned. With `withInvalid` the strong references in invalid elements are followed too. With `depthFirst`
    /// each child is followed by its own children rather than by its siblings.
    std::uint32_t calculateSerializationOrder(
        std::vector<MetadataSet const*>& order, bool withInvalid, bool depthFirst) const;

    // The sets call these operations to report their changes.
    void addedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& value) override;
    void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue) override;
    void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& oldCollection, Types::Collection const& newCollection) override;
    void updatedElementCollection(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& collection, unsigned int index, Types::BaseType const* item) override;
    void removedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& oldValue) override;
    void destroyedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& value) noexcept override;
    void metadataSetCloned(MetadataSet const& source, std::unique_ptr<MetadataSet> clone, bool deep) override;
    void changedSerialization() noexcept override;

private:
    using ListenerList = std::vector<Templates::SharedPtr<PartitionMetadataListener>>;

    template <typename Event>
    void tell(Event const& event);
    template <typename Event>
    void tellChange(Event const& event);
    void tellAll(PartitionMetadataListener& listener) const;

    KLV::Key keyFor(KLV::Key key);
    MetadataSet* store(std::unique_ptr<MetadataSet> set);
    bool remove(MetadataSet& set);
    void tellOfRemoval(MetadataSet& set);
    void destroy(MetadataSet& set);

    void checkIdentities() const;
    void checkAlignment(DataIO::DataSink const& sink) const;
    std::vector<MetadataSet const*> setsInOrder(SerializationOrder order, bool withInvalid);
    std::vector<MetadataSet const*> setsInKeyOrder() const;

    std::shared_ptr<void const> lifetime_ = std::make_shared<char>();
    std::unique_ptr<PartitionDictionary> dictionary_;
    StoredSets sets_;
    std::vector<MetadataSet const*> removals_; // that listeners hear of just now; null when one has removed the set
    DarkSets darkSets_;
    Templates::SharedPtr<ListenerList const> listeners_; // replaced and never changed, as events may be under way
    Templates::SharedPtr<Listeners::MetadataIndexListener> index_; // hears of events after all other listeners
    std::uint32_t prefaceKAGSize_ = 1;
    bool tagsAreStale_ = true;
    bool sizesAreStale_ = true;
    std::uint64_t setsSize_[2]{}; // without and with the invalid elements
};

/// Returns the partition status that the header metadata has earned: open or closed, incomplete or complete. Whether it
/// is closed is examined only with `checkOpen`.
Packs::PartitionPack::PartitionStatus verifyPartitionMetadataStatus(PartitionMetadata const& metadata, bool checkOpen);

} // namespace Quorvel::Metadata
