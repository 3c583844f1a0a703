/*
 * Loads the index segments of one IndexSID into the shared cache while the provider is being
 * constructed. A Reader2 is walked backwards from its footer partition, another reader forwards
 * from its header partition.
 */
#include <Quorvel/MXFIO/IndexTableFullFileParseProvider.h>

#include <Quorvel/MXFIO/Reader2.h>

namespace Quorvel::MXFIO {

IndexTableFullFileParseProvider::IndexTableFullFileParseProvider(
    Templates::SharedPtr<IndexTableCache> cache, Reader& reader, std::uint32_t indexSID)
    : IndexTableProviderBase(std::move(cache), indexSID)
{
    parseFile(reader);
}

void IndexTableFullFileParseProvider::parseFile(Reader& reader)
{
    // In MXF, an IndexSID of 0 means that there is no index table, so no partition is visited.
    if (indexSID() == 0)
        return;
    if (auto* const reader2 = dynamic_cast<Reader2*>(&reader))
        parsePartitions2(*reader2);
    else
        parsePartitions(reader);
}

void IndexTableFullFileParseProvider::parsePartitions(Reader& reader)
{
    Partition* partition = reader.headerPartition();
    for (; partition; partition = reader.nextIndexPartition(partition, indexSID()))
        MXFIO::loadPartitionSegments(partition, indexSID(), segmentCache());
}

void IndexTableFullFileParseProvider::parsePartitions2(Reader2& reader)
{
    Partition* partition = reader.footerPartition();
    // Without a footer partition there is no end to walk back from, so the forward walk takes
    // over.
    if (!partition)
        return parsePartitions(reader);
    for (; partition; partition = reader.previousIndexPartition(partition, indexSID()))
        MXFIO::loadPartitionSegments(partition, indexSID(), segmentCache());
}

} // namespace Quorvel::MXFIO
