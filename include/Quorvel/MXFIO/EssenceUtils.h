#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/Types/Numbers.h>

namespace Quorvel::Types {
class UniversalLabel;
}

/// The bodies of all partitions with one BodySID form one stream of bytes, the essence container. A relative offset is
/// a position in that stream.
namespace Quorvel::MXFIO {

class Partition;
class Reader;
class Reader2;

/// Returns the size of the essence container in bytes, by walking through the whole file.
std::uint64_t containerSize(Reader& reader, std::uint32_t bodySID);
/// Returns the same from the container's last partition. With `streaming`, or without a footer, that is looked for from
/// the last partition that the reader has loaded. Throws InvalidFormat when there is none.
std::uint64_t containerSize(Reader2& reader, std::uint32_t bodySID, bool streaming);

/// Returns the partition whose body holds the relative offset, or null. The search goes forwards from the header.
Partition* partitionContainingRelativeOffset(Reader& reader, std::uint32_t bodySID, std::uint64_t offset);
/// This search goes backwards from the footer or, with `streaming`, from the last partition that the reader has loaded.
Partition* partitionContainingRelativeOffset(
    Reader2& reader, std::uint32_t bodySID, std::uint64_t offset, bool streaming);

/// Returns the key of the essence element with this track number, which makes up its last four bytes.
KLV::Key trackNumber2Key(Types::UInt32 const& trackNumber);
std::uint32_t key2TrackNumber(KLV::Key const& key);

/// Tells whether the label is the data definition of picture, sound or data essence.
bool isDataDefinitionEssence(Types::UniversalLabel const& label);

} // namespace Quorvel::MXFIO
