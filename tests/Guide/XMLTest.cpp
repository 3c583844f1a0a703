// The functions of this file are the code of docs/xml.md.

#include "OldEditing.h"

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

void saveXML(wchar_t const* path, wchar_t const* document, Dictionary const& dictionary)
{
    auto const metadata = headerMetadataOf(path, dictionary);
    XMLBuilder::OwnedDocument const tree = XMLBuilder::partition2XML(metadata.get(), false, false);
    if (!tree)
        throw std::runtime_error("The header metadata has no Preface.");
    XMLUtils::domToFile(tree.get(), document, XMLUtils::EncodingType::UTF8);
}

void saveRegXML(wchar_t const* path, wchar_t const* document, Dictionary const& regXMLDictionary)
{
    auto const text = XML::RegXMLSerializer().serialize(*headerMetadataOf(path, regXMLDictionary));
    DataIO::File::FileDataSink sink(document, false, -1);
    sink.write(text->data(), text->size());
    if (!sink.flush())
        throw std::runtime_error("The document cannot be written.");
}

void restoreFromXML(wchar_t const* path, wchar_t const* document, Dictionary const& dictionary)
{
    edit(path, dictionary, [&](auto const& metadata) {
        remove(*metadata, findPreface(*metadata)); // The document brings its own.
        XML2Partition::getPartitionMetadataFromFile(document, metadata.get());
    });
}

// The tests begin here.

TEST(XML, IsReadByParsersAndByTheLibrary)
{
    Dictionary const dictionary = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const folder;
    std::wstring const file = folder / L"file.mxf", xml = folder / L"own.xml", regXML = folder / L"reg.xml";
    Tests::writeFile(file, Tests::readFile(Tests::dataFile(L"small-two-tracks.mxf")));
    saveXML(file.c_str(), xml.c_str(), dictionary);
    saveRegXML(file.c_str(), regXML.c_str(), Tests::regXMLDictionary());
    Tests::outputOf("xmllint --noout " + Tests::shellWord(xml) + " " + Tests::shellWord(regXML));

    // The document takes back what has changed since.
    std::string const streams = Tests::ffprobe("-show_streams", file);
    auto const size = headerMetadataOf(file.c_str(), dictionary)->size();
    edit(file.c_str(), dictionary, [](auto const& changed) {
        std::list<TimelineTrack*> tracks;
        getAllEssenceTracks(materialPackageOf(changed.get()), tracks);
        remove(*changed, tracks.back());
    });
    EXPECT_NE(Tests::ffprobe("-show_streams", file), streams);
    restoreFromXML(file.c_str(), xml.c_str(), dictionary);
    EXPECT_EQ(Tests::ffprobe("-show_streams", file), streams);
    EXPECT_EQ(headerMetadataOf(file.c_str(), dictionary)->size(), size);
}

} // namespace
