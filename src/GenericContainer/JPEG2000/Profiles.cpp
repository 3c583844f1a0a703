/*
 * Interprets Rsiz, the number by which a codestream names its profile. pictureEssenceCodingOf()
 * turns it into the coding label for the picture descriptor, and isCinemaProfile() tells whether
 * the cinema rules apply. validateSmpte429EssenceConstrains() then checks the image against those
 * rules, and is meant for codestreams that isCinemaProfile() has accepted.
 */
#include <Quorvel/GenericContainer/JPEG2000/Profiles.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <iterator>
#include <string>

namespace Quorvel::GenericContainer::JPEG2000 {

namespace {

/// The values of Rsiz. A broadcast profile has its main level in the lowest four bits, and an IMF profile has its
/// sub-level in the four bits above those.
enum Profile : std::uint16_t {
    PROFILE_0 = 1,
    PROFILE_1 = 2,
    CINEMA_2K = 3,
    CINEMA_4K = 4,
    SCALABLE_CINEMA_2K = 5,
    SCALABLE_CINEMA_4K = 6,
    LONG_TERM_STORAGE = 7,
    BROADCAST_SINGLE_TILE = 0x0100,
    BROADCAST_MULTI_TILE = 0x0200,
    BROADCAST_MULTI_TILE_REVERSIBLE = 0x0300,
    // The IMF profiles follow each other in steps of 0x0100, from 0x0400 to 0x0900, in the order
    // of IMF_PROFILES.
    FIRST_IMF_PROFILE = 0x0400,
};

constexpr KLV::ValueLabel<"07.04.01.02.02.03.01.01.00"> GENERIC_CODING;
constexpr KLV::ValueLabel<"0a.04.01.02.02.03.01.01.7f"> UNDEFINED_PROFILE_CODING;
constexpr KLV::ValueLabel<"09.04.01.02.02.03.01.01.03"> CINEMA_2K_CODING;
constexpr KLV::ValueLabel<"09.04.01.02.02.03.01.01.04"> CINEMA_4K_CODING;
constexpr KLV::ValueLabel<"0d.04.01.02.02.03.01.01.00"> BROADCAST_CODING;
constexpr KLV::ValueLabel<"0d.04.01.02.02.03.01.02.00"> FIRST_IMF_CODING;

/// The IMF profiles, in the order of their Rsiz and of their labels.
constexpr wchar_t const* IMF_PROFILES[] = {
    L"J2K IMF 2K Single-Tile Lossy Profile",
    L"J2K IMF 4K Single-Tile Lossy Profile",
    L"J2K IMF 8K Single-Tile Lossy Profile",
    L"J2K IMF 2K Multi-Tile Reversible Profile",
    L"J2K IMF 4K Multi-Tile Reversible Profile",
    L"J2K IMF 8K Multi-Tile Reversible Profile",
};
constexpr int HIGHEST_IMF_MAIN_LEVEL = 11;

// Levels 1 to 3 allow sub-levels up to 1, level 4 up to 2, and level 11 up to 9.
int subLevelMaxValueForIMFMainLevel(int mainLevel) { return mainLevel == 0 ? 0 : std::max(1, mainLevel - 2); }

/// The last byte of an IMF label numbers all pairs of main level and sub-level from 1.
int encodingLabelByte16BaseForIMF(int mainLevel)
{
    // Each lower level takes one number for every sub-level it has, with sub-level 0 included.
    // Level 0 takes number 1, level 1 takes 2 and 3, level 2 takes 4 and 5, level 3 takes 6 and 7,
    // so that level 4 begins at 8.
    int base = 1;
    for (int level = 0; level < mainLevel; ++level)
        base += subLevelMaxValueForIMFMainLevel(level) + 1;
    return base;
}

// `profile` must be a valid index into IMF_PROFILES. Levels out of range throw InvalidFormat.
Types::UniversalLabel imfCoding(std::size_t profile, int mainLevel, int subLevel)
{
    // Four bits can hold levels up to 15, so the upper ones have to be refused.
    if (mainLevel > HIGHEST_IMF_MAIN_LEVEL)
        QUORVEL_THROW(InvalidFormat, L"Unexpected MainLevel '" + std::to_wstring(mainLevel) + L"' for IMF profile.");
    int const highest = subLevelMaxValueForIMFMainLevel(mainLevel);
    if (subLevel > highest)
        QUORVEL_THROW(InvalidFormat, L"Expecting SubLevel to be '<=" + std::to_wstring(highest) +
                                         L"' when MainLevel is '" + std::to_wstring(mainLevel) + L"' for " +
                                         IMF_PROFILES[profile] + L", but SubLevel is '" + std::to_wstring(subLevel) +
                                         L"' instead.");
    // Replaces the last two bytes of the label. An Rsiz of 0x0524 has profile 1, sub-level 2 and
    // main level 4, so byte 14 goes up by 1 and byte 15 becomes 8 + 2 = 10.
    return withBytes(FIRST_IMF_CODING(), 14,
        {static_cast<std::uint8_t>(FIRST_IMF_CODING()[14] + profile),
            static_cast<std::uint8_t>(encodingLabelByte16BaseForIMF(mainLevel) + subLevel)});
}

} // namespace

// Relies on the four cinema values being consecutive, from 3 to 6.
bool isCinemaProfile(std::uint16_t rSiz) { return rSiz >= CINEMA_2K && rSiz <= SCALABLE_CINEMA_4K; }

Types::UniversalLabel pictureEssenceCodingOf(std::uint16_t rSiz)
{
    int const mainLevel = rSiz & 0x0F;
    int const subLevel = rSiz >> 4 & 0x0F;
    if (rSiz >= FIRST_IMF_PROFILE) {
        // Dropping the low byte removes both levels. An Rsiz of 0x0A00 gives 6, which is past the
        // table, and so gets the generic label.
        std::size_t const profile = (rSiz - FIRST_IMF_PROFILE) >> 8;
        return profile < std::size(IMF_PROFILES) ? imfCoding(profile, mainLevel, subLevel) : GENERIC_CODING();
    }
    // Broadcast values lose their main level, so 0x0103 is matched as 0x0100. Below that range the
    // low bits are the profile itself and must stay. Bits 4 to 7 are kept, so 0x0113 becomes
    // 0x0110 and falls to the default.
    switch (rSiz >= BROADCAST_SINGLE_TILE ? rSiz - mainLevel : rSiz) {
    case PROFILE_0:
    case PROFILE_1:
    case LONG_TERM_STORAGE:
    case BROADCAST_MULTI_TILE:
        return UNDEFINED_PROFILE_CODING();
    case CINEMA_2K:
    case SCALABLE_CINEMA_2K:
        return CINEMA_2K_CODING();
    case CINEMA_4K:
    case SCALABLE_CINEMA_4K:
        return CINEMA_4K_CODING();
    case BROADCAST_SINGLE_TILE:
    case BROADCAST_MULTI_TILE_REVERSIBLE:
        return BROADCAST_CODING();
    default:
        return GENERIC_CODING();
    }
}

// Throws InvalidFormat at the first rule that is broken, and returns quietly otherwise.
void validateSmpte429EssenceConstrains(
    Essence::JPEG2000::ImageTileSize const& siz, JPEG2000EssenceAnalyzer::ColorSpace colorSpace)
{
    using std::to_wstring;
    // Ssiz holds the depth minus one, with the top bit set for signed samples, so 11 means 12 bits
    // unsigned.
    constexpr std::uint8_t UNSIGNED_12_BITS = 11;

    if (colorSpace != JPEG2000EssenceAnalyzer::XYZ)
        QUORVEL_THROW(InvalidFormat, "DCI colorspace should be XYZ");
    // The scalable cinema profiles also count as cinema profiles, but are refused here.
    if (siz.rSiz != CINEMA_2K && siz.rSiz != CINEMA_4K)
        QUORVEL_THROW(InvalidFormat,
            L"Invalid ImageTileSize::rSiz value: " + to_wstring(siz.rSiz) + L"(should contain 0x 03 or 0x04)");
    std::uint32_t const width = siz.rSiz == CINEMA_2K ? 2048 : 4096;
    std::uint32_t const height = siz.rSiz == CINEMA_2K ? 1080 : 2160;
    // The sizes are upper limits: a 2K image of 1998 x 1080 passes, and one of 2049 x 1080 does
    // not.
    if (siz.xSiz > width || siz.ySiz > height)
        QUORVEL_THROW(InvalidFormat, L"Invalid image size: xSiz contains value " + to_wstring(siz.xSiz) +
                                         L" (should contain " + to_wstring(width) + L"), ySiz: " +
                                         to_wstring(siz.ySiz) + L" (" + to_wstring(height) + L")");
    if (siz.cSiz != 3)
        QUORVEL_THROW(
            InvalidFormat, L"Invalid ImageTileSize::cSiz value: " + to_wstring(siz.cSiz) + L"(should contain 3)");
    // All components must have the same form, as one with another depth or with signed samples is
    // refused.
    for (auto const& component : siz.components) {
        if (component.sSiz != UNSIGNED_12_BITS)
            QUORVEL_THROW(InvalidFormat, L"Invalid ImageTileSize::Components::sSiz value: " +
                                             to_wstring(component.sSiz) + L"(should contain12)");
    }
}

} // namespace Quorvel::GenericContainer::JPEG2000
