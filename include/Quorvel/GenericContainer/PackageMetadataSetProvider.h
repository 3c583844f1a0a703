#pragma once

#include <Quorvel/DataIO/Slice.h>

#include <memory>

namespace Quorvel::GenericContainer {

/// A host implements this interface to fill the package metadata sets of a `SystemItemGenerator`.
class PackageMetadataSetProvider {
public:
    virtual ~PackageMetadataSetProvider() = default;

    /// Returns the value of the next set, or null for an empty one. It may change the last byte of the set's key, which
    /// is the number of metadata blocks.
    virtual std::unique_ptr<DataIO::Slice> packageMetadataSet(unsigned char& lastKeyByte) = 0;
};

} // namespace Quorvel::GenericContainer
