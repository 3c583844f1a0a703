#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/MetaMetadata/MetaMetadataSet.h>
#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <map>
#include <memory>
#include <vector>

namespace Quorvel::MetaMetadata {

/// LocalTagMap holds the local tags that stand for the same property in every file.
class LocalTagMap {
public:
    virtual ~LocalTagMap() = default;
    virtual void add(Types::LocalTag const& tag, Types::UniversalLabel const& label) = 0;
    virtual Types::UniversalLabel const* find(Types::LocalTag const& tag) const = 0;
    virtual Types::LocalTag const* find(Types::UniversalLabel const& label) const = 0;
};

/// UniversalLabelMap finds properties by their labels.
class UniversalLabelMap {
public:
    virtual ~UniversalLabelMap() = default;
    virtual void add(Types::UniversalLabel const& label, std::unique_ptr<MetaElement> element) = 0;
    virtual MetaElement const* findMetaElement(Types::UniversalLabel const& label) const = 0;
};

/// Dictionary holds everything that is known about header metadata before any is read: the static local tags, the
/// properties and the set classes. A loader fills it; from then on any number of threads may read it.
///
/// What is added replaces what stood under the same tag, label or key. Searches that find nothing return null. Elements
/// live until the dictionary and all its copies are gone, replaced ones too, because meta-attributes refer to them.
class Dictionary : public LocalTagMap, public UniversalLabelMap {
public:
    QUORVEL_CLASS_ALLOCATION;

    using LocalTags = std::map<Types::LocalTag, Types::UniversalLabel>;
    using MetaElements = std::map<Types::UniversalLabel, MetaElement*>;
    using MetaMetadataSets = std::map<KLV::Key, MetaMetadataSet>;

    Dictionary() = default;
    Dictionary(Dictionary const&) = default;
    Dictionary& operator=(Dictionary const& other);

    /// When the tag or the label had another partner, that one still finds it.
    void add(Types::LocalTag const& tag, Types::UniversalLabel const& label) override;
    Types::UniversalLabel const* find(Types::LocalTag const& tag) const override;
    Types::LocalTag const* find(Types::UniversalLabel const& label) const override;

    void add(Types::UniversalLabel const& label, std::unique_ptr<MetaElement> element) override;
    MetaElement const* findMetaElement(Types::UniversalLabel const& label) const override;

    virtual void add(KLV::Key const& key, MetaMetadataSet const& set);
    virtual MetaMetadataSet const* find(KLV::Key const& key) const;

    MetaElements::const_iterator metaElementBegin() const { return elements_.begin(); }
    MetaElements::const_iterator metaElementEnd() const { return elements_.end(); }
    MetaMetadataSets::const_iterator metaMetadataSetBegin() const { return sets_.begin(); }
    MetaMetadataSets::const_iterator metaMetadataSetEnd() const { return sets_.end(); }
    LocalTags::const_iterator localTag2ULBegin() const { return tagToLabel_.begin(); }
    LocalTags::const_iterator localTag2ULEnd() const { return tagToLabel_.end(); }

    // These search slowly, through all definitions, for those whose named property has exactly that value.
    std::vector<MetaMetadataSet const*> findMetaMetadataSetProperty(wchar_t const* name, wchar_t const* value) const;
    /// Returns the set classes of which at least one meta-attribute has the property.
    std::vector<MetaMetadataSet const*> findMetaMetadataSetWithMetaAtributeProperty(
        wchar_t const* name, wchar_t const* value) const;
    std::vector<MetaElement const*> findMetaElementProperty(wchar_t const* name, wchar_t const* value) const;

private:
    LocalTags tagToLabel_;
    std::map<Types::UniversalLabel, Types::LocalTag> labelToTag_;
    std::vector<Templates::SharedPtr<MetaElement>> ownedElements_; // every one that was ever added
    MetaElements elements_;
    MetaMetadataSets sets_;
};

} // namespace Quorvel::MetaMetadata
