/*
 * Finds sets by the value of certain identifying properties. Notifications about added, updated
 * and removed elements maintain one SetsByValue for each pair of label and value size. Such a
 * table uses open addressing: first_ has one set for each value and values_ the bytes at the same
 * place. Further sets with that value go to further_, and furtherBySet_ leads from a set to its
 * entry there. A value has entries in further_ only while its place in first_ is taken.
 */
#include <Quorvel/Metadata/Listeners/MetadataIndexListener.h>

#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Types/BaseType.h>
#include <Quorvel/Types/Visitors.h>

bool TargetElementULSet::isTarget(Quorvel::Types::UniversalLabel const& label) const
{
    using namespace Quorvel::Metadata::MetadataULs;
    return label == instanceUID() || label == thisGenerationUID() || label == trackID() || label == packageUID() ||
           label == linkedPackageUID();
}

namespace Quorvel::Metadata::Listeners {

namespace {

std::string_view bytesOf(Types::SimpleDataType const& value)
{
    return {reinterpret_cast<char const*>(value.rawBuffer()), value.serializedSize()};
}

/// Null for a collection.
Types::SimpleDataType const* asSimple(Types::BaseType const& value)
{
    class Visitor final : public Types::Visitors::DelegateToBaseVisitor {
    public:
        using DelegateToBaseVisitor::visit;
        void visit(Types::SimpleDataType const& value) override { simple = &value; }
        Types::SimpleDataType const* simple = nullptr;
    } visitor;
    value.accept(visitor);
    return visitor.simple;
}

} // namespace

// The capacity has to be a power of two, at least 4: placeOf masks the hash with the capacity less
// one, and add works out its limit in quarters.
BaseMetadataIndexListener::SetsByValue::SetsByValue(std::size_t valueSize, std::size_t capacity)
    : valueSize_(valueSize),
      first_(capacity),
      values_(capacity * valueSize)
{
}

void BaseMetadataIndexListener::SetsByValue::grow()
{
    // Places depend on the capacity, so each value is put in anew. The number of values stays the
    // same, and further_ is not touched because it goes by value and not by place.
    SetsByValue larger(valueSize_, first_.size() * 2);
    for (std::size_t i = 0; i < first_.size(); ++i)
        if (first_[i])
            larger.put(larger.placeOf(valueAt(i)), valueAt(i), first_[i]);
    first_.swap(larger.first_);
    values_.swap(larger.values_);
}

std::size_t BaseMetadataIndexListener::SetsByValue::placeOf(std::string_view value) const
{
    // The search stops at the value or at the free place where it would go. The limit in add
    // leaves free places, so the loop ends. With 8 places, a hash that ends in the bits 101 starts
    // at place 5.
    std::size_t place = std::hash<std::string_view>()(value) & (first_.size() - 1);
    while (first_[place] && valueAt(place) != value)
        place = next(place);
    return place;
}

void BaseMetadataIndexListener::SetsByValue::put(std::size_t place, std::string_view value, MetadataSet* set)
{
    first_[place] = set;
    std::char_traits<char>::move(values_.data() + place * valueSize_, value.data(), valueSize_); // may be there already
}

void BaseMetadataIndexListener::SetsByValue::clear(std::size_t place)
{
    first_[place] = nullptr;
    --count_;
    // Those that follow may stand there only because their own places were taken.
    for (place = next(place); first_[place]; place = next(place)) {
        // Taken out and put back where a search will find it. If two values both start at 5 and
        // stand at 5 and 6, clearing 5 moves the second there; left at 6 it would be lost, since a
        // search ends at the free place 5.
        MetadataSet* const set = std::exchange(first_[place], nullptr);
        put(placeOf(valueAt(place)), valueAt(place), set);
    }
}

void BaseMetadataIndexListener::SetsByValue::add(std::string_view value, MetadataSet& set)
{
    // Three quarters is the limit: with 12 values in 16 places, the next call grows the table to
    // 32. This must precede placeOf, because growing moves the values.
    if (count_ == first_.size() / 4 * 3)
        grow();
    std::size_t const place = placeOf(value);
    if (first_[place]) {
        addFurther(value, set);
    } else {
        put(place, value, &set);
        ++count_;
    }
}

void BaseMetadataIndexListener::SetsByValue::remove(std::string_view value, MetadataSet const& set)
{
    std::size_t const place = placeOf(value);
    if (!first_[place])
        return;
    if (first_[place] != &set)
        return removeFurther(value, set);
    auto const next = further_.lower_bound(value); // equal_range would walk over them all
    if (next == further_.end() || next->first != value)
        return clear(place);
    // One of the further sets moves up, so that first_ is not empty while further_ has the value.
    first_[place] = next->second;
    removeFurther(value, *next->second);
}

void BaseMetadataIndexListener::SetsByValue::addFurther(std::string_view value, MetadataSet& set)
{
    auto const entry = further_.emplace(value, &set);
    // Both containers have to agree, so the first entry is undone when the second fails.
    try {
        furtherBySet_.emplace(std::pair(&set, std::string_view(entry->first)), entry);
    } catch (...) {
        further_.erase(entry);
        throw;
    }
}

void BaseMetadataIndexListener::SetsByValue::removeFurther(std::string_view value, MetadataSet const& set)
{
    auto const found = furtherBySet_.lower_bound({&set, value}); // of equal entries the first
    if (found == furtherBySet_.end() || found->first != std::pair(&set, value))
        return;
    auto const entry = found->second;
    furtherBySet_.erase(found); // its key ends with the entry
    further_.erase(entry);
}

std::vector<MetadataSet*> BaseMetadataIndexListener::SetsByValue::find(std::string_view value) const
{
    std::vector<MetadataSet*> sets;
    if (MetadataSet* const first = first_[placeOf(value)]) {
        sets.push_back(first);
        for (auto [place, end] = further_.equal_range(value); place != end; ++place)
            sets.push_back(place->second);
    }
    return sets;
}

void BaseMetadataIndexListener::addedElement(
    MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element&, Types::BaseType const& value)
{
    if (!metaElement || !isTarget(metaElement->universalLabel()))
        return;
    if (auto const* const simple = asSimple(value)) {
        std::size_t const size = simple->serializedSize();
        // The size is part of the key because a table holds values of one size: a label with
        // values of 16 and of 32 bytes has two tables.
        index_.try_emplace({metaElement->universalLabel(), size}, size).first->second.add(bytesOf(*simple), set);
    }
}

void BaseMetadataIndexListener::updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement,
    Element& element, Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue)
{
    // Adding first leaves the old value indexed if adding throws. An unchanged value is then
    // entered twice for a moment, and the removal takes one of the two away. The class name keeps
    // the calls from going to overrides.
    BaseMetadataIndexListener::addedElement(set, metaElement, element, newValue); // which may fail
    BaseMetadataIndexListener::removedElement(set, metaElement, element, oldValue);
}

