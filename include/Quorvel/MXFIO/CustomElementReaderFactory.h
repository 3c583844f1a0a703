#pragma once

#include <Quorvel/MXFIO/ElementReader.h>

namespace Quorvel::MXFIO {

class ContentStorageReader;

/// A host implements this to read tracks with element readers of its own.
class CustomElementReaderFactory {
public:
    virtual ~CustomElementReaderFactory() = default;

    /// Returns null to leave the track to the library. `start` and `duration`, which is -1 when unknown, count edit
    /// units of `masterEditRate`, and `origin` those of the track. The descriptor may be null.
    virtual std::unique_ptr<ElementReader> createElementReader(std::uint32_t trackNumber,
        Templates::Rational<int> trackEditRate, Templates::Rational<int> containerEditRate,
        Templates::Rational<int> masterEditRate, long long start, long long duration,
        Metadata::Structural::FileDescriptor* descriptor, ContentStorageReader& container, long long origin) = 0;
};

} // namespace Quorvel::MXFIO
