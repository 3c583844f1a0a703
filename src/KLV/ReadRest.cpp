#include <Quorvel/KLV/ReadRest.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/KLV/Value.h>

#include <algorithm>

namespace Quorvel::KLV {

std::vector<std::uint8_t> readRest(Value& value)
{
    std::vector<std::uint8_t> bytes;
    std::uint64_t piece = 64 * 1024;
    while (std::uint64_t const left = value.remaining()) {
        std::size_t const got = bytes.size();
        bytes.resize(got + std::min(left, piece));
        try {
            value.readValue(bytes.data() + got, bytes.size() - got);
        } catch (Exceptions::InvalidLength const& failure) {
            throw Exceptions::InvalidLength(
                bytes.data(), got + failure.readDataLength(), "Invalid data size in Value", __FILE__, __LINE__);
        }
        piece = bytes.size(); // as much again, so that long values cost few steps
    }
    return bytes;
}

} // namespace Quorvel::KLV
