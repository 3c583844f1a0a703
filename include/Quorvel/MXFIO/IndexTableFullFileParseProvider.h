#pragma once

#include <Quorvel/MXFIO/IndexTableProviderBase.h>

namespace Quorvel::MXFIO {

class Reader;
class Reader2;

/// This provider parses all segments of the file when it is made.
class IndexTableFullFileParseProvider : public IndexTableProviderBase {
public:
    IndexTableFullFileParseProvider(
        Templates::SharedPtr<IndexTableCache> cache, Reader& reader, std::uint32_t indexSID);

    SharedIndexSegment lookForSegment(long long) override { return nullptr; }
    /// Parses the file again, for instance when it has grown. Nothing is read for IndexSID 0.
    void parseFile(Reader& reader);
    /// Goes forwards from the header.
    void parsePartitions(Reader& reader);
    /// Goes backwards from the footer, if there is one.
    void parsePartitions2(Reader2& reader);
};

} // namespace Quorvel::MXFIO
