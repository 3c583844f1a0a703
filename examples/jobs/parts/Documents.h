#pragma once

// Copies what stands beside the essence of a file in generic streams, such as subtitles.

#include <Quorvel/GenericStream/Source.h>

#include <memory>
#include <vector>

namespace Quorvel::MXFIO {
class Reader2;
}

namespace Jobs {

/// Returns the documents of a file, which a creator takes. They are read into memory.
std::vector<std::unique_ptr<Quorvel::GenericStream::Source>> copyDocuments(Quorvel::MXFIO::Reader2& reader);

} // namespace Jobs
