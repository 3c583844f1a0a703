// Writes the dictionary that two schemas describe in its binary form: compile PROPERTIES SETS BINARY

#include <Quorvel/Exceptions/BaseException.h>
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/BinaryWriter.h>
#include <Quorvel/MetaMetadata/Loading/XSDDictionaryLoader2.h>
#include <Quorvel/Utils/Text.h>

#include <cstdio>

using namespace Quorvel;

int main(int argc, char* argv[])
{
    if (argc != 4) {
        std::fprintf(stderr, "usage: %s PROPERTIES SETS BINARY\n", argv[0]);
        return 2;
    }
    try {
        MetaMetadata::Dictionary dictionary;
        MetaMetadata::Loading::XSDDictionaryLoader2 loader;
        loader.loadDictionary(Utils::stringToWstring(argv[1]).c_str(), dictionary);
        loader.loadScheme(Utils::stringToWstring(argv[2]).c_str(), dictionary);
        MetaMetadata::Loading::BinaryWriter().write(Utils::stringToWstring(argv[3]).c_str(), dictionary);
    } catch (Exceptions::BaseException const& failure) {
        std::fprintf(stderr, "%s\n", Utils::wstringToString(failure.what()).c_str());
        return 1;
    }
}
