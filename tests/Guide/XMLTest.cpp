// The functions of this file are the code of docs/xml.md.

#include "Guide.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/XML/RegXMLSerializer.h>
#include <Quorvel/XML2Partition/XML2Partition.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>
#include <Quorvel/XMLUtils/Documents.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/StandardDictionary.h>
#include <Support/TemporaryFolder.h>

#include <gtest/gtest.h>

namespace {

SharedPtr<Metadata::PartitionMetadata> headerMetadataOf(wchar_t const* path, Dictionary const& dictionary)
{
    DataIO::File::FileDataSource file(path, -1);
    MXFIO::Reader2 reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    auto const metadata = reader.backwardFirstPartitionWithFinalMetadata()->metadata();
    if (!metadata)
        throw std::runtime_error("The file has no header metadata.");
    return metadata;
}

void saveXML(Metadata::PartitionMetadata& metadata, wchar_t const* path)
{
    XMLBuilder::OwnedDocument const document = XMLBuilder::partition2XML(&metadata, false, false);
    if (!document)
        throw std::runtime_error("The header metadata has no Preface.");
    XMLUtils::domToFile(document.get(), path, XMLUtils::EncodingType::UTF8);
}

SharedPtr<Metadata::PartitionMetadata> loadXML(wchar_t const* path, Dictionary const& dictionary)
{
    SharedPtr<Metadata::PartitionMetadata> metadata(
        new Metadata::PartitionMetadata(std::make_unique<Metadata::PartitionDictionary>(dictionary, nullptr)));
    XML2Partition::getPartitionMetadataFromFile(path, metadata.get());
    return metadata;
}

void saveRegXML(Metadata::PartitionMetadata const& metadata, wchar_t const* path)
{
    auto const text = XML::RegXMLSerializer().serialize(metadata);
    DataIO::File::FileDataSink sink(path, false, -1);
    sink.write(text->data(), text->size());
    if (!sink.flush())
        throw std::runtime_error("The document cannot be written.");
}

// The tests begin here.

TEST(XML, IsReadByParsersAndByTheLibrary)
{
    std::wstring const file = Tests::dataFile(L"small-two-tracks.mxf");
    Dictionary const dictionary = loadDictionary(Tests::dictionaryFile().c_str());
    auto const metadata = headerMetadataOf(file.c_str(), dictionary);
    Tests::TemporaryFolder const folder;
    std::wstring const xml = folder / L"own.xml", regXML = folder / L"reg.xml";
    saveXML(*metadata, xml.c_str());
    saveRegXML(*headerMetadataOf(file.c_str(), Tests::regXMLDictionary()), regXML.c_str());
    Tests::outputOf("xmllint --noout " + Tests::shellWord(xml) + " " + Tests::shellWord(regXML));

    auto const copy = loadXML(xml.c_str(), dictionary);
    EXPECT_EQ(copy->size(), metadata->size());
    EXPECT_EQ(materialPackageOf(copy.get()).tracksCount(), materialPackageOf(metadata.get()).tracksCount());
}

} // namespace
