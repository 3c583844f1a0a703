#include "TSDemultiplexer_impl.h"

#include "ProgramTables.h"

#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/TSListener.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Hexadecimal.h>

#include <algorithm>
#include <mutex>
#include <set>
#include <span>
#include <utility>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

namespace {

constexpr std::uint16_t PAT_PID = 0x0000;
constexpr std::uint16_t NULL_PID = 0x1FFF;

// These are the bits of adaptation_field_control.
constexpr std::uint8_t HAS_ADAPTATION_FIELD = 0b10;
constexpr std::uint8_t HAS_PAYLOAD = 0b01;

constexpr std::uint32_t BODY_SIZE = PACKET_SIZE - sizeof(TS_Header);
constexpr std::uint32_t LENGTH_BYTE_SIZE = 1;
constexpr std::uint64_t MAX_QUEUED_SIZE = 20 * 1024 * 1024;
constexpr char const* NOT_ENOUGH_DATA = "Not enough data to read from the source";

bool hasPayload(TS_Header const& header) { return (header.adaptation_field_control() & HAS_PAYLOAD) != 0; }

void requireBytes(DataIO::Chain const& chain, std::uint64_t size)
{
    if (chain.size() < size)
        QUORVEL_THROW(NotEnoughData, NOT_ENOUGH_DATA);
}

/// Moves the first bytes of the chain into `out`. This makes no slice, unlike the reads of a slice reader.
void takeBytes(DataIO::Chain& chain, std::span<std::uint8_t> out)
{
    requireBytes(chain, out.size());
    while (!out.empty()) {
        auto slice = chain.pop_front();
        std::size_t const count = std::min<std::size_t>(slice->size(), out.size());
        std::copy_n(slice->data(), count, out.data());
        out = out.subspan(count);
        slice->removePrefix(count);
        chain.push_front(std::move(slice));
    }
}

std::uint32_t sizeWithLengthByte(DataIO::Slice const* adaptationField)
{
    return adaptationField ? LENGTH_BYTE_SIZE + static_cast<std::uint32_t>(adaptationField->size()) : 0;
}

} // namespace

TSDemultiplexer_impl::TSDemultiplexer_impl(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip)
    : StreamDemultiplexer(std::move(input), maximumToSkip),
      synchronizer_(reader())
{
}

Templates::SharedPtr<DataIO::SliceSource> TSDemultiplexer_impl::enableWithListener(
    std::uint16_t pid, TSListener* listener, Templates::SharedPtr<Demultiplexer_impl> self)
{
    std::lock_guard const lock(mutex());
    if (!findOutput(pid))
        listeners_[pid] = listener;
    return enable(pid, std::move(self));
}

// Packets

std::optional<std::uint64_t> TSDemultiplexer_impl::readPacket(unsigned int item)
{
    auto const searched = synchronizer_.findPacket(maximumToSkip());
    if (!searched) {
        skipRestOfInput();
        return std::nullopt;
    }
    Packet packet = loadPacket();
    synchronizer_.endPacket();

    std::uint16_t const pid = packet.header.PID();
    std::uint64_t const payloadSize = packet.payload.size();
    if (pid != NULL_PID) {
        if (tableSearch_)
            tableSearch_->sections[pid].addPayload(packet.payload, packet.header.payload_unit_start_indicator());
        if (ItemOutput* const output = findOutput(pid))
            deliver(packet, *output);
        else if (tableSearch_)
            insertInItemCache(packet);
        else
            cache_.erase(pid); // What was read ahead is of no use behind a gap.
    }
    if (pid != item && tableSearch_)
        tableSearch_->spent += PACKET_SIZE + *searched;
    return pid == item && payloadSize != 0 ? BODY_SIZE : 0;
}

TSDemultiplexer_impl::Packet TSDemultiplexer_impl::loadPacket()
{
    Packet packet;
    packet.position = reader().absoluteOffset() + sizeof(TS_Header);
    // The payload is what is left of the whole packet, so that most packets take only one slice.
    reader().read(PACKET_SIZE, packet.payload);
    takeBytes(packet.payload, packet.header.bytes);
    if (packet.header.adaptation_field_control() & HAS_ADAPTATION_FIELD)
        loadAdaptationField(packet);
    if (!hasPayload(packet.header))
        packet.payload.clear();
    return packet;
}

