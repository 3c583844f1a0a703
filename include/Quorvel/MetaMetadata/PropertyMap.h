#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <functional>
#include <map>
#include <string>
#include <utility>

namespace Quorvel::MetaMetadata {

/// PropertyMap holds named texts. Every definition of the dictionary is one, so that a loader can attach whatever its
/// source tells.
class PropertyMap {
public:
    QUORVEL_CLASS_ALLOCATION;

    using Properties = std::map<std::wstring, std::wstring, std::less<>>;

    PropertyMap() = default;
    explicit PropertyMap(Properties properties) : properties_(std::move(properties)) {}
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
    Properties::const_iterator propertiesBegin() const { return properties_.begin(); }
    Properties::const_iterator propertiesEnd() const { return properties_.end(); }

    friend bool operator==(PropertyMap const& left, PropertyMap const& right)
    {
        return left.properties_ == right.properties_;
    }

private:
    Properties properties_;
};

} // namespace Quorvel::MetaMetadata
