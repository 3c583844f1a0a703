/*
 * Checks ProRes frame headers in two ways and reports problems as InvalidFormat.
 * validateFrameHeader tests one header against the value rules of SMPTE RDD 36 and gathers all
 * findings into one message. validateBitstreamConsistency compares two headers and stops at the
 * first field that differs. Neither calls the other, so a caller who wants both checks must make
 * both calls.
 */
#include <Quorvel/GenericContainer/ProRes/ProResValidation.h>

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <initializer_list>
#include <string>
#include <string_view>

namespace Quorvel::GenericContainer::ProRes {

using namespace Essence::ProRes;

namespace {

/// A rule of the frame header semantics. Its finding reads "Unexpected <field> value of <value>. <explanation>
/// according to <source>, section ...".
struct Rule {
    // The condition is computed when the table is built, and a row with false here adds nothing to
    // the message.
    bool broken;
    wchar_t const* field;
    unsigned int value;
    wchar_t const* explanation;
    wchar_t const* source;
};

constexpr wchar_t const* SECTION = L"section 6.1.1 Frame Header Semantics @ SMPTE RDD 36:2015.";

bool isNoneOf(unsigned int value, std::initializer_list<unsigned int> defined)
{
    // Reaching the end means that the value is not in the list. For example, 3 is missing from the
    // color_primaries list and so counts as reserved.
    return std::find(defined.begin(), defined.end(), value) == defined.end();
}

std::wstring findVersionTooLow(FrameHeader const& header)
{
    // Version 0 allows neither 4:4:4 nor alpha. Version 0 with chroma_format 2 and
    // alpha_channel_type 0 passes, while changing either of these two values gives a finding. Any
    // nonzero alpha value counts, even a reserved one.
    if (header.bitstream_version != 0 || (header.chroma_format != CHROMA_444 && header.alpha_channel_type == NO_ALPHA))
        return {};
    return L"\nUnexpected value of 0 for the bitstream_version with chroma_format value of " +
           std::to_wstring(header.chroma_format) + L" and with alpha_channel_type value of " +
           std::to_wstring(header.alpha_channel_type) + L". Expecting 1 according to " + SECTION;
}

// Tests each field separately, and relates chroma_format and alpha_channel_type to the version. A
// header of version 0 with chroma_format 3 is therefore reported here and by findVersionTooLow as
// well.
std::wstring findBrokenRules(FrameHeader const& header)
{
    unsigned int const version = header.bitstream_version;
    unsigned int const chroma = header.chroma_format;
    unsigned int const alpha = header.alpha_channel_type;
    // The order of the rows is the order of the findings in the message. One field may have
    // several rows, but the two for alpha_channel_type exclude each other: a value above
    // ALPHA_16_BITS breaks only the first of them.
    Rule const rules[] = {
        {version > 1, L"bitstream_version", version, L"Expecting either 0 or 1", L"bitstream_version semantics"},
        {isNoneOf(chroma, {CHROMA_422, CHROMA_444}), L"chroma_format", chroma,
            L"Expecting either 2 or 3 (4:2:2 or 4:4:4)", L"Table 1"},
        {version == 0 && chroma == CHROMA_444, L"chroma_format", chroma,
            L"When bitstream_version is 0, the value of chroma_format shall be 2 (4:2:2 sampling)",
            L"bitstream_version semantics"},
        {header.interlace_mode > BOTTOM_FIELD_FIRST, L"interlace_mode", header.interlace_mode,
            L"Expecting either 0, 1 or 2 (progressive, interlaced top first, interlaced bottom first)", L"Table 2"},
        {header.aspect_ratio_information >= 4, L"aspect_ratio_information", header.aspect_ratio_information,
            L"Values beyond or equal to 4are Reserved", L"Table 3"},
        {header.frame_rate_code >= 12, L"frame_rate_code", header.frame_rate_code,
            L"Values beyond or equal to 12are Reserved", L"Table 4"},
        {isNoneOf(header.color_primaries, {0, 1, 2, 5, 6, 9, 11, 12}), L"color_primaries", header.color_primaries,
            L"Value is Reserved", L"Table 5"},
        {isNoneOf(header.transfer_characteristic, {0, 1, 2, 16, 18}), L"transfer_characteristic",
            header.transfer_characteristic, L"Value is Reserved", L"transfer_characteristic semantics"},
        {isNoneOf(header.matrix_coefficients, {0, 1, 2, 6, 9}), L"matrix_coefficients", header.matrix_coefficients,
            L"Value is Reserved", L"Table 6"},
        {alpha > ALPHA_16_BITS, L"alpha_channel_type", alpha, L"Values beyond or equal to 3are Reserved", L"Table 7"},
        {version == 0 && (alpha == ALPHA_8_BITS || alpha == ALPHA_16_BITS), L"alpha_channel_type", alpha,
            L"When bitstream_version is 0, the value of alpha_channel_type shall be 0 (no encoded alpha)",
            L"bitstream_version semantics"},
    };

    std::wstring findings;
    for (Rule const& rule : rules) {
        if (rule.broken)
            findings += L"\nUnexpected " + std::wstring(rule.field) + L" value of " + std::to_wstring(rule.value) +
                        L". " + rule.explanation + L" according to " + rule.source + L", " + SECTION;
    }
    return findings;
}

} // namespace

void validateFrameHeader(FrameHeader const& header)
{
    // Both parts are joined before anything is thrown, so one exception names all broken rules.
    // Each finding starts with a line break and so stands on its own line below the heading.
    std::wstring const findings = findVersionTooLow(header) + findBrokenRules(header);
    if (!findings.empty())
        QUORVEL_THROW(InvalidFormat,
            L"The following inconsistencies were found while validating the ProRes bitstream:" + findings);
}

// Equal values pass even if they are reserved. The quantization matrices and their load flags are
// not compared, so they may change from frame to frame, and the result of determineProResProfile
// may change with them.
void validateBitstreamConsistency(FrameHeader const& previousHeader, FrameHeader const& currentHeader)
{
    // The pointer to member is declared with auto because the fields may have different types. The
    // name is widened character by character, which suits the plain ASCII names used below.
    auto const check = [&](std::string_view name, auto FrameHeader::*field) {
        // Both values become unsigned int, so that one comparison and one number format serve
        // every field.
        unsigned int const previous = previousHeader.*field;
        unsigned int const current = currentHeader.*field;
        QUORVEL_ENFORCE(InvalidFormat, previous == current,
            ("previousHeader." + std::string(name) + ".data () == currentHeader." + std::string(name) + ".data ()")
                .c_str(),
            L"Inconsistent " + std::wstring(name.begin(), name.end()) + L" received in bitstream, changed from " +
                std::to_wstring(previous) + L" to " + std::to_wstring(current) + L".");
    };
    // The order of these calls decides which difference is reported when several fields have
    // changed.
    check("bitstream_version", &FrameHeader::bitstream_version);
    check("horizontal_size", &FrameHeader::horizontal_size);
    check("vertical_size", &FrameHeader::vertical_size);
    check("chroma_format", &FrameHeader::chroma_format);
    check("interlace_mode", &FrameHeader::interlace_mode);
    check("aspect_ratio_information", &FrameHeader::aspect_ratio_information);
    check("frame_rate_code", &FrameHeader::frame_rate_code);
    check("color_primaries", &FrameHeader::color_primaries);
    check("transfer_characteristic", &FrameHeader::transfer_characteristic);
    check("matrix_coefficients", &FrameHeader::matrix_coefficients);
    check("alpha_channel_type", &FrameHeader::alpha_channel_type);
}

} // namespace Quorvel::GenericContainer::ProRes
