#pragma once

#include <Quorvel/KLV/PacketHeader.h>

/// The writer of a clip leaves its length at 0 and comes back to it at the end. One that is killed, still runs or
/// writes to a pipe has not done so, and the essence stands behind a packet that claims to be empty.
namespace Quorvel::MXFIO {

class Partition;
class Reader;

/// Tells whether the packet has the length 0, and is followed by bytes that are no key.
bool isUnfinishedClip(Reader& reader, KLV::PacketHeader const& clip);

/// Returns the length of such a clip. It reaches to the fill item before the next partition, or to where the data end
/// just now.
std::uint64_t lengthOfUnfinishedClip(Reader& reader, Partition& partition, KLV::PacketHeader const& clip);

} // namespace Quorvel::MXFIO
