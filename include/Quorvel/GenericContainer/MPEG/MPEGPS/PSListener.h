#pragma once

#include <cstdint>
#include <set>

namespace Quorvel::DataIO {
class Chain;
}

namespace Quorvel::GenericContainer::MPEG::MPEGPS {

/// A host implements this to hear of the headers and the private streams of a program stream. The calls come on the
/// thread that is reading, and what they are given is valid only during the call.
class PSListener {
public:
    virtual ~PSListener() = default;

    /// These three get the first 12 bytes of a header, from its start code on.
    virtual void systemHeaderRead(std::uint8_t const* header) = 0;
    virtual void mpeg1PackHeaderRead(std::uint8_t const* header) = 0;
    virtual void mpeg2PackHeaderRead(std::uint8_t const* header) = 0;

    /// These two enclose the reading ahead with which `initialize` follows the first system header.
    virtual void scanStarted() = 0;
    virtual void scanFinished() = 0;

    /// Offers the payload of a packet of private stream 1 (0xBD) or 2 (0xBF) for which no output is enabled. `item` is
    /// the stream that is being read. The listener may take slices from the payload and add to the stream ids that
    /// `initialize` is collecting. It returns true when it has taken the packet, which then counts as read for `item`.
    virtual bool privateStreamPacketRead(
        unsigned int item, std::uint8_t streamId, DataIO::Chain& payload, std::set<std::uint8_t>& streamIds) = 0;

    virtual void endOfStreamReached() = 0;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEGPS
