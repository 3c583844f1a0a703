#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <memory>

namespace Quorvel::MetaMetadata {
class Dictionary;
}

namespace Quorvel::MetaMetadata::Loading {

/// XSDDictionaryLoader fills a dictionary from an XSD schema of the first generation, as SMPTE ST 434 describes them,
/// and from all that it imports. A host's own schema that imports mxf-groups.xsd needs XSDDictionaryLoader2.
class XSDDictionaryLoader {
public:
    QUORVEL_CLASS_ALLOCATION;

    XSDDictionaryLoader();
    ~XSDDictionaryLoader();

    /// Loads one schema. Later calls do nothing, whether the first one succeeded or not. When it fails, what came
    /// before the fault stays in the dictionary.
    void load(wchar_t const* path, Dictionary& dictionary);

    // These choose what is loaded besides the definitions. At first nothing is.
    void loadMetaElementDocumentation(bool load);
    void loadMetaElementLengthDescription(bool load);
    /// Makes no difference: schemas of this generation have no keys for abstract groups.
    void loadAbstractGroups(bool load);

private:
    class Impl;
    std::unique_ptr<Impl> impl_;
    bool isSpent_ = false;
};

} // namespace Quorvel::MetaMetadata::Loading
