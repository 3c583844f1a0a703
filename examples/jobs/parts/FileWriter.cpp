#include "FileWriter.h"

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/MXFIO/Creator.h>

#include <stdexcept>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using OPBuilders::GenericOPBuilder;

std::unique_ptr<GenericOPBuilder> newFile(Dictionary const& dictionary, Application const& application)
{
    return std::make_unique<GenericOPBuilder>(dictionary, application.company.c_str(), application.product.c_str(),
        application.version.c_str(), application.productUID, nullptr, nullptr, /*externalEssence*/ false,
        /*nonStream*/ false, FORMAT_VERSION);
}

FileWriter::FileWriter(UnwrittenFile file, DataIO::DataSink& sink, FileOptions const& options)
    : metadata_(file.metadata),
      update_(std::move(file.update)),
      sink_(sink),
      options_(options),
      creator_(std::make_unique<MXFIO::Creator>(file.metadata, sink, options.spareBytes, 0, FORMAT_VERSION))
{
    creator_->headerPartitionHasEssence(false);
    creator_->masterSecondsPerPartition(file.secondsPerPartition);
    creator_->addEssenceContainer(std::move(file.container),
        file.hasIndexInBody ? MXFIO::INDEX_NEW_SEGMENTS : MXFIO::INDEX_NONE, MXFIO::INDEX_NEW_SEGMENTS,
        /*external*/ false, MXFIO::SEGMENT_AUTOMATIC);
    if (options.prepare)
        options.prepare(*creator_);
}

FileWriter::~FileWriter() = default;

void FileWriter::writeEssence()
{
    update_();
    while (creator_->status() != MXFIO::Creator::BEFORE_FOOTER) // This lasts until the essence has ended.
        patiently(options_, [&] { creator_->writeUnit(/*closed*/ false); });
}

void FileWriter::close()
{
    update_(); // The material package gets its durations now.
    checkCompleteness(*metadata_, options_.mayBeIncomplete);
    patiently(options_, [&] { creator_->writeUnit(/*closed*/ true); });
    auto* const sink = dynamic_cast<DataIO::RandomAccessDataSink*>(&sink_);
    if (!sink)
        return;
    patiently(options_, [&] { creator_->finishWork(*sink); });
    for (auto const& [offset, record] : creator_->partitionPacks())
        patiently(options_, [&, offset = offset] {
            sink->seek(creator_->startOffset() + offset);
            if (!creator_->updatePartition(offset, /*closed*/ true))
                throw std::runtime_error("The header metadata has outgrown its space.");
        });
}

void writeContainer(HeaderMetadata const& metadata, std::function<void()> const& update,
    std::unique_ptr<GenericContainer::Source> container, Seconds const& secondsPerPartition, DataIO::DataSink& sink,
    FileOptions const& options)
{
    FileWriter writer({metadata, update, std::move(container), secondsPerPartition}, sink, options);
    writer.writeEssence();
    writer.close();
}

} // namespace Jobs
