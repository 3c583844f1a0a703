/*
 * Converts between the numeric required status of an attribute and its short text. Both directions
 * use one table, in which the index of a text is the value of its status.
 */
#include <Quorvel/MetaMetadata/AttributeRequiredStatus.h>

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>

namespace Quorvel::MetaMetadata {

namespace {

constexpr wchar_t const* TEXTS[] = {L"Req", L"E/req", L"D/req", L"B.Effort", L"Opt"}; // in the order of the values

} // namespace

AttributeRequiredStatus const& AttributeRequiredStatus::instance()
{
    static constexpr AttributeRequiredStatus instance;
    return instance;
}

AttributeRequiredStatus::Status AttributeRequiredStatus::stringToStatus(wchar_t const* text) const
{
    auto const found = std::find(std::begin(TEXTS), std::end(TEXTS), std::wstring_view(text));
    if (found == std::end(TEXTS))
        QUORVEL_THROW(NotFound, std::wstring(L"StatusNotFound: ") + text);
    return static_cast<Status>(found - std::begin(TEXTS));
}

wchar_t const* AttributeRequiredStatus::statusToString(Status status) const
{
    // With five texts the last valid status is 4, so 5 throws NotFound instead of reading past the
    // table.
    if (status >= std::size(TEXTS))
        QUORVEL_THROW(NotFound, L"StatusNotFound: " + std::to_wstring(status));
    return TEXTS[status];
}

} // namespace Quorvel::MetaMetadata
