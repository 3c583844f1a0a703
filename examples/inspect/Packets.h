#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/KLV/Packet.h>

#include <cstdint>
#include <functional>
#include <string>

using PacketUse = std::function<void(Quorvel::KLV::Packet& packet)>;
using FaultReport = std::function<void(std::uint64_t offset, std::string const& fault)>;

/// Passes over the bytes that may stand before the first packet, and returns how many there are. Throws KeyNotFound or
/// NotEnoughData for what is no MXF file.
std::uint64_t skipRunIn(Quorvel::DataIO::RandomAccessDataSource& source);

/// Goes through the packets from the source's position on. Reports what is wrong with the file, and goes on behind it.
void forEachPacket(Quorvel::DataIO::RandomAccessDataSource& source, PacketUse const& use, FaultReport const& report);
