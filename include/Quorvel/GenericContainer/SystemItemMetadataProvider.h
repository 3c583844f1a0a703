#pragma once

namespace Quorvel::DataIO {
class Chain;
}

namespace Quorvel::GenericContainer {

/// A host implements this interface to put metadata of its own into the elements of a `SystemScheme1Generator`.
class SystemItemMetadataProvider {
public:
    virtual ~SystemItemMetadataProvider() = default;

    /// Appends the metadata for the next element, or nothing. Its first two bytes are the local tag of the item.
    virtual void systemItemMetadata(DataIO::Chain& chain) = 0;
};

} // namespace Quorvel::GenericContainer
