#pragma once

#include <Quorvel/KLV/Packet.h>

#include <memory>

namespace Quorvel::MXFIO {

/// A host implements this to receive the system items (item type 0x04) that element readers pass over.
class SystemItemKLVPacketListener {
public:
    virtual ~SystemItemKLVPacketListener() = default;

    /// The listener may take the packet over. If it does not, the packet is destroyed after the call.
    virtual void handleSystemItemKLVPacket(std::unique_ptr<KLV::Packet>& packet) = 0;
};

} // namespace Quorvel::MXFIO
