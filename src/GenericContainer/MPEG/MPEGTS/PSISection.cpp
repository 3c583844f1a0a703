#include "PSISection.h"

#include <Quorvel/DataIO/MemoryBitReader.h>

#include <algorithm>

namespace Quorvel::GenericContainer::MPEG::MPEGTS {

namespace {

constexpr std::size_t POINTER_FIELD_SIZE = 1;
constexpr std::size_t SECTION_HEADER_SIZE = 3;
constexpr std::size_t MAX_SECTION_LENGTH = 1021;

} // namespace

void PSISection::addPayload(DataIO::Chain const& payload, bool startsUnit)
{
    if (isComplete() || (bytes_.empty() && !startsUnit))
        return;
    // The packet in which the section ends may start the next one, and its pointer_field belongs to neither.
    std::size_t const start = startsUnit && !bytes_.empty() ? POINTER_FIELD_SIZE : 0;
    auto const slice = payload.makeSlice(start, payload.size());
    bytes_.insert(bytes_.end(), slice->data(), slice->data() + slice->size());
}

bool PSISection::isComplete() const
{
    if (section().size() < SECTION_HEADER_SIZE)
        return false;
    return sectionLength() > MAX_SECTION_LENGTH || section().size() >= SECTION_HEADER_SIZE + sectionLength();
}

std::optional<std::uint8_t> PSISection::tableId() const
{
    if (sectionLength() > MAX_SECTION_LENGTH)
        return std::nullopt;
    return section().front();
}

std::span<std::uint8_t const> PSISection::body() const
{
    return section().subspan(SECTION_HEADER_SIZE, sectionLength());
}

std::size_t PSISection::sectionLength() const
{
    DataIO::MemoryBitReader bits(section());
    bits.skipBits(8);             // table_id
    bits.skipBits(1 + 1 + 2);     // section_syntax_indicator, '0', reserved
    return bits.readUnsigned(12); // section_length
}

/// Returns what has come so far from the byte to which the pointer_field points.
std::span<std::uint8_t const> PSISection::section() const
{
    if (bytes_.empty())
        return {};
    return std::span(bytes_).subspan(std::min(POINTER_FIELD_SIZE + bytes_.front(), bytes_.size()));
}

} // namespace Quorvel::GenericContainer::MPEG::MPEGTS
