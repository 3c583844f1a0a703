#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/MetaMetadata/Loading/Schema.h>
#include <Quorvel/MetaMetadata/Loading/XSDLoaderUtils.h>
#include <Quorvel/MetaMetadata/MetaAttributes.h>
#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Types/Identifiers.h>
#include <Quorvel/XMLUtils/Parser.h>

#include <deque>
#include <memory>
#include <optional>

namespace Quorvel::MetaMetadata::Loading {

/// Under which sources the declarations of a schema have their annotations.
struct SchemaVocabulary {
    char16_t const* elementUL;
    char16_t const* elementName;
    char16_t const* length;
    char16_t const* setKey;
    char16_t const* setName;
    char16_t const* requiredStatus;
    char16_t const* distinguishedValue;
    char16_t const* localTag;
    char16_t const* requiresSemanticsValidation;
    /// False when a distinguished value of type RGBALayout is not to be read.
    bool hasLayouts = true;
};

/// The type of a property's value and, when it is a collection, that of its items.
struct ValueType {
    Types::Identifiers::Identifier dataType = Types::Identifiers::Unknown;
    Types::Identifiers::Identifier dataSubType = Types::Identifiers::Unknown;
};

/// The type that the declaration of a property names or, when it names none, extends.
ValueType valueTypeOf(xercesc::DOMElement const& declaration);

/// Reads a label or a key. Throws InvalidULDesignator for a text of another length.
template <typename Identifier>
Identifier readUL(std::wstring const& text)
{
    XSDLoaderUtils::validateULDesignator(text);
    return Identifier(text.c_str(), Types::DOTTED_HEXADECIMAL_REPRESENTATION);
}

/// What the loaders of both generations of schemas have in common.
class SchemaLoader {
public:
    QUORVEL_CLASS_ALLOCATION;

    bool loadsDocumentation = false;
    bool loadsLengthDescription = false;
    bool loadsAbstractGroups = false;

protected:
    explicit SchemaLoader(SchemaVocabulary const& vocabulary) : vocabulary_(&vocabulary) {}

    /// Keeps the document, which must come from the parser, and learns its prefixes.
    Schema const& add(xercesc::DOMDocument const& document);

    /// Throws InvalidMetaElementDeclaration for a collection whose items have no type or no name.
    std::unique_ptr<MetaElement> makeMetaElement(xercesc::DOMElement const& declaration,
        Types::UniversalLabel const& label, ValueType type, std::vector<KLV::Key> const& allowedSets) const;
    /// The index is that among the declarations of the set.
    Templates::SharedPtr<MetaAttribute> makeMetaAttribute(xercesc::DOMElement const& declaration, std::size_t index,
        MetaElement const& element, AttributeRequiredStatus::Status status, Types::LocalTag const* tag) const;
    /// None for a set without one.
    std::optional<KLV::Key> keyOf(xercesc::DOMElement const& set) const;
    /// The static local tag that a declaration gives a property.
    std::optional<Types::LocalTag> localTagOf(xercesc::DOMElement const& declaration) const;
    /// Adds what properties and sets both have.
    void addProperties(PropertyMap& properties, xercesc::DOMElement const& declaration, std::wstring const& name,
        std::wstring const& uri, std::wstring const& prefix) const;

    XMLUtils::Released<xercesc::DOMLSParser> parser_ = XMLUtils::makeParser();
    SchemaVocabulary const* vocabulary_;
    std::map<std::wstring, std::wstring> prefixes_; // by namespace, the first that any schema declares for it

private:
    std::unique_ptr<Types::BaseType> distinguishedValueOf(
        xercesc::DOMElement const& declaration, MetaElement const& element) const;

    std::deque<Schema> schemas_;
};

} // namespace Quorvel::MetaMetadata::Loading
