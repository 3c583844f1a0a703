#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <memory>
#include <string>

namespace Quorvel::MetaMetadata {
class Dictionary;
}

namespace Quorvel::MetaMetadata::Loading {

class XSDLoaderImpl;

/// XSDDictionaryLoader2 fills dictionaries from XSD schemas of the second generation: those that describe properties
/// are loaded with `loadDictionary` and must come first, those that describe sets with `loadScheme`.
///
/// The schemas annotate their declarations in one of two vocabularies. A multiplex schema tells which; without one it
/// is that of urn:SMPTE:S377M. The schemas beside the dictionary, mxf-elements.xsd and mxf-groups.xsd, are the pattern
/// for those of a host. A set without the annotation of its key is not loaded.
class XSDDictionaryLoader2 {
public:
    QUORVEL_CLASS_ALLOCATION;

    XSDDictionaryLoader2();
    ~XSDDictionaryLoader2();

    /// Throws OperationNotAllowed once anything else was loaded, or tried to be.
    void loadMultiplex(wchar_t const* path);
    /// Returns the target namespace of the multiplex schema.
    std::wstring getTargetNamespace() const;

    /// Adds the properties of the schema, all or, when it fails, none.
    void loadDictionary(wchar_t const* path, Dictionary& dictionary);
    /// Adds the sets of the schema and the tags of their properties, all or none. The properties must be in the
    /// dictionary; first of all, and even when it fails then, it lets those that are references point at the new sets.
    void loadScheme(wchar_t const* path, Dictionary& dictionary);

    // These choose what is loaded besides the definitions, from the next schema on. At first nothing is.
    void loadMetaElementDocumentation(bool load);
    void loadMetaElementLengthDescription(bool load);
    /// Chooses whether the set classes are loaded that exist only for others to extend.
    void loadAbstractGroups(bool load);

private:
    struct Multiplex;
    static Multiplex const multiplexes[];

    Multiplex const* multiplex_;
    std::unique_ptr<XSDLoaderImpl> engine_;
    bool isVocabularyFixed_ = false;
};

} // namespace Quorvel::MetaMetadata::Loading
