#pragma once

#include "Streams.h"

#include <Quorvel/DataIO/SliceSource.h>
#include <Support/Slices.h>

#include <array>
#include <cstdint>
#include <string>

namespace Quorvel::Tests {

using Source = Templates::SharedPtr<DataIO::SliceSource>;

/// Two seconds of pictures and of two sounds, as ffmpeg multiplexes them and as it takes them out again.
struct Multiplex {
    /// `format` is the name of the multiplexer, and may be followed by its options.
    explicit Multiplex(std::string const& format);

    std::string bytes;
    std::array<std::string, 3> streams;
};

/// Returns a packet that has no PES header.
std::string plainPacket(int streamId, std::string const& body);
/// Returns a packet with an MPEG-2 PES header that has no time stamp.
std::string pesPacket(int streamId, std::string const& payload);
/// Returns the header of an MPEG-2 pack with one stuffing byte.
std::string packHeader();

} // namespace Quorvel::Tests
