#include <Quorvel/ByteCoders/BCDCoder.h>

namespace Quorvel::ByteCoders {

void encodeBCD(std::uint8_t* out, std::int32_t value)
{
    auto rest = static_cast<std::uint32_t>(value);
    for (int i = 0; i < 4; ++i, rest /= 100)
        out[i] = static_cast<std::uint8_t>(rest / 10 % 10 << 4 | rest % 10);
}

void decodeBCD(std::uint8_t const* data, std::uint16_t digits, std::int32_t& value)
{
    std::uint32_t sum = 0;
    for (int i = digits; i-- > 0;)
        sum = sum * 10 + (i % 2 == 0 ? data[i / 2] & 0xF : data[i / 2] >> 4);
    value = static_cast<std::int32_t>(sum);
}

} // namespace Quorvel::ByteCoders
