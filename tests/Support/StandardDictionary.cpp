/*
 * Loads the dictionaries that tests share from binary files, each into a function's static
 * variable.
 */
#include <Support/StandardDictionary.h>

#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Support/Paths.h>

namespace Quorvel::Tests {

namespace {

Templates::SharedPtr<MetaMetadata::Dictionary> load(std::wstring const& path)
{
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary(new MetaMetadata::Dictionary);
    MetaMetadata::Loading::BinaryLoader().load(path.c_str(), *dictionary);
    return dictionary;
}

} // namespace

Templates::SharedPtr<MetaMetadata::Dictionary> standardDictionary()
{
    // Later calls return this same dictionary. If loading throws, the variable stays uninitialised
    // and the next call tries again.
    static auto const dictionary = load(dictionaryFile());
    return dictionary;
}

Templates::SharedPtr<MetaMetadata::Dictionary> regXMLDictionary()
{
    static auto const dictionary = load(builtFile(L"dictionary/mxf_regxml.bin"));
    return dictionary;
}

} // namespace Quorvel::Tests
