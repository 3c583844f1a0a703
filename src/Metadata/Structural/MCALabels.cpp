/*
 * Gives the registered tag symbol and tag name for an audio label. Two tables, one for D-Cinema
 * and one for IMF, are searched in turn; the IMF side also knows 127 numbered source channels,
 * whose texts are composed from the number in the label instead of being listed. An empty string
 * means that a label is unknown, and the functions at the end rely on this to go on from the first
 * table to the second.
 */
#include <Quorvel/Metadata/Structural/MCALabels.h>

#include <Quorvel/Metadata/Structural/DCinemaMCALabels.h>
#include <Quorvel/Metadata/Structural/IMFCommonAudioLabels.h>
#include <Quorvel/Templates/Enforcement.h>

#include <array>
#include <span>
#include <string>
#include <utility>

namespace Quorvel::Metadata::Structural {

namespace {

struct Tag {
    // A reference and not a copy. As the tables are constexpr, it must be bound to an object with
    // static storage.
    Types::UniversalLabel const& label;
    wchar_t const* symbol;
    wchar_t const* name;
};

/// The symbol or the name of the label; empty when it is not in the table.
wchar_t const* find(std::span<Tag const> tags, Types::UniversalLabel const& label, wchar_t const* Tag::*text)
{
    // The member pointer picks the column, so that symbols and names share one search. The first
    // match wins.
    for (Tag const& tag : tags) {
        if (tag.label == label)
            return tag.*text;
    }
    return L"";
}

} // namespace

namespace DCinemaMCALabels {

namespace {

constexpr Tag TAGS[] = {
    {AudioChannel::left(), L"L", L"Left"},
    {AudioChannel::right(), L"R", L"Right"},
    {AudioChannel::center(), L"C", L"Center"},
    {AudioChannel::lfe(), L"LFE", L"LFE"},
    {AudioChannel::leftSurround(), L"Ls", L"Left Surround"},
    {AudioChannel::rightSurround(), L"Rs", L"Right Surround"},
    {AudioChannel::leftSideSurround(), L"Lss", L"Left Side Surround"},
    {AudioChannel::rightSideSurround(), L"Rss", L"Right Side Surround"},
    {AudioChannel::leftRearSurround(), L"Lrs", L"Left Rear Surround"},
    {AudioChannel::rightRearSurround(), L"Rrs", L"Right Rear Surround"},
    {AudioChannel::leftCenter(), L"Lc", L"Left Center"},
    {AudioChannel::rightCenter(), L"Rc", L"Right Center"},
    {AudioChannel::centerSurround(), L"Cs", L"Center Surround"},
    {AudioChannel::hearingImpaired(), L"HI", L"Hearing Impaired"},
    {AudioChannel::visuallyImpairedNarrative(), L"VIN", L"Visually Impaired-Narrative"},
    {SoundfieldGroup::sg5_1(), L"51", L"5.1"},
    {SoundfieldGroup::sg7_1DS(), L"71", L"7.1DS"},
    {SoundfieldGroup::sg7_1SDS(), L"SDS", L"7.1SDS"},
    {SoundfieldGroup::sg6_1(), L"61", L"6.1"},
    {SoundfieldGroup::sg1_0Monaural(), L"M", L"1.0 Monaural"},
};

} // namespace

Types::UTF16String registeredMCATagSymbol(Types::UniversalLabel const& label)
{
    // The empty text of a failed search becomes an empty string, which the general function below
    // takes as a sign to try the other table.
    return Types::UTF16String(find(TAGS, label, &Tag::symbol));
}

Types::UTF16String registeredMCATagName(Types::UniversalLabel const& label)
{
    return Types::UTF16String(find(TAGS, label, &Tag::name));
}

} // namespace DCinemaMCALabels

namespace IMFCommonAudioLabels {

namespace {

// Numbered source channels are not listed here; sourceNumber deals with them before this table is
// searched.
constexpr Tag TAGS[] = {
    {AudioChannel::monoOne(), L"M1", L"Mono One"},
    {AudioChannel::monoTwo(), L"M2", L"Mono Two"},
    {AudioChannel::leftTotal(), L"Lt", L"Left Total"},
    {AudioChannel::rightTotal(), L"Rt", L"Right Total"},
    {AudioChannel::leftSurroundTotal(), L"Lst", L"Left Surround Total"},
    {AudioChannel::rightSurroundTotal(), L"Rst", L"Right Surround Total"},
    {AudioChannel::surround(), L"S", L"Surround"},
    {SoundfieldGroup::sgStandardStereo(), L"ST", L"Standard Stereo"},
    {SoundfieldGroup::sgDualMono(), L"DM", L"Dual Mono"},
    {SoundfieldGroup::sgDiscreteNumberedSources(), L"DNS", L"Discrete Numbered Sources"},
    {SoundfieldGroup::sg3_0(), L"30", L"3.0"},
    {SoundfieldGroup::sg4_0(), L"40", L"4.0"},
    {SoundfieldGroup::sg5_0(), L"50", L"5.0"},
    {SoundfieldGroup::sg6_0(), L"60", L"6.0"},
    {SoundfieldGroup::sg7_0DS(), L"70", L"7.0DS"},
    {SoundfieldGroup::sgLt_Rt(), L"LtRt", L"Lt-Rt"},
    {SoundfieldGroup::sg5_1EX(), L"51EX", L"5.1EX"},
    {SoundfieldGroup::sgHearingAccessibility(), L"HA", L"Hearing Accessibility"},
    {SoundfieldGroup::sgVisualAccessibility(), L"VA", L"Visual Accessibility"},
    {GroupOfSoundfieldGroups::mainProgram(), L"MPg", L"Main Program"},
    {GroupOfSoundfieldGroups::descriptiveVideoService(), L"DVS", L"Descriptive Video Service"},
    {GroupOfSoundfieldGroups::dialogCentricMix(), L"Dcm", L"Dialog Centric Mix"},
};

constexpr Types::UniversalLabel makeNumberedSourceChannel(std::size_t number)
{
    // Byte 13, counted from 0, carries the channel number. Channel 7 gives a label that ends in
    // 20.08.07.00.00. The number must fit into one byte, which it does up to 127.
    KLV::Bytes<16> bytes("06.0e.2b.34.04.01.01.0d.03.02.01.20.08.00.00.00");
    bytes.values[13] = static_cast<std::uint8_t>(number);
    return Types::UniversalLabel(bytes.values);
}

// Unfolds the indices 0 to 126 into the labels of channels 1 to 127 at compile time, so channel n
// is at place n - 1. The labels live as long as the program, and references to them can be handed
// out.
constexpr auto NUMBERED_SOURCE_CHANNELS = []<std::size_t... INDICES>(std::index_sequence<INDICES...>)
{
    return std::array{makeNumberedSourceChannel(INDICES + 1)...};
}
(std::make_index_sequence<127>());

/// "007" for the label of numbered source channel 7; empty for any other label.
std::wstring sourceNumber(Types::UniversalLabel const& label)
{
    std::size_t const number = label[13];
    // The 13 bytes before the number are the same for all these channels, so the first one serves
    // as the pattern. The number must be from 1 to 127 as well.
    if (!compareN(label, NUMBERED_SOURCE_CHANNELS[0], 13) || number < 1 || number > NUMBERED_SOURCE_CHANNELS.size())
        return L"";
    std::wstring const digits = std::to_wstring(number);
    // There are at most three digits, so the count of zeros can't go below zero. 7 gets two zeros
    // and 127 none.
    return std::wstring(3 - digits.size(), L'0') + digits;
}

} // namespace

Types::UniversalLabel const& AudioChannel::numberedSourceChannel(unsigned char chnum)
{
    // Both ends need the test: 0 would wrap around in the subtraction below, and an unsigned char
    // reaches 255.
    if (chnum < 1 || chnum > NUMBERED_SOURCE_CHANNELS.size())
        QUORVEL_THROW(InvalidValue, "chnum value not in range from 1 to 127.");
    return NUMBERED_SOURCE_CHANNELS[chnum - 1u];
}

Types::UTF16String registeredMCATagSymbol(Types::UniversalLabel const& label)
{
    std::wstring const number = sourceNumber(label);
    // The composed text, such as "NSC007", is a temporary. It lasts until the end of the full
    // expression, so its pointer is still good while the string is constructed.
    return Types::UTF16String(number.empty() ? find(TAGS, label, &Tag::symbol) : (L"NSC" + number).c_str());
}

Types::UTF16String registeredMCATagName(Types::UniversalLabel const& label)
{
    std::wstring const number = sourceNumber(label);
    return Types::UTF16String(
        number.empty() ? find(TAGS, label, &Tag::name) : (L"Numbered Source Channel " + number).c_str());
}

} // namespace IMFCommonAudioLabels

Types::UTF16String registeredMCATagSymbol(Types::UniversalLabel const& label)
{
    Types::UTF16String const symbol = DCinemaMCALabels::registeredMCATagSymbol(label);
    // The D-Cinema text has precedence. A label that neither side knows gives an empty string and
    // no exception.
    return symbol.stringLength() > 0 ? symbol : IMFCommonAudioLabels::registeredMCATagSymbol(label);
}

Types::UTF16String registeredMCATagName(Types::UniversalLabel const& label)
{
    // Searches in the same order as registeredMCATagSymbol, so that a label gets its symbol and
    // its name from the same table.
    Types::UTF16String const name = DCinemaMCALabels::registeredMCATagName(label);
    return name.stringLength() > 0 ? name : IMFCommonAudioLabels::registeredMCATagName(label);
}

} // namespace Quorvel::Metadata::Structural
