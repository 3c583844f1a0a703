#include <Quorvel/ByteCoders/TextCoder.h>

namespace Quorvel::ByteCoders {

namespace {

/// `high` and `low` say which byte of a pair holds which half of the unit.
template <int high, int low>
void encode(wchar_t const* text, std::size_t units, std::uint8_t* out)
{
    for (std::size_t i = 0; i < units; ++i) {
        out[2 * i + high] = static_cast<std::uint8_t>(text[i] >> 8);
        out[2 * i + low] = static_cast<std::uint8_t>(text[i]);
    }
}

template <int high, int low>
void decode(std::uint8_t const* data, std::size_t bytes, wchar_t* text)
{
    for (std::size_t i = 0; i < bytes / 2; ++i)
        text[i] = static_cast<wchar_t>(data[2 * i + high] << 8 | data[2 * i + low]);
}

} // namespace

void encodeBigEndian(wchar_t const* text, std::size_t units, std::uint8_t* out) { encode<0, 1>(text, units, out); }
void encodeLittleEndian(wchar_t const* text, std::size_t units, std::uint8_t* out) { encode<1, 0>(text, units, out); }
void decodeBigEndian(std::uint8_t const* data, std::size_t bytes, wchar_t* text) { decode<0, 1>(data, bytes, text); }
void decodeLittleEndian(std::uint8_t const* data, std::size_t bytes, wchar_t* text) { decode<1, 0>(data, bytes, text); }

} // namespace Quorvel::ByteCoders
