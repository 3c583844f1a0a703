/*
 * Writes the metadata sets of a partition to a data sink and tells beforehand how many bytes that
 * takes. serialize checks the sets, puts them in the wanted order, gives their labels local tags,
 * composes everything in memory and hands it to the sink in one write. The order comes either from
 * the stored order with the preface in front, or from a walk along the strong references that
 * starts at the preface. Tags and sizes are kept between calls; changedSerialization marks both as
 * stale, and each is worked out again when it is next needed.
 */
#include <Quorvel/Metadata/PartitionMetadata.h>

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/ChainDataSinkAdapter.h>
#include <Quorvel/DataIO/ChainSinkDataAdapter.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/MetaMetadata/MetaMetadataSet.h>
#include <Quorvel/Metadata/ElementAccess.h>
#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/StrongReferences.h>
#include <Quorvel/Metadata/Structural/MaterialPackageFirst.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/Utils/Padding.h>

#include <memory_resource>
#include <string>
#include <string_view>
#include <unordered_set>

namespace Quorvel::Metadata {

namespace {

// Anything that is not an element counts as not public too, so TagGenerator gives it a tag only
// under the stricter conditions of addNotPublic.
bool isPublicElement(Types::UniversalLabel const& label)
{
    return Types::isElement(label) && !Types::isPrivateElement(label) && !Types::isExperimentalElement(label);
}

/// Sees to it that the labels of sets have local tags. Public properties have one even when they are empty, so that the
/// header metadata keeps its size when they get a value in a file that is written already.
class TagGenerator {
public:
    explicit TagGenerator(PartitionDictionary& dictionary) : dictionary_(dictionary) {}

    /// Takes the sets of a class one after the other, as only the first one needs a look at every property.
    void add(MetadataSet const& set)
    {
        // Only a change of class leads to a look at all properties. For later sets of the same
        // class the public labels have their tags already, so just the remembered places are
        // tested again, as their values differ from set to set.
        if (set.metaMetadataSet() != metaMetadataSet_)
            startClass(set);
        else
            for (std::uint32_t const i : notPublic_)
                addNotPublic(set, i);
        // Invalid properties lie outside the table of the class, so the loops over places miss
        // them. One without a meta element has no label to look up here and is passed over.
        for (auto it = set.invalidBegin(); it != set.invalidEnd(); ++it)
            if (MetaMetadata::MetaElement const* const metaElement = (*it)->metaElement())
                dictionary_.findOrGenerate(metaElement->universalLabel());
    }

private:
    void startClass(MetadataSet const& set)
    {
        // labelAt reads from this class, so it must be set before the loop. The old places are
        // dropped because they count within the former class only.
        metaMetadataSet_ = set.metaMetadataSet();
        notPublic_.clear();
        for (std::uint32_t i = 0; i < set.size(); ++i) {
            if (isPublicElement(labelAt(i))) {
                dictionary_.findOrGenerate(labelAt(i));
            } else {
                notPublic_.push_back(i);
                addNotPublic(set, i);
            }
        }
    }
    void addNotPublic(MetadataSet const& set, std::uint32_t i)
    {
        Types::UniversalLabel const& label = labelAt(i);
        // An empty property that is not public gets no tag, with one exception: a private label in
        // a private set has one even without a value.
        if (ElementAccess::valued(set, i) || (Types::isPrivateElement(label) && KLV::isPrivateSet(set.key())))
            dictionary_.findOrGenerate(label);
    }
    Types::UniversalLabel const& labelAt(std::uint32_t i) const
    {
        return metaMetadataSet_->metaAttributesBegin()[i].first;
    }

