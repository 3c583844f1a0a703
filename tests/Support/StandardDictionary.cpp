#include <Support/StandardDictionary.h>

#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Support/Paths.h>

namespace Quorvel::Tests {

Templates::SharedPtr<MetaMetadata::Dictionary> standardDictionary()
{
    static auto const dictionary = [] {
        Templates::SharedPtr<MetaMetadata::Dictionary> loaded(new MetaMetadata::Dictionary);
        MetaMetadata::Loading::BinaryLoader().load(dictionaryFile().c_str(), *loaded);
        return loaded;
    }();
    return dictionary;
}

} // namespace Quorvel::Tests
