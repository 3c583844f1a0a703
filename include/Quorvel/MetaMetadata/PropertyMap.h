#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>

namespace Quorvel::MetaMetadata {

/// PropertyMap holds named texts. Every definition of the dictionary is one, so that a loader can attach whatever its
/// source tells. In the standard dictionary "name" is the name in the standard, and "XMLTagName" that in XML.
class PropertyMap {
public:
    QUORVEL_CLASS_ALLOCATION;

    using Properties = std::map<std::wstring, std::wstring, std::less<>>;

    PropertyMap() = default;
    /// Copies of this map share the memory of these properties until they are changed.
    explicit PropertyMap(Properties properties);
    PropertyMap(PropertyMap const&) = default;
    PropertyMap(PropertyMap&&) = default;
    PropertyMap& operator=(PropertyMap const&) = default;
    PropertyMap& operator=(PropertyMap&&) = default;
    virtual ~PropertyMap() = default;

    /// Replaces the value when the name is there already.
    virtual void addProperty(wchar_t const* name, wchar_t const* value);
    /// Returns the text, which stays valid until it is replaced or the map is destroyed. Throws NotFound for an absent
    /// name.
    virtual wchar_t const* getProperty(wchar_t const* name) const;
    /// Returns false for an absent name; `value` then stays as it was.
    virtual bool getOptionalProperty(wchar_t const* name, wchar_t const*& value) const;

    /// Returns the pairs of name and value, in the order of the names.
    Properties::const_iterator propertiesBegin() const { return properties().begin(); }
    Properties::const_iterator propertiesEnd() const { return properties().end(); }

    friend bool operator==(PropertyMap const& left, PropertyMap const& right)
    {
        return left.properties() == right.properties();
    }

private:
    Properties const& properties() const { return own_.empty() && shared_ ? *shared_ : own_; }

    std::shared_ptr<Properties const> shared_; // It stays after a change, because its texts may have been handed out.
    Properties own_;
};

} // namespace Quorvel::MetaMetadata
