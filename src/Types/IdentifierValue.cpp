#include <Quorvel/Types/IdentifierValue.h>

#include <Quorvel/KLV/IdentifierText.h>
#include <Quorvel/Types/AUID.h>
#include <Quorvel/Types/LocalTag.h>
#include <Quorvel/Types/UMID.h>
#include <Quorvel/Types/UUID.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::Types {

namespace {

template <typename Identifier>
constexpr KLV::IdentifierText const* TEXT = nullptr;
template <>
constexpr KLV::IdentifierText const* TEXT<UniversalLabel> = &KLV::UNIVERSAL_LABEL_TEXT;
template <>
constexpr KLV::IdentifierText const* TEXT<UUID> = &KLV::UUID_TEXT;
template <>
constexpr KLV::IdentifierText const* TEXT<AUID> = &KLV::AUID_TEXT;
template <>
constexpr KLV::IdentifierText const* TEXT<UMID32> = &KLV::UMID32_TEXT;
template <>
constexpr KLV::IdentifierText const* TEXT<UMID64> = &KLV::UMID64_TEXT;

} // namespace

template <typename Self, std::size_t N>
Detail::IdentifierValue<Self, N>::IdentifierValue(wchar_t const* text, StringRepresentationEncodingType form)
{
    TEXT<Self>->fromString(text, form, this->wire_.bytes.data());
}

template <typename Self, std::size_t N>
std::wstring Detail::IdentifierValue<Self, N>::toString(StringRepresentationEncodingType form) const
{
    return TEXT<Self>->toString(this->rawBuffer(), form);
}

template class Detail::IdentifierValue<UniversalLabel, 16>;
template class Detail::IdentifierValue<UUID, 16>;
template class Detail::IdentifierValue<AUID, 16>;
template class Detail::IdentifierValue<UMID32, 32>;
template class Detail::IdentifierValue<UMID64, 64>;

LocalTag::LocalTag(wchar_t const* text, StringRepresentationEncodingType form)
{
    KLV::LOCAL_TAG_TEXT.fromString(text, form, wire_.bytes.data());
}

std::wstring LocalTag::toString(StringRepresentationEncodingType form) const
{
    return KLV::LOCAL_TAG_TEXT.toString(rawBuffer(), form);
}

} // namespace Quorvel::Types
