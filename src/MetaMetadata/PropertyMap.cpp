/*
 * Looks up and stores named texts, copying the shared properties into the map's own before the
 * first change so that other users of them do not see it.
 */
#include <Quorvel/MetaMetadata/PropertyMap.h>

#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::MetaMetadata {

PropertyMap::PropertyMap(Properties properties) : shared_(std::make_shared<Properties const>(std::move(properties))) {}

void PropertyMap::addProperty(wchar_t const* name, wchar_t const* value)
{
    if (own_.empty() && shared_)
        own_ = Properties(*shared_);
    own_.insert_or_assign(name, value);
}

wchar_t const* PropertyMap::getProperty(wchar_t const* name) const
{
    wchar_t const* value = nullptr;
    if (!PropertyMap::getOptionalProperty(name, value))
        QUORVEL_THROW(NotFound, std::wstring(L"Property not found: ") + name);
    return value;
}

bool PropertyMap::getOptionalProperty(wchar_t const* name, wchar_t const*& value) const
{
    auto const found = properties().find(name);
    if (found == properties().end())
        return false;
    // Points into the stored string, so it is valid until that property is changed or destroyed.
    value = found->second.c_str();
    return true;
}

} // namespace Quorvel::MetaMetadata
