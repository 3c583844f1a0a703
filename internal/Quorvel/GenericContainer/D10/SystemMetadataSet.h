#pragma once

#include <Quorvel/DataIO/Chain.h>

#include <cstdint>

namespace Quorvel::DataIO {
class SliceReader;
}

namespace Quorvel::GenericContainer::D10 {

/// One metadata set of a system item. It is read as a content package has it, with a count and little-endian lengths,
/// and written as the KLV packet of SMPTE ST 385.
class SystemMetadataSet {
public:
    enum ElementIdentifier : std::uint8_t { PACKAGE = 2, PICTURE, SOUND, DATA };

    /// Throws NotEnoughData when the set is cut short.
    SystemMetadataSet(ElementIdentifier identifier, DataIO::SliceReader& reader);

    /// Moves the packet to the end of the chain. A set without blocks is left out unless `force` is set.
    void serialize(DataIO::Chain& chain, bool force);

private:
    void readLinkBlock(DataIO::SliceReader& reader);
    void readBlock(std::uint8_t tag, DataIO::SliceReader& reader);

    ElementIdentifier identifier_;
    std::uint8_t blockCount_ = 0;
    DataIO::Chain blocks_;
};

} // namespace Quorvel::GenericContainer::D10
