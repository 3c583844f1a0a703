#pragma once

namespace Quorvel::KLV {
class Packet;
}

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Packs {
class PrimerPack;
}

namespace Quorvel::MXFIO {

/// A partition reports to this interface while it is read.
class PartitionListener {
public:
    virtual ~PartitionListener() = default;

    virtual void createdPrimer(Packs::PrimerPack& primer) = 0;
    /// The header metadata is still empty at this point, so a host can add listeners that hear of every set.
    virtual void createdPartitionMetadata(Metadata::PartitionMetadata* metadata) = 0;
    /// The header metadata holds a packet that is no set or pack, such as a fill item.
    virtual void nonMetadataKLVFound(KLV::Packet& packet) = 0;
    /// The partition has corrected the start of its body, because its IndexByteCount is wrong.
    virtual void wrongIbcTolerated() = 0;
};

} // namespace Quorvel::MXFIO
