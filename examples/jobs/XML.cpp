/*
 * Turns the header metadata of an MXF file into XML text, saves that as a document, and puts the
 * metadata of such a document back into a file. Saving goes from `headerMetadataOf` through one of
 * the two serializers to `save`. Restoring runs as a `Change` within `edit`: it empties the
 * metadata, fills them from the document, and serializes the result again to compare it with what
 * the document held.
 */
#include "XML.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/XML/RegXMLSerializer.h>
#include <Quorvel/XML2Partition/XML2Partition.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <set>
#include <stdexcept>
#include <vector>

namespace Jobs {

using namespace Quorvel;

HeaderMetadata headerMetadataOf(wchar_t const* path, Dictionary const& dictionary)
{
    DataIO::File::FileDataSource file(path, -1);
    MXFIO::Reader2 reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    auto const metadata = reader.backwardFirstPartitionWithFinalMetadata()->metadata();
    if (!metadata)
        throw std::runtime_error("The file has no header metadata.");
    return metadata;
}

std::string toXML(Metadata::PartitionMetadata& metadata, bool nestsSets)
{
    bool const structuralMetadataOnly = false;
    std::u16string buffer;
    XMLBuilder::partition2XML(&metadata, nestsSets, structuralMetadataOnly, XMLUtils::EncodingType::UTF8, buffer);
    if (buffer.empty())
        throw std::runtime_error("The header metadata has no Preface.");
    // The text ends at the first zero byte, which UTF-8 does not contain, so the terminator of the
    // buffer is the latest place where it stops.
    return reinterpret_cast<char const*>(buffer.c_str()); // Each unit of the buffer holds two bytes of UTF-8.
}

std::string toRegXML(Metadata::PartitionMetadata const& metadata)
{
    auto const slice = XML::RegXMLSerializer().serialize(metadata);
    return {slice->data(), slice->data() + slice->size()};
}

namespace {

void save(std::string const& text, wchar_t const* document)
{
    OutputFile file(document);
    file.sink().write(reinterpret_cast<std::uint8_t const*>(text.data()), text.size());
    file.finish();
}

} // namespace

void saveXML(wchar_t const* path, wchar_t const* document, Dictionary const& dictionary)
{
    // The text is complete before `save` opens the document, so a file whose metadata cannot be
    // read leaves an earlier document as it was.
    save(toXML(*headerMetadataOf(path, dictionary)), document);
}

void saveRegXML(wchar_t const* path, wchar_t const* document, Dictionary const& regXMLDictionary)
{
    save(toRegXML(*headerMetadataOf(path, regXMLDictionary)), document);
}

namespace {

std::string read(wchar_t const* document)
{
    DataIO::File::FileDataSource file(document, 0);
    std::string text(file.remaining(), '\0');
    file.read(reinterpret_cast<std::uint8_t*>(text.data()), text.size());
    return text;
}

/// Counts the elements that hold something, by their names without the prefixes.
std::map<std::string, int> elementsOf(std::string text)
{
    std::erase(text, '\0'); // In UTF-16 each letter of a name has such a byte beside it.
    std::map<std::string, int> elements;
    for (std::size_t start = text.find('<'); start != text.npos; start = text.find('<', start + 1)) {
        if (text.compare(start, 4, "<!--") == 0) {
            // Without a closing "-->" this goes to the last character. Staying at `npos` would
            // make `start + 1` wrap to 0 and the search begin anew.
            start = std::min(text.find("-->", start), text.size() - 1);
            continue;
        }
        // Closing tags, declarations and elements such as `<a/>` are passed over.
        std::size_t const end = text.find('>', start);
        if (end == text.npos || text[end - 1] == '/' || std::strchr("/!?", text[start + 1]))
            continue;
        // From `<a:Track x="1">` this takes "a:Track", and the next line counts "Track". A name
        // without a colon stays whole, since `npos + 1` is 0.
        std::string name = text.substr(start + 1, text.find_first_of(" \t\r\n>", start) - start - 1);
        ++elements[name.substr(name.find(':') + 1)];
    }
    return elements;
}

std::set<Types::UMID32> packagesOf(Metadata::PartitionMetadata const& metadata)
{
    std::set<Types::UMID32> packages;
    for (auto const& [key, set] : metadata)
        if (auto const* const package = dynamic_cast<Metadata::Structural::GenericPackage const*>(set.get()))
            if (package->packageUID())
                packages.insert(*package->packageUID());
    return packages;
}

void removeAll(Metadata::PartitionMetadata& metadata)
{
    // The identifiers are gathered first because removing sets would disturb a loop over the same
    // metadata. Sets without an InstanceUID stay.
    std::vector<Types::UUID> sets;
    for (auto const& [key, set] : metadata)
        if (set->instanceUID())
            sets.push_back(*set->instanceUID());
    for (Types::UUID const& set : sets)
        metadata.removeMetadataSet(set);
}

} // namespace

Change restoredFrom(std::wstring const& document)
{
    // The elements are counted when the change is made, but the library opens the document again
    // when the change runs, so it must still be there then.
    return [elements = elementsOf(read(document.c_str())), document](HeaderMetadata const& metadata) {
        // This must come before `removeAll`, which takes the packages away. One common PackageID
        // is enough, and a file without packages is not checked.
        auto const packages = packagesOf(*metadata);
        removeAll(*metadata);
        XML2Partition::getPartitionMetadataFromFile(document.c_str(), metadata.get());
        auto const isRestored = [&, restored = packagesOf(*metadata)](auto const& id) { return restored.contains(id); };
        if (!packages.empty() && std::none_of(packages.begin(), packages.end(), isRestored))
            throw std::runtime_error("The document describes another file: no package has the same PackageID.");
        // What the library did not take over is missing from this second text. If the document has
        // three elements of a name and only two come back, this throws; additional ones do no
        // harm.
        auto const restored = elementsOf(toXML(*metadata));
        for (auto const& [name, count] : elements)
            if (auto const found = restored.find(name); found == restored.end() || found->second < count)
                throw std::runtime_error("The document has an element " + name + " that does not belong there.");
    };
}

Notes restoreFromXML(wchar_t const* path, wchar_t const* document, Dictionary const& dictionary)
{
    return edit(path, dictionary, restoredFrom(document));
}

} // namespace Jobs