/// Takes the field out of the payload. In a packet that has no payload it fills the rest, whatever its length says.
void TSDemultiplexer_impl::loadAdaptationField(Packet& packet)
{
    constexpr std::uint32_t WHOLE_PACKET = BODY_SIZE - LENGTH_BYTE_SIZE;
    std::uint8_t adaptation_field_length = 0;
    takeBytes(packet.payload, {&adaptation_field_length, LENGTH_BYTE_SIZE});
    if (hasPayload(packet.header) && adaptation_field_length >= WHOLE_PACKET)
        QUORVEL_THROW(InvalidFormat, L"Invalid Adaptation Length value (" + std::to_wstring(adaptation_field_length) +
                                         L") in the TS packet at position: 0x" +
                                         Utils::hexadecimal(packet.position + LENGTH_BYTE_SIZE));
    std::uint32_t const size = hasPayload(packet.header) ? adaptation_field_length : WHOLE_PACKET;
    requireBytes(packet.payload, size);
    DataIO::Chain field;
    packet.payload.chopBegin(size, field);
    packet.adaptationField = field.makeSlice(0, size);
}

void TSDemultiplexer_impl::deliver(Packet& packet, ItemOutput& output)
{
    std::uint16_t const pid = packet.header.PID();
    std::uint64_t const payloadSize = packet.payload.size();
    bool const isFull = payloadSize != 0 && output.currentCachedSize() > MAX_QUEUED_SIZE;
    output.push_data(packet.payload);

    TSListener* const listener = listeners_[pid];
    if (listener && packet.header.adaptation_field_control() != 0)
        listener->transportPacketRead(packet.position, &packet.header, sizeWithLengthByte(packet.adaptationField.get()),
            packet.adaptationField, payloadSize);
    // This comes last, so that the thread that reads the full output loses nothing.
    if (isFull)
        QUORVEL_THROW(InvalidFormat, L" Maximum cached size reached for PID: " + std::to_wstring(pid));
}

/// Caches the payload of a PID from the first start of a PES packet or a section on.
void TSDemultiplexer_impl::insertInItemCache(Packet& packet)
{
    std::uint16_t const pid = packet.header.PID();
    if (!packet.payload.empty() && (packet.header.payload_unit_start_indicator() || cache_.contains(pid)))
        cache_[pid].push_back(packet.payload);
}

// Program tables

void TSDemultiplexer_impl::findStreams(std::uint64_t psiBudget, Demultiplexer::ElementaryStreams& streams)
{
    std::lock_guard const lock(mutex());
    tableSearch_ = TableSearch{psiBudget, 0, {}};
    try {
        DataIO::guardInput(inputFailed(), [&] { readTables(streams); });
    } catch (...) {
        tableSearch_.reset();
        throw;
    }
    tableSearch_.reset();
}

/// The table of a program that was not recorded never comes, though the program association table may still list it.
void TSDemultiplexer_impl::readTables(Demultiplexer::ElementaryStreams& streams)
{
    if (!findSection(PAT_PID))
        throwMissingTable();
    std::set<std::uint16_t> pmtPIDs;
    readPSISection(tableSearch_->sections[PAT_PID], pmtPIDs, streams);
    bool anyCame = pmtPIDs.empty();
    for (std::uint16_t const pid : pmtPIDs) {
        if (findSection(pid)) {
            readPSISection(tableSearch_->sections[pid], pmtPIDs, streams);
            anyCame = true;
        }
    }
    if (!anyCame)
        throwMissingTable();
    cache_.erase(PAT_PID);
}

/// Reads on until the first section of the PID is complete. Answers false when the input ends or the budget is spent
/// before that.
bool TSDemultiplexer_impl::findSection(std::uint16_t pid)
{
    while (!tableSearch_->sections[pid].isComplete()) {
        if (tableSearch_->isExhausted() || !readPacketOrEnd(pid))
            return false;
    }
    cache_.erase(pid);
    return true;
}

void TSDemultiplexer_impl::throwMissingTable()
{
    if (!tableSearch_->isExhausted())
        QUORVEL_THROW(NotEnoughData, NOT_ENOUGH_DATA);
    QUORVEL_THROW(InvalidFormat, L"Unable to find MPEG-2 Transport Stream PSI data after searching " +
                                     std::to_wstring(tableSearch_->budget) + L" bytes Current Offset: 0x" +
                                     Utils::hexadecimal(reader().absoluteOffset()));
}

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
