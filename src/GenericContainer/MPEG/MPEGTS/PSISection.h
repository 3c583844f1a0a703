#pragma once

#include <Quorvel/DataIO/Chain.h>

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

/// Gathers the first section of a table that begins in the packets of one PID.
class PSISection {
public:
    /// Takes the payload of the next packet. `startsUnit` is its payload_unit_start_indicator.
    void addPayload(DataIO::Chain const& payload, bool startsUnit);

    /// Tells whether the section is whole, or has turned out longer than the standard allows.
    bool isComplete() const;
    /// Returns the table_id of a complete section, or nothing if it is too long.
    std::optional<std::uint8_t> tableId() const;
    /// Returns the bytes behind the section_length of a section that has a table_id.
    std::span<std::uint8_t const> body() const;

private:
    std::size_t sectionLength() const;
    std::span<std::uint8_t const> section() const;

    std::vector<std::uint8_t> bytes_; // These begin with the pointer_field.
};

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
