#include <Quorvel/Metadata/PartitionDictionary.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Dotted.h>

#include <string>

namespace Quorvel::Metadata {

namespace {

using MetaMetadata::UnknownAttribute;

// Where the dictionary's tags begin and end.
constexpr std::uint32_t FIRST_STATIC_TAG = 0x0100;
constexpr std::uint32_t FIRST_DYNAMIC_TAG = 0x8000;
constexpr std::uint32_t END_OF_TAGS = 0x10000;

std::uint32_t numberOf(Types::LocalTag const& tag) { return ByteCoders::loadBigEndian<std::uint16_t>(tag.rawBuffer()); }

Types::LocalTag tagOf(std::uint32_t number)
{
    std::uint8_t bytes[2];
    ByteCoders::storeBigEndian(static_cast<std::uint16_t>(number), bytes);
    return Types::LocalTag(bytes);
}

} // namespace

PartitionDictionary::PartitionDictionary(
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary, std::unique_ptr<Packs::PrimerPack> primer)
    : dictionary_(std::move(dictionary)),
      primer_(primer ? std::move(primer) : std::make_unique<Packs::PrimerPack>()),
      nextTag_(FIRST_DYNAMIC_TAG)
{
}

PartitionDictionary PartitionDictionary::copy() const
{
    PartitionDictionary copy(dictionary_, std::make_unique<Packs::PrimerPack>(*primer_));
    copy.reservedTags_ = reservedTags_;
    copy.nextTag_ = nextTag_;
    return copy;
}

PartitionDictionary::Resolution PartitionDictionary::resolve(Types::LocalTag const& tag, bool strict) const
{
    std::uint32_t const number = numberOf(tag);
    if (number == 0)
        return {nullptr, UnknownAttribute::NullLocalTag};
    Types::UniversalLabel const* const inPrimer = primer_->find(tag);
    if (inPrimer && (!strict || number < FIRST_STATIC_TAG || number >= FIRST_DYNAMIC_TAG))
        return {inPrimer, {}};
    if (!inPrimer && (strict || number >= FIRST_DYNAMIC_TAG))
        return {nullptr, UnknownAttribute::NotInPrimer};

    Types::UniversalLabel const* const inDictionary = dictionary_->find(tag);
    if (!inDictionary)
        return {nullptr, UnknownAttribute::StaticTagNotInDictionary};
    if (inPrimer && !(*inPrimer == *inDictionary))
        return {nullptr, UnknownAttribute::PrimerRedefinesStaticTag};
    return {inDictionary, {}};
}

Types::UniversalLabel const* PartitionDictionary::find(Types::LocalTag const& tag, bool strict) const
{
    auto const [label, reason] = resolve(tag, strict);
    if (label)
        return label;

    std::wstring const text = Utils::dotted(tag);
    switch (reason) {
    case UnknownAttribute::NullLocalTag:
        QUORVEL_THROW(InvalidLocalTag, "Invalid Local Tag '00.00'");
    case UnknownAttribute::NotInPrimer:
        if (strict)
            QUORVEL_THROW(
                NotFoundInPrimer, L"Could not resolve local tag " + text + L" to Universal Label using primer.");
        Templates::enforcementFailed<Exceptions::NotFoundInPrimer>("universalLabelFromPrimer != nullptr",
            L"Could not resolve local tag " + text + L" to Universal Label using either primer and the dictionary.",
            __FILE__, __LINE__);
    case UnknownAttribute::PrimerRedefinesStaticTag:
        Templates::enforcementFailed<Exceptions::UniversalLabelCollision>(
            "!strict || (*universalLabelFromPrimer == *universalLabel)", "Primer redefines a static assigned tag!",
            __FILE__, __LINE__);
    default:
        Templates::enforcementFailed<Exceptions::LocalTagNotFound>(
            "universalLabel != 0", L"Dictionary does not contain static Local Tag " + text + L".", __FILE__, __LINE__);
    }
}

Types::LocalTag const* PartitionDictionary::find(Types::UniversalLabel const& label) const
{
    Types::LocalTag const* const tag = primer_->find(label);
    if (!tag)
        QUORVEL_THROW(LocalTagNotFound, "No LocalTag defined for this UniversalLabel");
    return tag;
}

Types::LocalTag const* PartitionDictionary::findOrGenerate(Types::UniversalLabel const& label)
{
    if (Types::LocalTag const* const tag = primer_->find(label)) {
        if (numberOf(*tag) != 0)
            return tag;
        primer_->remove(label); // a tag that no reader accepts
    }
    Types::LocalTag const* const staticTag = dictionary_->find(label);
    bool const isFree = staticTag && !primer_->find(*staticTag);
    primer_->add(isFree ? *staticTag : generateTag(), label);
    return primer_->find(label);
}

bool PartitionDictionary::isUsed(Types::LocalTag const& tag) const
{
    return primer_->find(tag) || dictionary_->find(tag) || reservedTags_.contains(tag);
}

Types::LocalTag PartitionDictionary::generateTag()
{
    while (nextTag_ < END_OF_TAGS) {
        Types::LocalTag const tag = tagOf(nextTag_++);
        if (!isUsed(tag))
            return tag;
    }
    QUORVEL_THROW(InvalidLocalTag, "All LocalTags are used");
}

} // namespace Quorvel::Metadata
