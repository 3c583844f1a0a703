#pragma once

#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>

#include <cstdint>
#include <set>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

class PSISection;

/// Reads a complete section: a program association table adds to `pmtPIDs`, a program map table adds to `streams`, and
/// any other is ignored. Throws InvalidFormat, and adds nothing, when the lengths in a table do not agree.
void readPSISection(
    PSISection const& section, std::set<std::uint16_t>& pmtPIDs, Demultiplexer::ElementaryStreams& streams);

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
