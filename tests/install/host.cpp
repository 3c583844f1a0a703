// The smallest host: it links the installed library, loads the installed dictionary and catches an exception.

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>

int main()
{
    Quorvel::MetaMetadata::Dictionary dictionary;
    Quorvel::MetaMetadata::Loading::BinaryLoader().load(DICTIONARY, dictionary);
    try {
        dictionary.metaElementBegin()->second->getProperty(L"nothing");
    } catch (Quorvel::Exceptions::NotFound const&) {
        return 0;
    }
    return 1;
}
