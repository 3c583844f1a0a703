// Prints the header metadata of an MXF file in UTF-8, in the library's own XML form or as RegXML (SMPTE ST 2001-1).

#include "../Host.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/MXFIO/Reader.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/XML/RegXMLSerializer.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>

#include <cstdio>
#include <iostream>
#include <stdexcept>

using namespace Quorvel;

namespace {

/// SMPTE ST 377-1 keeps the run-in before the header partition below this size.
constexpr std::uint64_t RUN_IN_LIMIT = 65536;

std::string ownForm(Metadata::PartitionMetadata& metadata)
{
    bool const nestStrongReferences = true;
    bool const structuralMetadataOnly = false;
    std::u16string buffer;
    XMLBuilder::partition2XML(
        &metadata, nestStrongReferences, structuralMetadataOnly, XMLUtils::EncodingType::UTF8, buffer);
    if (buffer.empty())
        throw std::runtime_error("The header metadata has no Preface.");
    return reinterpret_cast<char const*>(buffer.c_str()); // Each unit of the buffer holds two bytes of UTF-8.
}

std::string regXML(Metadata::PartitionMetadata const& metadata)
{
    auto const slice = XML::RegXMLSerializer().serialize(metadata);
    return {slice->data(), slice->data() + slice->size()};
}

void print(std::string const& name, bool asRegXML)
{
    DataIO::File::FileDataSource file(Host::libraryPath(name).c_str(), -1);
    auto const dictionary = Host::loadDictionaryFrom(asRegXML ? REGXML_DICTIONARY : DICTIONARY);
    MXFIO::Reader reader(file, dictionary, RUN_IN_LIMIT, MXFIO::Partition::DEFAULT_FLAGS);
    auto const metadata = reader.firstPartitionWithFinalMetadata()->metadata();
    if (!metadata)
        throw std::runtime_error("The file has no header metadata.");

    std::cout << (asRegXML ? regXML(*metadata) : ownForm(*metadata)) << std::endl;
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
        std::cerr << name << ": " << Host::currentReason() << '\n';
        return 1;
    }
}
