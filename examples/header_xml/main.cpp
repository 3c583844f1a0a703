// Prints the header metadata of an MXF file in UTF-8, in the library's own XML form or as RegXML (SMPTE ST 2001-1).

#include "../Host.h"
#include "../jobs/XML.h"

#include <cstdio>
#include <iostream>
#include <stdexcept>

namespace {

void print(std::string const& name, bool asRegXML)
{
    auto const dictionary = Jobs::loadDictionary(asRegXML ? REGXML_DICTIONARY : DICTIONARY);
    auto const metadata = Jobs::headerMetadataOf(Host::libraryPath(name).c_str(), dictionary);
    std::cout << (asRegXML ? Jobs::toRegXML(*metadata) : Jobs::toXML(*metadata, /*nestsSets*/ true)) << std::endl;
    if (!std::cout || std::fclose(stdout) != 0) // A file server may tell only now that it is full.
        throw std::runtime_error("The XML cannot be written.");
}

} // namespace

int main(int argc, char* argv[])
{
    bool const asRegXML = argc > 1 && argv[1] == std::string_view("--regxml");
    if (argc != (asRegXML ? 3 : 2) || argv[argc - 1][0] == '-') {
        std::cerr << "Usage: header_xml [--regxml] FILE\n";
        return 1;
    }
    std::string const name = argv[argc - 1];
    try {
        print(name, asRegXML);
        return 0;
    } catch (...) {
        std::cerr << name << ": " << Jobs::currentReason() << '\n';
        return 1;
    }
}
