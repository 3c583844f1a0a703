#include <Quorvel/GenericContainer/RP224UniversalLabels.h>

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Dotted.h>

#include <string>
#include <string_view>

namespace Quorvel::GenericContainer {

namespace {

using enum RP224UniversalLabels::EssenceKind;
using enum RP224UniversalLabels::WrapKind;
using Types::UniversalLabel;

/// This is the label of a mapping into the generic container, whose number stands in byte 13.
template <KLV::Bytes<1> NUMBER>
constexpr UniversalLabel const& MAPPING = KLV::Constant<UniversalLabel,
    KLV::Bytes("06.0e.2b.34.04.01.01.01.0d.01.03.01.02"), NUMBER, KLV::Bytes("00.00")>()();
constexpr KLV::ValueLabel<"08.04.01.02.02.01.00.00.00"> HDV_MAPPINGS;

constexpr KLV::Constant<UniversalLabel, KLV::Bytes("ff.ff.ff.ff.ff.ff.ff.00.ff.ff.ff.ff.ff.ff.00.00")>
    ESSENCE_UL_COMPARE_MASK;
constexpr KLV::Constant<UniversalLabel, KLV::Bytes("ff.ff.ff.ff.ff.ff.ff.00.ff.ff.ff.ff.ff.00.00.00")>
    HDV_ESSENCE_UL_COMPARE_MASK;

/// Says how the labels of one mapping name the wrapping.
struct Family {
    UniversalLabel const& label;
    RP224UniversalLabels::EssenceKind kind;
    /// This byte of the label, counted from 0, names the wrapping.
    int wrapByte;
    /// There is a letter for each value of that byte from 0 on: frame, clip, other, or a dash for an invalid value.
    /// The last letter also stands for all higher values.
    std::string_view wrappings;
    /// The message about an invalid value names the mapping with this.
    wchar_t const* name = L"";
};

constexpr Family FAMILIES[] = {
    {HDV_MAPPINGS(), ESSENCE_HDV, 15, "ofco"},
    {MAPPING<"01">, ESSENCE_D10, 15, "f"},
    {MAPPING<"02">, ESSENCE_DV, 15, "-fc-"},
    {MAPPING<"03">, ESSENCE_D11, 15, "f"},
    {MAPPING<"04">, ESSENCE_MPEG_ES, 15, "ofco"},
    {MAPPING<"05">, ESSENCE_UNCOMPRESSED, 15, "ofco"},
    {MAPPING<"06">, ESSENCE_BWF, 14, "-fcfc---oooo-", L"AES/BWF Wave "},
    {MAPPING<"07">, ESSENCE_MPEG_PES, 15, "ofco"},
    {MAPPING<"08">, ESSENCE_MPEG_PS, 15, "ofco"},
    {MAPPING<"09">, ESSENCE_MPEG_TS, 15, "ofco"},
    {MAPPING<"0a">, ESSENCE_ALAW, 14, "-fco-", L"A-Law "},
    {MAPPING<"0b">, ESSENCE_ENCRYPTED, 14, "f"},
    {MAPPING<"0c">, ESSENCE_JPEG2000, 14, "-fcffff-", L"JPEG2000 "},
    {MAPPING<"0d">, ESSENCE_VBI, 14, "f"},
    {MAPPING<"0e">, ESSENCE_ANC, 14, "f"},
    {MAPPING<"0f">, ESSENCE_AVC_NAL_STREAM, 15, "-fcoo-ooof-", L"AVC "},
    {MAPPING<"10">, ESSENCE_AVC_BYTE_STREAM, 15, "-fcoo-ooof-", L"AVC "},
    {MAPPING<"11">, ESSENCE_VC3, 14, "-fc-", L"VC3 "},
    {MAPPING<"12">, ESSENCE_VC1, 14, "-fc-", L"VC1 "},
    {MAPPING<"13">, ESSENCE_GENERIC_DATA, 14, "f"},
    {MAPPING<"16">, ESSENCE_AAC_ADIF, 14, "ofco"},
    {MAPPING<"17">, ESSENCE_AAC_ADTS, 14, "ofco"},
    {MAPPING<"18">, ESSENCE_AAC_LATM_LOAS, 14, "ofco"},
    {MAPPING<"19">, ESSENCE_ACES, 14, "ofco"},
    {MAPPING<"1c">, ESSENCE_PRORES, 14, "-f-", L"ProRes "},
    {MAPPING<"1e">, ESSENCE_PELLUX_UNCOMPRESSED, 14, "ofco"},
};

bool belongsTo(Family const& family, UniversalLabel const& label)
{
    auto const& mask = family.kind == ESSENCE_HDV ? HDV_ESSENCE_UL_COMPARE_MASK() : ESSENCE_UL_COMPARE_MASK();
    return Types::compareMasked(family.label, label, mask);
}

RP224UniversalLabels::WrapKind wrapKindOf(Family const& family, UniversalLabel const& label)
{
    // The upper six bits of an uncompressed picture's byte name its raster.
    constexpr unsigned UNCOMPRESSED_WRAPPING_BITS = 0x03;
    unsigned value = label[family.wrapByte];
    if (family.kind == ESSENCE_UNCOMPRESSED)
        value &= UNCOMPRESSED_WRAPPING_BITS;

    switch (value < family.wrappings.size() ? family.wrappings[value] : family.wrappings.back()) {
    case 'f':
        return WRAP_FRAME;
    case 'c':
        return WRAP_CLIP;
    case 'o':
        return WRAP_OTHER;
    default:
        std::wstring const start =
            family.kind == ESSENCE_BWF ? L"Invalid value, byte 15, " : L"Invalid wrap kind value ";
        QUORVEL_THROW(InvalidValue, start + std::to_wstring(value) + L", in the " + family.name +
                                        L"Essence Container UL, " + Utils::dotted(label));
    }
}

/// AES3 and Broadcast Wave share one mapping, and the wrapping byte tells them apart.
bool isAES3Wrapping(std::uint8_t value) { return value == 3 || value == 4 || value == 9 || value == 11; }

} // namespace

RP224UniversalLabels::EssenceContainerInfo RP224UniversalLabels::essenceContainerInfo(UniversalLabel const& label)
{
    for (Family const& family : FAMILIES) {
        if (!belongsTo(family, label))
            continue;
        bool const isAES3 = family.kind == ESSENCE_BWF && isAES3Wrapping(label[family.wrapByte]);
        return {isAES3 ? ESSENCE_AES3 : family.kind, wrapKindOf(family, label)};
    }
    return {};
}

} // namespace Quorvel::GenericContainer
