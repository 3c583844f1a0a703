/*
 * Recognizes the parameter set header from the raw bytes at the beginning of a frame, without
 * parsing any syntax structure. The check for the delimiter and SPS comes first, and the search
 * for slices and for the start code behind the header builds on it.
 */
#include "ParameterSetHeader.h"

#include <Quorvel/Essence/MPEG/AVC/NalUnitHeader.h>

#include <string_view>

namespace Quorvel::GenericContainer::MPEG::AVC {

using namespace std::string_view_literals;

namespace {

// The sv suffix keeps the length of the literal. A conversion from a plain C string would stop at
// the first zero byte.
constexpr std::string_view START_CODE = "\0\0\1"sv;
constexpr std::string_view LONG_START_CODE = "\0\0\0\1"sv;

std::string_view bytesOf(DataIO::Slice const& slice)
{
    return {reinterpret_cast<char const*>(slice.data()), slice.size()};
}

bool isSlice(char nalUnitHeader)
{
    constexpr int NAL_UNIT_TYPE_MASK = 0x1F;
    // The low five bits hold the type: 0x65 gives 5, an IDR slice, and 0x67 gives 7, an SPS.
    int const type = nalUnitHeader & NAL_UNIT_TYPE_MASK;
    return type >= Essence::MPEG::AVC::NAL_SLICE && type <= Essence::MPEG::AVC::NAL_IDR_SLICE;
}

} // namespace

bool beginsWithDelimiterAndSPS(DataIO::Chain const& frame)
{
    constexpr std::string_view WITH_LONG_START_CODES = "\0\0\0\1\x09\x10\0\0\0\1\x67"sv;
    constexpr std::string_view WITH_SHORT_START_CODES = "\0\0\1\x09\x10\0\0\1\x67"sv;
    auto const beginning = frame.makeSlice(0, WITH_LONG_START_CODES.size());
    return bytesOf(*beginning) == WITH_LONG_START_CODES || bytesOf(*beginning).starts_with(WITH_SHORT_START_CODES);
}

bool hasParameterSetHeader(DataIO::Chain const& frame)
{
    constexpr std::size_t SIZE = PARAMETER_SET_HEADER_SIZE;
    if (frame.size() < SIZE + LONG_START_CODE.size() || !beginsWithDelimiterAndSPS(frame))
        return false;
    auto const beginning = frame.makeSlice(0, SIZE + LONG_START_CODE.size());
    std::string_view const bytes = bytesOf(*beginning);
    // The four extra bytes keep the NAL unit header in reach even for a start code at offset 511.
    // When nothing more is found, npos is not below SIZE either, which ends the loop.
    for (std::size_t at = bytes.find(START_CODE); at < SIZE; at = bytes.find(START_CODE, at + 1)) {
        if (isSlice(bytes[at + START_CODE.size()]))
            return false;
    }
    return bytes.substr(SIZE).starts_with(START_CODE) || bytes.substr(SIZE) == LONG_START_CODE;
}

} // namespace Quorvel::GenericContainer::MPEG::AVC
