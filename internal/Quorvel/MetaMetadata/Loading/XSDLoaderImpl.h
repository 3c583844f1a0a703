#pragma once

#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/SchemaLoader.h>

namespace Quorvel::MetaMetadata::Loading {

/// The engine of the second schema loader.
class XSDLoaderImpl : public SchemaLoader {
public:
    explicit XSDLoaderImpl(SchemaVocabulary const& vocabulary) : SchemaLoader(vocabulary) {}

    void setVocabulary(SchemaVocabulary const& vocabulary) { vocabulary_ = &vocabulary; }
    void loadDictionary(std::wstring const& path, Dictionary& dictionary);
    void loadScheme(std::wstring const& path, Dictionary& dictionary);

private:
    /// A declaration and the schema that it stands in, which knows its prefixes.
    struct Declaration {
        Schema const& schema;
        xercesc::DOMElement const& element;
    };
    struct Type {
        std::wstring name;
        Schema const* schema;
        xercesc::DOMElement const* definition;
    };
    /// The properties of the dictionary by namespace, colon and name.
    using Properties = std::map<std::wstring, MetaElement const*>;
    /// In the order of the schema: where two contradict each other, the later one holds.
    using LocalTags = std::vector<std::pair<Types::LocalTag, Types::UniversalLabel>>;

    /// Loads a schema whose imports will be looked for in its folder.
    Schema const& loadMain(std::wstring const& path);

    std::unique_ptr<MetaElement> loadProperty(Declaration const& declaration, Types::UniversalLabel const& label) const;
    // Both add the tags that they come upon to the others.
    MetaMetadataSet loadSet(
        Declaration const& declaration, KLV::Key const& key, Properties const& properties, LocalTags& tags);
    Templates::SharedPtr<MetaAttribute> loadMember(
        Declaration const& declaration, std::size_t index, Properties const& properties, LocalTags& tags) const;
    void addNames(PropertyMap& properties, Declaration const& declaration, char16_t const* nameSource) const;

    KLV::Key requiredKeyOf(xercesc::DOMElement const& set) const;
    /// The type of a set and the types that it extends, each behind the one that extends it.
    std::vector<Type> typesOf(Declaration const& set);
    /// The schema that has the type which another one extends.
    Schema const& findSchemaOfBase(std::wstring const& base, Type const& type);
    /// The key of the set that has the type, empty when there is none.
    std::wstring groupULOf(Type const& type, std::wstring const& extendedBy) const;

    std::wstring folder_;
    std::vector<Schema const*> imports_;
};

} // namespace Quorvel::MetaMetadata::Loading
