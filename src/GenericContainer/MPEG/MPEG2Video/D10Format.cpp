/*
 * Finds the D-10 format for a coded bit rate and line family in a fixed table of six rows, where
 * one lookup reports a miss as null and the other turns that null into an exception.
 */
#include "D10Format.h"

#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

namespace {

constexpr std::uint64_t BIT_RATE_TOLERANCE = 5'000;

constexpr D10Format FORMATS[] = {
    {50'000'000, false, 1, 250'328, 245'845},
    {50'000'000, true, 2, 208'856, 204'386},
    {40'000'000, false, 3, 200'152, 195'845},
    {40'000'000, true, 4, 166'872, 162'678},
    {30'000'000, false, 5, 150'488, 145'845},
    {30'000'000, true, 6, 125'400, 120'970},
};

} // namespace

D10Format const* findD10Format(std::uint64_t bitRate, bool sixtyHertzFamily)
{
    for (D10Format const& format : FORMATS) {
        // The range is open below and closed above: 49,995,001 to 50,005,000 bit/s match the 50
        // Mbit/s rows, and 49,995,000 does not.
        if (format.sixtyHertzFamily == sixtyHertzFamily && bitRate > format.bitRate - BIT_RATE_TOLERANCE &&
            bitRate <= format.bitRate + BIT_RATE_TOLERANCE)
            return &format;
    }
    return nullptr;
}

D10Format const& d10Format(std::uint64_t bitRate, bool sixtyHertzFamily)
{
    D10Format const* const format = findD10Format(bitRate, sixtyHertzFamily);
    if (!format)
        QUORVEL_THROW(Assertion, "Non-SMPTE 356M D10 MPEG bit rate");
    return *format;
}

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
