/*
 * Keeps three kinds of entries: pairs of local tag and label, meta elements by label, and sets by
 * key. Lookups return pointers to what the dictionary holds, or null if there is no entry.
 * Property searches walk a whole map and return an empty vector if nothing matches.
 */
#include <Quorvel/MetaMetadata/Dictionary.h>

#include <algorithm>
#include <string_view>

namespace Quorvel::MetaMetadata {

namespace {

template <typename Map>
auto const* findIn(Map const& map, typename Map::key_type const& key)
{
    auto const found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

bool hasProperty(PropertyMap const& properties, wchar_t const* name, wchar_t const* value)
{
    // The pointer is compared only after the property was found, since a string view must not be
    // made from null.
    wchar_t const* actual = nullptr;
    return properties.getOptionalProperty(name, actual) && std::wstring_view(actual) == value;
}

template <typename Map, typename Condition>
std::vector<MetaMetadataSet const*> setsWhere(Map const& sets, Condition condition)
{
    std::vector<MetaMetadataSet const*> found;
    for (auto const& [key, set] : sets)
        if (condition(set))
            found.push_back(&set);
    return found;
}

} // namespace

Dictionary& Dictionary::operator=(Dictionary const& other)
{
    // All copying happens before a member changes, so an exception from it leaves this dictionary
    // as it was.
    Dictionary copy(other);
    tagToLabel_.swap(copy.tagToLabel_);
    labelToTag_.swap(copy.labelToTag_);
    ownedElements_.swap(copy.ownedElements_);
    elements_.swap(copy.elements_);
    sets_.swap(copy.sets_);
    return *this;
}

void Dictionary::add(Types::LocalTag const& tag, Types::UniversalLabel const& label)
{
    tagToLabel_.insert_or_assign(tag, label);
    labelToTag_.insert_or_assign(label, tag);
}

Types::UniversalLabel const* Dictionary::find(Types::LocalTag const& tag) const { return findIn(tagToLabel_, tag); }

Types::LocalTag const* Dictionary::find(Types::UniversalLabel const& label) const { return findIn(labelToTag_, label); }

void Dictionary::add(Types::UniversalLabel const& label, std::unique_ptr<MetaElement> element)
{
    // The owner is stored first, then the plain pointer. If a label is added again, the earlier
    // element stays in this list, so pointers handed out before remain valid.
    ownedElements_.push_back(Templates::SharedPtr<MetaElement>(element.release()));
    elements_.insert_or_assign(label, ownedElements_.back().get());
}

MetaElement const* Dictionary::findMetaElement(Types::UniversalLabel const& label) const
{
    MetaElement* const* const found = findIn(elements_, label);
    // The map holds pointers, so findIn returns a pointer to a pointer, which may be followed only
    // if the label was found.
    return found ? *found : nullptr;
}

void Dictionary::add(KLV::Key const& key, MetaMetadataSet const& set) { sets_.insert_or_assign(key, set); }

MetaMetadataSet const* Dictionary::find(KLV::Key const& key) const { return findIn(sets_, key); }

std::vector<MetaMetadataSet const*> Dictionary::findMetaMetadataSetProperty(
    wchar_t const* name, wchar_t const* value) const
{
    return setsWhere(sets_, [=](MetaMetadataSet const& set) { return hasProperty(set, name, value); });
}

std::vector<MetaMetadataSet const*> Dictionary::findMetaMetadataSetWithMetaAtributeProperty(
    wchar_t const* name, wchar_t const* value) const
{
    return setsWhere(sets_, [=](MetaMetadataSet const& set) {
        // One matching attribute is enough; a set without attributes is not found.
        return std::any_of(set.metaAttributesBegin(), set.metaAttributesEnd(),
            [=](auto const& entry) { return hasProperty(*entry.second, name, value); });
    });
}

std::vector<MetaElement const*> Dictionary::findMetaElementProperty(wchar_t const* name, wchar_t const* value) const
{
    std::vector<MetaElement const*> found;
    for (auto const& [label, element] : elements_)
        if (hasProperty(*element, name, value))
            found.push_back(element);
    return found;
}

} // namespace Quorvel::MetaMetadata