void BaseMetadataIndexListener::removedElement(
    MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element&, Types::BaseType const& oldValue)
{
    if (!metaElement)
        return;
    if (auto const* const simple = asSimple(oldValue))
        if (auto const found = index_.find({metaElement->universalLabel(), simple->serializedSize()});
            found != index_.end())
            found->second.remove(bytesOf(*simple), set);
}

std::vector<MetadataSet*> BaseMetadataIndexListener::find(
    Types::UniversalLabel const& label, Types::SimpleDataType const& value) const
{
    SetsByValue const* const sets = indexFor(label, value);
    return sets ? sets->find(bytesOf(value)) : std::vector<MetadataSet*>();
}

MetadataSet* BaseMetadataIndexListener::findFirst(
    Types::UniversalLabel const& label, Types::SimpleDataType const& value) const
{
    SetsByValue const* const sets = indexFor(label, value);
    return sets ? sets->findFirst(bytesOf(value)) : nullptr;
}

BaseMetadataIndexListener::SetsByValue const* BaseMetadataIndexListener::indexFor(
    Types::UniversalLabel const& label, Types::SimpleDataType const& value) const
{
    auto const found = index_.find({label, value.serializedSize()});
    return found == index_.end() ? nullptr : &found->second;
}

} // namespace Quorvel::Metadata::Listeners
