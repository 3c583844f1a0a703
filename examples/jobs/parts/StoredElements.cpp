#include "StoredElements.h"

#include "Slices.h"

#include <Quorvel/DataIO/Chain.h>

#include <algorithm>
#include <utility>

namespace Jobs {

using namespace Quorvel;

StoredElement readElement(MXFIO::ElementReader& reader)
{
    MXFIO::ElementReader::EditUnit unit;
    reader.nextEditUnit(0, unit);
    return {unit.packet ? readRest({}, unit.packet->value()) : nullptr};
}

std::unique_ptr<DataIO::Slice> readRest(std::vector<std::uint8_t> const& start, KLV::Value& value)
{
    constexpr std::uint64_t PIECE_SIZE = 1024 * 1024;
    DataIO::Chain bytes;
    do {
        std::uint64_t const known = bytes.empty() ? start.size() : 0;
        std::uint64_t const size = std::min(value.remaining(), std::max(value.available(), PIECE_SIZE));
        auto piece = newSlice(known + size);
        std::copy_n(start.begin(), known, piece->data());
        value.readValue(piece->data() + known, size);
        bytes.push_back(std::move(piece));
    } while (value.remaining() > 0);
    return bytes.makeSlice(0, bytes.size());
}

} // namespace Jobs
