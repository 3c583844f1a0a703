/*
 * Carries data that the dictionary does not know from a document into the new metadata as bytes.
 * The constructors parse the attributes and the hexadecimal text of an element. Tags without a
 * label must be reserved before new tags are generated, or a label could get one of them. Adding
 * then settles the tags: a set has those inside its bytes rewritten, while a property has one tag
 * of its own, chosen by tagIn.
 */
#include "DarkData.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/OpaqueValues.h>
#include <Quorvel/XMLBuilder/LocalTagOffsets.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <xercesc/dom/DOMElement.hpp>

namespace Quorvel::XML2Partition {

using namespace XMLBuilder;
using Metadata::PartitionDictionary;
using xercesc::DOMElement;

namespace {

template <typename Identifier>
Identifier fromDotted(std::u16string_view text)
{
    return Identifier(wideOf(std::u16string(text)).c_str(), Types::DOTTED_HEXADECIMAL_REPRESENTATION);
}

/// Finds an attribute of dark data, which shares the namespace of the element.
std::optional<std::u16string> attributeOf(DOMElement const& element, char16_t const* name)
{
    return findAttribute(element, element.getNamespaceURI(), name);
}

std::u16string requiredAttribute(DOMElement const& element, char16_t const* name)
{
    auto const value = attributeOf(element, name);
    if (!value)
        QUORVEL_THROW(InvalidFormat, L"DarkMetadataSet has no '" + wideOf(name) + L"' attribute");
    return *value;
}

/// Reads "3c.0a=06.0e.2b... 80.01=06.0e.2b...".
std::map<Types::LocalTag, Types::UniversalLabel> readLabelsOfTags(std::u16string_view text)
{
    std::map<Types::LocalTag, Types::UniversalLabel> labels;
    while (!(text = trimmed(text)).empty()) {
        // Behind the last pair no white space is found, and substr with npos takes the rest of the
        // text.
        std::u16string_view const pair = text.substr(0, text.find_first_of(WHITE_SPACE));
        std::size_t const equals = pair.find(u'=');
        if (equals == pair.npos)
            QUORVEL_THROW(InvalidFormat, "DarkMetadataSet lists a local tag without its label");
        auto const tag = fromDotted<Types::LocalTag>(pair.substr(0, equals));
        // If a tag is listed twice, its first label counts.
        labels.try_emplace(tag, fromDotted<Types::UniversalLabel>(pair.substr(equals + 1)));
        text.remove_prefix(pair.size());
    }
    return labels;
}

} // namespace

// The key and the octet count are required, whereas a missing list of local tags gives an empty
// map, and all tags then stay as written.
DarkSet::DarkSet(DOMElement const& element)
    : key_(fromDotted<KLV::Key>(requiredAttribute(element, Names::KEY))),
      berLength_(static_cast<std::uint8_t>(readDecimal<int>(requiredAttribute(element, Names::BER_OCTET_COUNT)))),
      bytes_(readHexadecimal(textOf(element),
          L"DarkMetadataSet with key='" + wideOf(requiredAttribute(element, Names::KEY)) + L"' value")),
      labels_(readLabelsOfTags(attributeOf(element, Names::LOCAL_TAGS).value_or(u"")))
{
}

void DarkSet::reserveTags(PartitionDictionary& dictionary) const
{
    // A tag with a label needs no reservation, since addTo replaces it.
    for (std::size_t const offset : localTagOffsets(key_, bytes_))
        if (Types::LocalTag const tag(&bytes_[offset]); !labels_.contains(tag))
            dictionary.reserve(tag);
}

void DarkSet::addTo(Metadata::PartitionMetadata& metadata) const
{
    // The tags are replaced in a copy, which leaves the parsed set unchanged and lets the offsets
    // come from the original bytes.
    Bytes bytes = bytes_;
    for (std::size_t const offset : localTagOffsets(key_, bytes_)) {
        if (auto const found = labels_.find(Types::LocalTag(&bytes[offset])); found != labels_.end()) {
            Types::LocalTag const& tag = *metadata.partitionDictionary()->findOrGenerate(found->second);
            std::copy_n(tag.rawBuffer(), tag.size(), &bytes[offset]);
        }
    }
    DataIO::BorrowedDataSource source(bytes);
    KLV::Value value(source, bytes.size(), nullptr);
    metadata.addDarkMetadataSet(std::make_unique<Metadata::DarkMetadataSet>(key_, berLength_, value));
}

DarkProperty::DarkProperty(DOMElement const& element)
{
    std::u16string const tag = attributeOf(element, Names::STATIC_LOCAL_TAG).value_or(u"");
    std::u16string const label = attributeOf(element, Names::UNIVERSAL_LABEL).value_or(u"");
    if (!tag.empty())
        tag_ = fromDotted<Types::LocalTag>(tag);
    // With neither attribute, the empty text still goes to the label parser. So either the parser
    // refuses the element or label_ is set, and the other methods can count on one of the two.
    if (!label.empty() || tag.empty())
        label_ = fromDotted<Types::UniversalLabel>(label);
    bytes_ = readHexadecimal(textOf(element), L"Value");
}

void DarkProperty::reserveTags(PartitionDictionary& dictionary) const
{
    if (!label_)
        dictionary.reserve(*tag_);
}

void DarkProperty::addTo(Metadata::MetadataSet& set, PartitionDictionary& dictionary, Replacements& replacements) const
{
    using MetaMetadata::UnknownAttribute;
    Metadata::Element::Attribute attribute(
        new UnknownAttribute(tagIn(dictionary, replacements), UnknownAttribute::NotInPrimer));
    auto& element = static_cast<Metadata::SimpleElement&>(*set.createInvalidElement(std::move(attribute)));
    element.set(std::make_unique<Types::Unknown>(bytes_.data(), bytes_.size()));
}

// Chooses the tag to store the property under. A label decides if there is one: its written tag
// enters the primer if both are still free there, and findOrGenerate then returns the tag that
// counts. Without a label the written tag stays, unless it is dynamic and already has a label in
// this partition. If 80.01 does, the property would pass for the labelled one, so it gets a
// generated tag.
Types::LocalTag DarkProperty::tagIn(PartitionDictionary& dictionary, Replacements& replacements) const
{
    bool const tagHasLabel = tag_ && dictionary.resolve(*tag_, false).label;
    if (label_) {
        if (tag_ && !tagHasLabel && !dictionary.primer()->find(*label_))
            dictionary.primer()->add(*tag_, *label_);
        return *dictionary.findOrGenerate(*label_);
    }
    if (!tagHasLabel || tag_->isStaticLocalTag())
        return *tag_;
    // The test comes first so that a tag is generated just once for each replaced one, and
    // properties that shared a tag still share one.
    if (!replacements.contains(*tag_))
        replacements.emplace(*tag_, dictionary.generateTag());
    return replacements.at(*tag_);
}

} // namespace Quorvel::XML2Partition
