/*
 * Writes an XML side-car document drawn from the metadata in the header or footer partition of an
 * MXF file. The constructor only stores its arguments, and doAction does the work: it opens the
 * file, picks the partition's metadata, builds the document and hands it to the sink. If doAction
 * was never called, the destructor runs it and swallows every exception, so only an explicit call
 * can tell its caller of a failure.
 */
#include <Quorvel/MXFIO/AS11/SideCarGenerator.h>

#include "Checks.h"
#include "SideCarDocument.h"

#include <Quorvel/DataIO/File/FlushOrThrow.h>
#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <exception>

namespace Quorvel::MXFIO::AS11 {

using Templates::SharedPtr;

namespace {

constexpr std::uint64_t LONGEST_RUN_IN = 65536;

SharedPtr<Metadata::PartitionMetadata> retrieveMetadata(Reader2& reader, SEARCH_PARTITION searchPartition)
{
    // A search value other than these two leaves the pointer null, which ends in the same
    // exception as a partition without metadata.
    Partition const* partition = nullptr;
    if (searchPartition == SEARCH_HEADER_PARTITION)
        partition = reader.headerPartition();
    else if (searchPartition == SEARCH_FOOTER_PARTITION)
        partition = reader.footerPartition();
    auto metadata = partition ? partition->metadata() : nullptr;
    if (!metadata)
        throw std::exception();
    return metadata;
}

} // namespace

SideCarGenerator::SideCarGenerator(SharedPtr<DataIO::RandomAccessDataSource> mxf,
    SharedPtr<DataIO::RandomAccessDataSink> xml, SharedPtr<MetaMetadata::Dictionary> dictionary, std::wstring checksum,
    std::wstring mediaPath, SEARCH_PARTITION searchPartition)
    : mxf_(given(std::move(mxf))),
      xml_(given(std::move(xml))),
      dictionary_(given(std::move(dictionary))),
      checksum_(std::move(checksum)),
      mediaPath_(std::move(mediaPath)),
      searchPartition_(searchPartition)
{
}

SideCarGenerator::~SideCarGenerator()
{
    try {
        if (!finished_)
            doAction();
    } catch (...) {
        // A destructor has no way to report the failure.
    }
}

void SideCarGenerator::doAction()
{
    // The flag is set first, so that the destructor never adds a document to one that was written in part.
    finished_ = true;
    Reader2 reader(*mxf_, dictionary_, LONGEST_RUN_IN, Partition::DEFAULT_FLAGS);
    auto const metadata = retrieveMetadata(reader, searchPartition_);
    // The whole document exists in memory before the first write, so a failure while building it
    // leaves the sink without a partial document.
    auto const bytes =
        XMLUtils::translateErrors([&] { return SideCarDocument(*metadata, checksum_, mediaPath_).bytes(); });
    xml_->write(bytes.data(), bytes.size());
    DataIO::File::flushIfFile(*xml_);
}

} // namespace Quorvel::MXFIO::AS11