    PartitionDictionary& dictionary_;
    MetaMetadata::MetaMetadataSet const* metaMetadataSet_ = nullptr;
    std::vector<std::uint32_t> notPublic_; // the places of these properties in the sets of the class
};

void generateTags(StoredSets const& sets, PartitionDictionary& dictionary)
{
    TagGenerator generator(dictionary);
    for (auto const& [key, set] : sets)
        generator.add(*set);
}

// Looks at the ninth byte of the key, as the index counts from 0.
bool isExperimentalSet(KLV::Key const& key) { return key[8] == 0x0F; }

/// Puts what follows the preface backwards, the structural sets first.
std::vector<MetadataSet const*> decoderTestOrder(std::vector<MetadataSet const*> const& sets, bool experimentalFirst)
{
    std::vector<MetadataSet const*> experimental;
    std::vector<MetadataSet const*> structural;
    std::vector<MetadataSet const*> others;
    // The count stops before index 0, which leaves out the preface; it is added by itself below.
    // There must be at least one set, or the index would wrap around. For P S1 X1 O1 X2 S2, with X
    // experimental and S structural, the result is X1 X2 P S2 S1 O1, or P S2 S1 X2 O1 X1 when
    // experimental sets don't go first.
    for (std::size_t i = sets.size(); --i > 0;) {
        KLV::Key const& key = sets[i]->key();
        if (KLV::isStructuralMetadataSet(key))
            structural.push_back(sets[i]);
        else if (experimentalFirst && isExperimentalSet(key))
            experimental.push_back(sets[i]);
        else
            others.push_back(sets[i]);
    }
    // These were gathered backwards as well, so reading them in reverse restores their first
    // order, now in front of the preface.
    std::vector<MetadataSet const*> order(experimental.rbegin(), experimental.rend());
    order.push_back(sets.front());
    order.insert(order.end(), structural.begin(), structural.end());
    order.insert(order.end(), others.begin(), others.end());
    return order;
}

} // namespace

void PartitionMetadata::changedSerialization() noexcept
{
    tagsAreStale_ = true;
    sizesAreStale_ = true;
}

void PartitionMetadata::generateLocalTags()
{
    if (!tagsAreStale_)
        return;
    generateTags(sets_, *dictionary_);
    // Cleared last, so that an exception while generating leaves the tags stale and the next call
    // tries again.
    tagsAreStale_ = false;
}

// Works on a copy, so a caller can learn the tags without any change to the dictionary of this
// object. Tags that are not stale are in the copy already.
PartitionDictionary PartitionMetadata::dictionaryWithLocalTags() const
{
    PartitionDictionary dictionary = dictionary_->copy();
    if (tagsAreStale_)
        generateTags(sets_, dictionary);
    return dictionary;
}

std::uint64_t PartitionMetadata::serializedSize(bool withDark, bool withPrimer)
{
    if (sizesAreStale_) {
        // Index 0 holds the size without invalid properties, index 1 the size with them. The sums
        // are made in a local array first, so an exception halfway leaves the kept sizes as they
        // were.
        std::uint64_t sizes[2]{};
        for (auto const& [key, set] : sets_)
            for (bool const withInvalid : {false, true})
                sizes[withInvalid] += set->serializedSize(withInvalid);
        std::copy_n(sizes, 2, setsSize_);
        sizesAreStale_ = false;
    }
    std::uint64_t size = setsSize_[withDark];
    // The sizes of dark sets are not kept but added up at each call.
    if (withDark)
        for (auto const& set : darkSets_)
            size += set->serializedSize();
    if (withPrimer) {
        // Asking for a size must not generate tags in the real dictionary, so with stale tags the
        // primer of a completed copy is measured instead.
        std::uint64_t const primerSize = tagsAreStale_ ? dictionaryWithLocalTags().primer()->serializedSize()
                                                       : dictionary_->primer()->serializedSize();
        size += primerSize + Utils::alignBytes(prefaceKAGSize_, primerSize, KLV::SMALLEST_FILL_ITEM);
    }
    return size;
}

void PartitionMetadata::serialize(DataIO::DataSink& sink, bool withDark, SerializationOrder order, bool withPrimer)
{
    // All checks come before the first byte is composed.
    checkIdentities();
    if (withPrimer && order == KeyOrder)
        checkAlignment(sink);
    // Some orders rearrange the metadata itself, so this comes before tags and sizes are taken.
    auto const sets = setsInOrder(order, withDark);
    if (withPrimer)
        generateLocalTags();
    // The sink gets nothing before it is known that all can be written. It may be a file that has good header metadata.
    DataIO::Chain bytes;
    // Starts at the offset of the real sink, so that alignment to the KAG is reckoned from the
    // final position in the file and not from the start of the chain.
    DataIO::ChainDataSinkAdapter composed(bytes, sink.absoluteOffset(), serializedSize(withDark, withPrimer));
    if (withPrimer) {
        dictionary_->primer()->serialize(composed);
        Utils::kagAlign(composed, prefaceKAGSize_, KLV::SHORT_BER_SIZE);
    }
    for (MetadataSet const* const set : sets)
        set->serialize(composed, *dictionary_, withDark);
    // Dark sets come after all others, whatever the order, and are written without the dictionary.
    if (withDark)
        for (auto const& set : darkSets_)
            set->serialize(composed);
    DataIO::ChainSinkDataAdapter(sink).write(bytes);
}

void PartitionMetadata::checkIdentities() const
{
    // Declared before the set that allocates from it, so it is destroyed after it. The nodes are
    // given back all at once at the end.
    std::pmr::monotonic_buffer_resource memory;
    std::pmr::unordered_set<std::string_view> identities(&memory);
    identities.reserve(sets_.size());
    for (auto const& [key, set] : sets_) {
        Types::UUID const* const identity = set->instanceUID();
        // The view points at the bytes of the UUID inside the metadata set, so nothing is copied.
        // Sets without an instance UID are passed over.
        if (identity &&
            !identities.emplace(reinterpret_cast<char const*>(identity->rawBuffer()), identity->size()).second)
            QUORVEL_THROW(InvalidFormat, L"The " + Utils::dotted(key) + L" metadataSet has an instance UID, " +
                                             Utils::dotted(*identity) + L", already defined!");
    }
}

void PartitionMetadata::checkAlignment(DataIO::DataSink const& sink) const
{
    // A KAG of 0 or 1 fits any offset, and testing this first also avoids a division by zero. With
    // a KAG of 512, offset 1024 passes and offset 1000 throws, as 488 remains.
    QUORVEL_ENFORCE(IOError, prefaceKAGSize_ < 2 || sink.absoluteOffset() % prefaceKAGSize_ == 0,
        "sink.absoluteOffset () % prefaceKAGSize_ == 0",
        L"DataSink is misaligned to the KAG when serializing PartitionMetadata. Current KAG is set to " +
            std::to_wstring(prefaceKAGSize_) + L" and current sink offset is " +
            std::to_wstring(sink.absoluteOffset()) + L".");
}

std::vector<MetadataSet const*> PartitionMetadata::setsInOrder(SerializationOrder order, bool withInvalid)
{
    std::vector<MetadataSet const*> sets;
    switch (order) {
    case KeyOrder:
        return setsInKeyOrder();
    case ForwardReferencesDepthFirst:
    case ForwardReferencesChildrenFirst:
        calculateSerializationOrder(sets, withInvalid, order == ForwardReferencesDepthFirst);
        return sets;
    case MaterialPackageFirst:
    case DecoderTest:
    case DecoderTestExperimentalFirst:
        // Gets the object itself and not a list, which is why this method can't be const.
        Structural::putMaterialPackagesFirst(*this);
        calculateSerializationOrder(sets, withInvalid, true);
        return order == MaterialPackageFirst ? sets : decoderTestOrder(sets, order == DecoderTestExperimentalFirst);
    }
    // Reached only with a value outside the cases above. There is no default.
    QUORVEL_THROW(Assertion, "SerializationOrder not handled.");
}

std::vector<MetadataSet const*> PartitionMetadata::setsInKeyOrder() const
{
    auto const prefaces = find(MetadataKeys::preface());
    if (prefaces.empty())
        QUORVEL_THROW(InvalidStructure, "Preface not found in PartitionMetadata");
    if (prefaces.size() > 1)
        QUORVEL_THROW(InvalidStructure, "More than one Preface found in PartitionMetadata");

    // The preface goes first, and the loop then skips it by its address, so that it isn't written
    // twice.
    std::vector<MetadataSet const*> sets{prefaces.front()};
    sets.reserve(sets_.size());
    for (auto const& [key, set] : sets_)
        if (set.get() != prefaces.front())
            sets.push_back(set.get());
    return sets;
}

// Appends the preface, then what the walk reaches from it, then all other sets in stored order.
// Returns how many were not reached: with 10 sets of which 8 are reached, preface included, that
// is 2.
std::uint32_t PartitionMetadata::calculateSerializationOrder(
    std::vector<MetadataSet const*>& order, bool withInvalid, bool depthFirst) const
{
    auto const prefaces = find(MetadataKeys::preface());
    if (prefaces.empty())
        QUORVEL_THROW(NotFound, "Didn't find MetadataSet with specified key.");
    // The caller's vector may hold entries already. They must not count as reached, so the search
    // below begins here.
    std::size_t const start = order.size();
    order.push_back(prefaces.front());
    std::set<Types::UUID> visited;
    getChildStrongReferencesRecursive(*this, *prefaces.front(), order, visited, withInvalid, depthFirst);

    std::unordered_set<MetadataSet const*> const reached(
        order.begin() + static_cast<std::ptrdiff_t>(start), order.end());
    std::size_t const reachedCount = order.size();
    for (auto const& [key, set] : sets_)
        if (!reached.contains(set.get()))
            order.push_back(set.get());
    return static_cast<std::uint32_t>(order.size() - reachedCount);
}

} // namespace Quorvel::Metadata
