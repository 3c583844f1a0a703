#pragma once

#include <string>
#include <unordered_map>

namespace Quorvel::MetaMetadata {
class PropertyMap;
}

namespace Quorvel::XMLBuilder {

/// The name that the dictionary gives the elements of a set class or a property.
struct XMLName {
    std::wstring uri;
    std::wstring prefix;
    std::wstring tag;
    // Xerces takes these.
    std::u16string uri16;
    std::u16string tag16;
    std::u16string qualified16;
};

/// Looks the names of dictionary entries up, each only once. It lives for one export or import, and owns the names.
class DictionaryNames {
public:
    /// Throws NotFound when the entry lacks "XMLNamespaceURI", "XMLDefaultPrefix" or "XMLTagName".
    XMLName const& of(MetaMetadata::PropertyMap const& entry);

private:
    std::unordered_map<MetaMetadata::PropertyMap const*, XMLName> names_;
};

} // namespace Quorvel::XMLBuilder
