/*
 * Reads the XML names of a dictionary entry once, converts them to UTF-16 and keeps both forms for
 * later calls.
 */
#include <Quorvel/XMLBuilder/DictionaryNames.h>

#include <Quorvel/MetaMetadata/PropertyMap.h>
#include <Quorvel/XMLBuilder/TextForms.h>

namespace Quorvel::XMLBuilder {

XMLName const& DictionaryNames::of(MetaMetadata::PropertyMap const& entry)
{
    // The address of the entry is the key, so entries must stay in place while this object is in
    // use.
    if (auto const found = names_.find(&entry); found != names_.end())
        return found->second;
    XMLName name;
    name.uri = entry.getProperty(L"XMLNamespaceURI");
    name.prefix = entry.getProperty(L"XMLDefaultPrefix");
    name.tag = entry.getProperty(L"XMLTagName");
    name.uri16 = utf16Of(name.uri);
    name.tag16 = utf16Of(name.tag);
    name.qualified16 = utf16Of(name.prefix) + u':' + name.tag16;
    return names_.emplace(&entry, std::move(name)).first->second;
}

} // namespace Quorvel::XMLBuilder
