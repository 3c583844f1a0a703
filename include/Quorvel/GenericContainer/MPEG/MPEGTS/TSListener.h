#pragma once

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/GenericContainer/MPEG/TS_Header.h>

#include <cstdint>
#include <memory>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

/// A host implements this to hear of each transport packet of a PID, for instance to read its clock references. The
/// calls come on the thread that is reading.
class TSListener {
public:
    virtual ~TSListener() = default;

    /// `position` is that of the byte behind the header. `adaptationFieldSize` includes the length byte, while
    /// `adaptationField` has the bytes behind it and may be taken; without such a field they are 0 and null.
    virtual void transportPacketRead(std::uint64_t position, TS_Header const* header, std::uint32_t adaptationFieldSize,
        std::unique_ptr<DataIO::Slice>& adaptationField, std::uint64_t payloadSize) = 0;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
