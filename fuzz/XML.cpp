#include "Target.h"

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/XML2Partition/XML2Partition.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>
#include <Support/Header.h>

#include <cstdlib>

namespace Quorvel::Fuzzing {

namespace {

/// Imports a document, and exports and serialises what it held.
void importXML(Input input)
{
    auto const metadata = Tests::emptyPartition();
    XML2Partition::getPartitionMetadataFromBuffer(
        input.data(), static_cast<unsigned int>(input.size()), metadata.get());

    std::u16string document;
    bool const nested = input.size() % 2 == 0;
    try {
        XMLBuilder::partition2XML(metadata.get(), nested, false, XMLUtils::EncodingType::UTF16, document);
    } catch (Exceptions::ParseError const&) {
        std::abort(); // The export has put something into the document that XML forbids.
    }
    DataIO::Memory::MemoryDataSink sink;
    metadata->serialize(sink, true, Metadata::PartitionMetadata::KeyOrder, true);
}

Target const xmlImport("xml-import", "tests/data/header.xml", importXML);

} // namespace

} // namespace Quorvel::Fuzzing
